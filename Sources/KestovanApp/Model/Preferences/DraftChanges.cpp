/*
 * Turns two states of a profile into lines of text, one for each value that isn't the same in
 * both: first the listed preferences in the Comparison's order, then the live settings in the
 * order given. Values are looked up as optionals, so one that was added or removed counts as a
 * change too.
 */
#include "KestovanApp/Model/Preferences/DraftChanges.h"

#include "KestovanKit/Preferences/FileSettings.h"

namespace {

template <class Value>
std::optional<Value> valueIn(const QMap<QString, Value> &values, const QString &key)
{
    const auto found = values.constFind(key);
    // Copies the value out, because callers may pass a temporary map that is gone after the call.
    return found == values.constEnd() ? std::nullopt : std::optional(*found);
}

QString fileText(const Setting &setting, const std::optional<QString> &text)
{
    return text ? FileSettings::describe(setting, text) : QString("—");
}

QString shown(const Comparison &compare, const Setting &setting,
              const std::optional<CapturedSetting> &value)
{
    return compare.display(setting, value ? std::optional(value->spans) : std::nullopt);
}

} // namespace

QString shownLive(const std::optional<QString> &value)
{
    if (!value) return "—";
    // Only these two words are replaced; any other value is shown just as it is stored.
    return *value == "on" ? "On" : *value == "off" ? "Off" : *value;
}

QStringList changesBetween(const Profile &before, const Profile &now, const Comparison &compare,
                           const QList<LiveSetting> &live)
{
    QStringList lines;
    const auto add = [&lines](const QString &title, const QString &from, const QString &to) {
        lines << title + ": " + from + " → " + to;
    };
    for (const Setting &setting : compare.listedSettings()) {
        if (setting.storage == Storage::File) {
            const auto from = valueIn(before.files, setting.label);
            const auto to = valueIn(now.files, setting.label);
            if (from != to)
                add(compare.displayTitle(setting), fileText(setting, from), fileText(setting, to));
        } else {
            const auto from = valueIn(before.settings, setting.label);
            const auto to = valueIn(now.settings, setting.label);
            if (from != to)
                add(compare.displayTitle(setting), shown(compare, setting, from),
                    shown(compare, setting, to));
        }
    }
    // A profile without live values counts as holding none: if it then gains "on" for a setting
    // named Click, the line is "Live › Click: — → On".
    const QMap<QString, QString> none;
    for (const LiveSetting &setting : live) {
        const auto from = valueIn(before.live.value_or(none), setting.id);
        const auto to = valueIn(now.live.value_or(none), setting.id);
        if (from != to) add("Live › " + setting.name, shownLive(from), shownLive(to));
    }
    return lines;
}
