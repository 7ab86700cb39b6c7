/*
 * Opens each screen of the gallery and uses it as a person without a mouse or without sight would.
 * Visit hands over the frontmost widget; walk() goes round it with Tab and Shift+Tab, compares
 * that with the controls it finds itself, and has see() check that the focus is visible. listen()
 * then goes through the accessibility tree and checks names, descriptions and actions. A second
 * test scrolls through the preferences and looks for their full texts. The keyboard checks depend
 * on the current focus, so their order matters.
 */
#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Layout/Words.h"
#include "Programs/Gallery/Gallery.h"

#include <QAccessible>
#include <QFocusFrame>
#include <QLineEdit>
#include <QScrollBar>
#include <QTabBar>
#include <QToolButton>

// What holds for every window and every sheet.
class ScreensTest : public QObject {
    Q_OBJECT

    // Is given what stands in front, once the person is there.
    struct Visit : Gallery {
        std::function<void(const QString &name, QWidget &front)> look;
        explicit Visit(decltype(look) look) : look(std::move(look)) {}
        void take(const QString &name, QWidget &window) override
        {
            QWidget *front = &window;
            window.show();
            turn();
            // Sheets are children of the window. The last visible one in the list is taken as the
            // one in front.
            for (auto *dialog : window.findChildren<QDialog *>())
                if (dialog->isVisible()) front = dialog;
            QApplication::setActiveWindow(front); // there is nobody here who'd do it
            turn();
            look(name, *front);
        }
    };

    static QString told(const QWidgetList &widgets)
    {
        QStringList names;
        for (const QWidget *widget : widgets)
            names << widget->metaObject()->className() + (' ' + widget->accessibleName());
        return names.join(" › ");
    }
    // By what it is, whatever it says about the keyboard. A field's own buttons repeat its keys.
    static bool isControl(QWidget *widget)
    {
        if (qobject_cast<QAbstractButton *>(widget)) return !qobject_cast<QToolButton *>(widget);
        if (dynamic_cast<DrawnItems *>(widget) || qobject_cast<QTabBar *>(widget) ||
            qobject_cast<QLineEdit *>(widget))
            return true;
        const auto *text = qobject_cast<QAbstractScrollArea *>(widget);
        // An area that scrolls needs the keyboard itself only if it has something to scroll and no
        // control inside. This calls controlsIn() in turn, but always on a widget further down, so
        // it ends.
        return text && text->verticalScrollBar()->maximum() > 0 && controlsIn(*widget).isEmpty();
    }
    static QWidgetList controlsIn(QWidget &in)
    {
        QWidgetList controls;
        for (auto *widget : in.findChildren<QWidget *>())
            if (widget->isVisible() && widget->isEnabled() && widget->window() == in.window() &&
                isControl(widget))
                controls << widget;
        return controls;
    }
    // Follows the focus until it comes to a widget for the second time. If it gets caught in a
    // loop that leaves out the start, the caller notices by the focus. The limit ends the search
    // after one widget more than expected.
    static QWidgetList round(Qt::Key key, qsizetype most)
    {
        QWidgetList way;
        while (!way.contains(QApplication::focusWidget()) && way.size() <= most) {
            way << QApplication::focusWidget();
            QTest::keyClick(way.last(), key);
        }
        return way;
    }

    static QImage around(QWidget &control)
    {
        QWidget &window = *control.window();
        // The ring follows its control by posted events. Without delivering them the picture could
        // show it in its old place.
        for (auto *ring : window.findChildren<QFocusFrame *>())
            QCoreApplication::sendPostedEvents(ring); // it comes after what scrolls
        const QRect place(control.mapTo(&window, QPoint()), control.size());
        // The margin of 4 takes in a ring drawn outside the control.
        return window.grab(place.adjusted(-4, -4, 4, 4)).toImage();
    }
    // One of each kind.
    static void see(const QString &name, const QWidgetList &way)
    {
        QSet<QString> seen;
        for (QWidget *control : way) {
            const QString kind = control->metaObject()->className() +
                                 QString::number(control->property("look").toInt());
            // With a single control Tab leads back to it, so there would be no picture without the
            // focus to compare with.
            const bool isNew = way.size() > 1 && !seen.contains(kind);
            seen << kind;
            const QImage with = isNew ? around(*control) : QImage();
            // Pressed for kinds already seen too, since the focus has to keep pace with the list.
            // It must be on the first control at the start, and after the full round it is there
            // again.
            QTest::keyClick(control, Qt::Key_Tab);
            QVERIFY2(!isNew || around(*control) != with,
                     qPrintable(name + " doesn't show the keyboard at " + told({control})));
        }
    }

    static void walk(const QString &name, QWidget &front)
    {
        const QWidgetList controls = controlsIn(front);
        if (controls.isEmpty()) return;
        if (front.hasFocus()) press(Qt::Key_Tab); // a question has it on no button
        QVERIFY2(controls.contains(QApplication::focusWidget()), qPrintable(name));
        QWidgetList way = round(Qt::Key_Tab, controls.size());
        QWidgetList missed = controls;
        for (QWidget *widget : way)
            missed.removeOne(widget);
        QVERIFY2(missed.isEmpty(), qPrintable(name + " misses " + told(missed)));
        // Only a closed ring ends where it began, and see() relies on that.
        QCOMPARE(QApplication::focusWidget(), way.first());
        see(name, way);
        QWidgetList back = round(Qt::Key_Backtab, controls.size());
        // Going back from A in A, B, C gives A, C, B. Turning round all but the first makes it
        // comparable with the way forward.
        std::reverse(back.begin() + 1, back.end());
        QVERIFY2(back == way, qPrintable(name + ' ' + told(way) + "\nand back " + told(back)));
        // A screen reader takes the same way.
        std::rotate(way.begin(), std::ranges::find(way, controls.first()), way.end());
        QVERIFY2(way == controls,
                 qPrintable(name + ' ' + told(way) + "\nbut reads " + told(controls)));
    }

    // Whatever can be used says what it is, and can be used from there.
    static void listen(const QString &screen, QAccessibleInterface &item, int &heard)
    {
        const QAccessible::State state = item.state();
        // Leaves out everything below an invisible item as well.
        if (state.invisible) return;
        const QString name = item.text(QAccessible::Name),
                      help = item.text(QAccessible::Description);
        const QString all =
            QString("%1: “%2” (%3), role %4").arg(screen, name, help, QString::number(item.role()));
        // Catches markup that would be read aloud and lists with an empty part.
        QVERIFY2(!(name + help).contains("<span>") && !name.contains(", ,"), qPrintable(all));
        QVERIFY2(help.size() < 90 || !name.contains(help), qPrintable(all));
        // A description that only repeats the name, or starts with it, would be heard twice.
        if (item.role() != QAccessible::EditableText) // Qt says its hint twice
            QVERIFY2(name.isEmpty() || (help != name && !help.startsWith(name + ": ") &&
                                        !help.startsWith(name + " - ")),
                     qPrintable(all));
        const QStringList actions =
            item.actionInterface() ? item.actionInterface()->actionNames() : QStringList();
        const bool acts = actions.contains(QAccessibleActionInterface::pressAction()) ||
                          actions.contains(QAccessibleActionInterface::toggleAction());
        const bool isArea = item.role() == QAccessible::Client; // scrolls
        // Anything that acts or takes the focus needs a name. A plain scrolling area may take the
        // focus without one.
        if (acts || (state.focusable && !isArea)) {
            QVERIFY2(!name.isEmpty(), qPrintable(all + " has no name"));
            ++heard;
        }
        if (item.role() == QAccessible::Button || item.role() == QAccessible::CheckBox)
            QVERIFY2(acts || state.disabled, qPrintable(all + " does nothing"));
        // Long lists are checked by their first 100 children only, which keeps the time within
        // bounds.
        for (int i = 0; i < std::min(100, item.childCount()); ++i)
            if (QAccessibleInterface *child = item.child(i)) listen(screen, *child, heard);
    }

private Q_SLOTS:
    void everyWindowCanBeUsedByKeysAndByEar()
    {
        int screens = 0, heard = 0;
        Visit([&](const QString &name, QWidget &front) {
            walk(name, front);
            listen(name, *QAccessible::queryAccessibleInterface(&front), heard);
            ++screens;
        }).visit();
        // A screen without controls passes walk() silently, so these lower bounds make sure that
        // the gallery really showed something.
        QVERIFY(screens > 60 && heard > 1000);
    }

    // At the size in which the window opens.
    void everyPreferenceCanBeReadWhileItIsEdited()
    {
        int names = 0;
        Visit look([&](const QString &screen, QWidget &window) {
            if (screen != "main-editing") return;
            RowList &list = *listOf(window, "Preferences");
            for (int row = 0; row < list.rows().rowCount(); ++row) {
                const QModelIndex index = list.rows().index(row, 0);
                // Headings are no preferences and aren't counted.
                if (!list.rows().rows()[row].heading.isEmpty()) continue;
                // Only what the viewport shows is searched, so each row has to be scrolled into
                // view first.
                list.scrollTo(index);
                const QString words = Words::in(*list.viewport());
                for (const Line &line : list.rows().cell(index).lines)
                    QVERIFY2(words.contains(line.text), qPrintable(line.text));
                ++names;
            }
        });
        sheetPictures(look);
        // Fails too if the screen looked for above never came, as nothing would have been counted.
        QVERIFY(names > 150);
    }
};

int main(int argc, char **argv)
{
    return runInStyle<ScreensTest>(argc, argv);
}
#include "ScreensTest.moc"
