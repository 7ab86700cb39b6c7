#pragma once

#include <QDateTime>
#include <QLocale>

// "Mar 14, 2025, 10:26 AM", as the locale writes it. The date is in the time zone to show.
QString dateAndTimeText(const QDateTime &date, const QLocale &locale);
