/*
 * Starts the whole program on a furnished studio with a real clock, leaves it alone, and reports
 * how much processor time it takes and how often its event loop wakes. The three captures differ
 * in whether Pro Tools runs with a session open and whether the main window stays open. Settling
 * comes first and the watch second, both through letPass, so that the work of starting isn't
 * counted as rest.
 */
#include "KestovanApp/App/MenuBar.h"
#include "KestovanApp/App/Windows.h"
#include "Studio/FurnishedStudio.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QTemporaryDir>
#include <QTimer>
#include <benchmark/benchmark.h>
#include <sys/resource.h>

// While nobody does anything the program wakes at most twice a second, and uses no processor time
// that could be measured. Takes real minutes.

namespace {

using namespace std::chrono_literals;

void letPass(std::chrono::seconds time)
{
    // A nested event loop rather than a sleep, so that the program's own timers and events go on
    // while the time passes.
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

double processorSeconds()
{
    rusage used;
    ::getrusage(RUSAGE_SELF, &used);
    const auto seconds = [](const timeval &time) { return time.tv_sec + time.tv_usec / 1e6; };
    return seconds(used.ru_utime) + seconds(used.ru_stime);
}

void atRest(benchmark::State &state, bool proTools, bool window)
{
    QTemporaryDir folder;
    Studio studio(folder.path(), StudioClock::Time::Real);
    studio.useResources(KESTOVAN_RESOURCES);
    furnish(studio);
    if (proTools) {
        studio.proTools.start();
        studio.proTools.openSession(studio.places.documents() +
                                    "/Pro Tools/Night Train/Night Train.ptx");
    }
    AppModel model(studio.mac, Maps::bundled(studio.mac));
    Windows windows(model);
    MenuBar menuBar(model);
    model.start();
    menuBar.show();
    windows.open(Window::Main);
    letPass(20s);
    if (!window) windows.at(Window::Main)->close();

    constexpr auto watched = 40s;
    // Counted from the connection on and never set back to zero, so the figures hold for a single
    // iteration, as registered below.
    int wakes = 0;
    QObject counter;
    QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::awake,
                     &counter, [&] { ++wakes; });
    state.SetLabel(model.messages.sessionStatus().toStdString());
    for (auto _ : state) {
        const double before = processorSeconds();
        letPass(watched);
        // A share of one processor: 0.02 seconds used in the 40 watched give 0.0005.
        state.counters["processor"] = (processorSeconds() - before) / watched.count();
        state.counters["wakesPerSecond"] = double(wakes) / watched.count();
    }
}
BENCHMARK_CAPTURE(atRest, proToolsClosed, false, true)->Iterations(1);
BENCHMARK_CAPTURE(atRest, proToolsOpen, true, true)->Iterations(1);
BENCHMARK_CAPTURE(atRest, windowClosed, true, false)->Iterations(1);

} // namespace
