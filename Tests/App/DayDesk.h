#pragma once

#include "App/Person.h"
#include "App/ProfileDesk.h"
#include "KestovanApp/Model/AppModel.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Studio/Samples/PrefsSample.h"
#include "Studio/Samples/SessionSample.h"

using namespace std::chrono_literals;

// A studio whose people share one Mac: each has a profile, and a session with its marker.
struct DayDesk : ProfileDesk {
    const QString annasSong = "/Users/anna/Documents/Anna's Song.ptx",
                  bensSong = "/Users/anna/Documents/Ben's Song.ptx",
                  jingle = "/Users/anna/Documents/Jingle.ptx"; // nobody's
    Person person{studio.clock};
    Mac mac{studio.application,   studio.places,
            studio.system,        studio.clock,
            studio.background,    studio.files,
            studio.defaults,      studio.workspace,
            studio.processes,     studio.accessibility,
            studio.events,        studio.scripts,
            studio.screens,       studio.devices,
            studio.notifications, person,
            studio.loginItem,     studio.web};
    const Maps maps = Maps::bundled(mac);
    const QList<Setting> toggles = twoValued(); // people's own preferences
    const QList<LiveSetting> options = twoValuedOptions();
    std::unique_ptr<AppModel> model;

    DayDesk()
    {
        studio.proTools.install("2024.10.2");
        studio.proTools.writesAfterEnd = 3s;
        putPrefs({});
        putSession(annasSong, {"Verse", "kestovan: Anna"});
        putSession(bensSong, {"kestovan: Ben"});
        putSession(jingle, {"Chorus"});
        studio.system.login = studio.clock.now();
    }

    void putSession(const QString &file, const QStringList &locations)
    {
        studio.put(file, SessionSample::make({.memoryLocations = locations}));
    }
    // With the other value for the toggles named by their number.
    QByteArray prefsWith(const QSet<int> &flipped)
    {
        PrefsSample sample;
        for (const int i : flipped)
            sample.settings.insert(toggles[i].label, other(toggles[i]));
        return sample.bytes(mac);
    }
    void putPrefs(const QSet<int> &flipped)
    {
        studio.put(ProTools::defaultPrefs(studio.places), prefsWith(flipped));
    }
    static QStringList other(const Setting &setting)
    {
        for (const QStringList &value : setting.values)
            if (value != setting.factory) return value;
        return {};
    }
    static QString other(const LiveSetting &setting)
    {
        return *setting.factory == u"on" ? "off" : "on";
    }

    // A person's profile, as if made with those preferences.
    void putProfile(const QString &name, const QSet<int> &flipped, const QSet<int> &liveFlipped)
    {
        SafeWriter writer(mac);
        ProfileFile::write(writer, file(name), profileWith(name, flipped, liveFlipped));
    }
    Profile profileWith(const QString &name, const QSet<int> &flipped, const QSet<int> &liveFlipped)
    {
        const PrefsFile prefs(prefsWith(flipped), maps.schema);
        Profile profile = named(name);
        for (int i = 0; i < toggles.size(); ++i) {
            QStringList spans;
            for (const SpanRef &span : toggles[i].spans)
                spans << prefs.hex(span);
            profile.settings.insert(toggles[i].label, {.spans = spans});
        }
        profile.live.emplace();
        for (int i = 0; i < options.size(); ++i)
            profile.live->insert(options[i].id,
                                 liveFlipped.contains(i) ? other(options[i]) : *options[i].factory);
        return profile;
    }
    // By another Mac, which shares the folder: first the profile, then its file.
    QString renameElsewhere(const QString &file, const QString &name)
    {
        SafeWriter writer(mac, "/Users/B");
        Profile profile = decode<Profile>(studio.files.held(file));
        profile.name = name;
        ProfileFile::write(writer, file, profile);
        const QString to = parentFolder(file) + u'/' + name + ".kestovan";
        studio.files.move(file, to);
        return to;
    }
    QString file(const QString &name) const { return rig + u'/' + name + ".kestovan"; }
    Profile profile(const QString &name) const
    {
        return ProfileFile::read(studio.files, file(name));
    }

    // The numbers of the toggles that have the other value.
    QSet<int> flippedIn(const Profile &profile) const
    {
        QSet<int> flipped;
        for (int i = 0; i < toggles.size(); ++i)
            if (profile.settings.value(toggles[i].label).spans == other(toggles[i])) flipped << i;
        return flipped;
    }
    QSet<int> flippedIn(const QByteArray &bytes) const
    {
        const PrefsFile prefs(bytes, maps.schema);
        QSet<int> flipped;
        for (int i = 0; i < toggles.size(); ++i)
            if (prefs.hex(toggles[i].spans.first()) == other(toggles[i]).first()) flipped << i;
        return flipped;
    }
    QSet<int> flippedInPrefs() const
    {
        return flippedIn(studio.files.held(ProTools::defaultPrefs(studio.places)));
    }
    QSet<int> liveFlippedIn(const Profile &profile) const
    {
        QSet<int> flipped;
        for (int i = 0; i < options.size(); ++i)
            if (profile.live.value_or(QMap<QString, QString>()).value(options[i].id) ==
                other(options[i]))
                flipped << i;
        return flipped;
    }

    QSet<int> liveFlippedIn(const QByteArray &bytes) const
    {
        const PrefsFile prefs(bytes, maps.schema);
        QSet<int> flipped;
        for (int i = 0; i < options.size(); ++i) {
            const auto &place = *options[i].prefs;
            if (prefs.hex(place.spans[0]) == place.values[other(options[i])][0]) flipped << i;
        }
        return flipped;
    }

    // In Pro Tools' own Preferences window and Options menu.
    void flip(int toggle)
    {
        turn(toggles[toggle].spans, other(toggles[toggle]), toggles[toggle].factory);
    }
    void flipOption(int option)
    {
        const auto &place = *options[option].prefs;
        turn(place.spans, place.values[other(options[option])],
             place.values[*options[option].factory]);
    }
    void turn(const QList<SpanRef> &spans, const QStringList &value, const QStringList &factory)
    {
        const bool flipped =
            studio.proTools.held(spans[0]) == QByteArray::fromHex(value[0].toLatin1());
        for (int i = 0; i < spans.size(); ++i)
            studio.proTools.hold(spans[i],
                                 QByteArray::fromHex((flipped ? factory : value)[i].toLatin1()));
    }

    void startProgram()
    {
        model.reset();
        model = std::make_unique<AppModel>(mac, maps);
        model->start();
        pass(15s);
    }
    void pass(Clock::Duration time) { studio.pass(time); }
    // Since the last time.
    QStringList takeAsked() { return std::exchange(person.asked, {}); }
    QStringList takeNotes()
    {
        QStringList titles;
        for (const auto &note : std::exchange(studio.notifications.posted, {}))
            titles << note.title;
        return titles;
    }

private:
    QList<Setting> twoValued() const
    {
        QList<Setting> found;
        for (const Setting &setting : maps.settings.settings)
            if (setting.isMergeable() && setting.control == Setting::Control::Checkbox &&
                setting.values.size() == 2 && !setting.room && !scopeOf(setting) &&
                found.size() < 7)
                found << setting;
        return found;
    }
    QList<LiveSetting> twoValuedOptions() const
    {
        QList<LiveSetting> found;
        for (const LiveSetting &setting : maps.live.settings)
            if (setting.kind == LiveSetting::Kind::Toggle && setting.scope != u"session" &&
                setting.prefs && setting.factory && found.size() < 3)
                found << setting;
        return found;
    }
};
