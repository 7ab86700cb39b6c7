/*
 * Makes profiles of a chosen size for benchmarks, with the same content for the same arguments.
 */
#pragma once

#include "KestovanKit/Profiles/Profile.h"

// A profile with so many settings.
inline Profile profileOf(const QString &name, int settings, int day = 0)
{
    SavedPreferences preferences;
    preferences.mapVersion = 7;
    for (int i = 0; i < settings; ++i)
        preferences.settings.insert(QString("Display / Basics / Setting number %1").arg(i),
                                    {.spans = {"01", "00000000", "3f800000"},
                                     .value = QString("Value %1").arg(i % 7),
                                     .layouts = QMap<QString, int>{{"2103#0", 12}, {"2107#0", 4}}});
    // Counted from a fixed moment rather than from now, so that runs compare equal bytes; another
    // day gives an otherwise equal profile another creation time.
    const QDateTime created = QDateTime::fromSecsSinceEpoch(1'700'000'000, Qt::UTC).addDays(day);
    return Profile::of(preferences, name, created);
}
