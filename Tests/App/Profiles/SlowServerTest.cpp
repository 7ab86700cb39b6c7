#include "App/DayDesk.h"
#include "KestovanApp/Features/Main/MainWindow.h"
#include "Layout/InStyle.h"

// What people do every day never waits for a server that has stopped answering.
class SlowServerTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void holdsNobodyUp()
    {
        const QString song = "/Volumes/SERVER/Sessions/Anna's Song.ptx";
        DayDesk desk;
        auto &studio = desk.studio;
        studio.workspace.mount("SERVER");
        desk.putSession(song, {"kestovan: Anna"});
        desk.put("/Volumes/SERVER/Profiles", desk.named("Chris"));
        desk.putProfile("Anna", {0}, {0});
        desk.putProfile("Ben", {4}, {});
        desk.startProgram();
        desk.model->library.addLocation("/Volumes/SERVER/Profiles", false);
        desk.person.replies = [](const Question &) { return Person::Reply{"Switch"}; };
        studio.proTools.start(song);
        desk.pass(60s);
        QCOMPARE(desk.model->signedIn.now().current, "Anna");

        const Subscription hangs = studio.files.stall("/Volumes/SERVER");
        QTest::failOnWarning(QRegularExpression("stand still"));
        const auto pass = [&](int seconds) {
            for (int i = 0; i < seconds; ++i) {
                studio.clock.advance(1s);
                QTest::qWait(5); // other things go on in the background
            }
        };
        desk.model->refreshFromDisk(); // as when the program comes forward
        MainWindow window(*desk.model);
        window.show();
        pass(40);
        desk.model->library.select(desk.file("Ben"));
        pass(5);
        QCOMPARE(window.windowTitle(), "Ben");
        desk.model->run(desk.model->current.switchTo(*desk.model->library.storedProfile("Ben")),
                        "Ben");
        for (int i = 0; i < 500 && desk.model->signedIn.now().current != "Ben"; ++i)
            pass(1);
        QCOMPARE(desk.model->signedIn.now().current, "Ben");
    }
};

int main(int argc, char **argv)
{
    return runInStyle<SlowServerTest>(argc, argv);
}
#include "SlowServerTest.moc"
