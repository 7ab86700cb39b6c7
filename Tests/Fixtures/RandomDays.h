#pragma once

#include <QTest>

// A row for each day. KESTOVAN_DAY: the first. KESTOVAN_DAYS: how many; one alone tells its story.
inline void addRandomDays(int usually)
{
    qputenv("QTEST_FUNCTION_TIMEOUT", "86400000"); // a day may take long on a busy machine
    const int first = qEnvironmentVariableIntValue("KESTOVAN_DAY");
    const int days = qEnvironmentVariable("KESTOVAN_DAYS", QString::number(usually)).toInt();
    QTest::addColumn<int>("day");
    QTest::addColumn<bool>("tells");
    for (int day = first; day < first + days; ++day)
        QTest::addRow("day %d", day) << day << (days == 1);
}
