#include "KestovanApp/Model/Finder/FinderControl.h"
#include "Fixtures/TestStudio.h"

using namespace std::chrono_literals;
using Windows = QList<QStringList>; // the folders of each one's tabs, the shown one marked

class FinderControlTest : public QObject {
    Q_OBJECT

    struct Finder : TestStudio {
        Finder()
        {
            for (const QString &name : {"Takes", "Mixes", "Stems"})
                files.makePath(home + name);
        }
        const QString home = "/Users/anna/";
        Scope scope;
        Reachability reachability{mac};
        FinderControl control{mac, reachability};

        FinderControl::Result apply(const FinderLayout &layout)
        {
            return await(control.apply(scope, layout));
        }
        FinderLayout capture() { return await(control.capture(scope)); }
        Windows windows()
        {
            clock.advance(1s);
            runUntil([&] { return !background.busy(); });
            QCoreApplication::processEvents();
            Windows all;
            for (const auto &window : finder.windows()) {
                QStringList tabs;
                for (const auto &tab : window.tabs)
                    tabs << tab.name({}) + (tabs.size() == window.shown ? "*" : "");
                all << tabs;
            }
            return all;
        }
    };

    static FinderWindowSpec window(const QString &path, const QStringList &tabs = {}, int shown = 0)
    {
        FinderWindowSpec window;
        window.path = path;
        if (!tabs.isEmpty()) {
            window.tabs = tabs;
            window.selectedTab = shown;
        }
        return window;
    }

private Q_SLOTS:
    void whatWasCapturedComesBack()
    {
        Finder studio;
        auto &finder = studio.finder;
        studio.screens.screens = {{{0, 0, 1440, 900}, {0, 0, 1440, 875}},
                                  {{1440, 0, 1000, 800}, {1440, 0, 1000, 800}}};
        finder.open("/Users/anna/Takes", {720, 25, 720, 875});
        finder.openTab("/Users/anna/Mixes");
        finder.openTab("/Users/anna/Stems");
        finder.show(finder.windows().first().tabs[1].id);
        finder.setView(finder.windows().first().tabs[1].id, "flow view");
        finder.open("/Users/anna", {1500, 200, 300, 300});

        const FinderLayout layout = studio.capture();
        QCOMPARE(layout.windows.size(), 2);
        const FinderWindowSpec &takes = layout.windows[0], &home = layout.windows[1];
        QCOMPARE(takes.path, "~/Takes");
        QCOMPARE(takes.tabs, (QStringList{"~/Mixes", "~/Stems"}));
        QCOMPARE(takes.selectedTab, 1);
        QCOMPARE(takes.view, "gallery");
        QCOMPARE(takes.place()->name, "Right Half");
        QCOMPARE(home.path, "~");
        QCOMPARE(home.screen, 1);
        QVERIFY(!home.tabs && !home.place());

        const Windows before = studio.windows();
        const auto places = [&] {
            return std::pair(finder.windows()[0].bounds, finder.windows()[1].bounds);
        };
        const auto placed = places();
        for (const auto &one : finder.windows())
            for (const auto &tab : one.tabs)
                finder.close(tab.id);
        studio.proTools.install("2024.10");
        studio.proTools.start();
        studio.runUntil([&] { return studio.proTools.isRunning(); });
        QCOMPARE(studio.apply(layout).arranged, (QStringList{"Takes + 2 tabs", "~"}));
        QCOMPARE(studio.windows(), before);
        QCOMPARE(places(), placed);
        QCOMPARE(studio.workspace.frontmost()->pid, studio.proTools.pid());

        // Once more, after a person moved one: nothing is opened twice.
        finder.place(finder.windows().first().tabs[0].id, {0, 0, 10, 10});
        studio.apply(layout);
        QCOMPARE(studio.windows().size(), 2);
        QCOMPARE(places(), placed);
    }

    // As "Audio Files" is in every session.
    void foldersOfOneNameStayApart()
    {
        Finder studio;
        for (const QString &song : {"One", "Two", "Three"})
            studio.files.makePath("/Users/anna/" + song + "/Audio Files");
        const auto folder = [](const QString &song) {
            return "/Users/anna/" + song + "/Audio Files";
        };
        studio.finder.open(folder("One"));
        studio.finder.openTab(folder("Two"));
        studio.finder.openTab(folder("Three"));
        studio.finder.show(studio.finder.windows().first().tabs[1].id);

        const FinderLayout layout = studio.capture();
        QCOMPARE(layout.windows.first().allPaths(),
                 (QStringList{"~/One/Audio Files", "~/Two/Audio Files", "~/Three/Audio Files"}));
        QCOMPARE(layout.windows.first().selectedTab, 1);
        studio.apply(layout);
        QCOMPARE(studio.windows().size(), 1);
    }

    void aProfileOpensNoMoreThanADeskHolds()
    {
        Finder studio;
        FinderLayout layout;
        layout.windows = {window("~/Takes", QStringList(800, "~/Mixes"))};
        for (int i = 0; i < 110; ++i)
            layout.windows << window("~/Stems");
        const auto result = studio.apply(layout);
        QCOMPARE(result.arranged.size(), FinderControl::mostFolders);
        QCOMPARE(result.leftOut, 11);
    }

    void othersCloseAndWhatIsMissingIsNamed()
    {
        Finder studio;
        studio.finder.open("/Users/anna/Stems");
        studio.finder.openTab("/Users/anna/Takes");
        studio.finder.open("/Users/anna/Mixes");
        FinderLayout layout;
        layout.closeOthers = true;
        layout.windows = {window("/Volumes/GONE/Drums", {"~/Takes"}),
                          window("~/Mixes", {"/Volumes/GONE/Bass", "~/Takes"}, 5)};
        layout.windows[1].screen = 2147483647;
        const auto result = studio.apply(layout);
        QCOMPARE(result.arranged, QStringList{"Mixes + 2 tabs"});
        QCOMPARE(result.missing, (QStringList{"Drums + 1 tab", "Bass"}));
        QCOMPARE(result.closed, 2);
        QCOMPARE(studio.windows(), (Windows{{"Mixes", "Takes*"}}));

        layout.windows.clear();
        QCOMPARE(studio.apply(layout).closed, 1);
        QVERIFY(studio.windows().isEmpty());
    }

    void foldersOfAnyName()
    {
        Finder studio;
        const QStringList names{"Say \"hi\"", "back\\slash", "Café ütf", "it's 100% {R&B}"};
        FinderLayout layout;
        for (const QString &name : names) {
            studio.files.makePath("/Users/anna/" + name);
            layout.windows << window("~/" + name, {"~/Takes"});
        }
        QVERIFY(!studio.apply(layout).error);
        const FinderLayout open = studio.capture();
        for (int i = 0; i < names.size(); ++i)
            QCOMPARE(open.windows[i].path, "~/" + names[i]);
    }

    void withoutItsHelpTabsAreWindows_data()
    {
        QTest::addColumn<std::function<void(Finder &)>>("lacking");
        QTest::addColumn<Windows>("windows");
        using Lacking = std::function<void(Finder &)>;
        const Windows apart{{"Stems*"}, {"Mixes*"}, {"Takes*"}};
        const Windows together{{"Takes", "Mixes*", "Stems"}};
        QTest::newRow("no access to controls")
            << Lacking([](Finder &studio) { studio.accessibility.trust = false; }) << apart;
        QTest::newRow("no tabs") << Lacking([](Finder &studio) {
            studio.finder.opensNoTabs = true;
        }) << Windows{{"Stems*"}, {"Takes*"}, {"Mixes*"}};
        QTest::newRow("a menu in another language")
            << Lacking([](Finder &studio) { studio.finder.newTabTitle = "Neuer Tab"; }) << together;
    }
    void withoutItsHelpTabsAreWindows()
    {
        QFETCH(std::function<void(Finder &)>, lacking);
        Finder studio;
        lacking(studio);
        FinderLayout layout;
        layout.windows = {window("~/Takes", {"~/Mixes", "~/Stems"}, 1)};
        QVERIFY(!studio.apply(layout).error);
        QTEST(studio.windows(), "windows");
        if (studio.finder.opensNoTabs) return;
        const qsizetype count = studio.windows().size();
        studio.apply(layout);
        QCOMPARE(studio.windows().size(), count);
    }

    void refusalsAreTold()
    {
        Finder studio;
        studio.finder.open({});
        QCOMPARE(failureOf([&] { studio.capture(); }),
                 "Finder couldn't say where its windows are: Finder got an error: Can’t make "
                 "target of Finder window into type alias.");
        const QString refused = "Kestovan isn't allowed to control Finder. Turn it on in System "
                                "Settings › Privacy & Security › Automation › Kestovan › Finder.";
        for (const int error : {-1743, -1744}) {
            studio.finder.refusesScripts = error;
            QCOMPARE(failureOf([&] { studio.capture(); }), refused);
            FinderLayout layout;
            layout.closeOthers = true;
            QCOMPARE(studio.apply(layout).error, refused);
            layout.windows = {window("~/Takes")};
            QCOMPARE(studio.apply(layout).error, refused);
        }
        studio.screens.screens.clear();
        QCOMPARE(studio.apply({}).error, "No screen found.");
    }

    void positionsFollowWhatIsOpen()
    {
        Finder studio;
        studio.finder.open("/Users/anna/Takes", {0, 25, 1280, 1415});
        FinderLayout layout;
        layout.windows = {window("~/Mixes"), window("~/takes", {"~/Stems"}, 1)};
        layout.windows[1].view = "list";
        layout.windows[1].screen = 1;
        const auto updated = studio.await(studio.control.updatePositions(studio.scope, layout));
        QCOMPARE(updated.count, 1);
        QCOMPARE(updated.layout.windows[0], layout.windows[0]);
        QCOMPARE(updated.layout.windows[1].screen, 0);
        QCOMPARE(updated.layout.windows[1].place()->name, "Left Half");
        QCOMPARE(updated.layout.windows[1].tabs, layout.windows[1].tabs);
        QCOMPARE(updated.layout.windows[1].view, "icon");
    }

    void windowsOfOneFolderKeepTheirOwnPlaces()
    {
        Finder studio;
        FinderLayout layout;
        layout.windows = {window("~/Takes"), window("~/Takes"), window("~/Takes")};
        layout.windows[2].put(FinderWindowSpec::places[0]);
        studio.finder.open("/Users/anna/Takes", {0, 25, 1280, 1415});
        studio.finder.open("/Users/anna/Takes", {1280, 25, 1280, 1415});
        const auto updated = studio.await(studio.control.updatePositions(studio.scope, layout));
        QCOMPARE(updated.count, 2);
        QStringList places;
        for (const FinderWindowSpec &window : updated.layout.windows)
            places << window.place()->name;
        QCOMPARE(places, (QStringList{"Left Half", "Right Half", "Top Left"}));
    }

    void placesOnScreens()
    {
        const QList<QRectF> areas =
            FinderPlaces::usableAreas({{{0, 0, 1440, 900}, {0, 0, 1440, 875}},
                                       {{1440, 100, 1000, 800}, {1440, 100, 1000, 800}},
                                       {{-1000, 0, 1000, 900}, {-1000, 50, 1000, 850}}});
        QCOMPARE(areas,
                 (QList<QRectF>{{0, 25, 1440, 875}, {-1000, 0, 1000, 850}, {1440, 0, 1000, 800}}));
        FinderWindowSpec right = window("~");
        right.put({"", 0.5, 0, 0.5, 1});
        QCOMPARE(FinderPlaces::bounds(right, areas), QRect(720, 25, 720, 875));
        right.screen = 9;
        QCOMPARE(FinderPlaces::bounds(right, areas), QRect(720, 25, 720, 875));

        struct Case {
            QRectF bounds;
            int screen;
            QRectF parts;
        };
        const QList<Case> cases{
            {{0, 25, 720, 875}, 0, {0, 0, 0.5, 1}},
            {{40, 50, 700, 860}, 0, {0, 0, 0.5, 1}},             // near a usual place
            {{144, 112.5, 576, 437.5}, 0, {0.1, 0.1, 0.4, 0.5}}, // not near
            {{-100, 25, 3000, 400}, 0, {0, 0, 1, 400 / 875.0}},  // wider than it
            {{5000, 5000, 144, 175}, 0, {0.9, 0.8, 0.1, 0.2}},   // on none
            {{-900, 85, 300, 170}, 1, {0.1, 0.1, 0.3, 0.2}},
        };
        for (const Case &one : cases) {
            FinderWindowSpec taken;
            FinderPlaces::take(taken, one.bounds, areas);
            QCOMPARE(taken.screen, one.screen);
            QCOMPARE(QRectF(taken.x, taken.y, taken.width, taken.height), one.parts);
        }

        const auto spot = [](const QList<FinderWindowSpec> &windows) {
            const auto place = FinderPlaces::freeSpot(windows);
            return QRectF(place.x, place.y, place.width, place.height);
        };
        QCOMPARE(spot({}), QRectF(0, 0, 0.4, 0.45));
        FinderWindowSpec left;
        left.put({"", 0, 0, 0.5, 1});
        QCOMPARE(spot({left}), QRectF(0.5, 0, 0.4, 0.45));
        left.screen = 1;
        QCOMPARE(spot({left}), QRectF(0, 0, 0.4, 0.45));
    }

    void readsWhatTheScriptTells()
    {
        const auto found = FinderTabs::parse("12\t/A/\t1,2,3,4\tFlow View\tA\tB\n"
                                             "#\tno\talias\n"
                                             "x\t/A/\t1,2,3,4\t\tA\n"
                                             "13\t/A/\t1,2,3\t\tA\n"
                                             "14\t/\t 1, 2,3,4\t\tDisk\n");
        QCOMPARE(found.failures, QStringList{"no alias"});
        QCOMPARE(found.tabs, (QList<FinderTabs::Tab>{{12, "A\tB", "/A/", {1, 2, 2, 2}, "gallery"},
                                                     {14, "Disk", "/", {1, 2, 2, 2}, {}}}));
    }
};

QTEST_GUILESS_MAIN(FinderControlTest)
#include "FinderControlTest.moc"
