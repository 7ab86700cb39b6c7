#pragma once

#include "KestovanApp/Features/Console/KnobBoard.h"
#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// Maps to bring in: from EuControl, a profile or another session.
class KnobSourcePane : public Pane {
public:
    explicit KnobSourcePane(ConsoleEditor &editor);
};

// The map that is looked at.
class KnobPreviewPane : public Pane {
public:
    explicit KnobPreviewPane(ConsoleEditor &editor);

private:
    KnobBoard m_board;
    QProperty<QStringList> m_added; // empty layouts to drag knobs onto
    QString m_id;                   // of the map that they were added to
};

// The maps in the open session.
class KnobSessionPane : public Pane {
public:
    explicit KnobSessionPane(ConsoleEditor &editor);
};
