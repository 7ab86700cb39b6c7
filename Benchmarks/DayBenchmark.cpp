/*
 * Takes an app in a simulated studio through a day's events and reports the longest single hold of
 * the main thread for each kind. Day prepares files, model and windows once; its during() does one
 * piece of work and then turns the event loop and the studio's clock until 40 seconds of that
 * clock have passed. The results are in the counters, not in the iteration time.
 */
#include "KestovanApp/App/MenuBar.h"
#include "KestovanApp/App/Windows.h"
#include "KestovanApp/Features/Main/ProfileMenu.h"
#include "KestovanApp/Layout/Menus.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Stall.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/Samples/SessionSample.h"

#include <QApplication>
#include <QPushButton>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

// What a day brings, beside 500 people's profiles and a drive with a differing copy of each. Told
// is how many milliseconds the main thread was held at once, at worst, with all that is drawn:
// stays below a frame, 16 ms.

namespace {

class Day {
public:
    explicit Day(benchmark::State &state) : m_state(state)
    {
        studio.useResources(KESTOVAN_RESOURCES);
        furnish(studio);
        // Shorter than the 40 seconds that during() lets pass, so that it falls within the step
        // that quits.
        studio.proTools.writesAfterEnd = 3s;
        app = std::make_unique<AppModel>(studio.mac, Maps::bundled(studio.mac));
        // putPerson() starts from the current preferences, so they must be read before it.
        app->prefs.reload();
        for (int person = 0; person < 500; ++person)
            putPerson(person);
        windows = std::make_unique<Windows>(*app);
        menuBar = std::make_unique<MenuBar>(*app);
        menuBar->show();
        windows->open(Window::Main);
        during("start", [this] { app->start(); });
    }
    // With all that follows from it.
    template <class Work>
    void during(const char *what, Work work)
    {
        double longest = 0;
        // Each turn is timed alone and only the longest is kept: turns of 3, 12 and 5 ms count as
        // 12, not 20.
        const auto turn = [&longest](const auto &step) {
            longest = std::max(longest, mainThreadSeconds(step));
        };
        turn(work);
        bool over = false;
        const Subscription end = studio.clock.after(40s, [&over] { over = true; });
        while (!over) {
            turn([] { QCoreApplication::processEvents(); });
            // The clock moves on only while nothing runs in the background, so simulated time
            // doesn't overtake that work.
            if (!studio.background.busy()) turn([this] { studio.clock.step(); });
        }
        double &told = m_state.counters[what].value;
        // A name used for several steps keeps the worst of them, in milliseconds: all ten "choose"
        // steps share one counter.
        told = std::max(told, longest * 1000);
    }

    QString file(int person) const { return app->library.rigFolder() + fileName(person); }
    static QString name(int person) { return "Person " + QString::number(person); }
    static QString session(int person) { return "/Users/anna/Documents/" + name(person) + ".ptx"; }

private:
    static QString fileName(int person) { return u'/' + name(person) + ".kestovan"; }
    void putPerson(int person)
    {
        const auto prefs = app->prefs.now();
        Profile profile =
            Profile::of(prefs->current, name(person), studio.clock.now().addDays(-person));
        // Every 30th value replaces a profile's own, counted from the person's number: the 30th,
        // 60th and so on for person 0, the 29th and 59th for person 1. The check for the label
        // keeps settings from being added.
        int number = person;
        for (const Setting &setting : prefs->engine->map().settings)
            for (const QStringList &value : setting.values)
                if (++number % 30 == 0 && profile.settings.contains(setting.label))
                    profile.settings[setting.label].spans = value;
        studio.files.put(file(person), encode(profile));
        // Changed after the first file is written, so the copy on the drive differs from it in
        // this alone.
        profile.proToolsVersion = "2026.3";
        studio.files.put("/Volumes/TRAVEL/Profiles" + fileName(person), encode(profile));
        if (person < 3)
            studio.files.put(
                session(person),
                SessionSample::make({.memoryLocations = {SessionFile::marker(name(person))}}));
    }

    QTemporaryDir m_folder;
    benchmark::State &m_state;

public:
    // Declared below m_folder because members are built in this order and the studio needs the
    // folder's path.
    Studio studio{m_folder.path()};
    std::unique_ptr<AppModel> app;
    std::unique_ptr<Windows> windows;
    std::unique_ptr<MenuBar> menuBar;
};

void day(benchmark::State &state)
{
    Day day(state);
    AppModel &app = *day.app;
    StudioProTools &proTools = day.studio.proTools;
    const auto page = [&](const char *what, const std::function<void(Page &)> &change) {
        day.during(what, [&] { app.showing.change(change); });
    };
    for (auto _ : state) {
        for (const bool onlyDifferences : {true, false}) {
            page("filter", [&](Page &page) { page.onlyDifferences = onlyDifferences; });
            for (int person = 0; person < 5; ++person)
                day.during("choose", [&] { app.library.select(day.file(person)); });
        }
        for (const int tab : {1, 2, 3, 0})
            page("tab", [&](Page &page) { page.tab = DetailTab(tab); });
        // The last entry empties the search again, so that the later steps don't run on a filtered
        // page.
        for (const char *typed : {"e", "ed", "edi", ""})
            page("search", [&](Page &page) { page.search = typed; });
        day.during("profileMenu", [&] {
            openMenu(day.windows->at(Window::Main), {}, profileMenu(app, day.file(1)));
        });
        day.during("statusMenu", [&] { day.menuBar->findChild<QPushButton *>()->click(); });
        // Both menus have to be gone before the next step. Closing one may leave another active,
        // hence the loop.
        while (QWidget *menu = QApplication::activePopupWidget())
            menu->close();
        day.during("proTools", [&] { proTools.start(); });
        // Only persons 0 to 2 have a session file, so this bound goes with the one in putPerson().
        for (int person = 0; person < 3; ++person)
            day.during("session", [&] { proTools.openSession(Day::session(person)); });
        day.during("quit", [&] { proTools.quit(); });
        day.during("driveGoes", [&] { day.studio.workspace.eject("TRAVEL"); });
        day.during("driveComes", [&] { day.studio.workspace.mount("TRAVEL"); });
        day.during("return", [&] { day.studio.application.becameActive.notify(); });
    }
}
BENCHMARK(day)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
