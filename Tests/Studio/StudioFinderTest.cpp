/*
 * Tries the studio's Finder from the sides by which other programs reach it: scripts,
 * accessibility controls, key presses and requests to the workspace. Each test opens folders, acts
 * through one of these ways, and then reads studio.finder.windows(), which lists the front window
 * first. A window there can hold several tabs, while scripts count each tab as a window of its
 * own.
 */
#include "Fixtures/TestStudio.h"

// The Finder that other programs arrange: by script, through its controls, by keys.
class StudioFinderTest : public QObject {
    Q_OBJECT

    static QString finder(const QString &statement)
    {
        return "tell application \"Finder\" to " + statement;
    }

private Q_SLOTS:
    void aTabIsAWindowToAScript()
    {
        TestStudio studio;
        studio.finder.open("/Users/anna/Documents");
        const int window = studio.finder.open("/Users/anna/Desktop");
        // The key press adds a tab to the front window. There are still two windows, but one now
        // has two tabs, so a script counts three.
        QVERIFY(studio.events.pressKey(studio.finder.pid(), 17, InputEvents::Command));
        QCOMPARE(studio.scripts.run(finder("count of Finder windows")).text, "3");

        const QString place = "((POSIX file \"/Users/anna/Downloads\") as alias)";
        // Window 1 is the tab shown in the front window, so that tab changes its folder and the
        // one behind it doesn't.
        QCOMPARE(studio.scripts.run(finder("set target of Finder window 1 to " + place)).error, 0);
        const auto front = studio.finder.windows().first();
        QCOMPARE(front.tabs.size(), 2);
        QCOMPARE(front.tabs[front.shown].folder, "/Users/anna/Downloads");

        // The id belongs to the first Desktop tab, not to the whole window around it. Closing it
        // leaves both windows, and the tab that is shown moves to index 0.
        studio.finder.close(window);
        QCOMPARE(studio.finder.windows().size(), 2);
        QCOMPARE(studio.finder.windows().first().shown, 0);
    }

    void aScriptWithAnythingUnknownDoesNothing()
    {
        TestStudio studio;
        const int id = studio.finder.open("/Users/anna/Documents");
        const QString close = "close Finder window id " + QString::number(id);
        // The close would work by itself, but the line after it is unknown. The script must be
        // understood as a whole before its first statement runs, or the window would be gone
        // despite the error.
        const auto wrong = studio.scripts.run("tell application \"Finder\"\n" + close +
                                              "\ndelete startup disk\nend tell");
        QVERIFY(wrong.error != 0 && !wrong.message.isEmpty());
        QCOMPARE(studio.finder.windows().size(), 1);
        QCOMPARE(studio.scripts.run(finder("close Finder window id 1")).error, -1728);
        // While this is set, scripts fail with that error and change nothing. Zero lets them
        // through again, and the same close then works.
        studio.finder.refusesScripts = Scripts::refused;
        QCOMPARE(studio.scripts.run(finder(close)).error, Scripts::refused);
        studio.finder.refusesScripts = 0;
        QCOMPARE(studio.scripts.run(finder(close)).error, 0);
        QVERIFY(studio.finder.windows().isEmpty());
    }

    void showsItsTabsAsControls()
    {
        TestStudio studio;
        studio.finder.open("/Users/anna/Documents");
        studio.finder.openTab("/Users/anna/Desktop");
        auto &controls = studio.accessibility;
        // Takes the first element of an attribute that holds a list. std::get throws if the
        // attribute holds something else.
        const auto first = [&](const Element &of, const char *attribute) {
            return std::get<QList<Element>>(controls.attribute(of, attribute).value).first();
        };
        const Element window = first(controls.application(studio.finder.pid()), "AXWindows");
        QCOMPARE(std::get<QString>(controls.attribute(window, "AXTitle").value), "Desktop");
        // Goes two levels down from the window: its first child holds the tabs, and the first of
        // those is Documents. Desktop was opened last and is the one shown.
        const Element tab = first(first(window, "AXChildren"), "AXChildren");
        QCOMPARE(controls.perform(tab, "AXPress"), 0);
        // The press may take effect only after perform() has returned, so the test waits for the
        // tab at index 0.
        studio.runUntil([&] { return studio.finder.windows().first().shown == 0; });
    }

    void showsFoldersOnRequest()
    {
        TestStudio studio;
        studio.finder.open("/Users/anna/Documents");
        studio.finder.open("/Users/anna/Desktop");
        // Documents is open already, so its window comes to the front and no second one appears.
        // Revealing a file then opens its folder, Downloads, before the others, which makes three
        // windows and not four.
        studio.workspace.openFolder("/Users/anna/Documents");
        studio.workspace.reveal({"/Users/anna/Downloads/Song.ptx"});
        QStringList front;
        for (const auto &window : studio.finder.windows())
            front << window.tabs.first().name({});
        QCOMPARE(front, (QStringList{"Downloads", "Documents", "Desktop"}));
    }
};

QTEST_GUILESS_MAIN(StudioFinderTest)
#include "StudioFinderTest.moc"
