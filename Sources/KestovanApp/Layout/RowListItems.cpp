/*
 * Turns the list into numbered items with a name, role, state, place and actions. item() sends the
 * first numbers to columnItem() and works out row and column from the others, while numberOf()
 * does the reverse for itemAt() and currentItem(). Controls within a cell become parts of its item
 * through partItem(). Names and states are a snapshot, but the actions run later and then look at
 * the list as it is.
 */
#include "KestovanApp/Layout/RowList.h"

#include "KestovanApp/Layout/Menus.h"

#include <QHeaderView>

// What a screen reader is told of a list.

using Acts = QAccessibleActionInterface;

namespace {

QString told(const Trailing &part)
{
    // The first test asks whether the part has a checked state at all, the second what that state
    // is.
    if (part.checked) return *part.checked ? "on" : "off";
    return part.run ? QString() : part.text; // a button's words are its name
}

// All that can be seen in it. The names of buttons come with them.
QStringList wordsOf(const Cell &cell)
{
    QStringList words;
    for (const Line &line : cell.lines)
        words << line.text;
    words << cell.capsules;
    for (const Cell::Mark &mark : cell.marks + QList{cell.icon})
        if (!mark.run) words << mark.help;
    for (const Trailing &part : cell.trailing) {
        const QString text = told(part);
        // A control named like the cell's title would make the title heard twice. With the title
        // "Sync" and a switch "Sync" that is on, the words are "Sync" and "set to on"; a switch
        // named "Alerts" gives "Alerts on".
        const bool isTitle = !cell.lines.isEmpty() && part.name == cell.lines[0].text;
        if (part.symbol.isEmpty() && !text.isEmpty())
            words << (isTitle               ? "set to " + text
                      : part.name.isEmpty() ? text
                                            : part.name + ' ' + text);
        else if (!part.isControl())
            words << part.name;
    }
    // Empty entries would leave stray commas once item() joins the words.
    words.removeAll(QString());
    return words;
}

} // namespace

int RowList::itemCount() const
{
    // The titles count as one more row, even while the header is hidden: 2 rows of 3 columns make
    // 9 items.
    return (m_model.rowCount() + 1) * m_model.columnCount();
}

int RowList::numberOf(const QModelIndex &index) const
{
    // With 3 columns, row 0 and column 1 give 4, and item(4) gets back row 4 / 3 - 1 = 0 and
    // column 4 % 3 = 1. Change both together.
    return index.isValid() ? (index.row() + 1) * m_model.columnCount() + index.column() : -1;
}

int RowList::itemAt(QPoint at) const
{
    const QPoint inside = viewport()->mapFrom(this, at);
    // The header lies above the viewport, so a point on it has a negative y here.
    if (inside.y() >= 0) return numberOf(indexAt(inside));
    return isHeaderHidden() ? -1 : header()->logicalIndexAt(inside.x());
}

int RowList::currentItem() const
{
    return numberOf(currentIndex());
}

DrawnItem RowList::columnItem(int column)
{
    // A plain list may have no columns while the model still has one, hence value(), which then
    // gives an empty Column.
    const Column shown = m_now.columns.value(column);
    DrawnItem item{.name = shown.title + (shown.note.isEmpty() ? "" : ", " + shown.note),
                   .help = shown.help,
                   .role = QAccessible::ColumnHeader};
    item.state.invisible = isHeaderHidden();
    // A hidden title keeps its number, so that those of the cells don't shift, but has neither
    // place nor actions.
    if (isHeaderHidden()) return item;
    item.place = {header()->sectionViewportPosition(column), 0, header()->sectionSize(column),
                  header()->height()};
    item.actions << std::pair(Acts::pressAction(), [this, column] { sortBy(column); });
    if (shown.menu)
        item.actions << std::pair(
            Acts::showMenuAction(),
            [this, menu = shown.menu, where = mapToGlobal(item.place.bottomLeft())] {
                openMenu(this, where, menu());
            });
    return item;
}

DrawnItem RowList::partItem(const Trailing &part, const QRect &place)
{
    // The place comes in the viewport's coordinates. The item needs it in those of the list, while
    // the delegate's press() gets it as it came. A checked state decides the role before a menu
    // does, and a menu before an edit.
    DrawnItem item{.name = part.name,
                   .help = part.help,
                   .value = told(part),
                   .role = part.checked ? QAccessible::CheckBox
                           : part.menu  ? QAccessible::ComboBox
                           : part.edit  ? QAccessible::EditableText
                                        : QAccessible::Button,
                   .place = place.translated(viewport()->pos())};
    item.state.disabled = !part.enabled;
    item.state.checkable = part.checked.has_value();
    item.state.checked = part.checked.value_or(false);
    if (part.enabled)
        item.actions << std::pair(part.checked ? Acts::toggleAction() : Acts::pressAction(),
                                  [this, part, place] { m_delegate.press(part, place); });
    return item;
}

// Expects a number from 0 to itemCount() - 1.
DrawnItem RowList::item(int number)
{
    const int columns = m_model.columnCount();
    if (number < columns) return columnItem(number);
    const QModelIndex index = m_model.index(number / columns - 1, number % columns);
    const Row &row = m_model.row(index);
    const QRect place = visualRect(index);
    DrawnItem item{.place = place.translated(viewport()->pos())};
    item.state.offscreen = !viewport()->rect().intersects(place);
    if (!row.heading.isEmpty()) {
        item.name = row.note.isEmpty() ? row.heading : row.heading + ", " + row.note;
        item.role = QAccessible::Heading;
        return item;
    }
    const Cell cell = m_model.cell(index);
    item.name = wordsOf(cell).join(", ");
    // The first column goes without its title, which also keeps a plain list from indexing into
    // columns it doesn't have.
    if (index.column()) item.name.prepend(m_now.columns[index.column()].title + ": ");
    item.help = helpBeside(cell.lines.isEmpty() ? QString() : cell.lines[0].text,
                           cell.help.isEmpty() ? row.help : cell.help);
    if (!row.selectable) {
        item.role = QAccessible::StaticText;
        return item;
    }
    item.state.selectable = item.state.focusable = true;
    item.state.multiSelectable = m_now.several;
    item.state.selected = selectionModel()->isSelected(index);
    item.state.focused = hasFocus() && currentIndex() == index;
    // A tick that can't be changed is told of while it is set: with ticked false and canTick false
    // the cell doesn't count as checkable.
    item.state.checkable = cell.ticked && (cell.canTick || *cell.ticked);
    item.state.checked = cell.ticked.value_or(false);
    // Rows may move between the making of the item and the running of an action. A persistent
    // index moves along, where a plain one would point at another row.
    const QPersistentModelIndex held = index;
    if (cell.ticked && cell.canTick)
        item.actions << std::pair(Acts::toggleAction(), [this, held] { m_delegate.tick(held); });
    item.actions << std::pair(Acts::pressAction(), [this, held] {
        setCurrentIndex(held);
        // A copy, so that the function outlives its own call even if that call replaces m_now.
        const auto open = m_now.open;
        selectsByClick() ? click(held, {}) : open ? open(m_model.row(held).id) : void();
    }) << std::pair(Acts::showMenuAction(), [this, held] {
        showMenu(viewport()->mapToGlobal(visualRect(held).center()), held, true);
    });
    // i counts the parts that are no controls, too, since placeOf() is given the position among
    // all trailing parts.
    for (int i = 0; i < cell.trailing.size(); ++i)
        if (cell.trailing[i].isControl())
            item.parts << partItem(cell.trailing[i], m_delegate.placeOf(i, index, place));
    return item;
}
