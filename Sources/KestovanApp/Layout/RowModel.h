#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QAbstractTableModel>

// Those that hold every word of the filter, with the headings above them; sorted by a column, or
// left in order without one.
QList<Row> arranged(QList<Row> rows, const QString &filter, int column, Qt::SortOrder order);

// Turns each new list into the changes that lead to it.
class RowModel : public QAbstractTableModel {
public:
    void set(QList<Row> rows);
    void setColumns(QList<Column> columns);
    const QList<Row> &rows() const { return m_rows; }
    const Row &row(const QModelIndex &index) const { return m_rows[index.row()]; }
    Cell cell(const QModelIndex &index) const;

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;

    Handler<void(QString, QString)> rename;

private:
    QList<Column> m_columns{{}};
    QList<Row> m_rows;
};
