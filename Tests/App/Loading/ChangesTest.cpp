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
    void areOfferedBeforeTheyGo_data()
    {
        QTest::addColumn<std::function<void(Desk &)>>("next");
        QTest::addColumn<QString>("asked");
        const QString leaves = "Preferences changed while working as “Anna”. Save them to “Anna”?",
                      quits = "Pro Tools quit with 1 changed preference";
        const auto row = [](const char *name, const QString &asked,
                            std::function<void(Desk &)> next) {
            QTest::newRow(name) << std::move(next) << asked;
        };
        row("quits", quits, [](Desk &) {});
        row("another's song", leaves,
            [](Desk &desk) { desk.studio.proTools.openSession(desk.bensSong); });
        row("nobody's song", quits,
            [](Desk &desk) { desk.studio.proTools.openSession(desk.jingle); });
        row("chooses another", leaves, [](Desk &desk) {
            desk.studio.await(desk.model->sessions.selectCurrentProfile("Ben"));
        });
        row("signs out", leaves, [](Desk &desk) { desk.studio.await(desk.model->signOut()); });
    }
    void areOfferedBeforeTheyGo()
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
        next(desk);
        desk.pass(90s);
        desk.quit();
        QCOMPARE(desk.takeAsked().filter("change"), QStringList{asked});
        QCOMPARE(desk.flippedIn(desk.profile("Anna")), QSet<int>());
        QCOMPARE(desk.flippedIn(desk.profile("Ben")), QSet<int>{1});
        QCOMPARE(desk.flippedInPrefs(), QSet<int>());
    }

    void stayInProToolsWhenTheyCantBeSaved()
    {
        Desk desk;
        desk.flip(4);
        desk.person.replies = [](const Question &) { return Person::Reply{"Update"}; };
        desk.studio.files.fail(StudioFiles::Call::Replace, "Anna.kestovan",
                               FileError::Kind::NoSpace, 99);
        desk.quit();
        QCOMPARE(desk.flippedInPrefs(), (QSet<int>{0, 4}));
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
