#include "KestovanKit/Base/DateText.h"

#include "Mac/Mac.h"

#include <QRegularExpression>

namespace {

// Newer versions of Qt write narrow spaces, as before "PM": a search would miss them.
QString plain(QString text)
{
    return text.replace(QChar(0x202f), u' ');
}

// Qt has no form of this length; the long one, less its weekday and with a short month, is it.
QString shortFormat(const QLocale &locale)
{
    static const QRegularExpression weekday("[\\s,،]*dddd[\\s,،]*");
    return locale.dateFormat(QLocale::LongFormat).remove(weekday).replace("MMMM", "MMM");
}

QString secondsText(const QDateTime &date, const QLocale &locale)
{
    static const QRegularExpression zone("\\s*\\(?t+\\)?");
    return plain(locale.toString(date.time(), locale.timeFormat(QLocale::LongFormat).remove(zone)));
}

QString joined(const QString &date, const QString &time, const QLocale &locale)
{
    const bool arabic = locale.dateFormat(QLocale::LongFormat).contains(u'،');
    return date + (locale.language() == QLocale::English ? " at " : arabic ? "، " : ", ") + time;
}

} // namespace

QString dateText(const QDateTime &date, const QLocale &locale)
{
    return plain(locale.toString(date.date(), shortFormat(locale)));
}

QString dayText(const QDateTime &date, const QLocale &locale)
{
    // With the comma or the word before it, or the words and signs after it.
    static const QRegularExpression year(
        "(\\s*'[^']*')?[\\s,،]*y+(\\s*'[^']*'|[^\\sdM'])*[\\s,،]*");
    return plain(locale.toString(date.date(), shortFormat(locale).remove(year)));
}

QString timeText(const QDateTime &date, const QLocale &locale)
{
    return plain(locale.toString(date.time(), QLocale::ShortFormat));
}

QString dateAndTimeText(const QDateTime &date, const QLocale &locale)
{
    return joined(dateText(date, locale), timeText(date, locale), locale);
}

QString dateAndSecondsText(const QDateTime &date, const QLocale &locale)
{
    return joined(dateText(date, locale), secondsText(date, locale), locale);
}

QString completeDateText(const QDateTime &date, const QLocale &locale)
{
    return joined(plain(locale.toString(date.date(), QLocale::LongFormat)),
                  secondsText(date, locale), locale);
}

QString dateText(const QDateTime &date, const Mac &mac)
{
    return dateText(date.toTimeZone(mac.clock.zone()), mac.system.locale());
}

QString timeText(const QDateTime &date, const Mac &mac)
{
    return timeText(date.toTimeZone(mac.clock.zone()), mac.system.locale());
}

QString dateAndTimeText(const QDateTime &date, const Mac &mac)
{
    return dateAndTimeText(date.toTimeZone(mac.clock.zone()), mac.system.locale());
}
