/*
 * Words the time between two dates by the largest unit that fits at least once, cut down to whole
 * units: 13 days are "last week", 14 are "2 weeks ago".
 */
#include "KestovanKit/Base/AgoText.h"

QString agoText(const QDateTime &date, const QDateTime &now)
{
    struct Unit {
        qint64 seconds;
        const char *name, *one;
    };
    constexpr qint64 day = 86'400;
    const qint64 seconds = date.secsTo(now);
    for (const auto &[length, name, one] :
         {Unit{365 * day, "year", "last year"}, Unit{30 * day, "month", "last month"},
          Unit{7 * day, "week", "last week"}, Unit{day, "day", "yesterday"},
          Unit{3'600, "hour", "1 hour ago"}, Unit{60, "minute", "1 minute ago"}}) {
        // Less than one unit, or a date ahead, gives 0 or less and falls through to the next.
        const qint64 count = seconds / length;
        if (count == 1) return one;
        if (count > 1) return QString::number(count) + ' ' + name + "s ago";
    }
    return "now";
}
