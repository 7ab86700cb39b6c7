/*
 * Runs the benchmarks on Qt's offscreen platform, or, when started with startOption, shows the one
 * window that start() is asked for and runs none.
 */
#include "Start.h"

#include "KestovanApp/Layout/Style.h"

#include <QApplication>
#include <benchmark/benchmark.h>

int main(int count, char **arguments)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(count, arguments);
    if (const QStringList told = QCoreApplication::arguments(); told.value(1) == startOption)
        return start(told.value(2));
    QApplication::setStyle(new Style);
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
