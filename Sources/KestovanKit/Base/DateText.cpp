#include "KestovanKit/Base/DateText.h"

#include <QRegularExpression>

// Qt has no form of this length; the long one, less its weekday and with a short month, is it.
QString dateAndTimeText(const QDateTime &date, const QLocale &locale)
{
    static const QRegularExpression weekday("[,\\s]*dddd[,\\s]*");
    const QString format =
        locale.dateFormat(QLocale::LongFormat).remove(weekday).replace("MMMM", "MMM");
    return locale.toString(date.date(), format) + ", " +
           locale.toString(date.time(), QLocale::ShortFormat);
}
