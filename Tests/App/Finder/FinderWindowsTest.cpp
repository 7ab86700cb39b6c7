#include "KestovanApp/Model/Finder/FinderWindows.h"
#include "App/Profiles/LibraryDesk.h"

using namespace std::chrono_literals;

class FinderWindowsTest : public QObject {
    Q_OBJECT

    struct Desk : LibraryDesk {
        FinderWindows windows{common, library};

        Desk()
        {
            for (const QString &name : {"Takes", "Mixes", "Stems"})
                studio.files.makePath("/Users/anna/" + name);
            put(rig, named("Anna"));
            refresh();
            signedIn.setKey("Anna");
        }
        StoredProfile anna() const { return stored("Anna"); }
        FinderLayout layout() const { return onDisk(anna().file).finder.value_or(FinderLayout()); }
        Profile with(const FinderLayout &layout) const
        {
            Profile profile = anna().profile;
            profile.finder = layout;
            return profile;
        }
        Saved save(const FinderLayout &layout)
        {
            return studio.await(
                windows.changeFinderLayout(anna(), [&](FinderLayout &now) { now = layout; }));
        }
        QString arrange(const FinderLayout &layout, bool quiet = false, bool onLoad = false)
        {
            return studio.await(windows.arrangeFinder(with(layout), quiet, onLoad)).text;
        }
    };

    static FinderWindowSpec window(const QString &path)
    {
        FinderWindowSpec window;
        window.path = path;
        return window;
    }

private Q_SLOTS:
    void tellsWhatWasArranged()
    {
        Desk desk;
        for (const QString &name : {"Stems", "Mixes"})
            desk.studio.finder.open("/Users/anna/" + name);
        FinderLayout layout{{window("~/Takes"), window("/Volumes/GONE/Drums")}, true, false};
        QCOMPARE(desk.arrange(layout, true, true), "");
        QCOMPARE(desk.studio.finder.windows().size(), 2);

        const QString text =
            "Arranged 1 Finder window for “Anna”, closed 2 others - not found: Drums";
        QCOMPARE(desk.arrange(layout, true), text);
        QCOMPARE(desk.messages.sessionStatus(), text);
        QVERIFY(desk.studio.notifications.posted.isEmpty());
        desk.arrange(layout);
        QCOMPARE(desk.studio.notifications.posted.last().body, "Drums - is the drive connected?");
        QCOMPARE(desk.arrange({{}, true}), "Closed 1 Finder window for “Anna”");

        desk.studio.finder.refusesScripts = Scripts::refused;
        desk.arrange(layout);
        QCOMPARE(desk.studio.dialogs.asked.last().title, "Couldn't arrange Finder windows");
    }

    void twoRequestsDoubleNothing()
    {
        Desk desk;
        FinderWindowSpec takes = window("~/Takes");
        takes.tabs = QStringList{"~/Mixes", "~/Stems"};
        const Profile profile = desk.with({{takes, window("~")}});
        const Profile other = desk.with({{window("~/Documents"), takes}});
        std::vector<QCoro::Task<Outcome>> tasks;
        for (const Profile &one : {profile, profile, other, profile})
            tasks.push_back(desk.windows.arrangeFinder(one, true, true));
        desk.studio.runUntil([&] {
            return std::ranges::all_of(tasks, [](const auto &task) { return task.isReady(); });
        });
        QStringList open;
        for (const auto &one : desk.studio.finder.windows())
            for (const auto &tab : one.tabs)
                open << tab.name({});
        open.sort();
        QCOMPARE(open, (QStringList{"Documents", "Mixes", "Stems", "Takes", "anna"}));
    }

    void endsWithItsOwner()
    {
        Desk desk;
        auto windows = std::make_unique<FinderWindows>(desk.common, desk.library);
        FinderWindowSpec takes = window("~/Takes");
        takes.tabs = QStringList{"~/Mixes"};
        std::vector<QCoro::Task<Outcome>> tasks;
        for (const FinderLayout &layout :
             {FinderLayout{{takes}}, FinderLayout{{window("~/Mixes")}}, FinderLayout{{}, true}})
            tasks.push_back(windows->arrangeFinder(desk.with(layout), true, true));
        desk.studio.runUntil([&] { return !desk.studio.finder.windows().isEmpty(); });
        windows.reset();
        desk.studio.clock.advance(1min);
        for (const auto &task : tasks)
            QVERIFY(task.isReady());
        QCOMPARE(desk.studio.finder.windows().size(), 1);
    }

    void keepsWhatIsOpen()
    {
        Desk desk;
        const auto capture = [&] {
            desk.studio.await(desk.windows.captureFinderLayout(desk.anna()));
        };
        capture();
        QCOMPARE(desk.messages.alert()->title, "No Finder windows are open");
        QVERIFY(desk.save({{window("~/Mixes")}, true, false}));

        const int id = desk.studio.finder.open("/Users/anna/Takes", {0, 25, 1280, 1415});
        capture();
        QCOMPARE(desk.messages.sessionStatus(), "Saved 1 Finder window into the profile");
        QCOMPARE(desk.layout().summary(), "Takes left half");
        QVERIFY(desk.layout().closeOthers && !desk.layout().openOnLoad);

        desk.studio.finder.place(id, {1280, 25, 1280, 1415});
        desk.studio.await(desk.windows.updateFinderPositions(desk.anna()));
        QCOMPARE(desk.messages.sessionStatus(), "Updated the positions of 1 Finder window");
        QCOMPARE(desk.layout().summary(), "Takes right half");

        desk.signedIn.setKey({});
        capture();
        QCOMPARE(desk.studio.dialogs.asked.last().title, "“Anna” is locked");
        desk.signedIn.setKey("Anna");
        QVERIFY(desk.save({}));
        QVERIFY(!desk.onDisk(desk.anna().file).finder);
    }

    // The second comes while the first is still being saved.
    void addsEachOfTwoFolders()
    {
        Desk desk;
        const StoredProfile anna = desk.anna();
        const auto takes = desk.windows.addFinderFolders(anna, {"/Users/anna/Takes"}),
                   mixes = desk.windows.addFinderFolders(anna, {"/Users/anna/Mixes"});
        desk.studio.runUntil([&] { return takes.isReady() && mixes.isReady(); });
        QCOMPARE(desk.layout().windows.size(), 2);
    }

    void updatesPositionsBesideAnotherChange()
    {
        Desk desk;
        QVERIFY(desk.save({{window("~/Takes")}}));
        desk.studio.finder.open("/Users/anna/Takes", {1280, 25, 1280, 1415});
        const StoredProfile anna = desk.anna();
        const auto close = [](FinderLayout &layout) { layout.closeOthers = true; };
        const auto closing = desk.windows.changeFinderLayout(anna, close);
        const auto updating = desk.windows.updateFinderPositions(anna);
        desk.studio.runUntil([&] { return closing.isReady() && updating.isReady(); });
        QCOMPARE(desk.layout().summary(), "Takes right half");
    }

    void addsFoldersBesideEachOther()
    {
        Desk desk;
        desk.studio.dialogs.openAnswers = {{"/Users/anna/Takes", "/Users/anna/Mixes"}};
        desk.studio.await(desk.windows.chooseFinderFolders(desk.anna()));
        QCOMPARE(desk.messages.sessionStatus(),
                 "Move and resize them in Finder, then choose Update Positions");
        const auto stored = desk.layout().windows;
        QCOMPARE(stored[0].path, "~/Takes");
        QCOMPARE(stored[1].x, 0.4);
        QCOMPARE(desk.studio.finder.windows()[0].bounds, QRect(1024, 25, 1024, 636));
    }
};

QTEST_GUILESS_MAIN(FinderWindowsTest)
#include "FinderWindowsTest.moc"
