#pragma once

#include <QBoxLayout>

// Keeps its parts together at its beginning when none of them wants the room behind them.
class Stack : public QBoxLayout {
public:
    using QBoxLayout::QBoxLayout;
    void setGeometry(const QRect &rect) override;
};

// The second item stands beside the first when both fit in one row, else below it.
class BesideLayout : public QLayout {
public:
    using QLayout::QLayout;
    ~BesideLayout() override { qDeleteAll(m_items); }
    void addItem(QLayoutItem *item) override { m_items.append(item); }
    int count() const override { return int(m_items.size()); }
    QLayoutItem *itemAt(int i) const override { return m_items.value(i); }
    QLayoutItem *takeAt(int i) override { return i < m_items.size() ? m_items.takeAt(i) : nullptr; }
    Qt::Orientations expandingDirections() const override { return Qt::Horizontal; }
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize minimumSize() const override;
    QSize sizeHint() const override;
    void setGeometry(const QRect &rect) override;

private:
    int place(const QRect &rect, bool move) const;
    QList<QLayoutItem *> m_items;
};
