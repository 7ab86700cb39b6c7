#include "KestovanApp/Features/Console/KnobBoard.h"

#include "KestovanApp/Layout/LineView.h"
#include "KestovanApp/Layout/Menus.h"

#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QToolTip>

static constexpr int cellWidth = 70, gap = 6, knobHeight = 78, faderHeight = 118, line = 16;

void KnobBoard::show(const KnobMap &map, const QList<KnobMap::Grid> &grids, bool editable)
{
    if (map.id() != m_map.id()) letGo();
    m_map = map;
    m_grids = grids;
    m_editable = editable;
    arrange();
    updateGeometry();
}

void KnobBoard::arrange()
{
    const Places now = places(width());
    m_cells = now.cells;
    m_texts = now.texts;
    m_rules = now.rules;
    if (m_carried >= count()) letGo();
    if (current() >= count()) setCurrent(0);
    update();
}

KnobBoard::Places KnobBoard::places(int width) const
{
    Places places;
    int &top = places.height;
    const auto write = [&](const QString &text, Theme::Text size, const QString &help = {}) {
        places.texts << Text{{0, top, width, line}, text, size, help};
        top += line + gap;
    };
    for (const KnobMap::Grid &grid : m_grids) {
        if (top) {
            places.rules << top + gap;
            top += 3 * gap;
        }
        const bool several = grid.pages.size() > 1;
        write(KnobMap::surfaceName(grid.name).full +
                  (several ? " · " + QString::number(grid.pages.size()) + " pages" : QString()),
              Theme::Text::Secondary,
              QString(grid.name).remove("Map_") + " layout in the map file");
        for (int page = 0; page < grid.pages.size(); ++page) {
            if (several) write("Page " + QString::number(page + 1), Theme::Text::Small);
            placePage(places, grid, page, width);
        }
        if (grid.pages.isEmpty()) write("Nothing set", Theme::Text::Secondary);
        if (KnobMap::isFaders(grid.name))
            write("Strip 8's Track Color switch is the plug-in's In (bypass).", Theme::Text::Small);
    }
    return places;
}

void KnobBoard::placePage(Places &places, const KnobMap::Grid &grid, int page, int width) const
{
    const int wide = std::clamp((width + gap) / std::max(1, grid.cols) - gap, 12, cellWidth);
    const int high = KnobMap::isFaders(grid.name) ? faderHeight : knobHeight;
    for (int row = 0; row < grid.rows; ++row) {
        for (int col = 0; col < grid.cols; ++col) {
            Cell cell{
                {grid.name, page, {row, col}}, {}, {col * (wide + gap), places.height, wide, high}};
            for (const KnobMap::Knob &knob : grid.pages[page])
                if (!cell.knob && knob.row == row && knob.col == col) cell.knob = knob;
            places.cells << cell;
        }
        places.height += high + gap;
    }
}

int KnobBoard::heightForWidth(int width) const
{
    return places(width).height;
}

void KnobBoard::resizeEvent(QResizeEvent *)
{
    arrange();
}

int KnobBoard::cellAt(QPoint at) const
{
    for (int i = 0; i < count(); ++i)
        if (m_cells[i].where.contains(at)) return i;
    return -1;
}

QString KnobBoard::label(int index) const
{
    const Cell &cell = m_cells[index];
    const QString place = KnobMap::surfaceName(cell.place.layout).brief + ", row " +
                          QString::number(cell.place.cell.row + 1) + ", column " +
                          QString::number(cell.place.cell.col + 1) + ": ";
    if (!cell.knob) return place + "not set";
    const auto peer = cell.knob->shownPeer();
    return place + cell.knob->shownName() + (peer ? ", Sel: " + *peer : QString());
}

QString KnobBoard::helpOf(const Cell &cell) const
{
    if (!cell.knob) return "Not set";
    const KnobMap::Knob &knob = *cell.knob;
    const auto stored = [](const QString &name, const std::optional<QString> &mode) {
        return "  (stored as " + name + ", PM " + mode.value_or(QString()) + ")";
    };
    QString help = knob.shownName();
    if (help != knob.parameter) help += stored(knob.parameter, knob.pmValue);
    if (const auto peer = knob.shownPeer()) {
        help += "\nSel (secondary): " + *peer;
        if (peer != knob.peer) help += stored(knob.peer.value_or(QString()), knob.peerPM);
    }
    return help;
}

bool KnobBoard::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip) return Board::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const int over = cellAt(help->pos());
    QString text = over < 0 ? QString() : helpOf(m_cells[over]);
    for (const Text &one : m_texts)
        if (one.where.contains(help->pos())) text = one.help;
    QToolTip::showText(help->globalPos(), helpText(text), this);
    return true;
}

void KnobBoard::carry(int cell)
{
    if (!m_editable || cell < 0 || !m_cells[cell].knob) return;
    m_carried = cell;
    aim(-1);
}

void KnobBoard::aim(int cell)
{
    m_target = cell == m_carried ? -1 : cell;
    update();
}

void KnobBoard::letGo()
{
    m_carried = m_target = m_pressed = -1;
    m_offset = {};
    update();
}

void KnobBoard::drop()
{
    const int from = m_carried, to = m_target;
    const QString id = m_map.id();
    letGo();
    if (from < 0 || to < 0) return;
    const KnobMap::Place source = m_cells[from].place, target = m_cells[to].place;
    setCurrent(to);
    if (source.layout == target.layout && source.page == target.page)
        m_edits.swap(id, source.layout, source.page, source.cell, target.cell);
    else
        m_edits.copy(id, source, target);
}

void KnobBoard::clear(int cell)
{
    if (m_editable && cell >= 0 && cell < count() && m_cells[cell].knob)
        m_edits.clear(m_map.id(), m_cells[cell].place);
}

void KnobBoard::press(int cell)
{
    setCurrent(cell);
    if (m_carried < 0) return carry(cell);
    aim(cell);
    drop();
}

void KnobBoard::mousePressEvent(QMouseEvent *event)
{
    m_byKeys = false;
    m_pressed = event->button() == Qt::LeftButton ? cellAt(event->pos()) : -1;
    m_pressedAt = event->pos();
    if (m_pressed >= 0) setCurrent(m_pressed);
}

void KnobBoard::mouseMoveEvent(QMouseEvent *event)
{
    if (m_pressed < 0) return;
    const QPoint way = event->pos() - m_pressedAt;
    if (m_carried < 0 && way.manhattanLength() >= 3) carry(m_pressed);
    if (m_carried < 0) return;
    m_offset = way;
    aim(cellAt(event->pos()));
}

void KnobBoard::mouseReleaseEvent(QMouseEvent *)
{
    if (std::exchange(m_pressed, -1) >= 0) drop();
}

void KnobBoard::contextMenuEvent(QContextMenuEvent *event)
{
    const bool byKeys = event->reason() == QContextMenuEvent::Keyboard;
    const int index = byKeys ? current() : cellAt(event->pos());
    if (!m_editable || index < 0 || index >= count() || !m_cells[index].knob) return;
    openMenu(this, byKeys ? mapToGlobal(m_cells[index].where.center()) : event->globalPos(),
             {{.title = m_cells[index].isFader() ? "Clear Fader" : "Clear Knob",
               .run = [this, place = m_cells[index].place] { m_edits.clear(m_map.id(), place); }}});
}
