/*
 * Checks how a Finder layout tells whether it has work, sums up its windows in words, names their
 * places and goes through JSON. Layouts are built in memory or decoded from text, and the tests
 * run without an application object.
 */
#include "KestovanKit/Profiles/FinderLayout.h"

#include <QTest>

class FinderLayoutTest : public QObject {
    Q_OBJECT
private Q_SLOTS:
    void describesItself()
    {
        FinderLayout layout;
        QVERIFY(layout.isEmpty() && !layout.hasWork());
        // Closing the other windows is work in itself, so a layout without windows can still have
        // something to do.
        layout.closeOthers = true;
        QVERIFY(layout.isEmpty() && layout.hasWork());

        FinderWindowSpec music{.path = "~/Music", .tabs = QStringList{"~/A", "~/B"}};
        music.put(FinderWindowSpec::places[0]);
        const FinderWindowSpec mixes{
            .path = "/Volumes/D/Mixes", .screen = 1, .tabs = QStringList()};
        const FinderWindowSpec odd{
            .path = "~", .x = 0.52, .width = 0.49, .tabs = QStringList("~/A")};
        layout.windows = {music, mixes, odd};
        QCOMPARE(layout.summary(), "Music + 2 tabs top left, Mixes full screen (screen 2), "
                                   "~ + 1 tab placed by hand");
        QCOMPARE(music.allPaths(), QStringList({"~/Music", "~/A", "~/B"}));
        QCOMPARE(music.expandedPath("/Users/anna"), "/Users/anna/Music");
    }

    void recognisesAPlaceNearby()
    {
        // 0.51 still counts as the right half, while 0.52 with the same width is "placed by hand"
        // in the summary above.
        const FinderWindowSpec window{.x = 0.51, .width = 0.49};
        QCOMPARE(QString(window.place()->name), "Right Half");
    }

    void readsOlderForms()
    {
        const auto layout =
            decode<FinderLayout>(R"({"windows":[{"path":"~","screen":0,"x":0,"y":0,)"
                                 R"("width":1,"height":1,"selectedTab":2}]})");
        QCOMPARE(layout.windows[0].selectedTab, 2);
        QVERIFY(layout.openOnLoad && !layout.closeOthers);
        // The older member name is read, but only the newer one is written back.
        QVERIFY(encode(layout).contains("\"selected\" : 2"));
        QVERIFY(!encode(layout).contains("selectedTab"));
    }
};

QTEST_APPLESS_MAIN(FinderLayoutTest)
#include "FinderLayoutTest.moc"
