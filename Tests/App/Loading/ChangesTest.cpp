#include "App/DayDesk.h"

// What people change in Pro Tools is theirs to keep, whatever comes next.
class ChangesTest : public QObject {
    Q_OBJECT

    struct Desk : DayDesk {
        Desk()
        {
            startProgram(); // the room is remembered as it is
            putProfile("Anna", {0}, {});
            putProfile("Ben", {1}, {});
            model->refreshFromDisk();
            pass(5s);
            model->settings.loadRoomAtQuit.set(true);
            begin();
        }
        // Anna's day: her preferences, and her song.
        void begin()
        {
            studio.await(model->sessions.selectCurrentProfile("Anna"));
            if (flippedInPrefs() != QSet<int>{0})
                studio.await(model->current.applyCurrentProfile());
            studio.proTools.start(annasSong);
            pass(60s);
            takeAsked();
        }
        void quit()
        {
            studio.proTools.quit();
            pass(40s);
        }
    };

private Q_SLOTS:
    void areOffered_data()
    {
        static const QString more = "/Users/anna/Documents/More.ptx";
        QTest::addColumn<std::function<void(Desk &)>>("next");
        QTest::addColumn<QString>("asked");
        const QString leaves = "Preferences changed while working as “Anna”. Save them to “Anna”?",
                      quits = "Pro Tools quit with 1 changed preference and 1 changed live setting";
        const auto row = [](const char *name, const QString &asked,
                            std::function<void(Desk &)> next) {
            QTest::newRow(name) << std::move(next) << asked;
        };
        row("quits", quits, [](Desk &) {});
        row("her next song", quits, [](Desk &desk) {
            desk.putSession(more, {"kestovan: Anna"});
            desk.studio.proTools.openSession(more);
        });
        row("another's song", leaves,
            [](Desk &desk) { desk.studio.proTools.openSession(desk.bensSong); });
        row("nobody's song", quits,
            [](Desk &desk) { desk.studio.proTools.openSession(desk.jingle); });
        row("chooses another", leaves, [](Desk &desk) {
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        });
        row("Kestovan starts again", quits, [](Desk &desk) { desk.startProgram(); });
        row("another, without a song", leaves, [](Desk &desk) {
            desk.studio.proTools.closeSession();
            desk.pass(5s);
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
            desk.quit();
            desk.studio.proTools.start(desk.jingle);
        });
        row("takes her load back", leaves, [](Desk &desk) {
            desk.studio.proTools.quit();
            desk.studio.runUntil(
                [&] { return desk.studio.proTools.state() == StudioProgram::State::Stopped; });
            desk.model->undo(); // Pro Tools still writes
        });
        row("signs out", leaves, [](Desk &desk) { desk.studio.await(desk.model->signOut()); });
    }
    void areOffered()
    {
        QFETCH(std::function<void(Desk &)>, next);
        QFETCH(QString, asked);
        Desk desk;
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.startsWith("Pro Tools quit") ? "Update"
                                 : question.title.startsWith("Restart")      ? "Load When"
                                 : question.title.contains("Save them")      ? "Save"
                                                                             : "Switch"};
        };
        desk.flip(0); // back to what her load had replaced
        desk.flipOption(1);
        next(desk);
        desk.pass(90s);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("change"), QStringList{asked});
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>());
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
        QCOMPARE(desk.liveFlippedIn(desk.profile("Ben")), QSet<int>());
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // Anna has left without an answer; the room is reset, and Ben works as himself.
    void waitForTheAnswerAndHoldNothingUp()
    {
        Desk desk;
        desk.flip(4);
        desk.person.replies = [](const Question &question) {
            if (question.title.startsWith("Pro Tools quit"))
                return Person::Reply{"Update", std::nullopt};
            return Person::Reply{"Switch"};
        };
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
        desk.studio.proTools.start(desk.bensSong);
        desk.pass(90s);
        QCOMPARE(desk.flippedInPrefs(), QSet<int>{1});
        QCOMPARE(desk.studio.proTools.session(), desk.bensSong);
        desk.person.comesBack();
        desk.pass(5s);
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
    }

    void areOfferedAgainWhenTheyCouldntBeSaved()
    {
        Desk desk;
        desk.flip(4);
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.studio.files.fail(StudioFiles::Call::Replace, "Anna.kestovan",
                               FileError::Kind::NoSpace, 2);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("Couldn't update “Anna”").size(), 2);
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    // Others' preferences were there, and she doesn't want hers today.
    void thatNobodyMadeAreAskedAboutOnce()
    {
        Desk desk;
        desk.model->settings.loadRoomAtQuit.set(false);
        desk.quit();
        desk.putPrefs({3});
        for (const bool isFirst : {true, false}) {
            desk.takeAsked();
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(60s);
            QCOMPARE(desk.takeAsked(), QStringList{"2 preferences have changed"});
            QCOMPARE(desk.model->messages.sessionStatus(),
                     "Anna's Song → Anna: 2 preferences changed");
            desk.quit();
            QCOMPARE(desk.takeAsked().size(), isFirst);
            QCOMPARE(desk.model->messages.sessionStatus(), "2 preferences differ from “Anna”");
        }
    }

    // Others' preferences, which she has put aside, don't become hers with what she changes.
    void areKeptWithoutWhatSomebodyLeft()
    {
        Desk desk;
        desk.quit();
        desk.studio.proTools.start(desk.annasSong);
        desk.person.replies = [](const Question &question) {
            return Person::Reply{question.title.contains("tagged") ? "Switch" : "Update"};
        };
        desk.pass(60s);
        desk.model->undo(); // the room's come back
        desk.pass(90s);
        desk.flip(4);
        desk.quit();
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), (QSet<int>{0, 4}));
    }

    // Pro Tools puts some values back by itself. Who has said that it may isn't asked for ever.
    void thatWereLeftSoAreAskedAboutOnce()
    {
        Desk desk;
        const QStringList asked{"Pro Tools quit with 1 changed preference"};
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.takeAsked(), asked);
        desk.begin();
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.takeAsked(), QStringList());
        desk.begin();
        desk.quit(); // with the profile's own value: the next is a change
        desk.begin();
        desk.flip(3);
        desk.quit();
        QCOMPARE(desk.takeAsked(), asked);
    }
};

QTEST_GUILESS_MAIN(ChangesTest)
#include "ChangesTest.moc"
