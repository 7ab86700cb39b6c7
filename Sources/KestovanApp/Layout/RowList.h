/*
 * A QTreeView that owns its model and its delegate and also describes its contents as numbered
 * drawn items. The numbers run over the column titles and then over the cells, and item(),
 * itemAt() and currentItem() have to agree on them. The List on show is kept in m_now. item() and
 * the actions it hands out read that together with the model, so the columns of the two have to
 * match.
 */
#pragma once

#include "KestovanApp/Layout/DrawnItems.h"
#include "KestovanApp/Layout/RowDelegate.h"
#include "KestovanApp/Layout/RowModel.h"

#include <QTreeView>

// A list or, with columns, a table. Selection, scroll position, keyboard place and an open editor
// stay with their rows.
class RowList : public QTreeView, public DrawnItems {
public:
    RowList();
    ~RowList() override { m_arranging = true; } // its end is no change of the selection
    void set(const List &list);
    const RowModel &rows() const { return m_model; }

    // The columns' titles, then the cells row by row, as Qt counts them.
    int itemCount() const override;
    // The actions inside the returned item capture this list, so they must not be run once it is
    // gone.
    DrawnItem item(int number) override;
    int itemAt(QPoint at) const override;
    int currentItem() const override;

protected:
    void selectionChanged(const QItemSelection &now, const QItemSelection &before) override;
    void currentChanged(const QModelIndex &now, const QModelIndex &before) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    struct Place {
        // Follows its row when the model moves it, and turns invalid when the row is removed.
        QPersistentModelIndex row;
        int offset = 0;
    };
    Place place() const;
    void goBackTo(const Place &place);
    void arrange();
    void measure();
    QModelIndexList inSight() const;
    QHash<QString, Cell> cellsInSight() const;
    void showSorting();
    void sortBy(int column);
    void tellChange(const DrawnItem &was);
    void showColumnMenu(const QPoint &where);
    void select(const QSet<QString> &before);
    void openField(const Trailing &part, QRect where);
    bool useControl(const QModelIndex &index);
    QList<Action> controlsOf(const QModelIndex &index);
    void showMenu(const QPoint &where, const QModelIndex &row, bool byKeyboard);
    void click(const QModelIndex &index, Qt::KeyboardModifiers modifiers);
    DrawnItem columnItem(int column);
    DrawnItem partItem(const Trailing &part, const QRect &place);
    int numberOf(const QModelIndex &index) const;
    // Decides what a press does in item(): click() if this holds, otherwise the list's open
    // function, if there is one.
    bool selectsByClick() const { return m_now.click && !m_now.select; }

    List m_now;
    QStringList m_selected;
    RowModel m_model;
    RowDelegate m_delegate;
    bool m_arranging = false;
    QPersistentModelIndex m_pressed; // where `click` decides
    QPoint m_pressedAt;
};
