/*
 * Checks how S6History::together() merges two surfaces that grew out of one earlier session. The
 * calls pass that session first, then the surface edited here, then the session as the file has it
 * now. Sessions come from the sample song, and a case then swaps in the layouts or knob maps it
 * needs. The table of layout cases compares a short text form of the result, while the other tests
 * compare surfaces or knob maps directly.
 */
#include "KestovanApp/Model/Console/S6History.h"
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"

using S6::Layout, S6::Surface;

namespace {

// A session whose file has these layouts.
S6Session session(const QList<Layout> &layouts)
{
    TestStudio studio;
    const S6Sample::Song song = S6Sample::song();
    S6Session session = S6Session::read(studio.mac, "/Night Train.ptx",
                                        sessionFile(S6Sample::document(song), song.tracks));
    session.original.layouts = layouts;
    // layout() doesn't set from, so it starts equal to pos here. When a case later changes pos in
    // a copy, from still holds the old number.
    for (Layout &layout : session.original.layouts)
        layout.from = layout.pos;
    return session;
}

Layout layout(int number, const QString &name, const QString &shows)
{
    return {name, number, {{0, S6::Assignment::other("?", shows.toUtf8())}}};
}

// Gives number, name and the xml of the first strip in list order, such as "2A:a". Each layout
// needs at least one strip, because first() is called on it.
QString told(const QList<Layout> &layouts)
{
    QStringList all;
    for (const Layout &layout : layouts)
        all << QString::number(layout.pos) + layout.name + ':' + layout.strips.first().xml;
    return all.join(' ');
}

void show(Layout &layout, const QString &what)
{
    layout.strips = ::layout(0, {}, what).strips;
}

} // namespace

class S6HistoryTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Whatever numbers and names an odd file has twice.
    void bothSidesWorkStays()
    {
        using Edit = std::function<void(QList<Layout> &)>;
        const QList<Layout> odd{layout(2, "A", "a"), layout(2, "B", "b"), layout(2, "B", "c")};
        const QList<Layout> plain{layout(1, "A", "a"), layout(2, "B", "b")};
        // In "both take a number", A moves from 1 to 3 here while the file gains New at 3. The
        // file's layout keeps 3 and A goes on to 4, yet stays first in the list. In "another one
        // under that number", Theirs holds 2, so the edited B ends up at 3.
        const struct {
            const char *what;
            QList<Layout> before;
            Edit mine, theirs;
            QString together;
        } cases[] = {
            {"each changes another", odd, [](auto &all) { show(all[1], "mine"); },
             [](auto &all) { all[0].name = "Theirs"; }, "2Theirs:a 2B:mine 2B:c"},
            {"the last one", odd, [](auto &all) { show(all[2], "mine"); },
             [](auto &all) { show(all[0], "theirs"); }, "2A:theirs 2B:b 2B:mine"},
            {"one is deleted here", odd, [](auto &all) { all.removeAt(0); }, [](auto &) {},
             "2B:b 2B:c"},
            {"one is deleted there", odd, [](auto &all) { all[2].name = "Mine"; },
             [](auto &all) { all.removeAt(0); }, "2B:b 2Mine:c"},
            {"numbers change places", plain, [](auto &all) { all[0].name = "Mine"; },
             [](auto &all) {
                 // Swapping the elements and then their numbers gives B at 1 and A at 2. The new
                 // name given here must follow A to 2.
                 std::swap(all[0], all[1]);
                 std::swap(all[0].pos, all[1].pos);
             },
             "1B:b 2Mine:a"},
            {"both take a number", plain, [](auto &all) { all[0].pos = 3; },
             [](auto &all) { all << layout(3, "New", "new"); }, "4A:a 2B:b 3New:new"},
            {"both add the same", plain, [](auto &all) { all << layout(3, "New", "new"); },
             [](auto &all) { all << layout(3, "New", "new"); }, "1A:a 2B:b 3New:new"},
            {"another one under that number", plain, [](auto &all) { show(all[1], "mine"); },
             [](auto &all) { all[1] = layout(2, "Theirs", "theirs"); },
             "1A:a 2Theirs:theirs 3B:mine"},
        };
        for (const auto &one : cases) {
            const S6Session before = session(one.before);
            // This copy keeps from as the earlier session had it. The other side starts from the
            // plain list and gets from anew in session(), like a file that was read again.
            Surface mine = before.original;
            one.mine(mine.layouts);
            QList<Layout> theirs = one.before;
            one.theirs(theirs);
            const Surface all = S6History::together(before, mine, session(theirs));
            QVERIFY2(told(all.layouts) == one.together,
                     qPrintable(QString(one.what) + ": " + told(all.layouts)));
        }
    }

    // Each layout has it as the console knew it on the day when that layout was saved.
    void aDeletedTrackStaysAsEachLayoutHasIt()
    {
        const auto gone = [](const QByteArray &xml) {
            return S6::Strips{{0, S6::Assignment::other("Gone", xml)}};
        };
        // Strip 0 is "Gone" in both layouts but with different xml, so B must keep "b" after A is
        // removed.
        const S6Session file = session({{"A", 1, gone("a")}, {"B", 2, gone("b")}});
        Surface mine = file.original;
        mine.layouts.removeFirst();
        QCOMPARE(S6History::together(file, mine, file), mine);
    }

    void aMapThatBothAddedIsThereOnce()
    {
        const S6Session after = session({});
        S6Session before = after;
        before.original.knobMaps.clear();
        QCOMPARE(S6History::together(before, after.original, after), after.original);
    }

    // The S6 uses only one.
    void ofTwoMapsForOneTargetMineStands()
    {
        S6Session before = session({}), after = before;
        const KnobMap map = before.original.knobMaps.first();
        const auto another = [&](const QByteArray &uid) {
            // replace() changes bytes in place, so it works on a copy and map.xml stays as it was.
            // The sample's first map must have a uid.
            return *KnobMap::parse(QByteArray(map.xml).replace(map.uid->toUtf8(), uid));
        };
        const KnobMap own = another("MINE");
        after.original.knobMaps = {another("THEIRS")};
        // In the first round both sides add a map, and in the second both replace the one that was
        // there.
        for (const auto &then : {QList<KnobMap>(), QList{map}}) {
            before.original.knobMaps = then;
            Surface mine = before.original;
            mine.knobMaps = {own};
            QCOMPARE(S6History::together(before, mine, after).knobMaps, QList{own});
        }
    }

    void aMapRemovedHereStaysAway()
    {
        S6Session before = session({});
        const KnobMap map = before.original.knobMaps.first();
        const KnobMap twin = *map.copying({"Map_4x8", 0, {0, 0}}, {"Map_4x2", 0, {0, 0}});
        before.original.knobMaps = {map, twin};
        // Either map can be the one that stays, so the result can't depend on their order. The
        // other is still in the file and must not come back from there.
        for (const KnobMap &left : {map, twin}) {
            Surface mine = before.original;
            mine.knobMaps = {left};
            QCOMPARE(S6History::together(before, mine, before).knobMaps, QList{left});
        }
    }
};

QTEST_GUILESS_MAIN(S6HistoryTest)
#include "S6HistoryTest.moc"
