#include "KestovanApp/Features/Main/MainWindow.h"
#include "App/Loading/LoadingDesk.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"

#include <QLabel>
#include <QLineEdit>
#include <QTabBar>

// The main window around a profile's page.
class MainWindowTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void offersOnlyWhatWorksWithoutAProfile()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        const auto offered = [&window] {
            QStringList names;
            for (auto *widget : window.findChildren<QWidget *>())
                if (widget->isVisible() && (qobject_cast<QTabBar *>(widget) ||
                                            QStringList{"Filter settings", "Profile Info"}.contains(
                                                widget->accessibleName())))
                    names << widget->accessibleName();
            names.sort();
            return names;
        };
        const QStringList all{"Filter settings", "Profile Info", "View"};
        QCOMPARE(offered(), all);
        desk.studio.files.remove(desk.anna().file);
        desk.refresh();
        turn();
        QCOMPARE(offered(), QStringList());
        press(Qt::Key_I, Qt::ControlModifier | Qt::AltModifier);
        QVERIFY(desk.model.settings.showsProfileInfo.value());
        desk.put(desk.rig, desk.named("Ben"));
        desk.refresh();
        turn();
        QCOMPARE(offered(), all);
    }

    void everyTabFitsTheSmallestWindowWhileEditing()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        window.resize(window.minimumSize());
        desk.model.signedIn.made("Anna");
        desk.model.draft.beginEditing(desk.anna());
        turn();
        const auto *tabs = window.findChild<QTabBar *>();
        QVERIFY(desk.model.draft.editing() && tabs);
        QCOMPARE(tabs->width(), tabs->sizeHint().width());
    }

    void aLongNameIsReadWholeBesideTheSmallestPage()
    {
        LoadingDesk desk;
        const QString name = "Evening Mix with Strings, Choir, and a Band that Plays Along";
        const QString file = desk.put(desk.rig, desk.named(name));
        desk.refresh();
        desk.model.library.select(file);
        MainWindow window(desk.model);
        present(window);
        window.resize(window.minimumSize());
        desk.model.signedIn.made(name);
        desk.model.draft.beginEditing(*desk.model.library.selectedProfile());
        turn();
        int lines = 0;
        for (const auto *line : window.findChildren<QLabel *>()) {
            if (!line->isVisible() || !line->text().contains("Along")) continue;
            QVERIFY2(line->height() >= line->heightForWidth(line->width()),
                     qPrintable(line->text()));
            ++lines;
        }
        QVERIFY(lines > 2);
    }

    void liveSettingsAreReadWheneverTheyComeIntoView()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        const auto shown = [&] {
            turn();
            desk.studio.finishWork();
            return desk.model.live.now().mac.value("mac.naturalScrolling");
        };
        desk.studio.devices.setNaturalScrolling(true);
        desk.model.showing.change([](Page &page) { page.tab = DetailTab::Live; });
        QCOMPARE(shown(), "on");
        window.close();
        desk.studio.devices.setNaturalScrolling(false);
        present(window);
        QCOMPARE(shown(), "off");
    }

    void escapeEndsASearchFromItsResults()
    {
        LoadingDesk desk;
        MainWindow window(desk.model);
        present(window);
        press(Qt::Key_F, Qt::ControlModifier);
        QTest::keyClicks(QApplication::focusWidget(), "display");
        turn();
        RowList *results = listOf(window, "Results");
        QVERIFY(results && results->rows().rowCount() > 1);
        results->setFocus();
        press(Qt::Key_Down);
        press(Qt::Key_Escape);
        QCOMPARE(desk.model.showing.page().search, "");
        QVERIFY(!listOf(window, "Results"));
        const QWidget *focused = QApplication::focusWidget();
        QVERIFY(focused && focused->isVisible());
    }
};

int main(int argc, char **argv)
{
    return runInStyle<MainWindowTest>(argc, argv);
}
#include "MainWindowTest.moc"
