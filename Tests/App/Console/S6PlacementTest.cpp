/*
 * Checks where strips end up on a console when they are put, moved or kept off locked faders. Rows
 * are written as text with one character per fader, turned into strips, handed to S6Placement and
 * turned back for comparison. The expected rows can thus be read next to the starting ones in the
 * data tables. S6Slots is tested separately, on its mapping between faders and the slots left
 * after locked ones.
 */
#include "KestovanApp/Model/Console/S6Placement.h"
#include "KestovanApp/Model/Console/S6Slots.h"

#include <QTest>

using S6Placement::Way;

// A strip a letter, "-" for an empty one.
static S6::Strips strips(const QString &row)
{
    S6::Strips strips;
    for (int i = 0; i < row.size(); ++i)
        if (row[i] != u'-') strips.insert(i, S6::Assignment::track(row[i]));
    return strips;
}

static QString letters(const QList<S6::Assignment> &items)
{
    QString text;
    for (const auto &item : items)
        text += item.guid;
    return text;
}

// The reverse of strips(). Each key must be below length, since its letter is written straight
// into the text.
static QString row(const S6::Strips &strips, int length)
{
    QString text(length, u'-');
    for (auto strip = strips.begin(); strip != strips.end(); ++strip)
        text[strip.key()] = strip->guid[0];
    return text;
}

class S6PlacementTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void goesAroundLockedFaders()
    {
        // Faders 2 and 5 are locked, so slots 0 to 5 are faders 0, 1, 3, 4, 6 and 7. A locked
        // fader gives the slot of the next open one, so 2 gives slot 2. Lists drop what has no
        // counterpart: slots -1 and 6, or fader 2 in slotsOf().
        const S6Slots around(8, strips("--L--L---L")); // the last is beyond the console
        QCOMPARE(around.shown(), 6);
        QCOMPARE(around.slot(4), 3);
        QCOMPARE(around.slot(2), 2);
        QCOMPARE(around.faders(QList{-1, 0, 2, 5, 6}), (QList{0, 3, 7}));
        QCOMPARE(around.slotsOf({1, 2, 3}), (QList{1, 2}));
        for (int slot = 0; slot < around.shown(); ++slot)
            QCOMPARE(around.slot(*around.fader(slot)), slot);
        QCOMPARE(S6Slots(8).slotsOf({1, 2, 3}), (QList{1, 2, 3}));
        QCOMPARE(S6Slots(2, strips("LL")).fader(0), std::nullopt);
    }

    void puts_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("items");
        QTest::addColumn<int>("at");
        QTest::addColumn<bool>("insert");
        QTest::addColumn<QString>("after");
        QTest::addColumn<QString>("fallen");
        // The gap after C takes up one of the two places needed, so B and C move to 3 and 4 and
        // just D falls off. When overwriting, the replaced D is not reported as fallen, but Y and
        // Z are, because they don't fit.
        QTest::newRow("pushes off") << "ABC-D"
                                    << "XY" << 1 << true << "AXYBC"
                                    << "D";
        QTest::newRow("a gap takes one") << "A--B"
                                         << "X" << 1 << true << "AX-B"
                                         << "";
        QTest::newRow("after the end") << "AB"
                                       << "X" << 2 << true << "AB"
                                       << "X";
        QTest::newRow("overwrites") << "ABCD"
                                    << "XYZ" << 3 << false << "ABCX"
                                    << "YZ";
    }
    void puts()
    {
        QFETCH(QString, before);
        QFETCH(QString, items);
        QFETCH(int, at);
        QFETCH(bool, insert);
        const int length = int(before.size());
        // What lies beyond the console stays there.
        const auto placed = S6Placement::put(strips(before + "-H"), strips(items).values(), at,
                                             length, insert ? Way::Insert : Way::Replace);
        // The row is two longer than the console to hold the H put beyond its end, and the two
        // parts are compared separately.
        QTEST(row(placed.strips, length + 2).first(length), "after");
        QCOMPARE(row(placed.strips, length + 2).last(2), "-H");
        QTEST(letters(placed.fallen), "fallen");
    }

    void moves_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QList<int>>("from");
        QTest::addColumn<int>("to");
        QTest::addColumn<bool>("insert");
        QTest::addColumn<QString>("after");
        QTest::addColumn<int>("first");
        // Replacing swaps the moved block with what it lands on. If the block would run past the
        // end it starts earlier: two strips sent to 7 on eight faders start at 6. Inserting closes
        // up scattered strips, so A and B from 0 and 3 land on 1 and 2.
        QTest::newRow("swaps") << "--AB--CD" << QList{2, 3} << 6 << false << "--CD--AB" << 6;
        QTest::newRow("held back") << "--AB--CD" << QList{3, 2} << 7 << false << "--CD--AB" << 6;
        QTest::newRow("overlaps") << "--ABC" << QList{2, 3} << 3 << false << "--CAB" << 3;
        QTest::newRow("keeps gaps")
            << "A-B-XYZ-" << QList{0, 1, 2} << 4 << false << "XYZ-A-B-" << 4;
        QTest::newRow("inserts") << "--AB-CD--" << QList{2, 3} << 5 << true << "-----ABCD" << 5;
        QTest::newRow("scattered") << "A--B" << QList{0, 3} << 1 << true << "-AB-" << 1;
    }
    void moves()
    {
        QFETCH(QString, before);
        QFETCH(QList<int>, from);
        QFETCH(int, to);
        QFETCH(bool, insert);
        const int length = int(before.size());
        const auto placed = S6Placement::move(strips(before), from, to, length,
                                              insert ? Way::Insert : Way::Replace);
        QTEST(row(placed.strips, length), "after");
        QTEST(placed.first, "first");
        // Empty strips in the selection count too, so moving "A-B" gives 3.
        QCOMPARE(placed.count, from.size());
    }
};

QTEST_GUILESS_MAIN(S6PlacementTest)
#include "S6PlacementTest.moc"
