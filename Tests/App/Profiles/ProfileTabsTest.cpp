/*
 * Builds the Finder, EuControl and info pages as plain data and runs the actions found in them,
 * with no window at all. Desk writes a profile to a simulated disk, has the library read it and
 * makes each page from the app's state when asked. A page is a snapshot: after a change a test
 * asks for a new one, or keeps the old one to see that its actions still hit the right window.
 * Results are read from the saved file, the page's status line or the simulated Finder and
 * EuControl.
 */
#include "App/GroupParts.h"
#include "App/Profiles/ReadAnew.h"
#include "Fixtures/TestStudio.h"
#include "KestovanApp/Features/Profile/EuConTab.h"
#include "KestovanApp/Features/Profile/FinderTab.h"
#include "KestovanApp/Features/Profile/ProfileInfo.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Layout/InStyle.h"
#include "Studio/Samples/EuControlSample.h"

class ProfileTabsTest : public QObject {
    Q_OBJECT

    struct Desk {
        // The studio is declared before the app, which is built from studio.mac; it is therefore
        // also destroyed after the app.
        TestStudio studio;
        AppModel app{studio.mac,
                     {SettingsMap::bundled(studio.mac), LiveMap::bundled(studio.mac), {}}};
        const QString file = "/Users/anna/Documents/Kestovan/Profiles/Anna.kestovan";

        explicit Desk(const Profile &profile = {})
        {
            // The given profile supplies only the contents. Name and date are set here, so the
            // name fits the file and the date is the same in each run.
            Profile anna = profile;
            anna.name = "Anna";
            anna.created = QDateTime({2026, 3, 1}, {14, 5, 9}, Qt::UTC);
            studio.put(file, encode(anna));
            for (const QString &name : {"Takes", "Mixes"})
                studio.files.makePath("/Users/anna/" + name);
            // The file was written behind the library's back, so it has to be read before a page
            // can show it. The key then unlocks the profile for editing.
            readAnew(studio, app.library);
            app.signedIn.setKey("Anna");
        }
        Group finder()
        {
            // Saves and reads still under way are finished first, so the page shows the state
            // after the last action.
            studio.finishWork();
            return finderTab(app, FinderTabState::of(app));
        }
        Group eucon()
        {
            studio.finishWork();
            return euconTab(app, EuConTabState::of(app));
        }
        FinderLayout layout()
        {
            studio.finishWork();
            // Reads the file and not the model, so a change that never got saved is noticed. A
            // profile without a Finder part counts as an empty layout.
            return ProfileFile::read(studio.files, file).finder.value_or(FinderLayout());
        }
        QStringList folders()
        {
            QStringList folders;
            for (const FinderWindowSpec &window : layout().windows)
                folders << window.name();
            return folders;
        }
    };

    static Action action(const Group &page, const QString &title)
    {
        for (const Action &action : all<Action>(page))
            if (action.title == title) return action;
        // A missing title gives this action instead of an error, so a failed check may also mean
        // that a caption has changed.
        return {.title = "not there"};
    }
    static QString status(const Group &page) { return all<Line>(page).value(0).text; }
    static Row row(const Group &page, int number)
    {
        // The list's first row is not a window, so number 0 is rows[1]. A number past the end
        // gives an empty row.
        return all<List>(page).value(0).rows.value(number + 1);
    }
    static void choose(const Row &row, const QString &picker, const QString &title)
    {
        // Finds the picker by name, then runs the entry with that title. If either is missing
        // nothing happens, so the check after the call has to show the change.
        for (const Trailing &trailing : row.cells[0].trailing)
            if (trailing.name == picker)
                for (const Action &choice : trailing.menu())
                    if (choice.title == title) choice.run();
    }
    static Action menu(const Group &page, int number, const QString &title)
    {
        // The menu is made for the row's id, as it would be for a selection of that one row.
        for (const Action &action : all<List>(page)[0].menu({row(page, number).id}))
            if (action.title == title) return action;
        return {};
    }
    static FinderWindowSpec window(const QString &path)
    {
        // Only the path is set; the rest stays at its defaults, which the summary tells as full
        // screen.
        FinderWindowSpec window;
        window.path = path;
        return window;
    }

private Q_SLOTS:
    void finderWindowsAreEdited()
    {
        Profile profile;
        profile.finder = {{window("~/Takes"), window("/Volumes/GONE/Drums"), window("~/Mixes")}};
        profile.finder->windows[0].tabs = QStringList{"~/Mixes"};
        profile.finder->windows[2].put({"", 0.1, 0.1, 0.3, 0.3});
        // Screens count from 0 but are shown from 1. This is the largest 32-bit int, so the page
        // must add the 1 in a wider type to show 2147483648.
        profile.finder->windows[2].screen = 2147483647;
        Desk desk(profile);
        const Group before = desk.finder();
        QCOMPARE(status(before), "3 Finder windows: Takes + 1 tab full screen, Drums full screen, "
                                 "Mixes placed by hand (screen 2147483648)");
        QCOMPARE(row(before, 0).cells[0].lines[2].text, "Tabs: Takes (front), Mixes");
        QCOMPARE(row(before, 1).cells[0].lines[1].text,
                 "Not found - skipped until it's there: /Volumes/GONE/Drums");

        // These choices all run on the page as it was before the first edit, so each one has to
        // work on the present layout and not write the old one back.
        choose(row(before, 0), "Place", "Left Half");
        choose(row(before, 0), "View", "Gallery");
        choose(row(before, 2), "Place", "As Arranged");
        choose(row(before, 2), "Screen", "Main Screen");
        QCOMPARE(desk.layout().summary(),
                 "Takes + 1 tab left half, Drums full screen, Mixes placed by hand");
        QCOMPARE(desk.layout().windows[0].view, "gallery");
        choose(row(before, 0), "View", "Any View");
        menu(before, 0, "Remove Other Tabs").run();
        // Both are optional, and going back to the default has to clear them rather than save an
        // empty value.
        QVERIFY(!desk.layout().windows[0].view && !desk.layout().windows[0].tabs);

        QVERIFY(!menu(before, 0, "Move Up").enabled && !menu(before, 2, "Move Down").enabled);
        // Takes, Drums, Mixes becomes Takes, Mixes, Drums. Moving Takes down then swaps it with
        // Mixes, its neighbour now, though the old page still has Drums there.
        menu(before, 2, "Move Up").run();
        QCOMPARE(desk.folders(), (QStringList{"Takes", "Mixes", "Drums"}));
        menu(before, 0, "Move Down").run();
        QCOMPARE(desk.folders(), (QStringList{"Mixes", "Takes", "Drums"}));
        menu(before, 0, "Show in Finder").run();
        QCOMPARE(desk.studio.workspace.openedFolders, QStringList{"/Users/anna/Takes"});
        // The button at the row's end is kept so that it can run twice. The second run, and the
        // choice after it, are for a window that is gone, and must leave Mixes and Drums as they
        // are.
        const auto remove = row(before, 0).cells[0].trailing.last().run;
        remove();
        remove(); // it has gone
        choose(row(before, 0), "Place", "Center");
        QCOMPARE(desk.folders(), (QStringList{"Mixes", "Drums"}));
        action(desk.finder(), "Open these windows when the profile loads").run();
        QVERIFY(status(desk.finder()).endsWith("Drums full screen - opened with Open Now only"));
        QVERIFY(!desk.layout().closeOthers);
        action(desk.finder(), "Close other Finder windows").run();
        QVERIFY(desk.layout().closeOthers);
    }

    void theButtonsReachTheFinder()
    {
        Desk desk;
        StudioFinder &finder = desk.studio.finder;
        const auto press = [&](const QString &title) {
            // The old status is cleared first, or the wait below would end at once on the message
            // of the press before.
            desk.app.messages.say({});
            action(desk.finder(), title).run();
            desk.studio.runUntil([&] { return !desk.app.messages.sessionStatus().isEmpty(); });
        };
        const int takes = finder.open("/Users/anna/Takes", {0, 25, 1280, 1415});
        press("Use Current Finder Windows");
        // Takes moves from x 0 to x 1280 and stays 1280 wide, so the saved place has to become the
        // right half.
        finder.place(takes, {1280, 25, 1280, 1415});
        press("Update Positions");
        // With Takes closed and Mixes never opened, the 2 windows at the end both come from Open
        // Now.
        finder.close(takes);
        desk.studio.dialogs.openAnswers = {{"/Users/anna/Mixes"}};
        press("Add Folder…");
        QCOMPARE(desk.layout().summary(), "Takes right half, Mixes placed by hand");
        press("Open Now");
        QCOMPARE(finder.windows().size(), 2);
    }

    void aLockedProfileCanStillBeOpened()
    {
        Profile profile;
        profile.finder = {{window("~/Takes")}};
        Desk desk(profile);
        // Desk signs in with Anna's key while it is built, so the key can only be taken away
        // afterwards.
        desk.app.signedIn.setKey({});
        const Group page = desk.finder();
        for (const char *title :
             {"Use Current Finder Windows", "Add Folder…", "Update Positions",
              "Open these windows when the profile loads", "Close other Finder windows"})
            QVERIFY2(!action(page, title).enabled, title);
        QVERIFY(action(page, "Use Current Finder Windows").help.contains("“kestovan: Anna”"));
        const Row first = row(page, 0);
        for (const Trailing &trailing : first.cells[0].trailing)
            QVERIFY(!trailing.enabled);
        // Opening the windows changes nothing in the profile, so it needs no key.
        QVERIFY(action(page, "Open Now").enabled);
    }

    void noFinderWindows()
    {
        Desk desk;
        const QString close = "Close all Finder windows when this profile loads";
        QVERIFY(!action(desk.finder(), "Open Now").enabled);
        action(desk.finder(), close).run();
        QCOMPARE(status(desk.finder()), "Finder windows close when this profile loads.");
        // The profile still has no windows of its own, but there is now something to do: the same
        // button closes the others.
        QCOMPARE(action(desk.finder(), "Open Now").help, "Close the other Finder windows now");
        action(desk.finder(), close).run();
        desk.studio.finishWork();
        // Turning the switch off again takes the whole Finder part out of the file, not just the
        // flag within it.
        QVERIFY(!ProfileFile::read(desk.studio.files, desk.file).finder);
    }

    // With the last window goes the switch that kept them all closed.
    void otherWindowsCloseWithoutAnyOfItsOwn()
    {
        Profile profile;
        profile.finder = {{window("~/Takes")}, true, false};
        Desk desk(profile);
        menu(desk.finder(), 0, "Remove").run();
        QCOMPARE(status(desk.finder()), "Finder windows close when this profile loads.");
        // Mixes is not in the profile, so it is one of the others that arranging has to close.
        desk.studio.finder.open("/Users/anna/Mixes", {0, 25, 1280, 700});
        const Profile anna = desk.app.library.at(desk.file)->profile;
        desk.studio.await(desk.app.finder.arrangeFinder(anna, true, true));
        QVERIFY(desk.studio.finder.windows().isEmpty());
    }

    void euControlIsCompared()
    {
        Desk desk;
        installEuControl(desk.studio);
        // Nothing has been saved in the profile yet, so there is nothing to load.
        QVERIFY(!action(desk.eucon(), "Load into EuControl").enabled);
        action(desk.eucon(), "Use Current EuControl Settings").run();
        const QString same = "EuControl matches this profile · saved with EuControl 2024.10.0.12";
        QCOMPARE(status(desk.eucon()), same);

        // The profile is changed and EuControl is not: one option gets another value and one is
        // new, which makes the 2 in the status.
        QVERIFY(desk.studio.await(
            desk.app.library.edit(*desk.app.library.at(desk.file), [](Profile &profile) {
                profile.eucon->options["Meters/PeakHold"] = "1 s";
                profile.eucon->options["Meters/New"] = "1";
            })));
        const Group page = desk.eucon();
        QCOMPARE(status(page), "2 EuControl options differ from EuControl now · saved with "
                               "EuControl 2024.10.0.12");
        QStringList notes;
        const List list = all<List>(page)[0];
        for (const Row &row : list.rows)
            for (const Cell &cell : row.cells)
                for (const Trailing &trailing : cell.trailing)
                    if (trailing.tone == Tone::Attention) notes << trailing.text;
        // EuControl does not know Meters/New, hence “not set”, and still has 3 s where the profile
        // now says 1 s. The notes come in the order of the rows, with New before PeakHold.
        QCOMPARE(notes, (QStringList{"EuControl now: not set", "EuControl now: 3 s"}));
        action(page, "Load into EuControl").run();
        // The status is made anew at each step, so the wait ends when EuControl itself matches
        // again.
        desk.studio.runUntil([&] { return status(desk.eucon()) == same; });
    }

    // EuControl writes its soft keys while it runs, and tells nobody.
    void euControlIsReadWhenItsTabIsShownAndWhenOneComesBack()
    {
        Desk desk;
        installEuControl(desk.studio);
        const auto told = [&] {
            desk.studio.finishWork();
            QCoreApplication::processEvents();
            // Keeps the part before the first “ ·”, so the version that follows it does not matter
            // here.
            return status(desk.eucon()).section(" ·", 0, 0);
        };
        action(desk.eucon(), "Use Current EuControl Settings").run();
        QCOMPARE(told(), "EuControl matches this profile");
        const QString keys = desk.studio.euControl.softKeys() + "/Video.xml";
        const QByteArray saved = desk.studio.get(keys);

        // replace() works in place, so it is given a copy; the saved bytes are needed again to put
        // the file back.
        desk.studio.put(keys, QByteArray(saved).replace("Online", "Offline"));
        desk.app.showing.change([](Page &page) { page.tab = DetailTab::Eucon; });
        QCOMPARE(told(), "soft keys differ from EuControl now");

        desk.studio.put(keys, saved);
        // The tab does not change this time, so it is this refresh that has to notice the restored
        // file.
        desk.app.refreshFromDisk();
        QCOMPARE(told(), "EuControl matches this profile");
    }

    void theInfoShowsTheFileAndKnowsTheRoomDefaultHoweverItIsWritten()
    {
        Desk desk;
        const auto says = [&](const QString &text) {
            // Counts lines whose whole text is equal, so a line that only contains the words does
            // not do, and one shown twice fails.
            return std::ranges::count(all<Line>(profileInfo(desk.app)), text, &Line::text) == 1;
        };
        QVERIFY(says("kestovan: Anna"));
        // The same file gets the name in small letters, which must still be known as the Room
        // Default.
        desk.studio.put(
            desk.file, encode(Profile{.name = "room default", .created = desk.studio.clock.now()}));
        readAnew(desk.studio, desk.app.library);
        QVERIFY(says("None - the Room Default loads without a marker"));
        action(profileInfo(desk.app), "Show in Finder").run();
        QCOMPARE(desk.studio.workspace.revealed, QList<QStringList>{{desk.file}});
    }
};

int main(int argc, char **argv)
{
    return runInStyle<ProfileTabsTest>(argc, argv);
}
#include "ProfileTabsTest.moc"
