/*
 * Holds the rows and columns that the view shows, and filters and sorts rows by way of arranged().
 * set() doesn't reset the model but turns the difference from the old rows into removals, a
 * reordering, insertions and change signals, matching rows by id, so that persistent indexes stay
 * with their rows. The view reads through data() and flags(). An edit goes out through rename and
 * is not stored here.
 */
#include "KestovanApp/Layout/RowModel.h"

#include "KestovanApp/Layout/LineView.h"
#include "KestovanApp/Layout/Symbol.h"
#include "KestovanKit/Base/TextRules.h"

#include <QMimeData>

static QStringList wordsOf(const Cell &cell)
{
    QStringList words;
    for (const Line &line : cell.lines)
        words << line.text;
    return words + cell.capsules;
}

static QVariant toolTip(const QString &text)
{
    // An empty text gives an invalid value, and thus no tool tip. Escaping has to come before the
    // line breaks are replaced, or the break tags would be escaped as well.
    if (text.isEmpty()) return {};
    return "<span>" + text.toHtmlEscaped().replace("\n", "<br>") + "</span>";
}

// Keeps the rows that contain all the words, in any order and in any of their cells. A heading is
// held back until a row below it matches, so headings with nothing left under them vanish.
static QList<Row> filtered(const QList<Row> &rows, const QStringList &words)
{
    const auto holds = [&](const Row &row) {
        QString all;
        // The line break between cells keeps a word from matching across the end of one and the
        // start of the next.
        for (const Cell &cell : row.cells)
            all += wordsOf(cell).join('\n') + '\n';
        return std::all_of(words.begin(), words.end(), [&](const QString &word) {
            return all.contains(word, Qt::CaseInsensitive);
        });
    };
    QList<Row> found;
    std::optional<Row> heading;
    for (const Row &row : rows) {
        if (!row.heading.isEmpty()) {
            heading = row;
        } else if (holds(row)) {
            // The exchange empties the held heading, so that it is added once and not again before
            // each further match.
            if (heading) found << *std::exchange(heading, {});
            found << row;
        }
    }
    return found;
}

// A negative column means no sorting: the rows keep the order they came in.
QList<Row> arranged(QList<Row> rows, const QString &filter, int column, Qt::SortOrder order)
{
    const QStringList words = filter.split(u' ', Qt::SkipEmptyParts);
    if (!words.isEmpty()) rows = filtered(rows, words);
    if (column < 0) return rows;
    const FinderOrder names;
    QList<std::pair<QCollatorSortKey, Row>> keyed;
    keyed.reserve(rows.size());
    for (Row &row : rows) {
        // A copy, since the row itself is moved away below. A row without this column is sorted as
        // an empty text.
        const Cell cell = row.cells.value(column);
        const QString title = cell.lines.isEmpty() ? QString() : cell.lines[0].text;
        // The key is made once for each row, which spares a full collation in every comparison.
        keyed.emplaceBack(names.sortKey(cell.order.isEmpty() ? title : cell.order), std::move(row));
    }
    // Descending order swaps the operands instead of reversing the result, so rows with equal keys
    // keep their given order both ways.
    std::stable_sort(keyed.begin(), keyed.end(), [order](const auto &a, const auto &b) {
        return order == Qt::AscendingOrder ? a.first < b.first : b.first < a.first;
    });
    for (qsizetype i = 0; i < rows.size(); ++i)
        rows[i] = std::move(keyed[i].second);
    return rows;
}

// The steps build on each other: after the removals each old row has a place in the new list,
// after the reordering the old rows follow the new order, and after the insertions both lists have
// the same ids in the same positions.
void RowModel::set(QList<Row> rows)
{
    QHash<QString, qsizetype> place;
    place.reserve(rows.size());
    // Ids have to be unique for the matching below, so the first row with an id wins. The size
    // before inserting is the row's position without the repeats: a, b, a, c gives a 0, b 1 and c
    // 2.
    rows.removeIf([&place](const Row &row) {
        const bool again = place.contains(row.id);
        if (!again) place.insert(row.id, place.size());
        return again;
    });

    // Goes from the end to the start, so that a removal doesn't shift the rows still to be looked
    // at. Neighbours that go are removed in one step: from a, b, c, d to a, d it removes rows 1 to
    // 2 at once.
    for (qsizetype end = m_rows.size(), first; end > 0; end = first) {
        first = end - 1;
        const bool stays = place.contains(m_rows[first].id);
        while (first > 0 && place.contains(m_rows[first - 1].id) == stays)
            --first;
        if (stays) continue;
        beginRemoveRows({}, int(first), int(end - 1));
        m_rows.remove(first, end - first);
        endRemoveRows();
    }

    const auto before = [&place](const Row &a, const Row &b) { return place[a.id] < place[b.id]; };
    if (!std::is_sorted(m_rows.begin(), m_rows.end(), before)) {
        Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
        // Asked for after the signal above, since views may make persistent indexes in answer to
        // it. The ids are noted before the rows are moved out of m_rows.
        const QModelIndexList from = persistentIndexList();
        QStringList ids;
        for (const QModelIndex &index : from)
            ids << m_rows[index.row()].id;
        QHash<QString, qsizetype> shown;
        for (qsizetype i = 0; i < m_rows.size(); ++i)
            shown.insert(m_rows[i].id, i);
        QList<Row> ordered;
        // Rows that are new have no old counterpart and are passed over here; they are inserted
        // further down.
        for (const Row &row : std::as_const(rows))
            if (const auto there = shown.constFind(row.id); there != shown.constEnd())
                ordered << std::move(m_rows[*there]);
        m_rows = std::move(ordered);
        QHash<QString, int> now;
        for (const Row &row : m_rows)
            now.insert(row.id, int(now.size()));
        QModelIndexList to;
        for (qsizetype i = 0; i < from.size(); ++i)
            to << index(now[ids[i]], from[i].column());
        changePersistentIndexList(from, to);
        Q_EMIT layoutChanged({}, VerticalSortHint);
    }

    // Inserts each run of new rows before the next old one. With b, d shown and a, b, c, d wanted,
    // a goes in at 0 and then c at 2. Past the last old row, the whole rest goes in as one run.
    for (qsizetype i = 0; i < rows.size(); ++i) {
        const QString next = i < m_rows.size() ? m_rows[i].id : QString();
        qsizetype end = i;
        while (end < rows.size() && (i >= m_rows.size() || rows[end].id != next))
            ++end;
        if (end == i) continue;
        beginInsertRows({}, int(i), int(end - 1));
        m_rows.insert(i, end - i, Row());
        std::copy(rows.begin() + i, rows.begin() + end, m_rows.begin() + i);
        endInsertRows();
        // The loop adds one, which leads to the old row just behind the inserted run.
        i = end - 1;
    }

    // Equal rows are taken, too: what they do may concern something newer.
    const QList<Row> shown = std::exchange(m_rows, rows);
    // Neighbouring changed rows share one signal: if rows 2 and 3 of 5 differ, it covers 2 to 3.
    // The inner loop stops at an equal row, which the outer one then steps over.
    for (qsizetype i = 0; i < rows.size(); ++i) {
        const qsizetype first = i;
        while (i < rows.size() && shown[i] != rows[i])
            ++i;
        if (i > first)
            Q_EMIT dataChanged(index(int(first), 0), index(int(i - 1), columnCount() - 1));
    }
}

void RowModel::setColumns(QList<Column> columns)
{
    // A plain list still needs one column for its cells.
    if (columns.isEmpty()) columns << Column();
    if (columns == m_columns) return;
    // Columns are announced as added or removed at the end: going from 3 to 5 adds 3 and 4, going
    // from 5 to 3 removes them. The header signal below covers titles that changed in place.
    const int before = columnCount(), now = int(columns.size());
    if (now > before) beginInsertColumns({}, before, now - 1);
    if (now < before) beginRemoveColumns({}, now, before - 1);
    m_columns = std::move(columns);
    if (now > before) endInsertColumns();
    if (now < before) endRemoveColumns();
    Q_EMIT headerDataChanged(Qt::Horizontal, 0, now - 1);
}

Cell RowModel::cell(const QModelIndex &index) const
{
    const Row &row = m_rows[index.row()];
    // A row with make builds its cell anew on each call, so callers should keep the result instead
    // of asking again. Missing cells come out empty.
    return row.make ? row.make(index.column()) : row.cells.value(index.column());
}

int RowModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(m_rows.size());
}

int RowModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(m_columns.size());
}

QVariant RowModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid()) return {};
    const Cell cell = this->cell(index);
    switch (role) {
    case Qt::DisplayRole: // for typing ahead
    case Qt::EditRole:
        return cell.lines.isEmpty() ? row(index).heading : cell.lines[0].text;
    case Qt::ToolTipRole: // for what is cut off
        // The cell's own help goes before that of its row, and the cell's words are the fallback.
        for (const QString &help : {cell.help, row(index).help})
            if (!help.isEmpty()) return toolTip(help);
        return toolTip(wordsOf(cell).join('\n'));
    default:
        return {};
    }
}

QVariant RowModel::headerData(int column, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || column >= m_columns.size()) return {};
    const Column &shown = m_columns[column];
    if (role == Qt::DisplayRole)
        return shown.note.isEmpty() ? shown.title : shown.title + '\n' + shown.note;
    if (role == Qt::ForegroundRole) return Theme::of().tone(shown.noteTone);
    if (role == Qt::ToolTipRole) return toolTip(shown.help);
    if (role == Qt::DecorationRole && !shown.symbol.isEmpty())
        return symbol(shown.symbol, shown.tint);
    return {};
}

Qt::ItemFlags RowModel::flags(const QModelIndex &index) const
{
    if (!index.isValid()) return {};
    if (!row(index).heading.isEmpty() || !row(index).selectable)
        return Qt::ItemNeverHasChildren; // keys pass over it
    Qt::ItemFlags flags =
        Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemNeverHasChildren | Qt::ItemIsDragEnabled;
    // A layout asks for every row: none of them is made for that.
    flags.setFlag(Qt::ItemIsEditable, row(index).cells.value(index.column()).editable);
    return flags;
}

bool RowModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    // A copy of the id, so that it stays valid if rename leads to new rows being set. A value
    // equal to the present one is not passed on.
    const QString id = row(index).id;
    if (role == Qt::EditRole && rename && value != data(index, role)) rename(id, value.toString());
    return false; // the state brings the change
}

QMimeData *RowModel::mimeData(const QModelIndexList &indexes) const
{
    QStringList ids;
    for (const QModelIndex &index : indexes)
        ids << row(index).id;
    // In a table a selected row can bring one index per column, which would repeat its id.
    ids.removeDuplicates();
    auto *data = new QMimeData;
    data->setText(ids.join('\n'));
    return data;
}
