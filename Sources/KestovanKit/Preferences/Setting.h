#pragma once

#include "KestovanKit/Preferences/PluginEntry.h"
#include "KestovanKit/Preferences/Recall.h"
#include "KestovanKit/Preferences/SpanRef.h"

// Where Pro Tools keeps a setting.
enum class Storage { Prefs, Session, File, Unsupported, Unmapped, NotInPrefs };
constexpr std::array<const char *, 6> jsonNames(Storage)
{
    return {"prefs", "session", "file", "unsupported", "unmapped", "notInPrefs"};
}

// One preference of Pro Tools. Values are lists of hexadecimal texts, one for each span.
struct Setting {
    // How Pro Tools shows it.
    enum class Control {
        Checkbox,
        Radio,
        Popup,
        Number,
        Numbers,
        Plugin,
        PluginList,
        Presets,
        WorkspacePresets,
        Text,
    };
    friend constexpr std::array<const char *, 10> jsonNames(Control)
    {
        return {"checkbox", "radio",      "popup",   "number",           "numbers",
                "plugin",   "pluginList", "presets", "workspacePresets", "text"};
    }
    // How a number is stored that isn't a whole one.
    enum class NumberFormat { Float, LinearDecibels };
    friend constexpr std::array<const char *, 2> jsonNames(NumberFormat)
    {
        return {"float32", "linear_db"};
    }

    // What the setting was called, and where its spans lay, in older profiles.
    struct Legacy {
        QString label;
        QList<int> spans;

        template <class Members>
        static void members(Members &m)
        {
            m("label", &Legacy::label);
            m("spans", &Legacy::spans);
        }
        bool operator==(const Legacy &) const = default;
    };

    QString label; // "Display / Basics / Draw Waveforms Rectified": its identity
    QString tab;
    QStringList groups;
    QString title;
    std::optional<QString> name; // the control's, when it isn't the title; "?..." isn't one
    Control control = Control::Checkbox;
    Storage storage = Storage::Prefs;
    QList<SpanRef> spans;
    QMap<QString, QStringList> values; // name: span texts
    QStringList factory;               // the value of a fresh Pro Tools
    QMap<QString, QString> fileValues; // name: file text
    std::optional<QString> file;       // the plain-text file that keeps it
    std::optional<QString> shownAs;
    std::optional<QString> unit;
    std::optional<double> scale;
    std::optional<NumberFormat> format; // nothing: a whole number
    std::optional<double> minValue, maxValue;
    bool minIsMinusInfinity = false;
    std::optional<QString> limitsNote;
    std::optional<QStringList> partLabels;
    std::optional<QString> warning;
    std::optional<Legacy> legacy;
    std::optional<Recall> room; // the suggested choice, for what belongs to the room
    bool noWindow = false;      // not in the Preferences window
    std::optional<ScreenRef> screen;

    template <class Members>
    static void members(Members &m)
    {
        m("label", &Setting::label);
        m("tab", &Setting::tab);
        m("groups", &Setting::groups);
        m("title", &Setting::title);
        m("name", &Setting::name);
        m("control", &Setting::control);
        m("storage", &Setting::storage);
        m.whenSet("spans", &Setting::spans);
        m.whenSet("values", &Setting::values);
        m.whenSet("factory", &Setting::factory);
        m.whenSet("fileValues", &Setting::fileValues);
        m("file", &Setting::file);
        m("shownAs", &Setting::shownAs);
        m("unit", &Setting::unit);
        m("scale", &Setting::scale);
        m("format", &Setting::format);
        m("minValue", &Setting::minValue);
        m("maxValue", &Setting::maxValue);
        m.whenSet("minIsMinusInfinity", &Setting::minIsMinusInfinity);
        m("limitsNote", &Setting::limitsNote);
        m("partLabels", &Setting::partLabels);
        m("warning", &Setting::warning);
        m("legacy", &Setting::legacy);
        m("room", &Setting::room);
        m.whenSet("noWindow", &Setting::noWindow);
        m("screen", &Setting::screen);
    }
    bool operator==(const Setting &) const = default;

    bool isMergeable() const { return storage == Storage::Prefs && !spans.isEmpty(); }
    // Whether it is a value that the setting can take.
    bool isKnown(const QStringList &value) const;
    // The value's readable text, nothing when it isn't a known one.
    std::optional<QString> describe(const QStringList &value) const;
    std::optional<QString> valueName(const QStringList &value) const;

    std::optional<double> number(const QString &hex) const;
    std::optional<QStringList> numberHex(double number) const;
    // Whether Pro Tools itself would take these numbers; true for what isn't a number.
    bool isWithinLimits(const QStringList &value) const;

    // Single plug-ins and lists of favourites.
    static std::optional<QString> pluginId(const QString &hex);
    static std::optional<QString> pluginName(const QString &hex); // "None" for an empty slot
    static std::optional<QList<FavoritePlugin>> favorites(const QString &hex);
    static std::optional<QStringList> favoriteEntries(const QString &hex);
    static QString favoritesHex(const QStringList &entries);
    static bool sameFavorites(const QString &a, const QString &b);
    static QString describe(const QList<FavoritePlugin> &plugins,
                            const QMap<QString, QString> &names,
                            const QMap<QString, QString> &manufacturers);
    static std::optional<QString> workspacePresets(const QString &hex);
};
