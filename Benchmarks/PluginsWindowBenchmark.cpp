/*
 * Measures a plug-ins window filled from 30 rigs while someone types, sorts and filters, and while
 * one rig's list changes. putRigs() writes the rigs into the studio's documents folder, and Desk
 * shows the window and waits until they are loaded, so that loading isn't measured. The first
 * three time whole iterations; rigChanges reports just the longest stall, as its reading runs in
 * the background.
 */
#include "KestovanApp/Features/Plugins/PluginsWindow.h"
#include "KestovanApp/Layout/RowList.h"
#include "KestovanApp/Model/AppModel.h"
#include "Stall.h"
#include "Studio/Studio.h"

#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTabBar>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

// 30 rigs of 3,000 plug-ins each, of which most rigs have most, in versions of their own.
void putRigs(Studio &studio)
{
    const QString folder = AppName(studio.mac).documentsFolder();
    for (int r = 0; r < 30; ++r) {
        RigInventory rig{.id = "RIG-" + QString::number(r),
                         .name = "Studio " + QString::number(r),
                         .updated = wholeSeconds(studio.clock.now()),
                         .macOS = "15.3.0"};
        for (int i = 0; i < 3000; ++i) {
            // Each rig starts 30 numbers after the one before, so neighbours share 2,970 of their
            // 3,000 plug-ins.
            const int number = i + r * 30;
            // Scatters the names, so that they aren't sorted already: 1 gives 7919 and 2 gives
            // 5831. As 10007 is prime and numbers end at 3869, no two of them get the same name.
            const QString name = "Plug-in " + QString::number(number * 7919 % 10007);
            const QString maker = "Maker " + QString::number(number % 40);
            rig.plugins << RigPlugin{.key = "aax:" + maker + '.' + name,
                                     .name = name,
                                     .manufacturer = maker,
                                     .version = "2." + QString::number((number + r) % 5) + ".1",
                                     .file = name + ".aaxplugin",
                                     .archs = {"x86_64", "arm64"},
                                     .unused = number % 17 == r,
                                     .inCache = true};
        }
        RigsPackage::in(studio.mac, folder).write(rig);
    }
}

struct Desk {
    QTemporaryDir folder;
    Studio studio{folder.path()};
    AppModel app{studio.mac, {}};
    PluginsWindow window{app, app.rigs};

    Desk()
    {
        putRigs(studio);
        window.show();
        // Handling events may start more background work, and its results need events again, so
        // both take turns.
        for (int turn = 0; turn < 5; ++turn) {
            studio.runUntil([&] { return !studio.background.busy(); });
            QCoreApplication::processEvents();
        }
    }
};

// Each with the redraw that follows; stays under 16 ms.
void typing(benchmark::State &state)
{
    Desk desk;
    desk.window.findChild<QTabBar *>()->setCurrentIndex(int(PluginFilter::All));
    QCoreApplication::processEvents();
    auto *search = desk.window.findChild<QLineEdit *>();
    bool types = false;
    for (auto _ : state) {
        // The field alternates between "4" and empty, so each key changes the search and the text
        // never grows.
        types = !types;
        QKeyEvent key(QEvent::KeyPress, types ? Qt::Key_4 : Qt::Key_Backspace, {},
                      types ? "4" : "");
        QCoreApplication::sendEvent(search, &key);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(typing)->Name("pluginsWindow/typing")->Iterations(100)->Unit(benchmark::kMillisecond);

void sorting(benchmark::State &state)
{
    Desk desk;
    QHeaderView *header = desk.window.findChild<QTreeView *>()->header();
    for (auto _ : state) {
        // Turning the order round each time makes every iteration sort anew, also when the column
        // stays the same.
        const bool up = header->sortIndicatorOrder() == Qt::AscendingOrder;
        header->setSortIndicator(int(state.range(0)),
                                 up ? Qt::DescendingOrder : Qt::AscendingOrder);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(sorting)
    ->Name("pluginsWindow/sorting")
    ->ArgName("column")
    ->Arg(0)
    ->Arg(1)
    ->Arg(5)
    ->Iterations(100)
    ->Unit(benchmark::kMillisecond);

void filtering(benchmark::State &state)
{
    Desk desk;
    auto *filters = desk.window.findChild<QTabBar *>();
    for (auto _ : state) {
        // Never the tab that is already current, as choosing that one would change nothing.
        filters->setCurrentIndex(filters->currentIndex() == 2 ? 0 : 2);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(filtering)
    ->Name("pluginsWindow/filtering")
    ->Iterations(100)
    ->Unit(benchmark::kMillisecond);

// Another Mac has one more plug-in, and its list is read anew.
void rigChanges(benchmark::State &state)
{
    Desk desk;
    auto package = RigsPackage::in(desk.studio.mac, AppName(desk.studio.mac).documentsFolder());
    RigInventory rig = desk.app.rigs.now().table->rigs().first();
    for (auto _ : state) {
        RigPlugin more = rig.plugins.last();
        // One more plus sign than the last plug-in's key, so the key is new in every round.
        more.key += '+';
        rig.plugins << more;
        package.write(rig, true);
        // A weak pointer doesn't keep the old table alive, so freeing it can fall within the
        // measured time. Once it is freed, lock() gives null, which differs from the new table as
        // well.
        const std::weak_ptr<const RigTable> before = desk.app.rigs.now().table;
        desk.app.rigs.reloadRigs();
        state.SetIterationTime(longestStall([&] {
            return before.lock() != desk.app.rigs.now().table && !desk.studio.background.busy();
        }));
    }
}
BENCHMARK(rigChanges)
    ->Name("pluginsWindow/rigChanges")
    ->UseManualTime()
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond);

} // namespace
