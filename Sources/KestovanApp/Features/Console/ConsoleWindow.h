#pragma once

#include "KestovanApp/Features/Console/ConsolePane.h"
#include "KestovanApp/Features/Console/FaderPanel.h"
#include "KestovanApp/Features/Console/ImportPanel.h"
#include "KestovanApp/Features/Console/KnobMapPanes.h"
#include "KestovanApp/Features/Console/LayoutListPane.h"
#include "KestovanApp/Features/Console/TrackListPane.h"

// The layouts, locked faders and knob maps that a session keeps for an S4 or S6. What is edited
// outlives the window.
class ConsoleWindow : public Pane {
public:
    explicit ConsoleWindow(ConsoleEditor &editor);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    struct Panes {
        Part side, centre;
        QList<Part> inspector;
    };
    Panes panes();
    int widestSide() const; // leaves the toolbar what it needs
    Group describe();

    ConsoleEditor &m_editor;
    QProperty<int> m_width;
    TrackListPane m_tracks;
    ConsolePane m_console;
    LayoutListPane m_layouts;
    ImportPanel m_import;
    FaderPanel m_faders;
    KnobSourcePane m_knobSources;
    KnobPreviewPane m_knobPreview;
    KnobSessionPane m_knobSession;
};
