/*
 * Plays Kestovan, Ostrelle and the studio panel against each other and checks that an act in one
 * shows in another. Panel adds the panel's window to the desk and presses buttons by the row they
 * stand in; buttons elsewhere go through ProgramDesk::press. Each slot builds its own desk, acts,
 * lets time pass, and only then looks at the programs, the workspace and the open sheet. The last
 * slot does without the panel and compares the files before and after failed starts.
 */
#include "StudioPrograms/ProgramDesk.h"

#include "KestovanApp/App/StatusMenu.h"
#include "Layout/InStyle.h"

#include <QDirIterator>

// One studio for all its programs: what is done in one, or on the panel, arrives in the others.
class HandOverTest : public QObject {
    Q_OBJECT

    struct Panel : ProgramDesk {
        Panel() { panel.show(); }
        // Hides ProgramDesk::press, so the tests spell out that name to press in a given window.
        // QFAIL leaves only this helper; the calling test runs on.
        void press(const QString &row, const QString &button)
        {
            // Even with no time to pass this calls turn(), ahead of the search through the labels.
            pass(0s);
            // The label's grandparent counts as the row, and the button is sought only inside it,
            // because more than one row has a Start.
            for (auto *name : panel.findChildren<QLabel *>())
                if (name->text() == row)
                    return ProgramDesk::press(*name->parentWidget()->parentWidget(), button);
            QFAIL(qPrintable("no row " + row));
        }
        // Made after the ProgramDesk base that it refers to, and destroyed before it.
        StudioPanel panel{*this};
    };

private Q_SLOTS:
    void theLoaderHandsOver()
    {
        // First with Kestovan closed, then with it running: the hand-over has to end the same way.
        for (const bool runs : {false, true}) {
            Panel desk;
            if (runs) desk.start();
            for (const bool again : {false, true}) {
                // In the second round the loader's window has been closed, and Start has to serve
                // again.
                if (again) desk.programs->ostrelle->window().close();
                desk.press("Ostrelle", "Start");
                desk.pass(3s);
                QVERIFY(bool(desk.programs->ostrelle));
            }
            LoaderView &loader = desk.programs->ostrelle->window();
            auto *guests = listOf(loader, "Profiles");
            QVERIFY(guests);
            desk.ProgramDesk::press(loader, "Load");
            desk.pass(20s);
            QVERIFY(!desk.programs->ostrelle);
            QVERIFY(bool(desk.programs->kestovan));
            QCOMPARE(desk.workspace.frontmost()->bundleId, ProgramDesk::id);
            QCOMPARE(ProgramDesk::asked(), "Load “Anna” into Pro Tools?");
            // The selected profile is the file on the drive, not one in the user's own folder.
            QCOMPARE(desk.model().library.selectedProfile()->file,
                     "/Volumes/TRAVEL/Profiles/Anna.kestovan");
            desk.answer("Load");
            desk.pass(5s);
            QCOMPARE(desk.model().signedIn.now().current, "Anna");
        }
    }

    void aFileIsOpened()
    {
        Panel desk;
        desk.press("Kestovan", "Open File…");
        auto *files = listOf(*ProgramDesk::sheet(), "Files");
        QVERIFY(files);
        // The keys go to whatever has the focus. Home takes the first row, so the test counts on
        // Anna's file standing first.
        files->setFocus();
        desk.pass();
        ::press(Qt::Key_Home);
        ::press(Qt::Key_Return);
        desk.pass(10s);
        QVERIFY(bool(desk.programs->kestovan));
        QCOMPARE(desk.model().library.selectedProfile()->file,
                 ProgramDesk::profiles + "/Anna.kestovan");
    }

    void theMacAsksItToQuit()
    {
        Panel desk;
        desk.press("Kestovan", "Start");
        desk.pass(5s);
        // The last check needs this: a new process has to be there after the login.
        desk.model().setLaunchAtLogin(true);
        ConsoleEditor &console = desk.model().console;
        desk.await(console.open("/Users/anna/Documents/Pro Tools/Night Train/Night Train.ptx"));
        // Leaves a change unsaved, so that quitting has something to ask about.
        console.document.rename(1, "Renamed");
        desk.press("Kestovan", "Quit");
        QCOMPARE(ProgramDesk::asked(), "“Night Train” has S4/S6 changes that aren't saved");
        desk.answer("Cancel");
        QVERIFY(bool(desk.programs->kestovan));

        // Nor does a logout take the changes away.
        desk.ProgramDesk::press(desk.panel, "Log In Again");
        desk.answer("Cancel");
        desk.pass(90s);
        QVERIFY(bool(desk.programs->kestovan));
        desk.ProgramDesk::press(desk.panel, "Log In Again");
        // Both processes have the same bundle id, so only the pid tells the new one from the old.
        const qint64 before = desk.workspace.running(ProgramDesk::id).first().pid;
        desk.answer("Quit Anyway");
        desk.pass(10s);
        QVERIFY(desk.workspace.running(ProgramDesk::id).first().pid != before);
    }

    void whatIsWithdrawnIsMissed()
    {
        Panel desk;
        desk.start();
        // ProgramDesk::in gives an Action with an empty title when nothing matches, and the menu
        // is built afresh for each look.
        const auto needs = [&] {
            const QString title = "⚠︎ Kestovan Needs Accessibility Access…";
            return !ProgramDesk::in(statusMenu(desk.model()), title).title.isEmpty();
        };
        QVERIFY(!needs());
        desk.ProgramDesk::press(desk.panel, "Accessibility");
        desk.pass(35s);
        QVERIFY(needs());
        desk.choose(statusMenu(desk.model()), "Settings…");
        desk.ProgramDesk::press(desk.window(Window::Settings), "Open Settings…");
        QVERIFY(desk.workspace.openedUrls.join(u' ').endsWith("Privacy_Accessibility"));

        desk.model().messages.notify("Loaded “Anna”", "14 preferences");
        // Puts Pro Tools in front, so that the click on the message has something to bring
        // Kestovan forward from.
        desk.proTools.start();
        desk.pass(20s);
        QVERIFY(desk.workspace.frontmost()->bundleId != ProgramDesk::id);
        desk.ProgramDesk::press(desk.panel, "Click");
        QCOMPARE(desk.workspace.frontmost()->bundleId, ProgramDesk::id);
        desk.ProgramDesk::press(desk.panel, "Notifications");
        desk.model().messages.notify("Loaded “Ben”", "2 preferences");
        desk.pass();
        QCOMPARE(ProgramDesk::asked(), "Loaded “Ben”"); // in its window instead
    }

    void aDamagedProgramChangesNothing()
    {
        ProgramDesk desk;
        // Joins each path with its time of change, so a new, missing or rewritten file alters the
        // list. /Applications is left out because the test itself damages the program there.
        const auto everything = [&] {
            QStringList files;
            for (const char *folder : {"/Users", "/Library", "/Volumes"}) {
                QDirIterator all(desk.files.real(folder), QDir::Files,
                                 QDirIterator::Subdirectories);
                while (all.hasNext()) {
                    const QFileInfo file(all.next());
                    files << file.filePath() +
                                 QString::number(file.lastModified().toMSecsSinceEpoch());
                }
            }
            return files;
        };
        const QStringList before = everything();
        QString why;
        const auto failing =
            desk.programs->kestovan.failed.subscribe([&](auto text) { why = text; });
        // The order matters, as nothing puts live-map.json back. In the second round both maps are
        // bad and settings-map.json has to be the one named; the other way round, the second
        // message would name the wrong file.
        for (const char *name : {"live-map.json", "settings-map.json"}) {
            const QString map = ProgramDesk::kestovan + "/Contents/Resources/" + name;
            desk.files.remove(map);
            if (*name == 's') desk.put(map, "{\"settings\": 5}");
            desk.workspace.open(ProgramDesk::kestovan);
            QVERIFY2(why.startsWith(QString(name) + " inside the app couldn't be read. Install "
                                                    "Kestovan again from its disk image."),
                     qPrintable(why));
            desk.pass(5s);
            QVERIFY(!desk.programs->kestovan);
            QCOMPARE(everything(), before);
            // The process is still listed although programs->kestovan is empty. Ending it makes
            // the next open a fresh start.
            desk.workspace.terminate(desk.workspace.running(ProgramDesk::id).first().pid);
            desk.pass();
        }
    }
};

int main(int argc, char **argv)
{
    return runInStyle<HandOverTest>(argc, argv);
}
#include "HandOverTest.moc"
