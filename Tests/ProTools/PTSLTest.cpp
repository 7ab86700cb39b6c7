/*
 * Checks PTSL, which talks to Pro Tools' scripting server, against a simulated one. A Session
 * starts Pro Tools with a song open; most tests then await connect() and use the connection it
 * gives to list, add and rename markers or to save. What came of it is read from studio.scripting,
 * which holds the markers, calls and refusals, and from studio.proTools. The questions whether Pro
 * Tools is busy or has a session open go to PTSL itself and may have no answer.
 */
#include "KestovanKit/ProTools/PTSL.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Studio/Samples/SessionSample.h"

using namespace std::chrono_literals;

namespace {

const QString song = "/Users/anna/Documents/Song.ptx";

struct Session : TestStudio {
    // The song must exist before Pro Tools can open it. The default content will do for tests that
    // don't read the file; the one about markers in the file passes a real sample.
    explicit Session(const QByteArray &file = "a song")
    {
        put(song, file);
        proTools.install("2024.10.2");
        open();
    }
    // Starting doesn't open the song at once, so this lets things run until Pro Tools reports it.
    // It's also used to open the song again after closing it.
    void open()
    {
        proTools.start(song);
        runUntil([&] { return proTools.session() == song; });
    }
    PTSL ptsl{mac};
    // Declared after ptsl and so destroyed before it, which ends what was asked under this scope
    // while ptsl still exists.
    Scope scope;
};

} // namespace

class PTSLTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void addsAMarkerOnce()
    {
        Session studio;
        const auto connection = studio.await(studio.ptsl.connect(studio.scope));
        // The comments alone make 120,000 characters, so the list is long, and the new marker must
        // still get the number after the last, 1201.
        for (int i = 1; i <= 1200; ++i)
            studio.scripting.locations
                << QJsonObject{{"number", i}, {"comments", QString(100, u'x')}};
        studio.await(connection.addNamedLocation("kestovan: Zoë", "Kestovan profile: Zoë"));
        // The name differs only in case, the Ë included, so it counts as present. That leaves 1200
        // + 1 markers.
        studio.await(connection.addNamedLocation("KESTOVAN: ZOË", "again"));
        QCOMPARE(studio.scripting.locations.size(), 1201);
        const QJsonObject marker{{"number", 1201},
                                 {"name", "kestovan: Zoë"},
                                 {"start_time", "0"},
                                 {"end_time", "0"},
                                 {"time_properties", "TP_None"},
                                 {"reference", "MLR_Absolute"},
                                 {"general_properties", QJsonObject()},
                                 {"comments", "Kestovan profile: Zoë"},
                                 {"location", "MLC_MainRuler"}};
        QCOMPARE(studio.scripting.locations.last(), marker);
    }

    void endsAListThatDoesnt()
    {
        Session studio;
        const auto connection = studio.await(studio.ptsl.connect(studio.scope));
        for (int i = 0; i < 60'000; ++i)
            studio.scripting.locations << QJsonObject{{"number", i}};
        QCOMPARE(failureOf([&] { studio.await(connection.memoryLocations()); }),
                 "Pro Tools' list of memory locations doesn't end.");
        // The reading is given up after 51 requests, so a list that keeps growing can't hold the
        // caller for ever.
        QCOMPARE(studio.scripting.calls.count(StudioScripting::GetMemoryLocations), 51);
    }

    void renamesAMarkerAndSaves()
    {
        Session studio;
        const auto connection = studio.await(studio.ptsl.connect(studio.scope));
        // Two markers are equal down to their number, and "colour" is a field that renaming has no
        // business with.
        const QJsonObject verse{{"number", 4}}, old{{"number", 7}, {"name", "x"}, {"colour", 3}};
        studio.scripting.locations = {verse, old, old};
        const auto rename = [&](const QString &from) {
            const auto where = [from](const QString &name) { return name == from; };
            return studio.await(connection.renameLocation(where, "y", "note"));
        };
        // When no name matches, the answer is false.
        QVERIFY(!rename("z"));
        QVERIFY(rename("x"));
        const QJsonObject renamed{
            {"number", 7}, {"name", "y"}, {"colour", 3}, {"comments", "note"}};
        // Only the first match is renamed. Its other fields stay as they were, and the note is
        // added as its comment.
        QCOMPARE(studio.scripting.locations, QList({verse, renamed, old}));

        QVERIFY(studio.proTools.hasUnsavedChanges());
        // A refused save must pass on the server's own words and leave the session unsaved. The
        // same connection then has to work once the refusal is gone.
        studio.scripting.refusals[StudioScripting::SaveSession] = "The disk is full.";
        const auto save = [&] { studio.await(connection.saveSession()); };
        QCOMPARE(failureOf(save), "The disk is full.");
        QVERIFY(studio.proTools.hasUnsavedChanges());
        studio.scripting.refusals.clear();
        save();
        QVERIFY(!studio.proTools.hasUnsavedChanges());
    }

    void keepsMarkersInTheSessionsFile()
    {
        Session studio(SessionSample::make({.memoryLocations = {"Verse", "kestovan: Anna"}}));
        QCOMPARE(studio.scripting.locationNames(), QStringList({"Verse", "kestovan: Anna"}));
        const auto connection = studio.await(studio.ptsl.connect(studio.scope));
        const auto anna = [](const QString &name) { return name.endsWith("Anna"); };
        QVERIFY(studio.await(connection.renameLocation(anna, "kestovan: Zoë", "")));
        const auto marked = [&] { return SessionFile::markedProfiles(studio.files, song); };
        // The markers are read from the file on disk here, so it shows the old name until the
        // session is saved.
        QCOMPARE(marked(), QStringList{"Anna"});
        studio.await(connection.saveSession());
        QCOMPARE(marked(), QStringList{"Zoë"});
        // Closing and opening makes the simulated Pro Tools load its markers from the file again,
        // which proves that the new name was really written.
        studio.proTools.closeSession();
        studio.open();
        QCOMPARE(studio.scripting.locationNames(), QStringList({"Verse", "kestovan: Zoë"}));
    }

    void tellsWhetherProToolsIsBusy_data()
    {
        using Set = std::function<void(Session &)>;
        using Told = std::optional<bool>;
        // An empty Told means that it can't be known, which callers must not take for "no".
        QTest::addColumn<Set>("set");
        QTest::addColumn<Told>("busy");
        QTest::addColumn<Told>("open");
        const auto row = [](const char *name, Told busy, Told open, Set set) {
            QTest::newRow(name) << set << busy << open;
        };
        row("stopped", false, true, [](Session &) {});
        row("playing", true, true, [](Session &studio) { studio.proTools.play(); });
        // The delay of two seconds is within the five that a connection attempt may take, so the
        // answers still come.
        row("slow", true, true, [](Session &studio) {
            studio.proTools.play();
            studio.scripting.delay = 2s;
        });
        row("no session", false, false, [](Session &studio) { studio.proTools.closeSession(); });
        // Only the question about the transport is refused, so whether a session is open can still
        // be told.
        row("refused", {}, true, [](Session &studio) {
            studio.scripting.refusals[StudioScripting::GetTransportState] = "Not now.";
        });
        row("hung", {}, {}, [](Session &studio) { studio.proTools.hangs = true; });
        row("switched off", {}, {}, [](Session &studio) { studio.scripting.setOn(false); });
        row("gone", {}, {}, [](Session &studio) { studio.proTools.forceQuit(); });
    }
    void tellsWhetherProToolsIsBusy()
    {
        QFETCH(std::function<void(Session &)>, set);
        QFETCH(std::optional<bool>, busy);
        QFETCH(std::optional<bool>, open);
        Session studio;
        set(studio);
        // Trouble with the server must come back as an empty answer: a failure from either
        // question would end the test here.
        QCOMPARE(studio.await(studio.ptsl.isTransportBusy(studio.scope)), busy);
        QCOMPARE(studio.await(studio.ptsl.isSessionOpen(studio.scope)), open);
    }

    void givesUpAfterFiveSeconds()
    {
        Session studio;
        studio.scripting.silent = true;
        const auto start = studio.clock.steady();
        QCOMPARE(failureOf([&] { studio.await(studio.ptsl.connect(studio.scope)); }),
                 "Pro Tools' scripting server didn't answer in time.");
        // The time is measured on the studio's clock, which lets the test ask for exactly five
        // seconds.
        QCOMPARE(studio.clock.steady() - start, 5s);
    }

    void endsWithWhoAsked()
    {
        Session studio;
        // Held in an optional so that the scope can be ended in the middle of the test.
        std::optional<Scope> owner(std::in_place);
        const auto connection = studio.await(studio.ptsl.connect(*owner));
        const auto asked = connection.memoryLocations();
        owner.reset();
        // Ending the scope settles the open request at once, without further events. Another
        // scope's requests on the same PTSL must go on working.
        QVERIFY(asked.isReady());
        QVERIFY(studio.await(studio.ptsl.isSessionOpen(studio.scope)) == true);
    }

    void speaksTheVersionThatProToolsKnows()
    {
        // Goes through both ways in which the server can report an error, with its name and
        // without.
        for (const bool names : {false, true}) {
            Session studio;
            studio.scripting.namesErrors = names;
            // The first connect() is refused and tries again with version 2, which makes two
            // calls. The second starts with the version that worked and needs one, so there are
            // three.
            studio.scripting.onlyVersion = 2;
            studio.await(studio.ptsl.connect(studio.scope));
            studio.await(studio.ptsl.connect(studio.scope));
            QCOMPARE(studio.scripting.calls.size(), 3); // the first one twice
            // With a version that PTSL can't speak, the server's refusal has to reach the caller.
            studio.scripting.onlyVersion = 9;
            QCOMPARE(failureOf([&] { studio.await(studio.ptsl.connect(studio.scope)); }),
                     "Version mismatch.");
            studio.proTools.closeSession();
            studio.scripting.onlyVersion.reset();
            // The failed attempt must not spoil the PTSL: once the server takes other versions
            // again, it answers, and without a session the transport isn't busy.
            QCOMPARE(studio.await(studio.ptsl.isTransportBusy(studio.scope)), std::optional(false));
        }
    }
};

QTEST_GUILESS_MAIN(PTSLTest)
#include "PTSLTest.moc"
