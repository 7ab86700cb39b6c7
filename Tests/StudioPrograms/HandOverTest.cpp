#include "StudioPrograms/ProgramDesk.h"

#include "KestovanKit/Preferences/ProTools.h"

// One studio for all its programs: what is done in one, or on the panel, arrives in the others.
class HandOverTest : public QObject {
    Q_OBJECT

    struct Panel : ProgramDesk {
        Panel() { panel.show(); }
        void press(const QString &row, const QString &button)
        {
            pass(0s);
            for (auto *name : panel.findChildren<QLabel *>())
                if (name->text() == row) return ProgramDesk::press(*name->parentWidget(), button);
            QFAIL(qPrintable("no row " + row));
        }
        StudioPanel panel{*this};
    };

private Q_SLOTS:
    void theLoaderHandsOver()
    {
        for (const bool runs : {false, true}) {
            Panel desk;
            if (runs) desk.start();
            desk.press("Ostrelle", "Start");
            desk.pass(3s);
            QVERIFY(bool(desk.programs->ostrelle));
            LoaderView &loader = desk.programs->ostrelle->window();
            auto *guests = listOf(loader, "Profiles");
            QVERIFY(guests);
            desk.ProgramDesk::press(loader, "Load");
            desk.pass(20s);
            QVERIFY(!desk.programs->ostrelle);
            QVERIFY(bool(desk.programs->kestovan));
            QCOMPARE(desk.workspace.frontmost()->bundleId, ProgramDesk::id);
            qInfo() << ProgramDesk::asked() << desk.model().messages.sessionStatus()
                    << desk.model().library.selectedProfile()->file;
        }
    }

    void aFileIsOpened()
    {
        Panel desk;
        desk.press("Kestovan", "Open File…");
        auto *files = listOf(*ProgramDesk::sheet(), "Files");
        QVERIFY(files);
        files->setFocus();
        turn();
        ::press(Qt::Key_Home);
        ::press(Qt::Key_Return);
        desk.pass(10s);
        QVERIFY(bool(desk.programs->kestovan));
        qInfo() << ProgramDesk::asked() << desk.model().messages.sessionStatus();
    }
};

int main(int argc, char **argv)
{
    return runInStyle<HandOverTest>(argc, argv);
}
#include "HandOverTest.moc"
