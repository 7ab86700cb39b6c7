/*
 * Describes the result of comparing settings between the file and the window: an item for each
 * setting compared, gathered in a dated report. The types list their own fields for a visitor,
 * which ties each field to its name in stored form.
 */
#pragma once

#include "KestovanKit/Preferences/Setting.h"

// The preferences file compared with what Pro Tools' Preferences window shows.
namespace PrefsCheck {

enum class Outcome { Matches, Differs, Unreadable, Skipped };
// The names go by position, so they must keep the order of Outcome, and a new outcome needs a name
// and a larger array. The parameter only selects the overload; its value isn't read.
constexpr std::array<const char *, 4> jsonNames(Outcome)
{
    return {"matches", "differs", "unreadable", "skipped"};
}

struct Item {
    QString label;
    // compare() always sets another outcome, so this one stays only on items made elsewhere.
    Outcome outcome = Outcome::Skipped;
    std::optional<QString> file, window, note;

    template <class Members>
    static void members(Members &m)
    {
        // A field that is added must be listed here too, or a visitor misses it while operator==
        // still compares it.
        m("label", &Item::label);
        m("outcome", &Item::outcome);
        m("file", &Item::file);
        m("window", &Item::window);
        m("note", &Item::note);
    }
    bool operator==(const Item &) const = default;
};

struct Report {
    QDateTime date;
    std::optional<QString> proToolsVersion;
    QList<Item> items;

    int count(Outcome outcome) const;
    QList<Item> differing() const;
    QList<Item> unreadable() const;

    template <class Members>
    static void members(Members &m)
    {
        m("date", &Report::date);
        m("proToolsVersion", &Report::proToolsVersion);
        m("items", &Report::items);
    }
    bool operator==(const Report &) const = default;
};

// `display`: the program's name, for a note.
Item compare(const Setting &setting, const QStringList &fileHex, const QString &window,
             const QString &display);

} // namespace PrefsCheck
