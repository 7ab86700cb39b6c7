#pragma once

#include "KestovanKit/Preferences/SpanRef.h"
#include "Mac/Mac.h"

#include <QMap>

struct LiveOption {
    QString name;
    std::optional<QStringList> path; // in Pro Tools' menus

    template <class Members>
    static void members(Members &m)
    {
        m("name", &LiveOption::name);
        m("path", &LiveOption::path);
    }
    bool operator==(const LiveOption &) const = default;
};

// One setting that is read and set while Pro Tools runs; the Mac's own input settings, whose ids
// begin with "mac.", describe themselves with it too.
struct LiveSetting {
    enum class Kind { Toggle, Choice };
    friend constexpr std::array<const char *, 2> jsonNames(Kind) { return {"toggle", "choice"}; }

    // Where the setting also lies in the preferences file.
    struct PrefsPlace {
        QList<SpanRef> spans;
        QMap<QString, QStringList> values; // value: one hexadecimal text per span
        bool proven = false;

        template <class Members>
        static void members(Members &m)
        {
            m("spans", &PrefsPlace::spans);
            m("values", &PrefsPlace::values);
            m.whenSet("proven", &PrefsPlace::proven);
        }
        bool operator==(const PrefsPlace &) const = default;
    };

    QString id;
    QString name;
    QString group;
    Kind kind = Kind::Toggle;
    std::optional<QStringList> path;
    std::optional<QList<LiveOption>> options;
    std::optional<QString> note;
    std::optional<QString> scope; // "session": Pro Tools keeps it in the session
    std::optional<PrefsPlace> prefs;
    std::optional<QString> factory; // its value in a fresh Pro Tools

    template <class Members>
    static void members(Members &m)
    {
        m("id", &LiveSetting::id);
        m("name", &LiveSetting::name);
        m("group", &LiveSetting::group);
        m("kind", &LiveSetting::kind);
        m("path", &LiveSetting::path);
        m("options", &LiveSetting::options);
        m("note", &LiveSetting::note);
        m("scope", &LiveSetting::scope);
        m("prefs", &LiveSetting::prefs);
        m("factory", &LiveSetting::factory);
    }
    bool operator==(const LiveSetting &) const = default;
};

// The settings of Pro Tools' Options menu, from "live-map.json".
struct LiveMap {
    int version = 0;
    QList<LiveSetting> settings;

    static LiveMap bundled(const AnyThread &mac); // throws PrefsError, FileError or JsonError
    QStringList groups() const;                   // each once, in the order of the settings

    template <class Members>
    static void members(Members &m)
    {
        m("version", &LiveMap::version);
        m("settings", &LiveMap::settings);
    }
    bool operator==(const LiveMap &) const = default;
};
