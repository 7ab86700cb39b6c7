/*
 * Checks how ProToolsMenus reads menus, windows, the open session and dialogs, how it presses
 * items, and how it words what went wrong. Each test builds its own studio, changes what the
 * simulated screen shows or how it answers, and then asks the menus. The thread through many of
 * them is that a missing answer stays apart from a "no": an optional without a value or an "isn't
 * answering" failure, never a false or an empty result. Data functions supply the rows, with an
 * empty string standing for no failure or nothing found.
 */
#include "Fixtures/ProToolsStudio.h"
#include "KestovanKit/ProTools/MenuItemInfo.h"

using namespace std::chrono_literals;
using Manner = StudioScreen::Manner;

// Reading and pressing what Pro Tools shows, also when it doesn't answer.
class ProToolsMenusTest : public QObject {
    Q_OBJECT

    const QStringList click{"Options", "Click"};

private Q_SLOTS:
    void sparesProToolsThatStoppedAnswering_data()
    {
        QTest::addColumn<int>("silence");
        QTest::addColumn<bool>("busy");
        // The two refusals lie on either side of the limit: an unanswered question that took 800
        // ms is forgiven, while one that took 810 marks Pro Tools as busy.
        QTest::addRow("quick refusal") << 800 << false;
        QTest::addRow("slow refusal") << 810 << true;
        QTest::addRow("no answer") << 5000 << true;
    }
    void sparesProToolsThatStoppedAnswering()
    {
        QFETCH(int, silence);
        QFETCH(bool, busy);
        ProToolsStudio studio;
        studio.screen.manner = [=](auto &, auto &) {
            return Manner{std::chrono::milliseconds(silence), true};
        };
        // No value means not known, which differs from a session known to be closed.
        QVERIFY(!studio.menus.isSessionOpen());
        QCOMPARE(studio.menus.isBusy(), busy);

        studio.screen.manner = {};
        studio.screen.questions = 0;
        // The screen would answer again by now. While busy, though, no question is even sent, so
        // the counter stays at 0 and the result stays unknown; after a quick refusal the question
        // goes out at once.
        QCOMPARE(studio.menus.isSessionOpen().has_value(), !busy);
        QCOMPARE(studio.screen.questions > 0, !busy);
        // The pause lasts two seconds: still busy after 1999 ms, and one millisecond later the
        // question is asked and answered.
        studio.clock.advance(1999ms);
        QCOMPARE(studio.menus.isBusy(), busy);
        studio.clock.advance(1ms);
        QCOMPARE(studio.menus.isSessionOpen(), std::optional(true));
    }

    void neverTakesSilenceForAnAnswer_data()
    {
        QTest::addColumn<QString>("attribute");
        for (const char *attribute : {"AXMenuItemMarkChar", "AXEnabled", "AXTitle", "AXChildren"})
            QTest::addRow("%s", attribute) << QString(attribute);
    }
    void neverTakesSilenceForAnAnswer()
    {
        QFETCH(QString, attribute);
        ProToolsStudio studio;
        // The item starts out checked, so a silence taken for "not checked" would give a different
        // answer and be noticed.
        QVERIFY(studio.menus.isChecked(click));
        studio.screen.manner = [=](const QString &title, const QString &asked) {
            return Manner{0ms, asked == attribute && (title == u"Click" || title == u"Options")};
        };
        const QString silent = "Pro Tools isn't answering right now.";
        // The two exceptions are for attributes that the call has no need of: whether an item is
        // enabled doesn't matter for its check mark, and the mark doesn't matter for pressing it.
        if (attribute != u"AXEnabled")
            QCOMPARE(failureOf([&] { studio.menus.isChecked(click); }), silent);
        if (attribute != u"AXMenuItemMarkChar")
            QCOMPARE(failureOf([&] { studio.menus.press(click); }), silent);
        // A listing doesn't fail on silence. It says that it is incomplete and leaves out the item
        // it couldn't read, rather than show it with guessed details.
        const auto listing = studio.menus.listing(QStringList{"Options"});
        QVERIFY(!listing.complete);
        for (const MenuItemInfo &item : listing.items)
            QVERIFY(item.path != click);
        studio.screen.manner = {};
        QVERIFY(studio.menus.isChecked(click));
    }

    void saysWhatIsWrong_data()
    {
        QTest::addColumn<QStringList>("path");
        QTest::addColumn<QString>("sentence");
        const auto row = [](const char *name, const QStringList &path, const char *sentence) {
            QTest::newRow(name) << path << sentence;
        };
        row("nothing", {}, "Empty menu path.");
        // Menu names must match exactly when pressing, so "file" doesn't find "File". The filter
        // of list() is more lenient, as listsMenus shows.
        row("letter case", {"file"}, "No “file” menu in Pro Tools.");
        row("missing", {"File", "Nope"}, "Menu item not found: File › Nope");
        // "Save" exists but has nothing below it. The sentence gives the whole path asked for, not
        // just the part that was found.
        row("no submenu", {"File", "Save", "X"}, "Menu item not found: File › Save › X");
        row("grey", {"File", "Save As…"},
            "“File › Save As…” is greyed out right now (is a session open?).");
        row("refused", {"File", "Save"}, "Couldn't click “File › Save” (AX error -25200).");
        row("fine", {"File", "Close Session"}, "");
    }
    void saysWhatIsWrong()
    {
        QFETCH(QStringList, path);
        QFETCH(QString, sentence);
        ProToolsStudio studio;
        // Refusals go by the item's title, greyed items by their full path.
        studio.screen.refusals = {{"Save", -25200}};
        studio.screen.greyedOut = {"File › Save As…"};
        QCOMPARE(failureOf([&] { studio.menus.press(path); }), sentence);
        // Only the row without a sentence closes the session. In all the others the failed press
        // must leave it open.
        QCOMPARE(studio.proTools.session().isEmpty(), sentence.isEmpty());
    }

    void needsAccessAndProTools()
    {
        ProToolsStudio studio;
        const auto windows = [&] { studio.menus.windows(); };
        studio.proTools.forceQuit();
        QCOMPARE(failureOf(windows), "Pro Tools isn't running.");
        // Without a running program these two give nothing or false instead of failing, unlike
        // windows().
        QVERIFY(!studio.menus.isSessionOpen() && !studio.menus.preferencesAvailable());
        // Pro Tools is still gone at this point, so the sentence also shows that missing access is
        // reported before a missing program.
        studio.accessibility.trust = false;
        QVERIFY(failureOf(windows).startsWith(
            "This app needs Accessibility access: System Settings ›"));
        // Asking with false must only look, so the system's prompt may not have been shown at any
        // time in this test.
        QVERIFY(!studio.menus.isTrusted(false));
        QCOMPARE(studio.accessibility.prompts.load(), 0);
    }

    void listsMenus()
    {
        ProToolsStudio studio;
        studio.screen.alterMenus = [](QList<StudioMenuItem> &items) {
            items = {
                {{"Apple", "About"}}, {{"", "Hidden"}}, {{"Test", "⌘"}, {}, true, false, "⌘S"}};
            // "Sub" is never added as an item itself; it comes from the longer paths and must be
            // listed once, before its own items. These are the only checked ones, which the loop
            // below uses to tell them apart.
            for (const char *keys : {"⇧⌘S", "⌃⌥⌘S", "S", "⌃S", "⌃⌥⇧S", ""})
                items << StudioMenuItem{{"Test", "Sub", keys}, {}, true, true, keys};
            // An item without a title is left out of the list. The second "⌘" has the same path as
            // an earlier one but is grey and has no shortcut, and both are kept.
            items << StudioMenuItem{{"Test", ""}} << StudioMenuItem{{"Test", "⌘"}, {}, false};
        };
        QStringList listed;
        for (const MenuItemInfo &item : studio.menus.list({{"TEST"}})) {
            QCOMPARE(item.checked, item.path.size() == 3);
            QCOMPARE(item.hasSubmenu, item.path.last() == u"Sub");
            listed << item.path.join(" › ") + u' ' + item.shortcut.value_or("-") +
                          (item.enabled ? "" : " grey");
        }
        QCOMPARE(listed,
                 (QStringList{"Test › ⌘ ⌘S", "Test › Sub -", "Test › Sub › ⇧⌘S ⇧⌘S",
                              "Test › Sub › ⌃⌥⌘S ⌃⌥⌘S", "Test › Sub › S S", "Test › Sub › ⌃S ⌃S",
                              "Test › Sub › ⌃⌥⇧S ⌃⌥⇧S", "Test › ⌘ - grey"}));
        // Listing everything gives no more than the one menu did, so the Apple menu and the menu
        // without a name are both skipped.
        QCOMPARE(studio.menus.list().size(), listed.size());
        // An empty path is not the same as no path: it matches nothing, while leaving it out lists
        // all menus.
        QVERIFY(studio.menus.list(QStringList()).isEmpty());
        const auto first = studio.menus.list().first();
        QCOMPARE(decode<MenuItemInfo>(encode(first)), first);
    }

    void findsTheOpenSession_data()
    {
        QTest::addColumn<QStringList>("documents");
        QTest::addColumn<QString>("path");
        const auto row = [](const char *name, const QStringList &documents, const char *path) {
            QTest::newRow(name) << documents << path;
        };
        row("URL", {"file:///Users/a/My%20Song.ptx"}, "/Users/a/My Song.ptx");
        row("with a host", {"file://localhost/Users/a/%C3%A9.ptf"}, "/Users/a/é.ptf");
        row("plain", {"/Users/a/Mix.PTX"}, "/Users/a/Mix.PTX");
        // Escapes are also undone in a plain path, unless a file with the percent sign in its name
        // exists, as in the next row.
        row("escaped path", {"/Users/a/My%20Mix.pts"}, "/Users/a/My Mix.pts");
        row("its own percent", {"/Users/anna/%41.ptx"}, "/Users/anna/%41.ptx");
        // "%.p" isn't a valid escape, so the percent sign is kept as it stands.
        row("broken escape", {"file:///Users/a/100%.ptxt"}, "/Users/a/100%.ptxt");
        // Documents that aren't sessions are passed over, and of two sessions the first one
        // counts.
        row("audio first", {"", "file:///a/Kick.wav", "/a/b.ptx", "/a/c.ptx"}, "/a/b.ptx");
        // The ending needs its dot: a file merely called "ptx" is no session.
        row("none", {"/a/ptx"}, "");
    }
    void findsTheOpenSession()
    {
        QFETCH(QStringList, documents);
        QFETCH(QString, path);
        ProToolsStudio studio;
        // This file really exists, so its path must be used unchanged. Decoded, "%41" would become
        // "A" and lead to another file.
        studio.put("/Users/anna/%41.ptx", "");
        studio.screen.alterWindows = [=](QList<StudioControl> &windows) {
            windows.clear();
            for (const QString &document : documents)
                windows << StudioControl{"AXWindow", "", {{"AXDocument", document}}};
        };
        QCOMPARE(studio.menus.openSession().value_or(""), path);
    }

    void followsTheSession()
    {
        ProToolsStudio studio;
        QCOMPARE(studio.menus.openSession(), std::optional(ProToolsStudio::song));
        QCOMPARE(studio.menus.windows().first().title, std::optional<QString>("Edit: Song 1"));
        int closed = 0;
        // Counts notifications, since closing the session has to announce its window's end once.
        const auto watch = studio.accessibility.observe(studio.proTools.pid(),
                                                        "AXUIElementDestroyed", [&] { ++closed; });
        studio.menus.press({"File", "Close Session"});
        QCOMPARE(closed, 1);
        QCOMPARE(studio.menus.isSessionOpen(), std::optional(false));
        QVERIFY(!studio.menus.openSession() && studio.menus.windows().isEmpty());
    }

    void readsDialogs_data()
    {
        QTest::addColumn<StudioControl>("window");
        QTest::addColumn<QString>("text");
        // Depth counts the levels below the window: 1 is the bare text, and 4 is the text inside
        // three groups.
        const auto nested = [](int depth, const QString &text) {
            StudioControl control{"AXStaticText", "", {{"AXValue", text}}};
            for (; depth > 1; --depth)
                control = {"AXGroup", "", {}, {control}};
            return control;
        };
        // Either sign is enough for a dialog: this one isn't modal but has the dialog subrole, and
        // the next is modal without a subrole.
        const QMap<QString, Accessibility::Held> sheet{{"AXModal", 0.0}, {"AXSubrole", "AXDialog"}};
        const QMap<QString, Accessibility::Held> modal{{"AXModal", 1.0}};
        const auto row = [](const char *name, const StudioControl &window, const char *text) {
            QTest::newRow(name) << window << text;
        };
        // The empty text is skipped, and "Deep" wins over "No" because it comes earlier, though it
        // lies deeper. Four levels are still searched; at five, in the next row, the title is used
        // instead, and without a title the words "a dialog".
        row("first text",
            {"AXWindow", "T", sheet, {nested(1, ""), nested(4, "Deep"), nested(1, "No")}}, "Deep");
        row("too deep", {"AXWindow", "Title", modal, {nested(5, "Deeper")}}, "Title");
        row("nothing", {"AXWindow", "", modal}, "a dialog");
        row("no dialog", {"AXWindow", "T", {{"AXModal", 0.0}}, {nested(1, "Text")}}, "");
    }
    void readsDialogs()
    {
        QFETCH(StudioControl, window);
        QFETCH(QString, text);
        ProToolsStudio studio;
        studio.screen.alterWindows = [=](QList<StudioControl> &windows) { windows << window; };
        QCOMPARE(studio.menus.modalDialog().value_or(""), text);
    }

    void outlivesItsOwner()
    {
        ProToolsStudio studio;
        auto menus = std::make_unique<ProToolsMenus>(studio.mac);
        QStringList order;
        {
            Scope scope;
            // The work takes its own copy of the menus, because the original is destroyed before
            // the scope ends and may be gone when the work runs.
            menus->off(scope,
                       [&order, menus = *menus] { order << menus.openSession().value_or(""); });
            menus.reset();
        }
        // This second job goes through another ProToolsMenus on the same simulated Mac. The first
        // job's entry must come before it, with the session's path read properly.
        studio.await(studio.menus.off(studio.scope, [&order] { order << "second"; }));
        QCOMPARE(order, (QStringList{ProToolsStudio::song, "second"}));
    }
};

QTEST_GUILESS_MAIN(ProToolsMenusTest)
#include "ProToolsMenusTest.moc"
