#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Features/Profile/Ticks.h"
#include "KestovanApp/Layout/Style.h"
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
    const QList<Setting> shipped = settings;
    for (qsizetype i = 0; settings.size() < 510; ++i) {
        Setting copy = shipped[i % shipped.size()];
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

Desk &desk()
{
    static int count = 1;
    static char name[] = "benchmarks", *arguments[] = {name, nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static QApplication *application = qApp ? nullptr : new QApplication(count, arguments);
    static const bool styled = (QApplication::setStyle(new Style), true);
    benchmark::DoNotOptimize(application);
    benchmark::DoNotOptimize(styled);
    static Desk desk;
    return desk;
}

void choosingAProfile(benchmark::State &state)
{
    Desk &all = desk();
    all.show(state.range(0));
    int next = 0;
    for (auto _ : state) {
        all.app->library.select(all.files[++next % all.files.size()]);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(choosingAProfile)
    ->Name("preferencesPage/choosingAProfile")
    ->ArgName("onlyDifferences")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond);

void ticking(benchmark::State &state)
{
    Desk &all = desk();
    all.show(false);
    const QSet<QString> ticks =
        all.app->prefs.suggestedTicks(all.app->library.selectedProfile()->profile);
    const QString label = *ticks.begin();
    bool on = false;
    for (auto _ : state) {
        tickPreference(*all.app, label, std::exchange(on, !on));
        QCoreApplication::processEvents();
    }
}
BENCHMARK(ticking)->Name("preferencesPage/ticking")->Unit(benchmark::kMillisecond);

void editing(benchmark::State &state)
{
    Desk &all = desk();
    all.show(false);
    all.app->draft.beginEditing(*all.app->library.at(all.files[0]));
    if (!all.app->draft.editing()) return state.SkipWithError("It is locked.");
    const auto compare = all.app->prefs.compare();
    const Setting setting = *compare->map().setting("Display / Basics / Draw Grids in Edit Window");
    bool on = false;
    for (auto _ : state) {
        on = !on;
        all.app->draft.change([&](Profile &draft) {
            ProfileEdits::setChoice(draft, *compare, setting, on ? "on" : "off");
        });
        QCoreApplication::processEvents();
    }
    all.app->draft.cancelEditing();
}
BENCHMARK(editing)->Name("preferencesPage/editing")->Unit(benchmark::kMillisecond);

} // namespace
