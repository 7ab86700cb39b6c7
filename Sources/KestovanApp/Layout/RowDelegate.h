#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QStyledItemDelegate>

// Draws the cells of every list and table, and knows where the parts of a cell lie.
class RowDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    List::Look look = List::Plain;
    QPersistentModelIndex asked; // the row that an open menu is about
    int width = 0;               // of the list
    int height(const Row &row) const;

    // By a click or the space bar. A menu opens at the lower left corner of `where`.
    std::function<void(const QModelIndex &)> tick;
    std::function<void(const Trailing &, const QRect &where)> press;

    void paint(QPainter *painter, const QStyleOptionViewItem &option,
               const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    bool editorEvent(QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option,
                     const QModelIndex &index) override;
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                   const QModelIndex &index) override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &index) const override;
    // Where in its row a trailing part stands.
    QRect placeOf(qsizetype trailing, const QModelIndex &index, const QRect &row) const;

private:
    void drawLines(QPainter *painter, const Cell &cell, const std::pair<QRect, QRect> &where,
                   bool bright, const std::function<QColor(Tone)> &ink) const;
};
