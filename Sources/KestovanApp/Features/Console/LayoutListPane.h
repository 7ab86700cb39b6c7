#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/Console/ConsoleEditor.h"

// The session's layouts. Takes those that are dragged out of the import panel.
class LayoutListPane : public Pane {
public:
    explicit LayoutListPane(ConsoleEditor &editor);

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    ConsoleEditor &m_editor;
    QProperty<bool> m_targeted;
};
