/*
 * Measures the main window's preferences page while profiles are chosen, a preference is ticked
 * and a draft is edited. Desk builds the whole app on a simulated studio: the files come first,
 * then the model that reads them, then the profiles derived from its preferences, and the window
 * last. Each benchmark makes one change per iteration and handles the events it causes,
 * alternating its input so that no iteration repeats the one before.
 */
#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Features/Profile/Ticks.h"
#include "KestovanApp/Model/Preferences/ProfileEdits.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Studio/Samples/PluginSamples.h"
#include "Studio/Samples/PrefsSample.h"

#include <QApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// 500 settings, 50 profiles, 2,000 plug-ins: each change with the redraw that follows stays under
// 16 ms.

namespace {

Maps manySettings(Mac &mac)
{
    Maps maps = Maps::bundled(mac);
    QList<Setting> &settings = maps.settings.settings;
    // A copy, since the list grows in the loop while the cycle has to stay within the original
    // entries. There must be at least one.
    const QList<Setting> shipped = settings;
    for (qsizetype i = 0; settings.size() < 510; ++i) {
        Setting copy = shipped[i % shipped.size()];
        // The running number keeps labels apart, also when the cycle comes round to the same
        // setting again.
        copy.label += " again " + QString::number(i);
        settings << copy;
    }
    return maps;
}

struct Desk {
    QTemporaryDir folder;
    Studio studio{folder.path()};
    std::unique_ptr<AppModel> app;
    std::unique_ptr<MainWindow> window;
    QStringList files;

    Desk()
    {
        studio.useResources(KESTOVAN_RESOURCES);
        const QString prefs = ProTools::defaultPrefs(studio.places);
        studio.files.makePath(ProTools::prefsFolder(studio.places));
        studio.files.create(prefs, PrefsSample().bytes(studio.mac));
        studio.proTools.install("2024.10.2");
        PluginSamples::installMany(studio.files, 2000);
        app = std::make_unique<AppModel>(studio.mac, manySettings(studio.mac));
        // The preferences must be read before putProfiles(), which derives each profile from them,
        // and the profiles must be written before the library is refreshed.
        app->prefs.reload();
        finish(app->prefs.reloadPluginCatalog());
        putProfiles();
        app->library.refresh();
        studio.runUntil([this] { return !studio.background.busy(); });
        app->signedIn.setKey("Person 0");
        window = std::make_unique<MainWindow>(*app);
        window->show();
        settle();
    }
    void finish(QCoro::Task<> task)
    {
        // Starts the task without waiting for it; the next line turns the studio until the
        // background is idle.
        app->run(std::move(task), "Benchmark");
        studio.runUntil([&] { return !studio.background.busy(); });
        settle();
    }
    static void settle()
    {
        for (int turn = 0; turn < 5; ++turn)
            QCoreApplication::processEvents();
    }
    // Every third value is another than Pro Tools'.
    void putProfiles()
    {
        const auto prefs = app->prefs.now();
        for (int person = 0; person < 50; ++person) {
            const QString name = "Person " + QString::number(person);
            Profile profile = Profile::of(prefs->current, name, studio.clock.now());
            // Counting from the person's number shifts the pattern: person 0 changes the 3rd and
            // 6th value, person 1 the 2nd and 5th. Neighbouring profiles so differ, and choosing
            // the next one has something to redraw.
            int number = person;
            for (const Setting &setting : prefs->engine->map().settings)
                for (const QStringList &value : setting.values)
                    if (++number % 3 == 0 && profile.settings.contains(setting.label))
                        profile.settings[setting.label].spans = value;
            files << app->library.rigFolder() + '/' + name + ".kestovan";
            ProfileFile::write(app->writer, files.last(), profile);
        }
    }
    void show(bool onlyDifferences)
    {
        app->showing.change([&](Page &page) { page.onlyDifferences = onlyDifferences; });
        settle();
    }
};

void choosingAProfile(benchmark::State &state)
{
    Desk desk;
    desk.show(state.range(0));
    int next = 0;
    for (auto _ : state) {
        // Starts with the second file and comes back to the first after the 50th, so no profile is
        // chosen twice in a row.
        desk.app->library.select(desk.files[++next % desk.files.size()]);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(choosingAProfile)
    ->Name("preferencesPage/choosingAProfile")
    ->ArgName("onlyDifferences")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(100)
    ->Unit(benchmark::kMillisecond);

void ticking(benchmark::State &state)
{
    Desk desk;
    desk.show(false);
    // Needs a selected profile with at least one suggested tick, as the first is taken unchecked.
    const QSet<QString> ticks =
        desk.app->prefs.suggestedTicks(desk.app->library.selectedProfile()->profile);
    const QString label = *ticks.begin();
    bool on = false;
    for (auto _ : state) {
        // exchange() passes the old value, so the first round takes the suggested tick away and
        // the second sets it again.
        tickPreference(*desk.app, label, std::exchange(on, !on));
        QCoreApplication::processEvents();
    }
}
BENCHMARK(ticking)->Name("preferencesPage/ticking")->Iterations(100)->Unit(benchmark::kMillisecond);

void editing(benchmark::State &state)
{
    Desk desk;
    desk.show(false);
    // The file is that of Person 0, whose key Desk has signed in; without an open draft there is
    // nothing to measure.
    desk.app->draft.beginEditing(*desk.app->library.at(desk.files[0]));
    if (!desk.app->draft.editing()) return state.SkipWithError("It is locked.");
    const auto compare = desk.app->prefs.compare();
    const Setting setting = *compare->map().setting("Display / Basics / Draw Grids in Edit Window");
    bool on = false;
    for (auto _ : state) {
        on = !on;
        desk.app->draft.change([&](Profile &draft) {
            ProfileEdits::setChoice(draft, *compare, setting, on ? "on" : "off");
        });
        QCoreApplication::processEvents();
    }
    // Drops the draft, so that none is open when the desk is taken down.
    desk.app->draft.cancelEditing();
}
BENCHMARK(editing)->Name("preferencesPage/editing")->Iterations(100)->Unit(benchmark::kMillisecond);

} // namespace
