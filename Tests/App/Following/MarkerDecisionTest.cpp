/*
 * Checks two decisions as plain tables: facts go in and one meaning comes out, with no desk, files
 * or clock in between. A _data() slot fills the rows, Qt Test calls the slot of the same name once
 * for each row, and QTEST compares the result with that row's "meaning" column.
 */
#include "KestovanApp/Model/Following/MarkerDecision.h"

#include <QTest>

// Lets Qt Test carry these types in its columns, which hold their values as QVariant.
Q_DECLARE_METATYPE(MarkerFacts)
Q_DECLARE_METATYPE(MarkerMeaning)
Q_DECLARE_METATYPE(ChoosingFacts)
Q_DECLARE_METATYPE(Choosing)

// What a session's markers, and choosing a profile, lead to.
class MarkerDecisionTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void markers_data()
    {
        QTest::addColumn<MarkerFacts>("facts");
        QTest::addColumn<MarkerMeaning>("meaning");
        const auto row = [](const char *name, MarkerFacts facts, MarkerMeaning meaning) {
            QTest::newRow(name) << facts << meaning;
        };
        const QStringList two{"Anna", "Ben"};
        // An unset list means that the markers couldn't be read, an empty one that there are none;
        // the two must stay apart.
        row("unreadable", {{}, "Anna", {}, {}}, UnreadableSession{});
        row("none", {QStringList(), "Anna", {}, {}}, NoMarker{});
        row("nobody works here", {QStringList{"Anna"}, {}, {}, {}}, FollowMarker{"Anna"});
        row("one's own", {QStringList{"anna"}, "Anna", {}, {}}, FollowMarker{"Anna"});
        row("another's", {QStringList{"Ben"}, "Anna", {}, {}}, WorkAsGuest{"Ben"});
        // Differs from the row above only in the last fact: "ben" as agreed turns working as a
        // guest into following Ben, whatever the case of the letters.
        row("another's, agreed", {QStringList{"Ben"}, "Anna", {}, "ben"},
            FollowMarker{"Ben", true});
        row("several, one's own among them", {two, "Ben", "Anna", {}}, FollowMarker{"Ben"});
        row("several", {two, "Chloe", {}, {}}, AskWhich{two});
        row("several, chosen before", {two, "Chloe", "Ben", {}}, WorkAsGuest{"Ben"});
    }
    void markers()
    {
        QFETCH(MarkerFacts, facts);
        QTEST(whatMarkersMean(facts), "meaning");
    }

    void choosing_data()
    {
        QTest::addColumn<ChoosingFacts>("facts");
        QTest::addColumn<Choosing>("meaning");
        const auto row = [](const char *name, ChoosingFacts facts, Choosing meaning) {
            QTest::newRow(name) << facts << meaning;
        };
        // Where the rows start from: Ben is picked from the list while Anna is current and Pro
        // Tools is closed. with() changes a copy, so a row names only what sets it apart.
        const ChoosingFacts ben{.name = "Ben", .current = "Anna", .listed = true};
        const auto with = [&](auto change) {
            ChoosingFacts facts = ben;
            change(facts);
            return facts;
        };
        row("the same", with([](auto &f) { f.current = "ben"; }), Choosing::Nothing);
        row("none", with([](auto &f) { f.name.reset(); }), Choosing::NoProfile);
        row("the session's own", with([](auto &f) { f.marker = "BEN"; }), Choosing::SessionsOwn);
        row("gone", with([](auto &f) { f.listed = false; }), Choosing::NotListed);
        // That it doesn't follow counts before running does: with running alone, the answer would
        // be Switch.
        row("passive", with([](auto &f) {
                f.follows = false;
                f.running = true;
            }),
            Choosing::Passive);
        row("closed", ben, Choosing::LoadNow);
        row("open", with([](auto &f) { f.running = true; }), Choosing::Switch);
        row("open, some differ", with([](auto &f) {
                f.running = true;
                f.differences = 2;
            }),
            Choosing::AskToLoad);
        row("a session is open", with([](auto &f) { f.running = f.session = true; }),
            Choosing::AskWithSession);
    }
    void choosing()
    {
        QFETCH(ChoosingFacts, facts);
        QTEST(whatChoosingMeans(facts), "meaning");
    }
};

QTEST_GUILESS_MAIN(MarkerDecisionTest)
#include "MarkerDecisionTest.moc"
