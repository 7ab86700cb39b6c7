#pragma once

#include <QDateTime>
#include <QLocale>

struct Mac;

// Dates as the Mac words them, in the locale's own order. The date is in the time zone to show.
QString dateText(const QDateTime &date, const QLocale &locale);        // "Dec 14, 2026"
QString dayText(const QDateTime &date, const QLocale &locale);         // "Dec 14"
QString timeText(const QDateTime &date, const QLocale &locale);        // "3:04 PM"
QString dateAndTimeText(const QDateTime &date, const QLocale &locale); // "Dec 14, 2026 at 3:04 PM"
QString dateAndSecondsText(const QDateTime &date, const QLocale &locale); // "… at 3:04:05 PM"
// "Monday, December 14, 2026 at 3:04:05 PM"
QString completeDateText(const QDateTime &date, const QLocale &locale);

// The same in the Mac's time zone and language.
QString dateText(const QDateTime &date, const Mac &mac);
QString timeText(const QDateTime &date, const Mac &mac);
QString dateAndTimeText(const QDateTime &date, const Mac &mac);
