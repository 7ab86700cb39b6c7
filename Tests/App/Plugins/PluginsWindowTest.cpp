/*
 * Drives the plug-ins window from the row logic up to clicks, keys, menus and sheets. The first
 * tests feed small tables made by hand to the filter, sort and cell functions; the later ones
 * build a RigsDesk, usually with a window over its rigs, and check the outcome in the window, in
 * the rigs' state or on the desk's files. Work goes on after a click returns, so a test calls
 * settle() and turn() before it looks. Answers to questions have to be set before the click that
 * leads to them.
 */
#include "KestovanApp/Features/Plugins/PluginsWindow.h"
#include "App/Plugins/RigsDesk.h"
#include "App/Profiles/ReadAnew.h"
#include "KestovanApp/Features/Plugins/PluginCells.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Studio/Samples/UniversalAudioSamples.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>

using Issue = RigComparison::Issue;

class PluginsWindowTest : public QObject {
    Q_OBJECT

    static RigPlugin plugin(const QString &name, const QString &version, const QString &maker = {},
                            bool unused = false)
    {
        RigPlugin plugin{.key = name, .name = name, .file = name + ".aaxplugin", .unused = unused};
        // An empty version or maker stays unset, which the cells tell apart: a plug-in without a
        // version is shown as “?”.
        if (!version.isEmpty()) plugin.version = version;
        if (!maker.isEmpty()) plugin.manufacturer = maker;
        return plugin;
    }
    // This Mac, the reference, and one more.
    static RigTable table()
    {
        RigInventory here{.id = "HERE", .name = "Here"}, there{.id = "B", .name = "There"},
            third{.id = "C", .name = "Third"};
        // Alpha is older here, as 1.9 comes before 1.10 when the parts are compared as numbers.
        // beta has the right version but lies in Unused, Pro-EQ 10 is the same on all three rigs,
        // and Pro-EQ 2 is only here.
        here.plugins = {plugin("Alpha", "1.9", "Zed"), plugin("beta", "2", {}, true),
                        plugin("Pro-EQ 10", "1"), plugin("Pro-EQ 2", "", "alpha & co")};
        there.plugins = {plugin("Alpha", "1.10", "Zed"), plugin("beta", "2"),
                         plugin("Pro-EQ 10", "1"), plugin("Only There", "3")};
        third.plugins = {plugin("Alpha", "1.10", "Zed"), plugin("beta", "2"),
                         plugin("Pro-EQ 10", "1")};
        here.uad.emplace();
        // The licence is kept under the bundle's file name, so this key has to match what plugin()
        // builds from the name. It gives Pro-EQ 10, which otherwise differs nowhere, something to
        // be found by.
        here.uad->bundles["Pro-EQ 10.aaxplugin"] = {UADLicence::NoLicenceFound, {}};
        return {{here, there, third}, "B", {}};
    }
    // Makes the row whose first cell is exactly this name the current one. When no row has it, the
    // earlier selection stays, so a wrong name shows up only in what is checked next.
    static void select(RowList &list, const QString &name)
    {
        for (int row = 0; row < list.rows().rowCount(); ++row)
            if (list.rows().index(row, 0).data().toString() == name)
                list.setCurrentIndex(list.rows().index(row, 0));
        turn();
    }
    static void chooseOn(RowList &list, const QString &name, const QString &entry)
    {
        select(list, name);
        chooseAt(*list.viewport(), list.visualRect(list.currentIndex()).center(), entry);
    }

private Q_SLOTS:
    void choosesAndOrdersRows_data()
    {
        QTest::addColumn<PluginFilter>("filter");
        QTest::addColumn<QString>("search");
        QTest::addColumn<QString>("sort"); // "-" before it: descending
        QTest::addColumn<QString>("names");
        const auto row = [](PluginFilter filter, const char *search, const char *sort,
                            const char *names) {
            QTest::addRow("%d “%s” %s", int(filter), search, sort)
                << filter << QString(search) << QString(sort) << QString(names);
        };
        using enum PluginFilter;
        // Pro-EQ 10 is left out, as its version and place are the same on all rigs; the licence
        // that wasn't found isn't a difference between them.
        row(Differences, "", "name", "Alpha, beta, Only There, Pro-EQ 2");
        // Missing on any rig counts, not just on this Mac: Only There is lacking here, Pro-EQ 2 on
        // the other two.
        row(Missing, "", "name", "Only There, Pro-EQ 2");
        row(UnusedHere, "", "name", "beta");
        row(UADUnlicensed, "", "name", "Pro-EQ 10");
        row(All, "", "-name", "Pro-EQ 10, Pro-EQ 2, Only There, beta, Alpha");
        row(All, " eq ", "name", "Pro-EQ 2, Pro-EQ 10");
        row(All, "ALPHA", "name", "Alpha, Pro-EQ 2"); // a maker's name, too
        row(All, "", "manufacturer", "Pro-EQ 2, Alpha, beta, Only There, Pro-EQ 10");
        // Turning the order round swaps only the plug-ins that have a maker. The three without one
        // stay last, and among themselves in rising name order.
        row(All, "", "-manufacturer", "Alpha, Pro-EQ 2, beta, Only There, Pro-EQ 10");
        // Sorted by a rig, the rows go by how they stand there: missing, in Unused, older, not on
        // the reference, then the one whose version agrees.
        row(All, "", "rig:HERE", "Only There, beta, Alpha, Pro-EQ 2, Pro-EQ 10");
        // A rig that is gone, or a key that can't be read, falls back to the name instead of
        // leaving the rows unsorted.
        row(All, "", "rig:gone", "Alpha, beta, Only There, Pro-EQ 2, Pro-EQ 10");
        row(All, "", "nonsense", "Alpha, beta, Only There, Pro-EQ 2, Pro-EQ 10");
    }
    void choosesAndOrdersRows()
    {
        QFETCH(PluginFilter, filter);
        QFETCH(QString, search);
        QFETCH(QString, sort);
        PluginsView view{.filter = filter, .search = search};
        view.sortAscending = !sort.startsWith('-');
        view.sortStored = view.sortAscending ? sort : sort.mid(1);
        QStringList names;
        for (const RigComparison::Row &row : visibleRows(table(), view, "HERE"))
            names << row.name;
        QTEST(names.join(", "), "names");
    }

    void turnsTheOrderRound()
    {
        // The stored rig isn't there any more, so the rows would already be in name order. A click
        // on the name still counts as a new column and goes up; only the second one turns it
        // round.
        PluginsView view{.sortStored = "rig:gone"};
        const auto click = [&](const RigComparison::SortKey &key) {
            view.sortBy(key);
            return view.sortStored + (view.sortAscending ? " up" : " down");
        };
        QCOMPARE(click({}), "name up");
        QCOMPARE(click({}), "name down");
        QCOMPARE(click({RigComparison::SortKey::Column::Rig, "B"}), "rig:B up");
    }

    void showsAPluginOnARig()
    {
        const RigTable rigs = table();
        // Flattens a cell to one string: its lines, then its capsules, then its help with line
        // breaks as slashes. The first case reads as the lines “1.9” and “older”, no capsule,
        // hence the two bars, and the help. A name that has no row gives an empty string, which
        // matches none of the expected ones.
        const auto shown = [&](const QString &name, int rig) {
            for (const RigComparison::Row &row : rigs.comparison.rows()) {
                if (row.name != name) continue;
                const Cell cell = PluginCells::onRig(row, rigs.rigs()[rig], true);
                QStringList lines;
                for (const Line &line : cell.lines)
                    lines << line.text;
                return lines.join('|') + '|' + cell.capsules.join("") + '|' +
                       QString(cell.help).replace('\n', '/');
            }
            return QString();
        };
        QCOMPARE(shown("Alpha", 0),
                 "1.9|older||Alpha 1.9 - Alpha.aaxplugin/older (1.9, reference 1.10)");
        QCOMPARE(shown("beta", 0), "2|in Unused|Unused|beta 2 - beta.aaxplugin/in Unused");
        QCOMPARE(shown("Only There", 0), "—|missing||Not installed - missing");
        QCOMPARE(shown("Pro-EQ 2", 0),
                 "?|not on reference||Pro-EQ 2 ? - Pro-EQ 2.aaxplugin/not on the reference");
        QVERIFY(shown("Pro-EQ 10", 0).startsWith("1|no licence found||"));
        // The reference isn't measured against itself, so it says only that the plug-in isn't
        // installed, where this Mac says missing for Only There.
        QCOMPARE(shown("Pro-EQ 2", 1), "—||Not installed");
    }

    void tellsWhatProfilesMiss()
    {
        RigInventory knows{.id = "A", .name = "Knows its ids"};
        knows.plugins = {plugin("Alpha", "1")};
        // Only the first rig lists ids, and only such a rig can be found lacking. Anna's “id 1” is
        // there, Ben's “id 2” isn't, so there is one entry, for rig A; rig B has the same plug-in
        // but no ids and is passed over.
        knows.plugins[0].ids = QStringList{"id 1"};
        const RigInventory fromProfile{.id = "B", .plugins = {plugin("Alpha", "1")}};
        const RigTable rigs({knows, fromProfile}, {},
                            {{"Anna", {{"id 1", "Alpha"}}}, {"Ben", {{"id 2", "Beta"}}}});
        QCOMPARE(rigs.lacks, QList<RigTable::Lack>({{"A", "Ben", {"Beta"}}}));
    }

    void renamesInAPopover()
    {
        RigsDesk desk;
        PluginsWindow window(desk.common, *desk.rigs);
        present(window);
        desk.settle();
        // Escape has to be tried first: the old name must survive it, and after Return there would
        // be no old name left to see.
        for (const auto &[key, name] :
             {std::pair{Qt::Key_Escape, "Studio A"}, {Qt::Key_Return, "Live Room"}}) {
            titled<QPushButton>(&window, "Rename…")->click();
            turn();
            QTest::keyClicks(QApplication::activePopupWidget()->focusWidget(), "Live Room");
            press(key);
            QVERIFY(!QApplication::activePopupWidget());
            QCOMPARE(desk.settings.rigName(), name);
        }
    }

    void opensAgainAsIfAnew()
    {
        RigsDesk desk;
        PluginsWindow window(desk.common, *desk.rigs);
        present(window);
        desk.settle();
        auto *search = window.findChild<QLineEdit *>();
        QTest::keyClicks(search, "fennel");
        window.close();
        desk.wait(std::chrono::hours(6));
        desk.refresh();
        turn();
        desk.wait(std::chrono::hours(2));
        window.show();
        const RowModel &list = listOf(window, "Plug-ins")->rows();
        // Six hours and then two give the 8. Nothing on the disk changed before the refresh in
        // between, so it didn't start the age again, and the header is up to date when the window
        // shows.
        QCOMPARE(list.headerData(5, Qt::Horizontal, Qt::DisplayRole).toString(),
                 "Studio A (this Mac)\nPT ? · 8 hours ago");
        QCOMPARE(search->text(), "");
    }

    void copiesTheReportAndMovesTheFolder()
    {
        RigsDesk desk;
        PluginsWindow window(desk.common, *desk.rigs);
        present(window);
        desk.settle();
        QVERIFY(click(window, "Copy Report"));
        QVERIFY(desk.studio.application.pasteboard.contains("Mix Stage"));
        const QString folder = "/Users/anna/Studio";
        desk.studio.dialogs.openAnswers = {{folder}};
        desk.studio.dialogs.answers = {{0}};
        QVERIFY(click(window, "Rig Folder…"));
        desk.studio.runUntil([&] { return desk.rigs->now().folder == folder; });
    }

    void movesByHand()
    {
        RigsDesk desk;
        installUniversalAudio(desk.studio);
        desk.studio.defaults.set("uadEnabled", false);
        // The disk and another rig write the same name in two ways.
        const QString cafe = "Café.aaxplugin";
        // The disk gets é as a letter and a separate accent, while rig A's key has it as one
        // character. Both have to land in one row, or the row selected below might be the one that
        // has no file on this Mac and couldn't be moved.
        desk.studio.put(desk.active(cafe.normalized(QString::NormalizationForm_D)) + "/x", "");
        const RigInventory first{.id = "A",
                                 .name = "A",
                                 .updated = desk.studio.clock.now(),
                                 .plugins = {{.key = "aax:" + cafe, .name = "Café"}}};
        desk.studio.put(desk.package().rigPath("A"), encode(first));
        desk.refresh();
        PluginsWindow window(desk.common, *desk.rigs);
        present(window);
        desk.settle();
        turn();
        RowList *list = listOf(window, "Plug-ins");
        QVERIFY(list && list->rows().rowCount() > 5);
        const auto enabled = [&](const char *title) {
            return titled<QPushButton>(&window, title)->isEnabled();
        };
        QVERIFY(!enabled("Move to Unused") && !enabled("Undo Move"));
        select(*list, "Café");
        QVERIFY(enabled("Move to Unused"));
        const QString peak = "Northlight Peak";
        select(*list, peak);
        QVERIFY(enabled("Move to Unused") && !enabled("Move Back"));

        desk.studio.dialogs.answers = {{0}};
        titled<QPushButton>(&window, "Move to Unused")->click();
        desk.settle();
        turn();
        QVERIFY(desk.studio.files.exists(desk.unused("Northlight Peak.aaxplugin")));
        QVERIFY(enabled("Undo Move") && enabled("Move Back") && !enabled("Move to Unused"));
        QVERIFY(titled<QPushButton>(&window, "Undo Move")
                    ->accessibleDescription()
                    .contains("“Northlight Peak”"));
        // Runs one act with its question answered by the first button, and tells by the file
        // whether the plug-in is among the active ones afterwards. The state isn't asked, so a
        // move that is only shown wouldn't pass.
        const auto isActiveAfter = [&](auto act) {
            desk.studio.dialogs.answers = {{0}};
            act();
            desk.settle();
            turn();
            return desk.studio.files.exists(desk.active(peak + ".aaxplugin"));
        };
        QVERIFY(isActiveAfter([&] { click(window, "Undo Move"); }));
        QVERIFY(!isActiveAfter([&] { chooseOn(*list, peak, "Move to Unused"); }));
        QVERIFY(isActiveAfter([&] { click(window, "Move Back"); }));

        const QString cafeThere = desk.unused(cafe.normalized(QString::NormalizationForm_D));
        select(*list, "Café");
        for (int row = 0; row < list->rows().rowCount(); ++row)
            if (const QModelIndex index = list->rows().index(row, 0); index.data() == peak) {
                // A mouse click needs a place in the viewport, so the row is scrolled into view
                // before its rectangle is taken. The Control modifier adds the row to the
                // selection instead of replacing it, which leaves Café selected as well.
                list->scrollTo(index);
                QTest::mouseClick(list->viewport(), Qt::LeftButton, Qt::ControlModifier,
                                  list->visualRect(index).center());
            }
        QVERIFY(!isActiveAfter([&] { click(window, "Move to Unused"); }));
        QVERIFY(desk.studio.files.exists(cafeThere));
        // chooseOn selects the one row anew, so only that plug-in comes back and Café stays in
        // Unused.
        QVERIFY(isActiveAfter([&] { chooseOn(*list, peak, "Move Back to Plug-Ins"); }));
        QVERIFY(desk.studio.files.exists(cafeThere));
        chooseOn(*list, peak, "Show in Finder");
        QCOMPARE(desk.studio.workspace.revealed.value(0),
                 QStringList{desk.active(peak + ".aaxplugin")});

        desk.studio.put(desk.active("Just Installed.aaxplugin/x"), "");
        click(window, "Refresh");
        desk.settle();
        QTest::keyClicks(window.findChild<QLineEdit *>(), "just inst");
        turn();
        QCOMPARE(list->rows().rowCount(), 1);

        // What a person clicks is stored, a redraw isn't.
        const auto settings = desk.studio.files.info(desk.package().path() + "/settings.json");
        for (int i = 0; i < 10; ++i) {
            desk.rigs->reloadRigs();
            desk.settle();
            turn();
        }
        QCOMPARE(desk.studio.files.info(desk.package().path() + "/settings.json"), settings);
    }

    void reachesTheRigsByKeyboard()
    {
        RigsDesk desk;
        PluginsWindow window(desk.common, *desk.rigs); // reads them
        present(window);
        desk.settle();
        RowList *list = listOf(window, "Plug-ins");
        QVERIFY(list);
        desk.studio.dialogs.answers = {{0}};
        list->setFocus();
        press(Qt::Key_Down, Qt::AltModifier);
        const QWidget *menu = QApplication::activePopupWidget();
        QVERIFY(menu);
        QStringList commands;
        int sortable = 0;
        for (QAction *column : menu->actions()) {
            if (!column->menu()) continue;
            for (QAction *command : column->menu()->actions()) {
                // Each sort command is counted and left out of the list; the count is above zero
                // after the increment, so the condition holds whenever the text matches.
                if (command->text() == "Sort by This Column" && ++sortable) continue;
                commands << column->text() + ": " + command->text();
                if (commands.last() == "Studio B: Use as Reference" ||
                    commands.last() == "Mix Stage: Remove Rig…")
                    command->trigger();
            }
        }
        // This Mac has no Remove Rig… entry; the other three do.
        QCOMPARE(commands, QStringList({"Edit Room: Use as Reference", "Edit Room: Remove Rig…",
                                        "Mix Stage: Use as Reference", "Mix Stage: Remove Rig…",
                                        "Studio A (this Mac): Use as Reference",
                                        "Studio B: Use as Reference", "Studio B: Remove Rig…"}));
        QCOMPARE(sortable, list->rows().columnCount());
        desk.settle();
        QCOMPARE(desk.rigs->nameOf(*desk.rigs->now().reference), "Studio B");
        QCOMPARE(desk.rigs->now().table->rigs().size(), 3);
        QApplication::activePopupWidget()->close();

        // The state sorts: the second click turns the order round.
        const auto first = [&] { return list->rows().index(0, 0).data().toString(); };
        const QString top = first();
        list->header()->setSortIndicator(0, Qt::DescendingOrder);
        turn();
        QVERIFY(first() != top);
        QCOMPARE(desk.studio.defaults.get<bool>("pluginsSortAscending"), false);
    }

    void onlyReadsARigKnownFromAProfile()
    {
        RigsDesk desk(false);
        Profile profile{.name = "Guest", .created = desk.studio.clock.now()};
        const RigInventory rig{
            .id = "GUEST", .name = "Elsewhere", .plugins = {plugin("Only There", "1")}};
        profile.rig = RigSnapshot(rig, desk.studio.clock.now());
        desk.studio.put(desk.folder + "/Profiles/Guest.kestovan", encode(profile));
        readAnew(desk.studio, desk.library);
        desk.settle();
        desk.refresh();
        PluginsPage page(desk.common, *desk.rigs);
        QList<Column> columns;
        const Group window = page.describe(desk.rigs->now(), page.view());
        // Looks for the list by its place in the description, as the first part of a group, so no
        // window has to be built.
        for (const Part &part : window.parts)
            if (const auto *group = std::get_if<Group>(&part.what))
                if (const auto *list = std::get_if<List>(&group->parts.first().what))
                    columns = list->columns;
        QCOMPARE(columns.size(), 5);
        const Column &guest = columns.last();
        QCOMPARE(guest.title, "Elsewhere");
        QVERIFY(guest.help.startsWith("From the plug-in list saved in the profile “Guest” on "));
        QCOMPARE(guest.menu().size(), 1); // it can't be removed
    }

    void matchesThisRigInASheet()
    {
        RigsDesk desk;
        desk.refresh();
        desk.rigs->setReferenceRig(desk.rigs->now().table->rigs().last().id);
        desk.settle();
        PluginsWindow window(desk.common, *desk.rigs);
        present(window);
        desk.settle();
        titled<QPushButton>(&window, "Match This Rig…")->click();
        turn();
        QVERIFY(sheet());
        // What the reference has in Unused, and what this Mac has there, are ticked.
        const RigsState now = desk.rigs->now();
        // What isn't on the reference is not ticked. The check for such plug-ins makes sure there
        // are some, as the count in the button's title would otherwise prove nothing about them.
        const qsizetype ticked = now.matchPlan->toUnused.size() + now.matchPlan->toActive.size();
        QVERIFY(ticked > 0 && !now.matchPlan->notOnReference.isEmpty());
        const QString title =
            "Move " + QString::number(ticked) + " Plug-in" + (ticked > 1 ? "s" : "");
        auto *move = titled<QPushButton>(sheet(), title);
        QVERIFY2(move, qPrintable(title));
        move->click();
        desk.settle();
        turn();
        QVERIFY(!sheet() && !desk.rigs->now().matchPlan);
        QCOMPARE(desk.rigs->now().undoCount, int(ticked));

        // The sheet follows the plan in the state, whoever asks for it. Escape has to clear that
        // plan, too, not only take the sheet away.
        desk.rigs->planMatchToReference();
        turn();
        QTest::keyClick(sheet(), Qt::Key_Escape);
        turn();
        QVERIFY(!desk.rigs->now().matchPlan);

        desk.studio.files.remove(desk.package().rigPath(*desk.rigs->now().reference));
        desk.rigs->reloadRigs();
        desk.settle();
        turn();
        QVERIFY(!titled<QPushButton>(&window, "Match This Rig…")->isEnabled());
    }

    // A native one may have an activation that can't be seen: it isn't ticked.
    void movesUnlicensedUADInASheet()
    {
        RigsDesk desk;
        installUniversalAudio(desk.studio);
        desk.rigs->setUADEnabled(true);
        PluginsWindow window(desk.common, *desk.rigs);
        present(window);
        desk.studio.dialogs.openAnswers = {
            {desk.studio.places.downloads() + "/UADSystemProfile.txt"}};
        // The second button has use only once the imported profile is read, so each round waits
        // before it clicks rather than after.
        for (const char *title : {"Import UAD Profile…", "Move Unlicensed UAD…"}) {
            desk.settle();
            turn();
            titled<QPushButton>(&window, title)->click();
        }
        turn();
        // Three are in the sheet and two of them ticked. The title follows the ticks, and with
        // none it has no number.
        QVERIFY(titled<QPushButton>(sheet(), "Move 2 Plug-ins"));
        QVERIFY(click(*sheet(), "Untick All") && titled<QPushButton>(sheet(), "Move"));
        QVERIFY(click(*sheet(), "Tick All") && titled<QPushButton>(sheet(), "Move 3 Plug-ins"));
        // Switching UAD off closes the sheet, and switching it on again doesn't bring it back.
        for (const bool on : {false, true}) { // in the settings, meanwhile
            desk.rigs->setUADEnabled(on);
            desk.settle();
            turn();
            QVERIFY(!sheet());
        }
        QVERIFY(click(window, "Move Unlicensed UAD…"));
        QVERIFY(click(*sheet(), "Cancel"));
        chooseOn(*listOf(window, "Plug-ins"), "UAD Opto Leveler", "Keep - It's Licensed (UAD)");
        desk.settle();
        QVERIFY(click(window, "Move Unlicensed UAD…"));
        // Keeping Opto Leveler takes one of the two ticks away, so 2 becomes 1 and Tape Deck is
        // the one that moves.
        QVERIFY(click(*sheet(), "Move 1 Plug-in"));
        desk.settle();
        QVERIFY(desk.studio.files.exists(desk.unused("UAD Tape Deck.aaxplugin")));
        QVERIFY(desk.studio.files.exists(desk.active("uaudio_velvet_strings.aaxplugin")));
    }

    void ticksOutliveAnOpenProTools()
    {
        RigsDesk desk;
        desk.proTools.startWatching();
        desk.refresh();
        desk.rigs->setReferenceRig(desk.rigs->now().table->rigs().last().id);
        desk.settle();
        PluginsWindow window(desk.common, *desk.rigs);
        present(window);
        desk.rigs->planMatchToReference();
        turn();
        // One more than what is suggested.
        const auto plan = desk.rigs->now().matchPlan;
        const qsizetype ticked = plan->toUnused.size() + plan->toActive.size() + 1;
        RowList *list = listOf(*sheet(), "Plug-ins to move");
        list->setFocus();
        for (int row = 0; row < list->rows().rowCount(); ++row)
            if (const QModelIndex cell = list->rows().index(row, 0);
                cell.data().toString().startsWith(plan->notOnReference.first().name))
                list->setCurrentIndex(cell);
        press(Qt::Key_Space);
        // Found by its title, so getting the button at all proves that the number of ticks is
        // still the same.
        const auto button = [&] {
            return titled<QPushButton>(sheet(), "Move " + QString::number(ticked) + " Plug-ins");
        };
        QVERIFY(button() && button()->isEnabled());

        const int pid =
            desk.studio.workspace.begin(ProTools::bundleId, "Pro Tools", [] { return true; });
        button()->click(); // before the window knows of it
        desk.settle();
        turn();
        // The click is refused although the button was still on, so the move checks for Pro Tools
        // by itself. The sheet and its ticks stay, and the button goes off.
        QCOMPARE(desk.asked(), QStringList{"Quit Pro Tools first"});
        QVERIFY(sheet() && button() && !button()->isEnabled());
        desk.studio.workspace.end(pid);
        desk.wait(std::chrono::seconds(5));
        turn();
        // Each move fails, so the question has to name the full number. The sheet stays with its
        // ticks, and once the faults are gone the same click can simply be made again.
        desk.studio.files.fail(StudioFiles::Call::Move, {}, FileError::Kind::NoPermission, 99);
        button()->click();
        desk.settle();
        turn();
        QCOMPARE(desk.asked(), QStringList{QString::number(ticked) + " plug-ins weren't moved"});
        desk.studio.files.forgetFaults();
        QVERIFY(sheet() && button() && button()->isEnabled());
        button()->click();
        desk.settle();
        turn();
        QVERIFY(!sheet());
        // The undo covers the one ticked by hand as well.
        QCOMPARE(desk.rigs->now().undoCount, int(ticked));
    }
};

int main(int argc, char **argv)
{
    return runInStyle<PluginsWindowTest>(argc, argv);
}
#include "PluginsWindowTest.moc"
