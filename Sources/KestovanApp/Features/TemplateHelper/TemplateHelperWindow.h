#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/Sessions/TemplateHelperState.h"

// What the window shows; nothing in it is known to anybody else.
Group describe(TemplateHelperState &helper, const TemplateHelperState::Now &now);

class TemplateHelperWindow : public Pane {
public:
    explicit TemplateHelperWindow(TemplateHelperState &helper);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    TemplateHelperState &m_helper;
};
