/*
 * Judges whether a setting in the file agrees with the text in the window. Settings with a number
 * control are compared as numbers within a tolerance, the others by the name of their value. A
 * file value that can't be interpreted counts as a difference, while window text that should be a
 * number but isn't gets an outcome of its own. The report then filters and counts the results.
 */
#include "KestovanKit/Preferences/PrefsCheck.h"

#include "KestovanKit/Base/TextRules.h"

using PrefsCheck::Item;
using PrefsCheck::Outcome;

namespace {

// Works on trimmed lower-case text, so "Minus 12.5" reaches parseNumber() as "-12.5". Nothing
// comes back when the text is no number.
std::optional<double> shownNumber(const QString &window)
{
    QString text = trimWhite(window).toLower();
    if (text.startsWith(u"minus ")) text.replace(0, 6, u'-');
    // A fader that is all the way down.
    if (text == u"-inf" || text == u"-∞") return -std::numeric_limits<double>::infinity();
    return parseNumber(text);
}

Item compareNumber(const Setting &setting, const QString &hex, const QString &window)
{
    Item item{setting.label, Outcome::Differs, {}, window, {}};
    const auto held = setting.number(hex);
    if (!held) {
        item.note = "the file's value can't be read as a number";
        return item;
    }
    item.file = numberText(*held);
    const auto shown = shownNumber(window);
    if (!shown) {
        item.outcome = Outcome::Unreadable;
        item.note = "the window's text isn't a number";
        return item;
    }
    // A scale below 1 allows 0.5, any other or none 0.01, and a thousandth of the shown number
    // where that is more: 2000 allows 2, while 5 stays at 0.01.
    const double rounding = setting.scale && *setting.scale < 1 ? 0.5 : 0.01;
    // Infinity needs plain equality: subtracting it from itself gives NaN, which is within no
    // tolerance.
    const bool same = std::isinf(*shown) ? *held == *shown
                                         : std::fabs(*held - *shown) <=
                                               std::max(0.001 * std::fabs(*shown), rounding);
    if (same) item.outcome = Outcome::Matches;
    return item;
}

} // namespace

int PrefsCheck::Report::count(Outcome outcome) const
{
    return int(std::count_if(items.begin(), items.end(),
                             [&](const Item &item) { return item.outcome == outcome; }));
}

static QList<Item> having(const QList<Item> &items, Outcome outcome)
{
    QList<Item> found;
    for (const Item &item : items)
        if (item.outcome == outcome) found << item;
    return found;
}

QList<Item> PrefsCheck::Report::differing() const
{
    return having(items, Outcome::Differs);
}

QList<Item> PrefsCheck::Report::unreadable() const
{
    return having(items, Outcome::Unreadable);
}

Item PrefsCheck::compare(const Setting &setting, const QStringList &fileHex, const QString &window,
                         const QString &display)
{
    // A number is read from the first text alone; a name is looked up with all of them.
    if (setting.control == Setting::Control::Number)
        return compareNumber(setting, fileHex.value(0), window);
    const auto name = setting.valueName(fileHex);
    if (!name)
        return {setting.label,
                Outcome::Differs,
                {},
                window,
                "the file's value isn't one " + display + " knows"};
    const bool same = sameLabel(*name, window);
    return {setting.label, same ? Outcome::Matches : Outcome::Differs, name, window, {}};
}
