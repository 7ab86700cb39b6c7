#pragma once

#include "KestovanApp/Features/Console/ConsoleView.h"
#include "KestovanApp/Layout/Pane.h"

// The console under the bar that tells what is edited, or which layout is previewed.
class ConsolePane : public Pane {
public:
    explicit ConsolePane(ConsoleEditor &editor);

private:
    ConsoleView m_view;
};
