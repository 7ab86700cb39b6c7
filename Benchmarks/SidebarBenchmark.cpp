/*
 * Builds a main window over 500 stored profiles and times what one press of the down key costs the
 * main thread. Desk sets everything up once and lets it settle, and arrowKey then finds the list,
 * selects Person 0 and posts one key per iteration. The time reported is the longest turn of the
 * event loop, not the sum of the turns.
 */
#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Layout/RowList.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Stall.h"
#include "Studio/Samples/PrefsSample.h"
#include "Studio/Studio.h"

#include <QKeyEvent>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// An arrow key in the sidebar of 500 profiles, with all that is drawn anew: stays below a frame,
// 16 ms.

namespace {

struct Desk {
    QTemporaryDir folder;
    Studio studio{folder.path()};
    std::unique_ptr<AppModel> app;
    // Declared after the model it refers to, so that it is destroyed before it.
    std::unique_ptr<MainWindow> window;

    Desk()
    {
        studio.useResources(KESTOVAN_RESOURCES);
        studio.files.put(ProTools::defaultPrefs(studio.places), PrefsSample().bytes(studio.mac));
        studio.proTools.install("2024.10.2");
        app = std::make_unique<AppModel>(studio.mac, Maps::bundled(studio.mac));
        app->prefs.reload();
        const SavedPreferences preferences = app->prefs.now()->current;
        for (int person = 0; person < 500; ++person) {
            const QString name = "Person " + QString::number(person);
            const QDateTime created = studio.clock.now().addDays(-person);
            studio.files.put(app->library.rigFolder() + '/' + name + ".kestovan",
                             encode(Profile::of(preferences, name, created)));
        }
        window = std::make_unique<MainWindow>(*app);
        window->show();
        app->library.refresh();
        settle();
    }
    void settle()
    {
        int turns = 0;
        // Turns count only while the background is idle, as && stops before them otherwise; the
        // sixth idle turn ends the wait.
        longestStall([&] { return !studio.background.busy() && ++turns > 5; });
    }
};

void arrowKey(benchmark::State &state)
{
    Desk desk;
    QWidget *profiles = nullptr;
    for (auto *list : desk.window->findChildren<QTreeView *>())
        if (list->accessibleName() == u"Profiles") profiles = list;
    if (!profiles) return state.SkipWithError("no sidebar");
    desk.app->library.select(desk.app->library.rigFolder() + "/Person 0.kestovan");
    desk.settle();
    for (auto _ : state) {
        int turns = 0;
        // The first call posts the key before any events are processed, so the first turn handles
        // it; three more turns take in what follows from it.
        state.SetIterationTime(longestStall([&] {
            if (!turns)
                QCoreApplication::postEvent(profiles,
                                            new QKeyEvent(QEvent::KeyPress, Qt::Key_Down, {}));
            return ++turns > 3;
        }));
    }
    const auto selected = desk.app->library.selectedFile().value_or(QString());
    if (selected.endsWith("Person 0.kestovan")) state.SkipWithError("the key changed nothing");
}
BENCHMARK(arrowKey)
    ->Name("sidebar/arrowKey")
    ->UseManualTime()
    ->Iterations(100)
    ->Unit(benchmark::kMillisecond);

} // namespace
