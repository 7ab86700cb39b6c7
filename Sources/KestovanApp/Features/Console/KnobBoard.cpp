/*
 * Lays out the grids of a knob map as a flat list of cells and handles picking knobs up and
 * putting them down. show() stores the map and calls arrange(), which takes cells, texts and rules
 * from places(); a resize goes through arrange() too. The carried knob and its target are indices
 * into that cell list, so they must be dropped whenever the list no longer matches them. Changes
 * go out through m_edits and are not made to the stored map here.
 */
#include "KestovanApp/Features/Console/KnobBoard.h"

static constexpr int cellWidth = 70, gap = 6, knobHeight = 82, faderHeight = 122, line = 16;

static QString pageName(const KnobMap::Grid &grid, int page)
{
    return grid.pages.size() > 1 ? "Page " + QString::number(page + 1) : QString();
}

void KnobBoard::show(const KnobMap &map, const QList<KnobMap::Grid> &grids,
                     const std::optional<QString> &id)
{
    // A different map makes the carried index meaningless, so it is let go before the new map is
    // stored. This also keeps m_id set for as long as something is carried.
    if (id != m_id || map.id() != m_map.id()) letGo();
    m_map = map;
    m_grids = grids;
    m_id = id;
    arrange();
    updateGeometry();
}

void KnobBoard::arrange()
{
    const Places now = places(width());
    m_cells = now.cells;
    m_texts = now.texts;
    m_rules = now.rules;
    // The same map may come back with fewer cells. These checks use count(), which reads m_cells,
    // so they must follow the assignment above.
    if (m_carried >= count()) letGo();
    if (current() >= count()) setCurrent(0);
    update();
}

// Changes no members, so heightForWidth() can measure a width without disturbing the cells on
// show.
KnobBoard::Places KnobBoard::places(int width) const
{
    Places places;
    // A reference to the running height: write() and placePage() both move it down, and its last
    // value is the board's height.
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
            if (several) write(pageName(grid, page), Theme::Text::Small);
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
    // With a width of 400 and 8 columns, 406 / 8 - 6 gives cells 44 wide; with 4 columns it gives
    // 95, which is cut to 70. Below 12 cells stop shrinking, and a narrow board runs over its
    // width.
    const int wide = std::clamp((width + gap) / std::max(1, grid.cols) - gap, 12, cellWidth);
    const int high = KnobMap::isFaders(grid.name) ? faderHeight : knobHeight;
    for (int row = 0; row < grid.rows; ++row) {
        for (int col = 0; col < grid.cols; ++col) {
            Cell cell{{grid.name, page, {row, col}},
                      {},
                      {col * (wide + gap), places.height, wide, high},
                      pageName(grid, page)};
            // If two knobs claim the same place, the first in the page wins.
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

QString KnobBoard::label(int index) const
{
    const Cell &cell = m_cells[index];
    const QString place = KnobMap::surfaceName(cell.place.layout).brief +
                          (cell.page.isEmpty() ? "" : ", " + cell.page.toLower()) + ", row " +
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
    // The stored name is added only where it differs from the name shown.
    if (help != knob.parameter) help += stored(knob.parameter, knob.pmValue);
    if (const auto peer = knob.shownPeer()) {
        help += "\nSel (secondary): " + *peer;
        if (peer != knob.peer) help += stored(knob.peer.value_or(QString()), knob.peerPM);
    }
    return help;
}

QString KnobBoard::helpAt(QPoint at) const
{
    for (const Text &text : m_texts)
        if (text.where.contains(at)) return text.help;
    const int over = cellAt(at);
    return over < 0 ? QString() : helpOf(m_cells[over]);
}

QString KnobBoard::textOf(int cell) const
{
    return m_cells[cell].knob ? m_cells[cell].knob->shownName() : QString();
}

// Without a session id, or on an empty place, nothing is picked up.
void KnobBoard::carry(int cell)
{
    if (!m_id || !m_cells[cell].knob) return;
    m_carried = cell;
    aim(-1);
}

void KnobBoard::aim(int cell)
{
    // The carried cell is no target for itself.
    m_target = cell == m_carried ? -1 : cell;
    update();
}

void KnobBoard::letGo()
{
    m_carried = m_target = -1;
    update();
}

void KnobBoard::press(int cell, Qt::KeyboardModifiers modifiers)
{
    if (isCarrying()) return Board::press(cell, modifiers);
    setCurrent(cell);
    carry(cell);
}

void KnobBoard::putDown(int cell)
{
    // Both places are copied out first, since letGo() resets m_carried to -1.
    const KnobMap::Place source = m_cells[m_carried].place, target = m_cells[cell].place;
    letGo();
    if (source == target) return;
    if (source.layout == target.layout && source.page == target.page)
        m_edits.swap(*m_id, source.layout, source.page, source.cell, target.cell);
    else
        m_edits.copy(*m_id, source, target);
}

Action KnobBoard::clearing(int cell)
{
    if (!m_id || !m_cells[cell].knob) return {};
    // The id and place are captured rather than the cell index, which a new arrangement could give
    // to another knob.
    return {.title = m_cells[cell].isFader() ? "Clear Fader" : "Clear Knob",
            .run = [this, id = *m_id, place = m_cells[cell].place] { m_edits.clear(id, place); }};
}
