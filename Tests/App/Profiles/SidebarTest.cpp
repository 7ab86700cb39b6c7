/*
 * Checks the sidebar, the profile menu and the sheet for a new profile as data, without a window.
 * AppDesk supplies simulated files, volumes and dialogs; a test puts profiles there, has the
 * library read them, changes who is signed in or unlocked, and compares the texts or runs the
 * menu's actions. Actions return before their work is done, so a test lets the work finish before
 * it looks at the result. Answers to dialogs have to be laid down before the action that asks.
 */
#include "KestovanApp/Features/Main/Sidebar.h"
#include "App/AppDesk.h"
#include "KestovanApp/Features/Main/NewProfileSheet.h"
#include "KestovanApp/Features/Main/ProfileMenu.h"
#include "Studio/Samples/SessionSample.h"

namespace {

// Takes the first part that holds a List. A group without one gives an empty List, so textOf
// returns no lines for it instead of failing.
List listIn(const Group &group)
{
    for (const Part &part : group.parts)
        if (const auto *list = std::get_if<List>(&part.what)) return *list;
    return {};
}

// "[heading]", "name | note" with the symbols before it.
QStringList textOf(const Group &group)
{
    QStringList texts;
    for (const Row &row : listIn(group).rows) {
        // A heading is complete with its text; the cells of such a row are never touched.
        if (!row.heading.isEmpty()) {
            texts << '[' + row.heading + ']';
            continue;
        }
        QStringList words;
        // A row either makes its cell on demand or carries it ready. Without make there must be at
        // least one cell.
        const Cell cell = row.make ? row.make(0) : row.cells[0];
        for (const Cell::Mark &mark : cell.marks)
            words << mark.symbol;
        for (const Line &line : cell.lines)
            words << line.text;
        texts << words.join(" | ");
    }
    return texts;
}

} // namespace

class SidebarTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void showsEveryPlaceWithItsProfiles()
    {
        AppDesk desk;
        AppModel &model = desk.model;
        // The number is the day in March 2026 that the row shows. “beta” is put first and still
        // comes second, so the order is by name without regard to case.
        desk.put(desk.rig, desk.named("beta", 1));
        desk.put(desk.rig, desk.named("Alpha", 2));
        // Can't be read as a profile, so its row has a warning symbol and the name of the file,
        // and no date.
        desk.studio.put(desk.rig + "/Old mix.kestovan", "{");
        desk.put(desk.room, desk.named("Room Default", 1));
        desk.studio.workspace.mount("TRAVEL");
        // The same name as in the rig but a day older, so the row says that a newer one is used.
        // “Beta” below has the same day as the rig's “beta” and isn't identical, so it counts as
        // differing, not as older.
        Profile older = desk.named("Alpha", 1);
        older.proToolsVersion = "2024.6";
        desk.put("/Volumes/TRAVEL/Profiles", older);
        desk.put("/Volumes/TRAVEL/Profiles", desk.named("Beta", 1));
        model.library.addLocation("/Volumes/TRAVEL/Profiles", false);
        desk.settle();
        // Names are matched without regard to case: “alpha” fills the symbol of “Alpha”, and
        // “Beta” gives the key to both “beta” and “Beta”. Loading the room at quit adds the arrow
        // to the Room Default.
        model.signedIn.become("alpha");
        model.signedIn.made("Beta");
        model.settings.loadRoomAtQuit.set(true);
        QCOMPARE(
            textOf(sidebar(model, sidebarState(model))),
            QStringList({"[This Rig]", "person.fill | Alpha | Mar 2, 2026 at 3:05 PM",
                         "person | key.fill | beta | Mar 1, 2026 at 3:05 PM",
                         "exclamationmark.triangle | Old mix", "[Profiles (on TRAVEL)]",
                         "person | Alpha | Not used - a newer “Alpha” is in This Rig",
                         "person | key.fill | Beta | Not used - differs from the copy in This Rig",
                         "[This Mac]",
                         "person | arrow.uturn.backward.circle.fill | Room Default | "
                         "Mar 1, 2026 at 3:05 PM"}));

        desk.studio.workspace.eject("TRAVEL");
        desk.settle();
        // Four entries from index 4 on, after the heading and the three rows of This Rig. The
        // profiles of the ejected volume are still listed by name, but without symbols or notes.
        QCOMPARE(textOf(sidebar(model, sidebarState(model))).mid(4, 4),
                 QStringList({"[Profiles (on TRAVEL)]", "Alpha", "Beta", "Not connected"}));
    }

    void offersWhatTheLockAllows()
    {
        AppDesk desk;
        AppModel &model = desk.model;
        const QString anna = desk.put(desk.rig, desk.named("Anna"));
        const QString shared = "/Users/anna/Shared";
        model.library.addLocation(shared, false);
        desk.settle();
        // A disabled entry gets a “-” in front. The empty title is the separator between the two
        // halves of the menu.
        const auto offered = [&] {
            QStringList titles;
            for (const Action &action : profileMenu(model, anna))
                titles << (action.enabled ? "" : "-") + action.title;
            return titles;
        };
        const QStringList locked{"Work as “Anna”",
                                 "-Rename…",
                                 "-Move to",
                                 "Copy to",
                                 "-Restore Earlier Version",
                                 "",
                                 "Show in Finder",
                                 "-Move to Trash",
                                 "🔒 Locked – open its session or Load Key Session"};
        QCOMPARE(offered(), locked);
        // The key unlocks the profile; becoming Anna takes “Work as” off the menu. Renaming stays
        // disabled even so, and moving does because the added folder doesn't exist yet.
        model.signedIn.setKeySession("Anna");
        model.signedIn.become("Anna");
        QCOMPARE(offered(),
                 QStringList({"-Rename…", "-Move to", "Copy to", "Restore Earlier Version", "",
                              "Show in Finder", "Move to Trash"}));
        // Once the folder is there and has been read, “Move to” has exactly one target. It is
        // entry 1 here, since “Work as” no longer precedes it.
        desk.studio.files.makePath(shared);
        desk.refresh();
        const auto menu = profileMenu(model, anna);
        QCOMPARE(menu[1].submenu.size(), 1);
        menu[1].submenu[0].run();
        desk.studio.finishWork();
        QVERIFY(desk.studio.files.exists(shared + "/Anna.kestovan"));
        // The selection follows the file to its new place instead of being lost with the old path.
        QCOMPARE(model.library.selectedFile(), shared + "/Anna.kestovan");
    }

    void theMenuRestoresAVersionCopiesAndSwitchesThePerson()
    {
        AppDesk desk;
        AppModel &model = desk.model;
        const QString anna = desk.put(desk.rig, desk.named("Anna"));
        desk.refresh();
        model.signedIn.made("Anna");
        // Builds the menu anew at each call, as its entries depend on the state. A title that
        // isn't found gives an index past the end, for which value() returns an empty Action.
        const auto entry = [&](const QString &title) {
            const QList<Action> menu = profileMenu(model, anna);
            return menu.value(std::ranges::find(menu, title, &Action::title) - menu.begin());
        };
        // Makes an earlier version to go back to: the one without knob maps, which is what the
        // wait below looks for.
        QVERIFY(desk.studio.await(model.library.edit(
            *model.library.at(anna), [](Profile &one) { one.knobMaps = QStringList{"EQ"}; })));
        desk.studio.dialogs.answers = {{0}};
        entry("Restore Earlier Version").submenu.first().run();
        // The action itself doesn't wait, so time runs until the effect can be seen in the
        // library.
        desk.studio.runUntil([&] { return !model.library.at(anna)->profile.knobMaps; });
        entry("Show in Finder").run();
        QCOMPARE(desk.studio.workspace.revealed.last(), QStringList{anna});
        const QString shared = "/Users/anna/Shared", other = "/Users/anna/Desktop";
        desk.studio.files.makePath(shared);
        model.library.addLocation(shared, false);
        desk.settle();
        // Used by the last entry of “Copy to”, which asks for a folder. The Desktop is no place of
        // the library, so a copy can get there only by way of this answer.
        desk.studio.dialogs.openAnswers = {{other}};
        const QList<Action> places = entry("Copy to").submenu;
        places.first().run();
        desk.studio.finishWork();
        places.last().run();
        desk.studio.finishWork();
        // Both copies must hold the same bytes as the original, which also shows that the original
        // stayed where it was.
        for (const QString &folder : {shared, other})
            QCOMPARE(desk.studio.files.held(folder + "/Anna.kestovan"),
                     desk.studio.files.held(anna));
        entry("Work as “Anna”").run();
        desk.studio.runUntil([&] { return model.signedIn.now().current == "Anna"; });
    }

    // Who was changing it has nothing left to save; who changes another goes on.
    void movingToTheTrashEndsItsEditing()
    {
        AppDesk desk;
        AppModel &model = desk.model;
        model.start();
        for (const char *name : {"Anna", "Ben"}) {
            desk.put(desk.rig, desk.named(name));
            model.signedIn.made(name);
        }
        desk.refresh();
        const QString anna = model.library.storedProfile("Anna")->file;
        // Nothing is selected explicitly here; the loop relies on editing to select the file.
        model.draft.beginEditing(*model.library.at(anna));
        model.draft.change([](Profile &draft) { draft.knobMaps = QStringList{"EQ"}; });
        // Ben goes first: the second pass then begins by checking that Anna's draft and selection
        // outlasted it. Only after that is her own profile moved.
        for (const char *name : {"Ben", "Anna"}) {
            QVERIFY(model.draft.editing());
            QCOMPARE(model.library.selectedFile(), anna);
            for (const Action &action : profileMenu(model, model.library.storedProfile(name)->file))
                if (action.title == "Move to Trash") action.run();
            desk.studio.finishWork();
            QVERIFY(desk.studio.files.exists("/Users/anna/.Trash/" + QString(name) + ".kestovan"));
        }
        // With the profile gone, its draft and the selection end too, and nobody was asked whether
        // to save the changes.
        QVERIFY(!model.draft.editing());
        QVERIFY(!model.library.selectedFile());
        QVERIFY(desk.studio.dialogs.asked.isEmpty());
    }

    void aNewProfileNeedsAFreeName()
    {
        AppDesk desk;
        desk.put(desk.rig, desk.named("Mix A"));
        desk.refresh();
        NewProfileForm form(desk.model);
        // Before anything is typed, the form already holds a name that is free.
        QVERIFY(newProfileSheet(form, form.state()).buttons.last().enabled);
        // Without the spaces and regardless of case this is “Mix A”. The state reports the name as
        // the existing profile spells it.
        form.setName("  mix a ");
        const Sheet sheet = newProfileSheet(form, form.state());
        QVERIFY(!sheet.buttons.last().enabled);
        QCOMPARE(form.state().taken, "Mix A");
    }

    void aSessionFileUnlocksItsProfile()
    {
        // A session with these markers is loaded as the key. Either an alert with this title comes
        // or this profile is unlocked; the other text is empty. The hint names the profile wanted.
        struct Case {
            QStringList markers;
            std::optional<QString> hint;
            QString alert, unlocked;
        };
        // “Nobody” alone is an error, but next to a marker that fits it is passed over. “ben”
        // finds “Ben”. With two profiles that both exist, the hint decides, though “Ben” comes
        // first in the session.
        const QList<Case> cases{
            {{}, {}, "No profile marker in “Song”", ""},
            {{"kestovan: Nobody"}, {}, "There's no profile called “Nobody”", ""},
            {{"kestovan: Room Default"}, {}, "The Room Default isn't unlocked by a session", ""},
            {{"kestovan: Nobody", "kestovan: ben"}, {}, "", "Ben"},
            {{"kestovan: Ben", "kestovan: anna"}, "Anna", "", "Anna"}};
        for (const Case &one : cases) {
            // A new desk for each case, so no key or alert is left from the one before.
            AppDesk desk;
            desk.put(desk.rig, desk.named("Anna"));
            desk.put(desk.rig, desk.named("Ben"));
            desk.put(desk.room, desk.named("Room Default"));
            desk.studio.put("/Users/anna/Song.ptx",
                            SessionSample::make({.memoryLocations = one.markers}));
            desk.studio.dialogs.openAnswers = {{"/Users/anna/Song.ptx"}};
            desk.studio.await(desk.model.library.loadKeySession(one.hint));
            const auto alert = desk.model.messages.alert();
            // Qt treats a null and an empty QString as equal, so "" in a case means that there was
            // no alert.
            QCOMPARE(alert ? alert->title : QString(), one.alert);
            QCOMPARE(desk.model.signedIn.now().keySession.value_or(QString()), one.unlocked);
        }
    }

    // What it says must be so: the next change is taken, or the profile is loaded first.
    void aKeySessionSaysFromWhenOn()
    {
        AppDesk desk;
        AppModel &model = desk.model;
        desk.put(desk.rig, desk.named("Anna"));
        desk.put(desk.rig, desk.named("Ben"));
        desk.studio.put("/Users/anna/Song.ptx",
                        SessionSample::make({.memoryLocations = {"kestovan: Ben"}}));
        // Takes the previous key away first; otherwise a profile unlocked by the last call would
        // hide what this one does. Returns the message the person sees.
        const auto load = [&](bool onlyWhileCurrent) {
            model.settings.keyOnlyWhileCurrent.set(onlyWhileCurrent);
            model.signedIn.setKeySession({});
            desk.studio.dialogs.openAnswers = {{"/Users/anna/Song.ptx"}};
            desk.studio.await(model.library.loadKeySession({}));
            return model.messages.sessionStatus();
        };
        // Gives the reason why Ben can't be changed, or nothing if he can.
        const auto locked = [&] {
            return model.signedIn.locked(model.library.storedProfile("Ben")->ref());
        };
        QCOMPARE(load(false), "“Ben” can be changed - unlocked with “Song”");
        QVERIFY(!locked());
        // The key is loaded but Ben isn't the current one, so it doesn't count yet. The reason
        // must then name the step that is left and not ask for a key session again.
        QCOMPARE(load(true), "“Ben” can be changed once it's loaded - unlocked with “Song”");
        QVERIFY(locked()->contains("Load it first") && !locked()->contains("Load Key Session"));
        QCOMPARE(profileMenu(model, model.library.storedProfile("Ben")->file).last().title,
                 "🔒 Locked – load it first");
        model.signedIn.become("Ben");
        QVERIFY(!locked());
        QCOMPARE(load(true), "“Ben” can be changed - unlocked with “Song”");
        // Ben is still current, but without the key that isn't enough to change him.
        model.signedIn.lockKeySession();
        QVERIFY(locked());
    }
};

QTEST_GUILESS_MAIN(SidebarTest)
#include "SidebarTest.moc"
