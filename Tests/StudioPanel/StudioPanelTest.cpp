/*
 * Presses the panel's buttons and keys as a person would and checks that the studio Mac behind it
 * changes accordingly. Desk is a furnished studio with the panel on top; its press() finds a
 * button by title, clicks it and lets the studio settle before the test looks. Because settle()
 * moves the clock by 20 s unless told otherwise, slow steps such as starting Pro Tools are over
 * when press() returns.
 */
#include "StudioPanel/StudioPanel.h"

#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/Samples/MainAppSample.h"
#include "Studio/StudioSeat.h"

#include <QAbstractButton>
#include <QLineEdit>

using namespace std::chrono_literals;

// What a person does on the panel happens on the studio Mac.
class StudioPanelTest : public QObject {
    Q_OBJECT

    struct Desk : TestStudio {
        Desk()
        {
            // The furnishing comes first, so the panel is made for a studio that already has its
            // contents.
            furnish(*this);
            panel = std::make_unique<StudioPanel>(*this);
            panel->resize(560, 700);
            panel->show();
        }
        // Finishes pending work, moves the clock, and then turns the event loop three times so
        // that the panel catches up with what changed.
        void settle(Clock::Duration time = 20s)
        {
            finishWork();
            clock.advance(time);
            for (int turn = 0; turn < 3; ++turn)
                QCoreApplication::processEvents();
        }
        // The nth enabled button of that title.
        void press(const QString &title, int nth = 0)
        {
            // Brings the buttons up to date without moving the clock, since titles and enabled
            // states follow the studio.
            settle(0s);
            for (auto *button : panel->findChildren<QAbstractButton *>())
                if (button->text() == title && button->isEnabled() && nth-- == 0) {
                    button->click();
                    return settle();
                }
            QFAIL(qPrintable("no button " + title));
        }
        // Belongs to the derived struct, so it is destroyed before the studio it refers to.
        std::unique_ptr<StudioPanel> panel;
    };

private Q_SLOTS:
    void worksInProTools()
    {
        Desk desk;
        desk.press("Start");
        QVERIFY(desk.proTools.isRunning());
        desk.press("Open");
        QVERIFY(desk.proTools.session().endsWith("Night Train.ptx"));
        auto *marker = desk.panel->findChild<QLineEdit *>();
        QVERIFY(marker);
        marker->setFocus();
        QTest::keyClicks(marker, "kestovan: Ben");
        QTest::keyClick(marker, Qt::Key_Return);
        desk.settle();
        QCOMPARE(desk.scripting.locationNames().last(), "kestovan: Ben");
        QVERIFY(desk.proTools.hasUnsavedChanges());
        desk.press("Save");
        QVERIFY(!desk.proTools.hasUnsavedChanges());
        desk.press("Play");
        QVERIFY(desk.proTools.isPlaying());
        desk.press("Stop");
        // Makes an unsaved change again, so that "Quit" brings up the question that "Don't Save"
        // answers.
        desk.press("Edit");
        desk.press("Quit");
        desk.press("Don't Save");
        QCOMPARE(desk.proTools.pid(), 0);
    }

    void opensASessionAlsoWithFreshPreferences()
    {
        Desk desk;
        // Removed before the start, so Pro Tools has to make its preferences itself and still open
        // a session.
        desk.files.remove(ProTools::defaultPrefs(desk.places));
        desk.press("Start");
        desk.press("Open");
        QVERIFY(desk.proTools.session().endsWith(".ptx"));
    }

    void arrangesFinderWindowsByKeys()
    {
        Desk desk;
        // Downloads is opened last, yet the Home key must bring Documents to the front.
        for (const char *folder : {"/Users/anna/Documents", "/Users/anna/Downloads"})
            desk.finder.open(folder);
        desk.settle();
        const auto front = [&] { return desk.finder.windows().first(); };
        desk.panel->activateWindow();
        listOf(*desk.panel, "Finder windows")->setFocus();
        ::press(Qt::Key_Home);
        desk.settle();
        QCOMPARE(front().tabs[0].folder, "/Users/anna/Documents");
        ::press(Qt::Key_Down, Qt::AltModifier);
        for (const auto key : {Qt::Key_Down, Qt::Key_Right, Qt::Key_Return})
            ::press(key);
        desk.settle();
        // Half the width and half the height, placed at the origin, is the top left quarter: a
        // screen of 1920 by 1080 would give 960 by 540.
        const QSize half = desk.screens.screens[0].frame.size().toSize() / 2;
        QCOMPARE(front().bounds, QRect(QPoint(), half));
        ::press(Qt::Key_Down, Qt::AltModifier);
        ::press(Qt::Key_Up);
        ::press(Qt::Key_Return);
        // The second walk through the keys closes one of the two windows.
        QCOMPARE(desk.finder.windows().size(), 1);
    }

    void changesThisMac()
    {
        Desk desk;
        desk.finder.open("/Volumes/TRAVEL/Profiles");
        desk.press("TRAVEL");
        QCOMPARE(desk.workspace.volumes(), QStringList());
        // The window showed a folder on the volume, so it has to go together with it.
        QVERIFY(desk.finder.windows().isEmpty());
        desk.press("Mouse");
        QCOMPARE(desk.devices.hid->size(), 2);
        desk.press("Second Screen");
        QCOMPARE(desk.screens.all().size(), 2);
        desk.finder.open("/Users/anna", {3000, 500, 920, 464});
        desk.press("Second Screen");
        // Without the second screen the window moves left by 2560, from 3000 to 440. Its height on
        // the screen and its size stay the same.
        QCOMPARE(desk.finder.windows().first().bounds, QRect(440, 500, 920, 464));
        desk.press("Accessibility");
        QVERIFY(!desk.accessibility.trusted(false));
        desk.press("Automation");
        // Even an empty script is refused once the permission is gone.
        QCOMPARE(desk.mac.scripts.run("").error, Scripts::refused);
    }

    void showsNotificationsToClick()
    {
        Desk desk;
        installMainApp(desk);
        StudioDialogs dialogs;
        StudioSeat seat(desk, "/Applications/Kestovan.app", dialogs);
        int clicks = 0;
        const auto clicked = seat.mac.notifications.clicked.subscribe([&] { ++clicks; });
        seat.mac.notifications.post("Loaded “Anna”", "14 preferences");
        desk.press("Click");
        QCOMPARE(clicks, 1);
        desk.press("Notifications");
        // With notifications turned off, post() reports that nothing was shown.
        QVERIFY(!seat.mac.notifications.post("No", "one sees it"));
        // Pro Tools was not started here, so the enabled "Quit" is the one for the seat's program.
        desk.press("Quit");
        QVERIFY(seat.application.ended);
    }

    void goesWithTheLastProgram()
    {
        Desk desk;
        installMainApp(desk);
        StudioDialogs dialogs;
        StudioSeat seat(desk, "/Applications/Kestovan.app", dialogs);
        desk.panel->close();
        // The panel stays open as long as a program has a seat on this Mac, and goes when the last
        // one leaves.
        QVERIFY(desk.panel->isVisible());
        seat.leave();
        QVERIFY(!desk.panel->isVisible());
    }
};

int main(int argc, char **argv)
{
    return runInStyle<StudioPanelTest>(argc, argv);
}
#include "StudioPanelTest.moc"
