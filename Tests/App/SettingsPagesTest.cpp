/*
 * Works the settings mostly as data: a page is a function that builds a group of parts, which is
 * searched for a title and used through the callbacks in those parts. Real windows appear only
 * where size, tabs or sheets matter. Results are read from the stored defaults, the app's models
 * or the simulated system, often once more after the app has been rebuilt over the same studio.
 * Where a step starts work, the studio has to run on before its result can be checked.
 */
#include "App/AppDesk.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Profiles/BackupLabel.h"
#include "KestovanApp/Settings/SettingsWindow.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Studio/FurnishedStudio.h"

#include <QLabel>
#include <QPushButton>
#include <QScrollBar>
#include <QTabBar>

// A page, and what a person can do there.
struct SettingsPage {
    std::function<Group()> make;

    // Goes through the parts in order and shows a group to the callback before the parts inside
    // it. The pointers it hands out are good only while the group exists.
    static void visit(const Group &group, const std::function<void(const Part &)> &look)
    {
        for (const Part &part : group.parts) {
            look(part);
            if (const auto *inner = std::get_if<Group>(&part.what)) visit(*inner, look);
        }
    }
    // All switches, ticks and choices as they stand.
    QStringList stands() const
    {
        QStringList lines;
        visit(make(), [&](const Part &part) {
            // value() gives an empty text when the chosen index is outside the titles, so such a
            // part still has its line.
            if (const auto *segments = std::get_if<Segments>(&part.what))
                lines << part.key + ": " + segments->titles.value(segments->chosen);
            const auto *action = std::get_if<Action>(&part.what);
            // Two questions in one: whether the action has a tick at all, and then which way it
            // stands. An action without one is no switch and gets no line here.
            if (action && action->checked)
                lines << action->title + (*action->checked ? ": on" : ": off") +
                             (action->enabled ? "" : ", grey");
            // The title of a pop-up is the entry chosen in it, so the title alone tells its state.
            if (action && action->look == Action::PopUp)
                lines << action->title + (action->enabled ? "" : ", grey");
        });
        return lines;
    }
    // The first control, or choice of one, with that title.
    bool choose(const QString &title) const
    {
        std::function<void()> found;
        visit(make(), [&](const Part &part) {
            // Leaves the callback only, not the walk. The remaining parts are still visited but
            // ignored, so an earlier part wins over a later one with the same title.
            if (found) return;
            const auto *segments = std::get_if<Segments>(&part.what);
            const qsizetype segment = segments ? segments->titles.indexOf(title) : -1;
            // A segment that is chosen already doesn't count as found, so choose() returns false
            // for it instead of passing without any effect.
            if (segment >= 0 && segment != segments->chosen)
                found = [choose = segments->choose, segment] { choose(int(segment)); };
            const auto *action = std::get_if<Action>(&part.what);
            // A grey action is skipped together with its submenu, so nothing can be chosen that a
            // person couldn't click.
            if (!action || !action->enabled) return;
            if (action->title == title && action->run) found = action->run;
            for (const Action &choice : action->submenu)
                if (choice.title == title) found = choice.run;
        });
        // Runs after the walk, when the group from make() is gone, which is why found holds copies
        // and no pointers into it. An entry without anything to run counts as not found.
        if (found) found();
        return bool(found);
    }
};

class SettingsPagesTest : public QObject {
    Q_OBJECT

    struct Desk {
        // The studio and the state stay when start() replaces the app, so files and stored
        // defaults carry over. Declared before the app, they are also destroyed after it.
        TestStudio studio;
        SettingsState state;
        std::unique_ptr<AppModel> app;

        Desk()
        {
            // The studio is furnished before the app starts, as the app reads its prefs and
            // library from it. The Room Default comes last because the app itself creates it.
            furnish(studio);
            start();
            studio.await(app->room.createRoomDefaultIfNeeded());
        }
        void start()
        {
            // Ends the old app first. Assigning alone would build the new one while the old was
            // still alive on the same studio.
            app.reset();
            app = std::make_unique<AppModel>(studio.mac, Maps::bundled(studio.mac));
            app->prefs.reload();
            app->library.refresh();
            Scope scope;
            // The refresh goes on in the background; without this wait a test could see a library
            // that is only partly read.
            studio.await(app->library.settled(scope));
        }
        // Holds on to the desk and not to the app, so a page kept from before start() shows the
        // new app. The desk has to outlive the page.
        SettingsPage page(int tab)
        {
            return {[this, tab] {
                switch (tab) {
                case 0:
                    return generalSettings(*app, state);
                case 1:
                    return profileSettings(*app);
                case 2:
                    return roomSettings(*app);
                case 3:
                    return pluginSettings(*app, state);
                default:
                    return advancedSettings(*app, state);
                }
            }};
        }
    };
    std::unique_ptr<Desk> m_desk; // for all choices

private Q_SLOTS:
    void keepsEachChoice_data()
    {
        QTest::addColumn<int>("tab");
        QTest::addColumn<QString>("key");
        QTest::addColumn<Value>("stored");
        // The title is both the row's name and the text that gets chosen, by way of
        // currentDataTag(). If a control is renamed, its row has to follow.
        const auto row = [](int tab, const char *title, const char *key, const Value &stored) {
            QTest::newRow(title) << tab << QString(key) << stored;
        };
        row(0, "Passive", "watchSessions", false);
        row(0, "Unlock only while that profile is loaded", "keyOnlyWhileCurrent", true);
        row(0, "Load live settings automatically", "autoApplyLive", false);
        row(0, "Create profiles for new markers", "autoCreateProfiles", false);
        row(0, "Use my profile's", "profileOverridesSession", true);
        row(1, "Load Room Default when Pro Tools quits", "loadRoomDefaultAtQuit", true);
        row(3, "UAD licenses", "uadEnabled", false);
        row(4, "The last 10 backups of each file", "backupKeepCount", qint64(10));
        // Keeping all backups is stored as the number 0, not as a missing key.
        row(4, "Every backup", "backupKeepCount", qint64(0));
    }
    void keepsEachChoice()
    {
        QFETCH(int, tab);
        QFETCH(QString, key);
        QFETCH(Value, stored);
        // Made by the first row and shared by the rest. Most rows end with an invalid value under
        // their key, which brings the page back to how they found it, so the next row isn't
        // affected.
        if (!m_desk) m_desk = std::make_unique<Desk>();
        Desk &desk = *m_desk;
        const SettingsPage page = desk.page(tab);
        const QStringList before = page.stands();
        QVERIFY(page.choose(QTest::currentDataTag()));
        const QStringList after = page.stands();
        // Without this, a control that did nothing visible would also pass the comparison after
        // the restart.
        QVERIFY(after != before);
        QCOMPARE(desk.studio.defaults.value(key), stored);
        // The new app knows only what was stored, so an equal page proves that the choice was kept
        // and not just remembered by the old one.
        desk.start();
        QCOMPARE(page.stands(), after);

        // Another kind of value counts as none; without any, UAD's own folder decides.
        if (tab == 3) return;
        desk.studio.defaults.set(key, "yes");
        desk.start();
        QCOMPARE(page.stands(), before);
    }
    void cleanupTestCase() { m_desk.reset(); }

    void greysWhatPassiveDoesntDo()
    {
        Desk desk;
        const SettingsPage page = desk.page(0);
        QCOMPARE(page.stands().filter(", grey").size(), 0);
        page.choose("Passive");
        // Grey switches keep their state and still read "on". The third line has neither on nor
        // off because it comes from a pop-up.
        QCOMPARE(
            page.stands().filter(", grey"),
            QStringList({"Load live settings automatically: on, grey",
                         "Create profiles for new markers: on, grey", "Use the session's, grey"}));
    }

    void keepsOnlyWhatTheRoomWantsOtherwise()
    {
        Desk desk;
        const SettingsPage page = desk.page(2);
        const QStringList suggested = page.stands();
        // There is nothing to go back to yet, so the control can't be used. It can as soon as one
        // choice differs from the suggestion.
        QVERIFY(!page.choose("Back to Suggested"));
        QVERIFY(page.choose("Store Only"));
        // Only the difference is stored, as a single entry, and going back empties the store
        // instead of writing the suggested values into it.
        QCOMPARE(desk.app->settings.recallDefaults.value().size(), 1);
        const QStringList chosen = page.stands();
        desk.start();
        QCOMPARE(page.stands(), chosen);
        QVERIFY(page.choose("Back to Suggested"));
        QCOMPARE(page.stands(), suggested);
        QVERIFY(desk.app->settings.recallDefaults.value().isEmpty());
    }

    void theWindowIsAsHighAsItsPage()
    {
        Desk desk;
        SettingsWindow window(*desk.app);
        present(window);
        QList<int> heights;
        // The first page comes round again at the end to show that the window also shrinks: the
        // first and third heights must be equal, with the taller page in between.
        for (const char *tab : {"plugins", "profiles", "plugins"}) {
            window.showTab(tab);
            turn();
            heights << window.height();
            for (const auto *bar : window.findChildren<QScrollBar *>())
                QVERIFY(!bar->isVisible());
        }
        QVERIFY(heights[0] < heights[1] && heights[0] == heights[2]);
    }

    void showsWhatTheSystemSaysAboutLogin()
    {
        Desk desk;
        const QString title = "Open Kestovan at login";
        QVERIFY(desk.page(0).choose(title));
        QVERIFY(desk.studio.loginItem.on && desk.page(0).stands().contains(title + ": on"));
        // The system now refuses the change. The control still runs, so choose() returns true, but
        // the page shows what the system says and stays on.
        desk.studio.loginItem.refusal = "Not from here.";
        QVERIFY(desk.page(0).choose(title));
        QVERIFY(desk.page(0).stands().contains(title + ": on"));
        QCOMPARE(desk.studio.dialogs.asked.last().title, "Couldn't change Open at Login");
    }

    void asksTheSystemEachTimeGeneralIsShown()
    {
        Desk desk;
        desk.studio.notifications.granted = Notifications::Permission::Denied;
        SettingsWindow window(*desk.app);
        present(window);
        // The answer about the permission may come after the window is shown, so this tries again
        // for a while instead of looking once.
        QTRY_VERIFY(titled<QLabel>(&window, "Notifications - not allowed"));
        titled<QPushButton>(&window, "Open Settings…")->click();
        QCOMPARE(desk.studio.workspace.openedUrls.value(0),
                 "x-apple.systempreferences:com.apple.Notifications-Settings.extension");
        desk.studio.notifications.granted = Notifications::Permission::Granted;
        // Goes to another tab and back, because setting the tab that is already current changes
        // nothing and so wouldn't lead to a new question to the system.
        for (const int tab : {1, 0})
            window.findChild<QTabBar *>()->setCurrentIndex(tab);
        QTRY_VERIFY(titled<QLabel>(&window, "Notifications"));
        QVERIFY(click(window, "Which settings?"));
        QVERIFY(sheet() && listOf(*sheet(), "Settings")->rows().rowCount() > 2);
        QVERIFY(click(*sheet(), "Done"));
        QVERIFY(!sheet());
    }

    void listsFoldersAsDrivesComeAndGo()
    {
        Desk desk;
        // Puts texts and helps into one list, so the checks below find a sentence in either place.
        const auto lines = [&] {
            QStringList lines;
            SettingsPage::visit(profileSettings(*desk.app), [&](const Part &part) {
                const auto *line = std::get_if<Line>(&part.what);
                if (line && !line->text.isEmpty()) lines << line->text << line->help;
            });
            return lines;
        };
        // Folders are looked at again only in a refresh, so this follows each step that changes
        // them, before the lines are read.
        const auto settle = [&] {
            desk.app->library.refresh();
            Scope scope;
            desk.studio.await(desk.app->library.settled(scope));
        };
        QVERIFY(lines().contains("This Rig - ~/Documents/Kestovan"));
        desk.app->drives.useTemporarily("/Volumes/TRAVEL/Profiles", {});
        settle();
        QVERIFY(lines().contains("Connected now - not remembered"));
        QVERIFY(lines().contains("/Volumes/TRAVEL/Profiles"));
        QVERIFY(desk.page(1).choose("Remember"));
        settle();
        QVERIFY(!lines().contains("Connected now - not remembered"));
        // The drive is still there, so removing only forgets the folder: it goes back to being
        // connected but not remembered.
        QVERIFY(desk.page(1).choose("Remove"));
        settle();
        QVERIFY(lines().contains("Connected now - not remembered"));
        QVERIFY(desk.page(1).choose("Remember"));
        settle();
        // A remembered folder stays in the list when its drive goes, and is marked as not
        // connected. The restart below shows that this comes from what was stored.
        desk.studio.workspace.eject("TRAVEL");
        desk.studio.clock.advance(std::chrono::minutes(1));
        settle();
        QVERIFY(lines().contains("Not connected"));
        desk.start();
        QVERIFY(lines().contains("Not connected"));
        // Neither remembered nor connected now, so this time the folder disappears from the list
        // altogether.
        QVERIFY(desk.page(1).choose("Remove"));
        settle();
        QVERIFY(!lines().contains("Not connected"));
    }

    void setsUpTheRoomAndTheRigsFolder()
    {
        Desk desk;
        desk.studio.dialogs.answers = {{0}, {0}};
        QVERIFY(desk.page(1).choose("Update from Pro Tools…"));
        desk.studio.finishWork();
        QCOMPARE(desk.app->messages.sessionStatus(), "Updated the Room Default");
        desk.studio.dialogs.openAnswers = {{"/Users/anna/Studio"}};
        QVERIFY(desk.page(1).choose("Change…"));
        desk.studio.finishWork();
        // Emil was there before the folder was changed, so this shows that existing profiles end
        // up in the new place and not only those added later.
        QVERIFY(desk.app->library.storedProfile("Emil")->file.startsWith("/Users/anna/Studio/"));
        QVERIFY(desk.page(1).choose("Show in Finder"));
        QCOMPARE(desk.studio.workspace.revealed.value(0), QStringList{"/Users/anna/Studio"});
        QVERIFY(desk.page(1).choose("Show"));
        QCOMPARE(desk.app->library.selectedFile(), desk.app->library.roomDefault()->file);
        const Profile zoe{.name = "Zoe", .created = desk.studio.clock.now()};
        desk.studio.put("/Users/anna/Downloads/Zoe.kestovan", encode(zoe));
        desk.studio.dialogs.openAnswers = {{"/Users/anna/Downloads/Zoe.kestovan"}};
        QVERIFY(desk.page(1).choose("Import Profile…"));
        desk.studio.pass(std::chrono::seconds(5));
        const auto imported = desk.app->library.storedProfile("Zoe");
        // The library's file for Zoe is in the rig's folder, not in Downloads, where it was
        // picked.
        QVERIFY(imported && imported->file.startsWith("/Users/anna/Studio/"));
    }

    void findsPluginsWhenAskedTo()
    {
        Desk desk;
        QVERIFY(desk.page(3).choose("Rescan"));
        // A notification tells that the scan is over. The wait works only because none has been
        // posted before.
        desk.studio.runUntil([&] { return !desk.studio.notifications.posted.isEmpty(); });
        QVERIFY(!desk.app->prefs.pluginCatalog()->variants.isEmpty());
    }

    void readsAnotherPrefsFileAndPacksTheLogs()
    {
        Desk desk;
        const SettingsPage page = desk.page(4);
        const QString own = desk.app->prefs.path(), other = "/Users/anna/Desktop/Old Prefs",
                      logs = "/Users/anna/Desktop/Logs.zip";
        desk.studio.files.copy(own, other);
        desk.studio.dialogs.openAnswers = {{other}};
        // The app's own file is in use, so there is no default to return to until another one has
        // been chosen.
        QVERIFY(!page.choose("Use Default"));
        QVERIFY(page.choose("Choose…"));
        desk.studio.finishWork();
        QCOMPARE(desk.app->prefs.path(), other);
        // Takes effect at once, with no work to wait for, unlike choosing a file through the
        // dialog.
        QVERIFY(page.choose("Use Default"));
        QCOMPARE(desk.app->prefs.path(), own);
        desk.studio.dialogs.saveAnswers = {logs};
        QVERIFY(page.choose("Export Logs…"));
        desk.studio.finishWork();
        QVERIFY(desk.studio.files.exists(logs));
    }

    void revertsToABackup()
    {
        Desk desk;
        const QString prefs = desk.app->prefs.path();
        const QByteArray before = desk.studio.get(prefs);
        desk.studio.await(
            desk.app->loading.run({.source = desk.app->library.storedProfile("Emil")->ref()}));
        // Makes sure that loading the profile really changed the prefs. Otherwise the wait for the
        // old bytes would be over before anything was reverted.
        QVERIFY(desk.studio.get(prefs) != before);
        desk.studio.dialogs.answers = {{.button = 0}};
        QVERIFY(desk.page(4).choose(
            backupLabel(desk.studio.mac, desk.app->writer.backups(prefs).first().path)));
        desk.studio.runUntil([&] { return desk.studio.get(prefs) == before; });
        QVERIFY(desk.page(4).choose("Show Backups in Finder"));
        QCOMPARE(desk.studio.workspace.revealed.value(0),
                 QStringList{desk.app->writer.backupFolder()});
    }

    void loadsTheChosenProfileAfterTrashing()
    {
        Desk desk;
        QVERIFY(desk.page(4).choose("Trash Preferences…"));
        // Builds the sheet anew at each call, so it shows the ticks and choices made up to then.
        const auto sheet = [&] { return trashSheet(*desk.app, desk.state); };
        // Wraps the sheet's parts as a page, so that choose() can search them like any other.
        QVERIFY(SettingsPage{[&] { return Group{.parts = sheet().content}; }}.choose("Emil"));
        sheet().buttons.last().run();
        desk.studio.runUntil([&] { return desk.studio.proTools.isRunning(); });
        // Pro Tools has only just started, and the profile is still waiting to be loaded; value()
        // would throw if nothing were waiting.
        QCOMPARE(loadLabel(desk.app->loading.waiting().load.value()), "“Emil”");
    }

    void trashesWhatIsTicked()
    {
        Desk desk;
        QVERIFY(desk.page(4).choose("Trash Preferences…"));
        const auto sheet = [&] { return trashSheet(*desk.app, desk.state); };
        // Returns a copy, since the sheet it is found in is gone after the loop. With several
        // lists the last one would count.
        const auto list = [&] {
            List found;
            for (const Part &part : sheet().content)
                if (const auto *list = std::get_if<List>(&part.what)) found = *list;
            return found;
        };
        const QList<Row> rows = list().rows;
        QVERIFY(rows.size() > 2);
        const auto items = [&] { return desk.state.value().trash->items; };
        QCOMPARE(items(), QStringList{rows[0].id});
        // Ticked in the order 2, 1, but the items come out as 0, 1, 2: they follow the rows and
        // not the clicks.
        list().tick(rows[2].id, true);
        list().tick(rows[1].id, true);
        QCOMPARE(items(), QStringList({rows[0].id, rows[1].id, rows[2].id}));

        // A profile that is gone by now isn't loaded afterwards.
        const SettingsPage content{[&] { return Group{.parts = sheet().content}; }};
        desk.app->drives.useTemporarily("/Volumes/TRAVEL/Profiles", {});
        Scope scope;
        desk.studio.await(desk.app->library.settled(scope));
        QVERIFY(content.choose("Anna - “TRAVEL › Profiles”")); // this rig has one, too
        QVERIFY(content.choose("Emil"));
        QVERIFY(content.stands().contains("Emil"));
        // The chosen profile disappears while the sheet is open. After the refresh the choice
        // falls back to loading nothing instead of keeping a profile that can't be found.
        desk.studio.files.remove(desk.app->library.storedProfile("Emil")->file);
        desk.app->library.refresh();
        desk.studio.await(desk.app->library.settled(scope));
        QVERIFY(content.stands().contains("Nothing - Pro Tools' own defaults"));
        QVERIFY(content.choose("Open Pro Tools afterwards")); // ticked until now
        sheet().buttons.last().run();
        // The row ids are file paths, so the ticked rows can be looked up directly to see whether
        // they are gone.
        desk.studio.runUntil([&] { return !desk.studio.files.exists(rows[0].id); });
        QVERIFY(!desk.studio.files.exists(rows[2].id));
        QVERIFY(!desk.app->loading.waiting().load);
        // Leaves time for a start that must not happen. Checked at once, Pro Tools not running
        // would prove nothing.
        desk.studio.pass(std::chrono::seconds(20));
        QVERIFY(!desk.studio.proTools.isRunning());
    }
};

int main(int argc, char **argv)
{
    return runInStyle<SettingsPagesTest>(argc, argv);
}
#include "SettingsPagesTest.moc"
