/*
 * Drives the real main window offscreen: it clicks buttons by their caption, sends keys to
 * whatever has the focus, and then checks the labels on show or the state of a simulated studio.
 * Every test builds its own desk, which holds the model and the simulated Mac, and then a window
 * on that model, so the window is destroyed first. Time passes only when a test asks for it, with
 * pass(), await(), runUntil() or finishWork(), so a check has to come after the step that lets the
 * work finish. Files changed behind the app's back need a refresh or reload before the window can
 * know of them.
 */
#include "KestovanApp/Features/Main/MainWindow.h"
#include "App/DayDesk.h"
#include "App/Loading/LoadingDesk.h"
#include "KestovanApp/App/MenuBar.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Studio/Samples/PluginSamples.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabBar>

// The main window around a profile's page.
class MainWindowTest : public QObject {
    Q_OBJECT

    static bool says(QWidget &window, const QString &words)
    {
        // The turn comes before the labels are gathered, so a caller can go straight from a change
        // to says(). Hidden labels are still children of the window and are left out, or the text
        // of a page that was put away would count.
        turn();
        return std::ranges::any_of(window.findChildren<QLabel *>(), [&](const QLabel *line) {
            return line->isVisible() && line->text().contains(words);
        });
    }

    // The keyboard goes to that row.
    static RowList *goTo(QWidget &window, const QString &name, const QString &id)
    {
        QApplication::setActiveWindow(&window); // offscreen, nobody else does when a sheet goes
        // listOf() gives null when no such list is there, so the named list has to be on show
        // before goTo() is called.
        RowList *list = listOf(window, name);
        // Rows are found by id, not by caption. If none matches, the current row stays as it was
        // and the next key goes to that one.
        for (int row = 0; row < list->rows().rowCount(); ++row)
            if (const auto index = list->rows().index(row, 0); list->rows().row(index).id == id)
                list->setCurrentIndex(index);
        // Making a row current does not move the keyboard; without the focus, the keys that follow
        // would go to another widget.
        list->setFocus();
        return list;
    }

private Q_SLOTS:
    void theBannersAnswerWhatIsOpen()
    {
        DayDesk desk;
        desk.putProfile("Anna", {0, 1}, {});
        desk.putProfile("Ben", {4}, {});
        desk.startProgram();
        desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        desk.model->messages.dismissAlert();
        desk.person.replies = [](const Question &) { return Person::Reply{"", std::nullopt}; };
        MainWindow window(*desk.model);
        present(window);

        // Staying comes first because it leaves Ben's settings in place, so opening the same song
        // again brings the question back for the second answer.
        for (const char *choice : {"Stay as Ben", "Switch to Anna"}) {
            desk.studio.proTools.quit();
            desk.pass(20s);
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(30s);
            QVERIFY(click(window, choice));
            desk.pass(60s);
            QVERIFY(!says(window, "This session is tagged"));
        }
        // Anna was put with toggles 0 and 1 and Ben with 4, so {0, 1} shows that the switch
        // brought hers in and took his out.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));

        desk.studio.proTools.quit();
        desk.pass(20s);
        // Anna wants 0 and 1; with only 0 in the preferences, toggle 1 is the single difference
        // that the banner and the sheet have to deal with.
        desk.putPrefs({0});
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(30s);
        QVERIFY(click(window, "Load When Pro Tools Quits"));
        desk.pass(5s);
        QVERIFY(says(window, "“Anna” will be loaded when Pro Tools quits."));
        QVERIFY(click(window, "Cancel"));
        // Pro Tools is still running, so the load was only queued, and cancelling must leave
        // nothing behind to run when it quits.
        QVERIFY(!desk.model->loading.waiting().load);

        desk.model->showing.change([](Page &page) { page.search = "click"; });
        QVERIFY(click(window, "View Changes…"));
        goTo(*sheet(), "Changes", desk.toggles[1].label);
        press(Qt::Key_Space);
        QVERIFY(click(window, "Done"));
        QCOMPARE(desk.model->showing.page().search, ""); // else its results hide them
        QVERIFY(!says(window, "changed from “Anna”"));
        desk.studio.proTools.quit();
        desk.pass(20s);
        QVERIFY(titled<QPushButton>(&window, "Update “Anna”")); // it is her session
        QVERIFY(click(window, "Revert to “Anna”"));
        desk.pass(20s);
        // The preferences were put at {0} above, so it is the revert that brought toggle 1 back.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));

        for (const char *choice : {"Restart Pro Tools & Load", "Restart Pro Tools & Load All"}) {
            // The round before ended with Anna's settings loaded, so a difference has to be made
            // again or no banner would appear.
            desk.putPrefs({0});
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(30s);
            // The button that loads all is reached through the sheet of changes, the other one
            // straight from the banner.
            if (QString(choice).endsWith("All")) QVERIFY(click(window, "View Changes…"));
            QVERIFY(click(window, choice));
            desk.pass(60s);
            QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 1}));
            desk.studio.proTools.quit();
            desk.pass(20s);
        }
        // Each round flips one toggle while Anna's song is open and gives another answer once Pro
        // Tools has quit. The rounds build on each other, so their order matters.
        for (const auto &[toggle, answer] :
             {std::pair{2, "Not Now"}, {3, "Update “Anna”"}, {5, "Done"}}) {
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(30s);
            desk.flip(toggle);
            desk.studio.proTools.quit();
            desk.pass(20s);
            if (toggle == 5) {
                QVERIFY(click(window, "View Changes…"));
                goTo(*sheet(), "Changes", desk.toggles[toggle].label);
                press(Qt::Key_Space);
            }
            QVERIFY(click(window, answer));
            desk.pass(20s);
            QVERIFY(!sheet() && !says(window, "match “Anna”"));
        }
        // Toggle 2 gets in although its own answer was Not Now: it was still flipped when the
        // update for 3 was given, and that saves both. Toggle 5 stays out because Space was
        // pressed on its row before Done.
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 1, 2, 3}));
    }

    void warnsOfWhatOthersDidToAProfile()
    {
        LoadingDesk desk;
        desk.model.rigs.startRigTracking();
        // A profile saved on another rig can only be told from one saved here once this rig is
        // known, so the wait comes before the window.
        desk.studio.runUntil([&] { return desk.model.rigs.thisRig().has_value(); });
        MainWindow window(desk.model);
        present(window);
        QVERIFY(!says(window, "Check them before loading"));
        // A copy is altered in two ways and then written back. The changed value asks for a check
        // before loading; the rig with another id and a plug-in that is missing here gives the
        // line about 1 plug-in.
        Profile anna = desk.anna().profile;
        anna.settings[desk.toggle.label].spans = desk.other;
        anna.rig.emplace().id = "another";
        anna.rig->saved = anna.created;
        anna.rig->plugins = {{.key = "Verb", .name = "Verb"}};
        desk.put(desk.rig, anna);
        desk.refresh();
        QVERIFY(says(window, "Check them before loading"));
        QVERIFY(says(window, "1 plug-in isn't on this rig"));
        QVERIFY(click(window, "Show List…"));
        QVERIFY(desk.asked().join(u'\n').endsWith(" vs this rig"));
        // Empty until the model asks for a window, so a click that opens nothing fails the
        // comparison instead of matching by chance.
        std::optional<Window> opened;
        const Subscription opens =
            desk.model.showing.opened.subscribe([&](Window window, auto) { opened = window; });
        QVERIFY(click(window, "Plug-ins & Rigs…"));
        QCOMPARE(opened, Window::Plugins);
        QVERIFY(click(window, "Hide this until “Anna” is saved on another rig"));
        QVERIFY(!says(window, "1 plug-in isn't on this rig"));
    }

    void tellsWhyThereIsNoPage()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        // The path is kept in a string of its own because it is needed after the profile can no
        // longer be read.
        const QString file = desk.anna().file;
        desk.model.library.select(file);
        // A lone brace is unfinished JSON, so the file is still there but reading it fails.
        desk.studio.put(file, "{");
        desk.refresh();
        QVERIFY(says(window, "“Anna” can't be used"));
        QVERIFY(!says(window, "put a copy of one of them in its place"));
        desk.model.writer.backup(file);
        // The backup was made after the page had been worked out. Selecting nothing and then the
        // file again is a real change of selection, so the page is worked out anew and can mention
        // the copy.
        desk.model.library.select({});
        desk.model.library.select(file);
        QVERIFY(says(window, "named “" + lastComponent(file) + "”"));
        QVERIFY(click(window, "Show in Finder"));
        // value(0) gives an empty list if nothing was revealed, so a button that does nothing
        // fails the comparison rather than reading past the end.
        QCOMPARE(desk.studio.workspace.revealed.value(0), QStringList{file});
        QVERIFY(click(window, "Show Backups in Finder"));
        QCOMPARE(desk.studio.workspace.openedFolders,
                 QStringList{desk.model.writer.backupFolder()});
        const QString other = "/Users/anna/Desktop/Prefs";
        // The good preferences are copied away before they are overwritten, so that there is a
        // readable file left to choose.
        desk.studio.files.copy(desk.prefs, other);
        desk.studio.put(desk.prefs, "no preferences");
        desk.model.prefs.reload();
        QVERIFY(says(window, "Can't read Pro Tools' preferences"));
        // The dialog's answer has to be waiting before the click that opens it.
        desk.studio.dialogs.openAnswers = {{other}};
        QVERIFY(click(window, "Choose Prefs File…"));
        desk.studio.finishWork();
        QVERIFY(!says(window, "Can't read Pro Tools' preferences"));
        // The chosen copy would still be readable, so the model goes back to the default file
        // first. That file is then removed, which is another case than an unreadable one: the page
        // offers to open Pro Tools.
        desk.model.prefs.useDefaultFile();
        desk.studio.files.remove(desk.prefs);
        desk.model.prefs.reload();
        QVERIFY(click(window, "Open Pro Tools"));
        desk.studio.pass(10s);
        QVERIFY(desk.model.proTools.now().running);
    }

    void theToolbarShowsTheTabsAndUpdatesTheProfile()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        // One phrase for each tab, in the order of the tabs, so that words[tab] belongs to the tab
        // with that index.
        const QStringList words{"Ready to load preferences", "only the Mac's settings",
                                "Finder windows", "No EuControl settings"};
        // The window opens on tab 0, so the walk starts at the far end. Starting with 0 would fail
        // at once, as its phrase is already on show.
        for (const int tab : {3, 2, 1, 0}) {
            QVERIFY(!says(window, words[tab]));
            window.findChild<QTabBar *>()->setCurrentIndex(tab);
            QVERIFY2(says(window, words[tab]), qPrintable(words[tab]));
        }
        desk.model.showing.change([](Page &page) { page.search = "click"; });
        // The loop ended on tab 0, so this is a real change of tab, and it has to bring up the
        // tab's page although a search is set.
        window.findChild<QTabBar *>()->setCurrentIndex(2);
        QVERIFY(says(window, words[2]));
        QVERIFY(!click(window, "Update Profile…")); // locked
        desk.model.signedIn.setKey("Anna");
        desk.answer(0);
        QVERIFY(click(window, "Update Profile…"));
        desk.studio.pass(10s);
        // The preferences held desk.other, so finding that in the profile shows the update went
        // from Pro Tools to the profile and not the other way.
        QCOMPARE(desk.anna().profile.settings[desk.toggle.label].spans, desk.other);

        desk.putPrefs({});
        QVERIFY(click(window, "Read Settings Again"));
        // putPrefs() with nothing flipped leaves desk.wanted in the file; the model holds it only
        // because the button made it read again.
        QCOMPARE(desk.model.prefs.now()->current.settings[desk.toggle.label].spans, desk.wanted);
        QVERIFY(click(window, "Edit Profile"));
        QVERIFY(says(window, "Editing “Anna”"));
        QVERIFY(click(window, "Discard"));
        QVERIFY(!says(window, "Editing “Anna”") && says(window, "Created"));
        // The panel was on show a line ago, so this click puts it away, and its line with the
        // creation date goes with it.
        QVERIFY(click(window, "Profile Info"));
        QVERIFY(!says(window, "Created"));
    }

    void onlyWhatIsTickedLoads()
    {
        DayDesk desk;
        desk.putProfile("Anna", {0, 1, 2, 3}, {});
        desk.startProgram();
        MainWindow window(*desk.model);
        present(window);
        // Space turns a tick over rather than setting it: after Untick All this adds a setting,
        // after Tick All it takes one away.
        const auto tick = [&](int toggle) {
            goTo(window, "Preferences", desk.toggles[toggle].label);
            press(Qt::Key_Space);
        };
        desk.studio.proTools.start(desk.jingle);
        desk.pass(30s);
        QVERIFY(click(window, "Untick All"));
        // With nothing ticked there is nothing to preview, and click() has to report that it could
        // not press the button.
        QVERIFY(!click(window, "Preview…"));
        tick(1);
        QVERIFY(click(window, "Preview…"));
        QVERIFY(click(*sheet(), "Load When Pro Tools Quits"));
        desk.pass(60s);
        // A minute has gone by, but Pro Tools is still running, so nothing may have been written
        // yet.
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        desk.studio.proTools.quit();
        desk.pass(20s);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{1});

        QVERIFY(click(window, "Untick All"));
        QVERIFY(click(window, "Tick All"));
        tick(0);
        // Anna has 0, 1, 2 and 3, and 1 is loaded already. That leaves three differences, and
        // unticking 0 makes it the 2 in the caption.
        QVERIFY(click(window, "Load 2 into Pro Tools…"));
        desk.pass(20s);
        // Toggle 1 from the first load stays, 2 and 3 join it, and the unticked 0 is left alone.
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{1, 2, 3}));
    }

    void showsAllSettingsOrWhatDiffers()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        // The switch is on to begin with, so this click turns it off and the list grows to all
        // settings.
        QVERIFY(click(window, "Only differences"));
        QVERIFY(listOf(window, "Preferences")->rows().rowCount() > 100);
        window.findChild<QTabBar *>()->setCurrentIndex(1);
        turn();
        QVERIFY(listOf(window, "Live settings"));
        // Here the click goes the other way: the list is in full before it, and as nothing
        // differs, a message takes its place.
        QVERIFY(click(window, "Only differences"));
        QVERIFY(says(window, "already match “Anna”"));
    }

    void aLoadIsTakenBackWhereItIsTold()
    {
        LoadingDesk desk;
        Profile anna = desk.anna().profile;
        const QString room = "Operation / Video / Enable Video Reference";
        // The value comes from the settings map itself, so it is a valid one for this setting, and
        // the preview can count it among the room's settings.
        anna.settings[room].spans = desk.model.maps.settings.setting(room)->values["on"];
        ProfileFile::write(desk.model.writer, desk.anna().file, anna);
        desk.refresh();
        MainWindow window(desk.model);
        present(window);
        QVERIFY(click(window, "Preview…"));
        QVERIFY(says(*sheet(), "Room settings (not loaded): 1 setting"));
        QVERIFY(click(*sheet(), "Load"));
        desk.studio.pass(5s);
        turn();
        QCOMPARE(desk.inPrefs(), desk.wanted);
        // A sheet is still up once the load is done. Undo there puts back what the preferences
        // held before, which is desk.other and not some default.
        QVERIFY(sheet() && click(*sheet(), "Undo"));
        desk.studio.pass(5s);
        QCOMPARE(desk.inPrefs(), desk.other);
    }

    void theStatusBarEndsAWaitAndRemembersIt()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        desk.start();
        desk.studio.await(desk.model.proTools.whenProToolsReady(desk.scope, "a test"));
        desk.studio.proTools.play();
        // The wait is kept in a variable and not awaited yet: the transport is playing, so
        // awaiting it here would hold up the test before it could click Cancel.
        auto wait = desk.model.proTools.whenTransportStopped(desk.scope, "switching profile");
        // The window can only offer Cancel once the model has listed the wait.
        desk.studio.runUntil([&] { return !desk.model.proTools.transportWaits().isEmpty(); });
        QVERIFY(click(window, "Cancel"));
        QCOMPARE(desk.studio.await(std::move(wait)), Turn::Cancelled);
        // The last message is itself a button. Clicking it shows the earlier ones, where the text
        // of the ended wait can still be read.
        QVERIFY(click(window, "Cancelled - nothing was changed"));
        QVERIFY(says(window, "Waiting for Pro Tools to stop before switching profile"));
    }

    void offersOnlyWhatWorksWithoutAProfile()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        // The tab bar is found by its type and the other two by accessible name. Only visible ones
        // count, as hidden widgets are still children of the window.
        const auto offered = [&window] {
            QStringList names;
            for (auto *widget : window.findChildren<QWidget *>())
                if (widget->isVisible() && (qobject_cast<QTabBar *>(widget) ||
                                            QStringList{"Filter settings", "Profile Info"}.contains(
                                                widget->accessibleName())))
                    names << widget->accessibleName();
            // findChildren() follows the widget tree, so sorting keeps the comparison free of the
            // layout's order.
            names.sort();
            return names;
        };
        const QStringList all{"Filter settings", "Profile Info", "View"};
        QCOMPARE(offered(), all);
        desk.studio.files.remove(desk.anna().file);
        desk.refresh();
        turn();
        QCOMPARE(offered(), QStringList());
        // If the shortcut still worked it would turn the profile info off; with no profile to
        // show, the setting has to stay true.
        press(Qt::Key_I, Qt::ControlModifier | Qt::AltModifier);
        QVERIFY(desk.model.settings.showsProfileInfo.value());
        QVERIFY(click(window, "Hide Sidebar")); // which has the same button
        QVERIFY(click(window, "New Profile from Pro Tools…"));
        QVERIFY(sheet() && click(*sheet(), "Cancel"));
        // A new profile brings the controls back in the same window, with no need to build
        // another.
        desk.put(desk.rig, desk.named("Ben"));
        desk.refresh();
        turn();
        QCOMPARE(offered(), all);
    }

    void everyTabFitsTheSmallestWindowWhileEditing()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        window.resize(window.minimumSize());
        desk.model.signedIn.made("Anna");
        // Editing begins after the window has shrunk, so whatever it adds to the toolbar has to
        // find room in the smallest size.
        desk.model.draft.beginEditing(desk.anna());
        turn();
        const auto *tabs = window.findChild<QTabBar *>();
        QVERIFY(desk.model.draft.editing() && tabs);
        QVERIFY(tabs->width() >= tabs->minimumSizeHint().width()); // shows every name whole
        QVERIFY(window.findChild<QLineEdit *>()->width() >= 120);  // and the search a word
    }

    void aProfileIsEditedInItsRowsMenus()
    {
        LoadingDesk desk;
        // The order counts: the plug-ins are installed, then the catalogue is read, and only then
        // can the menus and the picker offer them.
        installPlugins(desk.studio);
        desk.studio.await(desk.model.prefs.reloadPluginCatalog());
        desk.model.signedIn.setKey("Anna");
        desk.model.draft.beginEditing(desk.anna());
        MainWindow window(desk.model);
        present(window);
        // Works as a user without a mouse would: go to the row, open its menu with Return, choose
        // the entry.
        const auto use = [&](const QString &setting, const QString &entry) {
            goTo(window, "Preferences", setting);
            press(Qt::Key_Return);
            choose(window, "its menu is open", entry);
        };
        // Gives the text of the first part at the row's end that has a menu or can be typed in, or
        // an empty string if the row has none.
        const auto shown = [&](const QString &setting) {
            const RowList *list = goTo(window, "Preferences", setting);
            for (const Trailing &part : list->rows().cell(list->currentIndex()).trailing)
                if (part.menu || part.edit) return part.text;
            return QString();
        };
        const QString fade = "Editing / Fades / Fade In", equalizer = "Mixing / Setup / Default EQ",
                      favorites = "Plug-in Favorites / Insert Favorites";
        use(fade, "Preset Curve 2");
        QCOMPARE(shown(fade), "Preset Curve 2");
        // QVERIFY returns from the function it stands in, here the lambda. A failed pick marks the
        // test as failed, but the lines after the call still run.
        const auto pick = [&](const QString &name) {
            QVERIFY(sheet());
            QTest::keyClicks(QApplication::focusWidget(), name);
            turn();
            // The hit is taken from row 1, so the typed text must narrow the list until the wanted
            // plug-in stands there, as “Amber” does for Amber EQ Mono.
            RowList *found = listOf(*sheet(), "Plug-ins");
            const QPoint at = found->visualRect(found->rows().index(1, 0)).center();
            // The click is sent to the sheet's own window, so Qt finds the widget under the point
            // as it does for a real mouse. That is why the point is mapped from the list to the
            // sheet.
            QTest::mouseClick(sheet()->windowHandle(), Qt::LeftButton, {},
                              found->viewport()->mapTo(sheet(), at));
            turn();
            QVERIFY(!sheet());
        };
        use(equalizer, "Other…");
        pick("Amber");
        QCOMPARE(shown(equalizer), "Amber EQ Mono");
        use(equalizer, "None");
        QCOMPARE(shown(equalizer), "None");
        use(favorites, "Add Favorite…");
        pick("Amber");
        use(favorites, "Add Favorite…");
        pick("Channel");
        use(favorites, "Channel Strip (mono)"); // out again
        QCOMPARE(shown(favorites), "Amber EQ Mono (mono)");
        const QString undo = "Editing / Levels of Undo / Levels of Undo";
        goTo(window, "Preferences", undo);
        press(Qt::Key_Return);
        QTest::keyClicks(QApplication::focusWidget(), "12");
        press(Qt::Key_Return);
        // Return starts typing in this row, so its menu is opened with Alt and Down. Less then
        // takes one from the 12 just entered.
        press(Qt::Key_Down, Qt::AltModifier);
        choose(window, "its menu is open", "Less");
        QCOMPARE(shown(undo), "11");
    }

    // The number is all that was changed; Escape gives it up.
    void oneClickSavesWhatIsStillBeingTyped()
    {
        LoadingDesk desk;
        desk.model.signedIn.setKey("Anna");
        desk.model.draft.beginEditing(desk.anna());
        MainWindow window(desk.model);
        present(window);
        const QString length = "Display / Basics / Edit Window Default Length";
        goTo(window, "Preferences", length);
        press(Qt::Key_Return);
        QTest::keyClicks(QApplication::focusWidget(), "8");
        press(Qt::Key_Escape);
        QVERIFY(desk.model.draft.draftChanges().isEmpty());
        // Escape left the keyboard on the same row, so Return opens the field again without
        // another goTo().
        press(Qt::Key_Return);
        QTest::keyClicks(QApplication::focusWidget(), "8");
        turn();
        // The number has not been confirmed with Return, yet the caption already has to count it
        // as 1 change.
        auto *save = titled<QPushButton>(&window, "Save Changes (1)");
        QVERIFY(save);
        // Events run between press and release, as they do under a real hand. The press may end
        // the typing, and the same button must still be there for the release to complete the
        // click.
        QTest::mousePress(save, Qt::LeftButton);
        turn();
        QTest::mouseRelease(save, Qt::LeftButton);
        desk.studio.pass(5s);
        QVERIFY(desk.anna().profile.settings.contains(length));
    }

    void aLongNameIsReadWholeBesideTheSmallestPage()
    {
        LoadingDesk desk;
        const QString name = "Evening Mix with Strings, Choir, and a Band that Plays Along";
        const QString file = desk.put(desk.rig, desk.named(name));
        desk.refresh();
        desk.model.library.select(file);
        MainWindow window(desk.model);
        present(window);
        window.resize(window.minimumSize());
        desk.model.signedIn.made(name);
        desk.model.draft.beginEditing(*desk.model.library.selectedProfile());
        turn();
        int lines = 0;
        for (const auto *line : window.findChildren<QLabel *>()) {
            // “Along” is the name's last word, so this finds the visible labels that carry the
            // name to its end.
            if (!line->isVisible() || !line->text().contains("Along")) continue;
            // heightForWidth() is the height the wrapped text needs at the label's present width;
            // a lower label would cut off lines.
            QVERIFY2(line->height() >= line->heightForWidth(line->width()),
                     qPrintable(line->text()));
            ++lines;
        }
        // Without a count the loop would also pass if it had found no label at all.
        QVERIFY(lines > 2);
    }

    void liveSettingsAreReadWheneverTheyComeIntoView()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        // The turn lets the window notice what changed, and finishWork() completes the reading
        // that starts from it. A value that was never read comes out empty and fails.
        const auto shown = [&] {
            turn();
            desk.studio.finishWork();
            return desk.model.live.now().mac.value("mac.naturalScrolling");
        };
        desk.studio.devices.setNaturalScrolling(true);
        desk.model.showing.change([](Page &page) { page.tab = DetailTab::Live; });
        QCOMPARE(shown(), "on");
        window.close();
        desk.studio.devices.setNaturalScrolling(false);
        // The tab is still the live one, so only the window's return can be what starts the second
        // reading.
        present(window);
        QCOMPARE(shown(), "off");
    }

    void whatWasChangedElsewhereShowsWhenOneComesBack()
    {
        LoadingDesk desk;
        Profile anna = desk.anna().profile;
        anna.live = {{"mac.naturalScrolling", "on"}};
        anna.finder.emplace().windows.emplace_back().path = "~/Takes";
        desk.put(desk.rig, anna);
        desk.refresh();
        desk.studio.devices.setNaturalScrolling(true);
        MainWindow window(desk.model);
        present(window);
        const auto show = [&](DetailTab tab) {
            desk.model.showing.change([tab](Page &page) { page.tab = tab; });
            turn();
        };
        // Row 1 is the first window's. Its second line holds the path, or the note that the folder
        // was not found; value(1) gives an empty line if there is none.
        const auto folder = [&] {
            turn();
            const RowModel &rows = listOf(window, "Finder windows")->rows();
            return rows.cell(rows.index(1, 0)).lines.value(1).text;
        };
        show(DetailTab::Live);
        QVERIFY(says(window, "already match “Anna”"));
        desk.studio.devices.setNaturalScrolling(false);
        desk.model.refreshFromDisk();
        QVERIFY(!says(window, "already match “Anna”"));

        show(DetailTab::Finder);
        QVERIFY(folder().startsWith("Not found"));
        // “~” in the profile stands for /Users/anna here, so this creates the very folder that was
        // missing.
        desk.studio.files.makePath("/Users/anna/Takes");
        desk.model.refreshFromDisk();
        QCOMPARE(folder(), "~/Takes");

        const QString rig = "/Users/anna/Documents/Kestovan/Rigs.kestovan-rigs/rigs/B.json";
        // No refresh follows this file, so the rig's name can only become known through opening
        // the menu.
        desk.studio.put(
            rig, encode(RigInventory{.id = "B", .name = "Studio B", .updated = anna.created}));
        MenuBar menuBar(desk.model);
        menuBar.show();
        QVERIFY(click(menuBar, "No Profile")); // opens the menu
        QApplication::activePopupWidget()->close();
        desk.studio.finishWork();
        QCOMPARE(desk.model.rigs.nameOf("B"), "Studio B");
    }

    void escapeEndsASearchFromItsResults()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        press(Qt::Key_F, Qt::ControlModifier);
        QTest::keyClicks(QApplication::focusWidget(), "display");
        turn();
        RowList *results = listOf(window, "Results");
        QVERIFY(results && results->rows().rowCount() > 1);
        // The keyboard leaves the search field for the list, so that Escape is tried from the
        // results.
        results->setFocus();
        press(Qt::Key_Down);
        press(Qt::Key_Escape);
        QCOMPARE(desk.model.showing.page().search, "");
        QVERIFY(!listOf(window, "Results"));
        // The list that had the keyboard is gone. The focus has to land on something visible, or
        // the next key would have nowhere to go.
        const QWidget *focused = QApplication::focusWidget();
        QVERIFY(focused && focused->isVisible());
    }

    void whatIsFoundIsTickedThere()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        QVERIFY(titled<QPushButton>(&window, "Load 1 into Pro Tools…"));
        press(Qt::Key_F, Qt::ControlModifier);
        QTest::keyClicks(QApplication::focusWidget(), desk.toggle.title);
        turn();
        goTo(window, "Results", desk.toggle.label);
        press(Qt::Key_Space);
        titled<QPushButton>(&window, "Clear")->click(); // not the field's own
        turn();
        // From 1 to 0: the tick taken away among the results is the same one that the page counts.
        QVERIFY(titled<QPushButton>(&window, "Load 0 into Pro Tools…"));
    }
};

// The class with Q_OBJECT stands in a .cpp, so moc's output has to be included below it, at the
// end of the file.
int main(int argc, char **argv)
{
    return runInStyle<MainWindowTest>(argc, argv);
}
#include "MainWindowTest.moc"
