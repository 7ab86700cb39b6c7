#pragma once

#include <QTest>

// A row for each day, as Qt's limit on time counts for a row alone. KESTOVAN_DAY: the first.
// KESTOVAN_DAYS: how many; one alone tells its story.
inline void addRandomDays(int usually)
{
    const int first = qEnvironmentVariableIntValue("KESTOVAN_DAY");
    const int days = qEnvironmentVariable("KESTOVAN_DAYS", QString::number(usually)).toInt();
    QTest::addColumn<int>("day");
    QTest::addColumn<bool>("tells");
    for (int day = first; day < first + days; ++day)
        QTest::addRow("day %d", day) << day << (days == 1);
}
