/*
 * Reads and writes the settings of the table that all() returns, through the Mac's defaults. An
 * option is a list of writes: reading looks for the option whose writes match what is stored, and
 * setting stores the writes of one option, synchronizes and reads them back. The running system is
 * told separately by finish, which is meant to follow one or more calls of set, since it starts
 * tools and may restart the Dock.
 */
#include "KestovanKit/Profiles/MacInput.h"

#include "KestovanKit/Base/TextRules.h"

#include <cmath>
#include <set>

using namespace MacInput;

namespace {

// Flags become 1 or 0 and text is parsed, so different kinds can be compared. Text such as
// "OneButton" gives no number, which makes same() compare it as text.
std::optional<double> numberIn(const Value &value)
{
    if (const auto flag = value.as<bool>()) return *flag;
    if (const auto text = value.as<QString>()) return parseNumber(*text);
    return value.number();
}

std::optional<Value> stored(const Defaults &defaults, const Write &write)
{
    return defaults.value(write.key, write.domain, write.host);
}

// The system keeps one and the same choice as 1, true or "1".
bool same(const std::optional<Value> &stored, const Value &written)
{
    if (!stored) return false;
    const auto a = numberIn(*stored), b = numberIn(written);
    // The tolerance absorbs rounding in stored fractions such as 0.35.
    if (a && b) return std::abs(*a - *b) < 0.0001;
    const auto text = stored->as<QString>();
    return text && text == written.as<QString>();
}

// The others are copies that the system doesn't always keep up.
bool counts(const Write &write)
{
    // Only inForce skips the copies. They are still written by set, and its check at the end
    // includes them.
    return write.host == Defaults::Host::Any &&
           write.domain != u"com.apple.driver.AppleBluetoothMultitouch.trackpad" &&
           write.domain != u"com.apple.AppleMultitouchMouse";
}

QString inForce(const Defaults &defaults, const Setting &setting)
{
    // The first write of the first option speaks for the whole setting: with nothing stored there,
    // the others aren't looked at. So a setting needs at least one option, and that option at
    // least one write.
    const auto probe = stored(defaults, setting.options.first().writes.first());
    if (!probe) return setting.unset;
    for (const Option &option : setting.options)
        if (std::all_of(option.writes.begin(), option.writes.end(), [&](const Write &write) {
                // An option without a single counted write would match whatever is stored.
                return !counts(write) || same(stored(defaults, write), write.value);
            }))
            return option.name;
    // No option matches in full when the stored values are a mixture. Then the probe alone
    // decides: TrackpadRightClick 1 with TrackpadCornerSecondaryClick 2 reads as "Click or tap
    // with two fingers".
    for (const Option &option : setting.options)
        if (same(probe, option.writes.first().value)) return option.name;
    return setting.unset;
}

} // namespace

const Setting *MacInput::setting(const QString &id)
{
    const auto found = std::find_if(all().begin(), all().end(),
                                    [&](const Setting &setting) { return setting.id == id; });
    // Points into the list that all() keeps, so it stays valid after the call.
    return found == all().end() ? nullptr : &*found;
}

QStringList MacInput::groups()
{
    QStringList groups;
    for (const Setting &setting : all())
        if (!groups.contains(setting.group)) groups << setting.group;
    return groups;
}

QList<LiveSetting> MacInput::settings()
{
    QList<LiveSetting> settings;
    for (const Setting &setting : all()) {
        LiveSetting live{
            .id = setting.id, .name = setting.name, .group = setting.group, .note = setting.note};
        // Toggles keep the defaults of LiveSetting and get no list of options.
        if (!setting.toggle) {
            live.kind = LiveSetting::Kind::Choice;
            live.options.emplace();
            for (const Option &option : setting.options)
                live.options->append(LiveOption{option.name, {}});
        }
        settings << live;
    }
    return settings;
}

QMap<QString, QString> MacInput::read(const Defaults &defaults)
{
    QMap<QString, QString> values;
    for (const Setting &setting : all())
        values.insert(setting.id, inForce(defaults, setting));
    return values;
}

bool MacInput::set(Defaults &defaults, const QString &id, const QString &name)
{
    // The new variable hides the function of the same name, so the call has to be qualified.
    const Setting *setting = MacInput::setting(id);
    if (!setting) return false;
    const auto option = std::find_if(setting->options.begin(), setting->options.end(),
                                     [&](const Option &option) { return option.name == name; });
    if (option == setting->options.end()) return false;

    // A set, so that each domain and host is synchronized once, after all its writes.
    std::set<std::pair<QString, Defaults::Host>> changed;
    for (const Write &write : option->writes) {
        defaults.set(write.key, write.value, write.domain, write.host);
        changed.insert({write.domain, write.host});
    }
    for (const auto &[domain, host] : changed)
        defaults.synchronize(domain, host);
    return std::all_of(option->writes.begin(), option->writes.end(), [&](const Write &write) {
        return same(stored(defaults, write), write.value);
    });
}

QList<Place> MacInput::places(const Setting &setting)
{
    QList<Place> places;
    for (const Option &option : setting.options)
        for (const Write &write : option.writes)
            if (const Place place{write.domain, write.key, write.host}; !places.contains(place))
                places << place;
    return places;
}

void MacInput::finish(Processes &processes, const QStringList &ids)
{
    // Both can become true, as ids may mix Dock settings with others. Ids that aren't in the table
    // start nothing.
    bool dock = false, others = false;
    for (const Setting &setting : all()) {
        if (!ids.contains(setting.id)) continue;
        for (const Option &option : setting.options)
            for (const Write &write : option.writes)
                (write.domain == u"com.apple.dock" ? dock : others) = true;
    }
    if (others)
        processes.run("/System/Library/PrivateFrameworks/SystemAdministration.framework/Resources/"
                      "activateSettings",
                      {"-u"});
    // macOS starts the Dock again after this, and it then reads its new values.
    if (dock) processes.run("/usr/bin/killall", {"Dock"});
}
