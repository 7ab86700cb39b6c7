#include "Layout/Hands.h"
#include "Layout/InStyle.h"
#include "Programs/Gallery/Gallery.h"

// What holds for every window and every sheet.
class ScreensTest : public QObject {
    Q_OBJECT

    // Is given what stands in front, once the person is there.
    struct Visit : Gallery {
        std::function<void(const QString &name, QWidget &front)> look;
        explicit Visit(decltype(look) look) : look(std::move(look)) { visit(); }
        void take(const QString &name, QWidget &window) override
        {
            QWidget *front = &window;
            window.show();
            turn();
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
    static QWidgetList reachable(QWidget &front)
    {
        QWidgetList controls;
        for (auto *widget : QWidgetList{&front} + front.findChildren<QWidget *>())
            if (widget->focusPolicy() & Qt::TabFocus && !widget->focusProxy() &&
                widget->isVisible() && widget->isEnabled() && widget->window() == &front)
                controls << widget;
        return controls;
    }
    static QWidgetList round(Qt::Key key, qsizetype most)
    {
        QWidgetList way;
        while (!way.contains(QApplication::focusWidget()) && way.size() <= most) {
            way << QApplication::focusWidget();
            QTest::keyClick(way.last(), key);
        }
        return way;
    }

private Q_SLOTS:
    void theKeyboardFindsTheWayRound()
    {
        int ways = 0;
        const Visit visit([&](const QString &name, QWidget &front) {
            const QWidgetList controls = reachable(front);
            if (controls.isEmpty()) return;
            QVERIFY2(controls.contains(QApplication::focusWidget()), qPrintable(name));
            const QWidgetList way = round(Qt::Key_Tab, controls.size());
            QWidgetList missed = controls;
            for (QWidget *widget : way)
                missed.removeOne(widget);
            QVERIFY2(missed.isEmpty(), qPrintable(name + " misses " + told(missed)));
            QCOMPARE(QApplication::focusWidget(), way.first());
            QWidgetList back = round(Qt::Key_Backtab, controls.size());
            std::reverse(back.begin() + 1, back.end());
            QVERIFY2(back == way, qPrintable(name + ' ' + told(way) + "\nand back " + told(back)));
            ++ways;
        });
        QVERIFY(ways > 50);
    }
};

int main(int argc, char **argv)
{
    return runInStyle<ScreensTest>(argc, argv);
}
#include "ScreensTest.moc"
