#pragma once

#include "KestovanApp/Layout/RowList.h"

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDialog>
#include <QDropEvent>
#include <QMimeData>
#include <QPaintEvent>
#include <QTest>

// What a person does and sees in a window.

inline QList<Row> rows(const QStringList &ids)
{
    QList<Row> rows;
    for (const QString &id : ids)
        rows << Row{id, {{{{id}}}}};
    return rows;
}

template <class Widget>
inline Widget *titled(QWidget *in, const QString &text)
{
    for (auto *widget : in->findChildren<Widget *>())
        if (widget->text() == text && widget->isVisibleTo(in)) return widget;
    return nullptr;
}

inline RowList *listOf(QWidget &window, const QString &name)
{
    for (auto *list : window.findChildren<QTreeView *>())
        if (list->accessibleName() == name) return dynamic_cast<RowList *>(list);
    return nullptr;
}

inline void present(QWidget &window)
{
    window.show();
    window.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&window));
}

inline void turn()
{
    QCoreApplication::processEvents();
    QCoreApplication::processEvents();
}

// What is painted anew in any window from now on.
struct Paintings : QObject {
    QList<QRect> painted;
    Paintings() { qApp->installEventFilter(this); }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Paint) painted << static_cast<QPaintEvent *>(event)->rect();
        return false;
    }
};

inline void press(int key, Qt::KeyboardModifiers modifiers = {})
{
    QWidget *popup = QApplication::activePopupWidget();
    QWidget *focused = QApplication::focusWidget();
    QTest::keyClick(popup && !popup->isAncestorOf(focused) ? popup : focused, Qt::Key(key),
                    modifiers);
    turn();
}

// A button, by its name; of several the first. In a menu or popover that is open, if there is one.
inline bool click(QWidget &window, const QString &name)
{
    turn();
    QWidget *popup = QApplication::activePopupWidget();
    for (auto *button : (popup ? popup : &window)->findChildren<QAbstractButton *>())
        if (button->isVisible() && button->isEnabled() && button->accessibleName() == name) {
            button->click();
            turn();
            return true;
        }
    return false;
}

// What is dragged is held over a place, and let go there.
inline bool dropOn(QWidget &view, QPoint at, const QMimeData &data, bool letGo = true)
{
    QDragEnterEvent enter(at, Qt::MoveAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&view, &enter);
    if (!enter.isAccepted()) return false;
    QDragMoveEvent move(at, Qt::MoveAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&view, &move);
    turn();
    if (!letGo) return true;
    QDropEvent drop(at, Qt::MoveAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&view, &drop);
    turn();
    return true;
}

// Drags from one place to another. Offscreen a drag ends as it begins, so what is dragged is let go
// as soon as the widget has a drag (a child of it).
inline void drag(QWidget &from, QPoint at, QWidget &to, QPoint there)
{
    struct Hand : QObject {
        std::function<void()> letGo;
        bool eventFilter(QObject *object, QEvent *event) override
        {
            if (event->type() == QEvent::ChildAdded && object->isWidgetType() && letGo)
                std::exchange(letGo, {})();
            return false;
        }
    } hand;
    QMimeData ours;
    ours.setData(List::dragFormat, {});
    hand.letGo = [&] { QVERIFY(dropOn(to, there, ours)); };
    const QPoint on = at + QPoint(QApplication::startDragDistance(), 0);
    QTest::mousePress(&from, Qt::LeftButton, {}, at);
    qApp->installEventFilter(&hand);
    QMouseEvent move(QEvent::MouseMove, on, from.mapToGlobal(on), Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&from, &move);
    qApp->removeEventFilter(&hand);
    QTest::mouseRelease(&from, Qt::LeftButton, {}, on);
    turn();
}

// Opens the menu of a button, by its words or name, and chooses from it.
inline void choose(QWidget &in, const QString &button, const QString &entry)
{
    for (auto *one : in.findChildren<QAbstractButton *>())
        if ((one->accessibleName() == button || one->text() == button) && one->isVisibleTo(&in))
            one->click();
    const QWidget *menu = QApplication::activePopupWidget();
    QVERIFY2(menu, qPrintable(button));
    QAction *found = nullptr;
    for (QAction *action : menu->actions())
        if (action->text() == entry) found = action;
    QVERIFY2(found && found->isEnabled(), qPrintable(entry));
    found->trigger();
    QApplication::activePopupWidget()->close();
    turn();
}

// The same with the menu that a right click opens there.
inline void chooseAt(QWidget &in, QPoint at, const QString &entry)
{
    QContextMenuEvent event(QContextMenuEvent::Mouse, at, in.mapToGlobal(at));
    QCoreApplication::sendEvent(&in, &event);
    choose(in, "its menu is open", entry);
}

inline QDialog *sheet()
{
    return qobject_cast<QDialog *>(QApplication::activeModalWidget());
}
