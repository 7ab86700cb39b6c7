#pragma once

#include "KestovanApp/Features/Console/Board.h"
#include "KestovanApp/Layout/Theme.h"
#include "KestovanApp/Model/Console/ConsoleKnobMaps.h"

// The layouts of one knob map as grids of knobs and faders. A knob put down on its own page changes
// places; elsewhere it is copied.
class KnobBoard : public Board {
public:
    explicit KnobBoard(S6KnobMapEdits &edits) : m_edits(edits) { setAccessibleName("Knobs"); }
    // Only one of the session changes by dragging; `id` is its own there. `grids`: the map's, and
    // empty ones.
    void show(const KnobMap &map, const QList<KnobMap::Grid> &grids,
              const std::optional<QString> &id);

    struct Cell {
        KnobMap::Place place;
        std::optional<KnobMap::Knob> knob;
        QRect where;
        QString page = {}; // "Page 2" where the layout has several
        bool isFader() const { return KnobMap::isFaders(place.layout); }
    };
    const Cell &cell(int index) const { return m_cells[index]; }

    int count() const override { return int(m_cells.size()); }
    QRect placeOf(int cell) const override { return m_cells[cell].where; }
    QString label(int cell) const override;
    bool isSelected(int cell) const override { return cell == m_carried; }
    void press(int cell, Qt::KeyboardModifiers modifiers = {}) override;
    bool isCarrying() const override { return m_carried >= 0; }
    void carry(int cell) override;

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize minimumSizeHint() const override { return {400, heightForWidth(400)}; }
    QSize sizeHint() const override { return minimumSizeHint(); }

protected:
    QString helpAt(QPoint at) const override;
    QString textOf(int cell) const override;
    void aim(int cell) override;
    void putDown(int cell) override;
    void letGo() override;
    Action clearing(int cell) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    struct Text {
        QRect where;
        QString text;
        Theme::Text size = Theme::Text::Secondary;
        QString help = {};
    };
    struct Places {
        QList<Cell> cells;
        QList<Text> texts;
        QList<int> rules;
        int height = 0;
    };
    Places places(int width) const;
    void placePage(Places &places, const KnobMap::Grid &grid, int page, int width) const;
    void arrange();
    QString helpOf(const Cell &cell) const;
    void drawCell(QPainter &painter, int index) const;

    S6KnobMapEdits &m_edits;
    KnobMap m_map;
    QList<KnobMap::Grid> m_grids;
    std::optional<QString> m_id;
    QList<Cell> m_cells;
    QList<Text> m_texts;
    QList<int> m_rules;
    int m_carried = -1, m_target = -1;
};
