#include "KestovanApp/App/Windows.h"
#include "KestovanApp/Layout/Style.h"
#include "ProfileOf.h"
#include "Start.h"
#include "Studio/FurnishedStudio.h"

#include <QApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <benchmark/benchmark.h>
#include <sys/resource.h>

// From the start of a program to its painted main window, with 50 profiles: at most three times as
// long as for an empty window.

namespace {

class Painted : public QObject {
protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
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

// Of all programs that were started and have ended.
double processorSeconds()
{
    rusage used;
    ::getrusage(RUSAGE_CHILDREN, &used);
    const auto seconds = [](const timeval &time) { return time.tv_sec + time.tv_usec / 1e6; };
    return seconds(used.ru_utime) + seconds(used.ru_stime);
}

double costOf(const QString &studio)
{
    const double before = processorSeconds();
    if (QProcess::execute(QCoreApplication::applicationFilePath(), {startOption, studio}) != 0)
        qFatal("The program didn't start.");
    return processorSeconds() - before;
}

void startOfKestovan(benchmark::State &state)
{
    QTemporaryDir folder;
    {
        Studio studio(folder.path());
        studio.useResources(KESTOVAN_RESOURCES);
        furnish(studio);
        for (int i = 0; i < 50; ++i) {
            const QString name = "Person " + QString::number(i);
            studio.files.put("/Users/anna/Documents/Kestovan/Profiles/" + name + ".kestovan",
                             encode(profileOf(name, 200, i)));
        }
    }
    double empty = 1e9, kestovan = 1e9; // the best of each
    for (auto _ : state) {
        empty = std::min(empty, costOf({}));
        kestovan = std::min(kestovan, costOf(folder.path()));
        state.SetIterationTime(kestovan);
    }
    state.counters["ratio"] = kestovan / empty;
}
BENCHMARK(startOfKestovan)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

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
