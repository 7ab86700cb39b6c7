/*
 * Checks how a knob map is parsed and how swapping, copying, clearing and adding produce an edited
 * map. An edit leaves its source as it is and returns an optional, which is empty when there is
 * nothing to do or no place for it. Most tests start from the map made by small() and compare a
 * short listing of its pages. Others look into the XML itself, since indentation, page names and
 * attributes have to survive an edit too.
 */
#include "KestovanKit/Surfaces/KnobMap.h"
#include "KestovanKit/Surfaces/S6KnobMaps.h"
#include "Studio/Samples/KnobMapSample.h"

#include <QTest>

using Edited = std::optional<KnobMap>;

class KnobMapTest : public QObject {
    Q_OBJECT

    static KnobMap parsed(const QByteArray &text)
    {
        const auto map = KnobMap::parse(text);
        // Throwing ends a test whose own text is faulty at once, instead of letting it go on with
        // an empty map.
        return map ? *map : throw std::runtime_error("no knob map");
    }
    // Two rows, a single row with an empty knob, and a name that begins like another's.
    static KnobMap small()
    {
        // Details the tests lean on: "Low & High" has no ROW and counts as row 0, column 9 lies
        // beyond what "1x8" promises, and Map_Fader, the start of Map_Faders, is itself not there.
        return parsed(R"(<KnobMap>
  <KnobMapName>EQ/Dyn: Main</KnobMapName>
  <KnobMapLayout>
    <Map_2x2>
      <Page NAME="Bands">
        <Knob COL="0" ROW="0" PM="3">Band 1 Freq<Peer PM="1">On</Peer></Knob>
        <Knob COL="1">Low &amp; High</Knob>
      </Page>
      <Page>
        <Knob COL="0" ROW="1">Mix</Knob>
      </Page>
    </Map_2x2>
    <Map_1x8>
      <Page>
        <Knob COL="2" />
        <Knob COL="9">Gain</Knob>
      </Page>
    </Map_1x8>
    <Map_Faders>
      <Page>
        <Knob COL="0">Trim</Knob>
      </Page>
    </Map_Faders>
  </KnobMapLayout>
</KnobMap>)");
    }
    // "row.column parameter", pages apart.
    static QString shown(const KnobMap &map, const QString &layout)
    {
        QStringList pages;
        for (const auto &page : map.grid(layout).pages) {
            QStringList knobs;
            // A knob without a parameter leaves a blank after its place, so the empty one in
            // Map_1x8 is shown as "0.2 ".
            for (const auto &knob : page)
                knobs << QString("%1.%2 %3").arg(knob.row).arg(knob.col).arg(knob.parameter);
            pages << knobs.join(", ");
        }
        return pages.join(" | ");
    }

private Q_SLOTS:
    void readsHoweverItIsIndented()
    {
        const QByteArray text = KnobMapSample::file(KnobMapSample::equalizer());
        const KnobMap map = parsed(text);
        QCOMPARE(map.name, "Seven Bands & Filters");
        QCOMPARE(map.pids.size(), 2);
        QCOMPARE(map.layouts, QStringList({"Map_4x8", "Map_1x8", "Map_Fader"}));
        QCOMPARE(map.functionName(), "EQ function");
        QCOMPARE(map.grid("Map_4x8").pages.first()[9].shownName(), "Band 2 Freq");
        // The same map with tabs for blanks and CRLF for line ends must compare equal, and so must
        // one parsed from its own file text.
        QCOMPARE(parsed(QByteArray(text).replace("  ", "\t").replace("\n", "\r\n")), map);
        QCOMPARE(parsed(map.fileText()), map);
        // Both words are there, but in the wrong order; the next text has a name and no KnobMap
        // around it. Neither is a map.
        QVERIFY(!KnobMap::parse("</KnobMap><KnobMap>"));
        QVERIFY(!KnobMap::parse("<KnobMapName>EQ</KnobMapName>"));
    }

    void tellsWhatItIsFor()
    {
        const KnobMap map = small();
        // The slash and the colon become hyphens in the file name, while the id keeps the name as
        // it is.
        QCOMPARE(map.fileName(), "EQ-Dyn- Main.xml");
        QCOMPARE(map.id(), "insert:EQ/Dyn: Main:");
        const KnobMap::Knob knob = map.grid("Map_2x2").pages[0][0];
        // The text says "Band 1 Freq", but PM="3" makes the shown name "Band 1 Q". The peer is
        // read apart from its knob's own text.
        QCOMPARE(knob.shownName(), "Band 1 Q");
        QCOMPARE(knob.shownPeer(), "On");
        // The highest column used is 9, so the grid is widened to 10 despite its name.
        QCOMPARE(map.grid("Map_1x8").cols, 10);

        KnobMap one = map, other = map;
        one.name = "Dynamics";
        // The two share B, yet a shared pid isn't enough while the functions differ. Once the
        // other's function is Dynamics, like the first one's name, they match. With C nothing is
        // shared, and with no pids on one side the names decide, which differ here.
        one.pids = QStringList{"A", "B"};
        other.pids = QStringList{"B"};
        QVERIFY(!one.sameTarget(other)); // other knobs of the same plug-in
        other.function = "Dynamics";
        QVERIFY(one.sameTarget(other));
        other.pids = QStringList{"C"};
        QVERIFY(!one.sameTarget(other));
        other.pids.clear();
        QVERIFY(!one.sameTarget(other)); // by name then
    }

    void isEdited_data()
    {
        using Edit = std::function<Edited(const KnobMap &)>;
        QTest::addColumn<Edit>("edit");
        QTest::addColumn<QString>("layout");
        QTest::addColumn<QString>("after"); // "-": refused
        const auto row = [](const char *name, const QString &layout, const QString &after,
                            Edit edit) { QTest::newRow(name) << edit << layout << after; };
        const QString grid = "Map_2x2", line = "Map_1x8", faders = "Map_Fader";

        // Places are given as row and column, pages counted from 0. The listing runs by row and
        // then column, so the knobs change order as well as place.
        row("swap", grid, "0.0 Low & High, 0.1 Band 1 Freq | 1.0 Mix",
            [=](auto &m) { return m.swapping(grid, 0, {0, 0}, {0, 1}); });
        row("swap with an empty place", grid, "0.1 Low & High, 1.1 Band 1 Freq | 1.0 Mix",
            [=](auto &m) { return m.swapping(grid, 0, {1, 1}, {0, 0}); });
        // Page 1 holds just the knob at 1.0, so both of these places are empty and there is
        // nothing to exchange.
        row("swap nothing", grid, "-",
            [=](auto &m) { return m.swapping(grid, 1, {0, 0}, {0, 1}); });
        row("swap on no page", grid, "-",
            [=](auto &m) { return m.swapping(grid, 2, {0, 0}, {0, 1}); });
        row("copy over another", line, "0.2 Mix, 0.9 Gain",
            [=](auto &m) { return m.copying({grid, 1, {1, 0}}, {line, 0, {0, 2}}); });
        // A page number past the end means one new page right after the last. Filling up to the
        // number asked for would make about a billion pages.
        row("copy far behind the last page", line, "0.2 , 0.9 Gain | 0.0 Mix",
            [=](auto &m) { return m.copying({grid, 1, {1, 0}}, {line, 1 << 30, {0, 0}}); });
        // Must create Map_Fader and not mistake Map_Faders, whose name starts the same, for it.
        row("copy into a new layout", faders, "0.0 Mix",
            [=](auto &m) { return m.copying({grid, 1, {1, 0}}, {faders, 0, {0, 0}}); });
        row("copy from an empty place", line, "-",
            [=](auto &m) { return m.copying({grid, 0, {1, 1}}, {line, 0, {0, 0}}); });
        row("clear", grid, "0.1 Low & High | 1.0 Mix",
            [=](auto &m) { return m.clearing({grid, 0, {0, 0}}); });
        // Mix is the only knob on its page, so the page goes with it.
        row("clear a page", grid, "0.0 Band 1 Freq, 0.1 Low & High",
            [=](auto &m) { return m.clearing({grid, 1, {1, 0}}); });
        // Here the last knob of the only page goes, and the whole layout with it.
        row("clear a layout", "Map_Faders", "",
            [=](auto &m) { return m.clearing({"Map_Faders", 0, {0, 0}}); });
        row("clear an empty place", grid, "-",
            [=](auto &m) { return m.clearing({grid, 1, {0, 0}}); });
    }
    void isEdited()
    {
        QFETCH(std::function<Edited(const KnobMap &)>, edit);
        QFETCH(QString, layout);
        QFETCH(QString, after);
        // Besides the plain text, each edit runs on two respelled ones. The one with blanks around
        // the equals signs makes sure attributes are found however they are spaced.
        const KnobMap map = small();
        // On one line, too, where nothing may be cut or put at the start of a line.
        for (const KnobMap &before : {map, parsed(QByteArray(map.xml).replace("\n", "")),
                                      parsed(QByteArray(map.xml).replace("=\"", " = \""))}) {
            const Edited edited = edit(before);
            QCOMPARE(edited.has_value(), after != "-");
            if (!edited) continue;
            QCOMPARE(shown(*edited, layout), after);
            // An empty listing means that the layout itself must be gone, not merely have no
            // pages. Refused rows have left the loop before this.
            QCOMPARE(edited->layouts.contains(layout), !after.isEmpty());
            QCOMPARE(edited->name, map.name);
            // An edit may touch one layout only; the rest must have the same grids as before.
            for (const QString &other : map.layouts)
                if (other != layout) QCOMPARE(edited->grid(other), map.grid(other));
        }
    }

    void writesRowsWhereTheLayoutHasThem()
    {
        const KnobMap map = small();
        // The knob comes from row 1 of a grid, but Map_1x8 writes no rows, so ROW is dropped. It
        // goes in front of column 2, on a line of its own.
        const auto intoLine = map.copying({"Map_2x2", 1, {1, 0}}, {"Map_1x8", 0, {0, 0}});
        QVERIFY(intoLine->xml.contains("<Page>\n                <Knob COL=\"0\">Mix</Knob>\n"
                                       "                <Knob COL=\"2\" />\n"));
        // The other way round, row 0 is written out, because the new Map_4x8 has several rows.
        const auto intoGrid = map.copying({"Map_1x8", 0, {0, 9}}, {"Map_4x8", 0, {0, 7}});
        QVERIFY(intoGrid->xml.contains("<Knob COL=\"7\" ROW=\"0\">Gain</Knob>"));
        // Swapping with an empty place moves the knob: its ROW changes, while its PM and the name
        // of the page stay.
        const auto swapped = map.swapping("Map_2x2", 0, {0, 0}, {1, 0});
        QVERIFY(swapped->xml.contains("<Page NAME=\"Bands\">"));
        QVERIFY(swapped->xml.contains("<Knob COL=\"0\" ROW=\"1\" PM=\"3\">"));
    }

    void takesInWholeLayoutsOfOthers()
    {
        KnobMap theirs = parsed("<KnobMap><KnobMapLayout><Map_Faders/><Map_Fader><Page>"
                                "<Knob COL=\"0\">Level</Knob></Page></Map_Fader>"
                                "</KnobMapLayout></KnobMap>");
        const KnobMap mine = small();
        // Only layouts that mine lacks are taken. Both have Map_Faders, so mine keeps its Trim
        // even though theirs is empty; Map_Fader is new and comes last.
        const auto both = mine.adding(theirs);
        QCOMPARE(both->layouts, mine.layouts + QStringList{"Map_Fader"});
        QCOMPARE(shown(*both, "Map_Fader"), "0.0 Level");
        QCOMPARE(shown(*both, "Map_Faders"), "0.0 Trim");
        QVERIFY(both->xml.contains("\n        <Map_Fader>"));
        // Adding the same map again brings nothing new, and a map without a KnobMapLayout has
        // nowhere to put a layout. Both give an empty result.
        QVERIFY(!both->adding(theirs));
        QVERIFY(!parsed("<KnobMap>\n</KnobMap>").adding(mine));
    }

    void keepsMapsOnOneLineApart()
    {
        const QByteArray one = "<KnobMap><KnobMapName>A</KnobMapName></KnobMap>",
                         other = "<KnobMap><KnobMapName>B</KnobMapName></KnobMap>";
        // With no line breaks to go by, the maps must be parted at their own tags, and each keeps
        // exactly its own text.
        const auto maps = S6KnobMaps::read(Markup("<KnobMaps>" + one + other + "</KnobMaps>"));
        QCOMPARE(maps.size(), 2);
        QCOMPARE(maps[0].map.xml, one);
        QCOMPARE(maps[1].map.xml, other);
    }

    void namesSurfaces()
    {
        QCOMPARE(KnobMap::surfaceName("Map_4x2").brief, "Master Module");
        // A size without a name of its own is described by the numbers in its layout name.
        QCOMPARE(KnobMap::surfaceName("Map_2x6"),
                 (KnobMap::SurfaceName{"2 × 6", "2 × 6 knobs (where it shows isn't known yet)"}));
        for (const QString &layout : KnobMap::standardLayouts())
            QVERIFY(!KnobMap::surfaceName(layout).full.contains("not confirmed"));
        // An empty grid takes its four rows and two columns from the name and has one page without
        // knobs.
        QCOMPARE(KnobMap::Grid::empty("Map_4x2"),
                 (KnobMap::Grid{"Map_4x2", 4, 2, QList<QList<KnobMap::Knob>>{{}}}));
    }
};

QTEST_GUILESS_MAIN(KnobMapTest)
#include "KnobMapTest.moc"
