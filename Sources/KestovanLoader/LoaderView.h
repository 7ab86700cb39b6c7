/*
 * Declares the window that shows a LoaderScreen, refuses to close while that screen is busy, and
 * otherwise calls closed.
 */
#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanLoader/LoaderScreen.h"

#include <QBindable>

// The loader's one window.
class LoaderView : public Pane {
public:
    LoaderView(QBindable<LoaderScreen> screen, const Handler<void(QString)> &select);
    std::function<void()> closed;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    SheetView m_alert{this};
    bool m_busy = false;
};
