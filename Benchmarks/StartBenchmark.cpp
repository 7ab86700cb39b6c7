/*
 * Compares how long the program takes to a painted window with how long an empty window takes. The
 * benchmark runs this same executable as a child process with startOption, and main() passes that
 * child on to start(), which shows the window and ends the process after its first paint. Both
 * runs alternate, and the ratio is taken from the fastest of each.
 */
#include "KestovanApp/App/Windows.h"
#include "KestovanApp/Layout/Style.h"
#include "ProfileOf.h"
#include "Seconds.h"
#include "Start.h"
#include "Studio/FurnishedStudio.h"

#include <QApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <unistd.h>

// From the start of a program to its painted main window, at most three times as long as for an
// empty window, with however many profiles.

namespace {

class Painted : public QObject {
protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        // The timer lets the paint finish before the process ends, and _exit skips all
        // destructors, so that tearing down isn't timed.
        if (event->type() == QEvent::Paint) QTimer::singleShot(0, qApp, [] { ::_exit(0); });
        return false;
    }
};

int untilPainted(QWidget &window)
{
    Painted painted;
    window.installEventFilter(&painted);
    window.show();
    return QApplication::exec();
}

double costOf(const QString &studio)
{
    return seconds([&] {
        return QProcess::execute(QCoreApplication::applicationFilePath(), {startOption, studio});
    });
}

void startOfKestovan(benchmark::State &state)
{
    QTemporaryDir folder;
    {
        // This scope ends before the first child starts, so the studio is gone when the child
        // opens its own on the same folder.
        Studio studio(folder.path());
        studio.useResources(KESTOVAN_RESOURCES);
        furnish(studio);
        for (int i = 0; i < state.range(0); ++i) {
            const QString name = "Person " + QString::number(i);
            studio.files.put("/Users/anna/Documents/Kestovan/Profiles/" + name + ".kestovan",
                             encode(profileOf(name, 200, i)));
        }
    }
    double empty = 1e9, kestovan = 1e9; // the best of each
    for (auto _ : state) {
        empty = std::min(empty, costOf({}));
        kestovan = std::min(kestovan, costOf(folder.path()));
        // Reports the fastest start so far, not the one just made.
        state.SetIterationTime(kestovan);
    }
    state.counters["ratio"] = kestovan / empty;
}
BENCHMARK(startOfKestovan)
    ->ArgName("profiles")
    ->Arg(50)
    ->Arg(500)
    ->UseManualTime()
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond);

} // namespace

int start(const QString &folder)
{
    if (folder.isEmpty()) {
        QWidget empty;
        return untilPainted(empty);
    }
    QApplication::setStyle(new Style);
    Studio studio(folder, StudioClock::Time::Real);
    AppModel model(studio.mac, Maps::bundled(studio.mac));
    Windows windows(model);
    model.start();
    return untilPainted(*windows.at(Window::Main));
}
