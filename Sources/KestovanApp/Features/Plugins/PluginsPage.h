/*
 * Turns the state of the rigs and a small view state of its own into descriptions of a window and
 * of a sheet, which the caller then shows. Both public builders take the two states as arguments,
 * so that one pass works on a single pair. What a person does in the window comes back through
 * handlers inside the descriptions, which change the view here or call on the rigs. The chosen
 * rows are kept between passes.
 */
#pragma once

#include "KestovanApp/Features/Plugins/PluginsView.h"
#include "KestovanApp/Layout/SheetView.h"
#include "KestovanApp/Model/Plugins/Rigs.h"

// What the window "Plug-ins & Rigs" shows, made of the rigs' state and its own.
class PluginsPage {
public:
    PluginsPage(Common &common, Rigs &rigs);

    PluginsView view() const { return m_view; }
    void dropUADFilter(); // its licences aren't looked at any more
    void beginAnew();     // but for the order
    Group describe(const RigsState &rigs, const PluginsView &view);
    std::optional<Sheet> sheet(const RigsState &rigs, const PluginsView &view);

private:
    void start(QCoro::Task<> task, const QString &title);
    Handler<void()> move(const QList<PluginMover::Move> &moves, bool asked);

    Group header(const RigsState &rigs);
    Action referencePicker(const RigsState &rigs);
    Group controls(const RigsState &rigs, const PluginsView &view);
    List table(const RigsState &rigs, const PluginsView &view);
    QList<Column> columns(const RigsState &rigs, qsizetype count);
    Column rigColumn(const RigsState &rigs, const RigInventory &rig);
    QList<Action> rowMenu(const RigsState &rigs, const QString &key);
    QList<Part> uadBar(const RigsState &rigs);
    QList<Part> lacks(const RigsState &rigs, const PluginsView &view);
    Group footer(const RigsState &rigs);

    Sheet matchSheet(const RigsState &rigs, const QSet<QString> &ticked);
    Sheet uadSheet(const RigsState &rigs, const QSet<QString> &ticked);
    void setTicks(const std::shared_ptr<const void> &plan, const QSet<QString> &files);
    QList<Part> tickList(const QList<Row> &rows, const std::shared_ptr<const void> &plan,
                         const QSet<QString> &ticked);
    bool proToolsRuns() const { return m_common.proTools.now().running; }
    Action moveButton(const QList<PluginMover::Move> &moves);

    // Rows are chosen and ordered anew only when one of these differs.
    struct Shown {
        // Compared by address, so a new table counts as a change even if it holds the same rigs.
        // Holding it here also keeps that address from being used again.
        std::shared_ptr<const RigTable> table;
        PluginFilter filter{};
        QString search, sortStored;
        // The UAD switch belongs to the key because it sets the height of a row and goes into the
        // functions that make its cells.
        bool sortAscending = true, uadEnabled = false;
        bool operator==(const Shown &) const = default;
    };
    QList<Row> rows(const Shown &wanted, const PluginsView &view);

    Common &m_common;
    Rigs &m_rigs;
    QString thisRig() const { return m_common.settings.rigID(); }
    QProperty<PluginsView> m_view;
    // What m_rows was made for; rows() replaces the two together, and neither is right without the
    // other.
    Shown m_shown;
    QList<Row> m_rows;
    Scope m_scope;
};
