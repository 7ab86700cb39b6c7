/*
 * A pane that joins the rigs to the page describing them, and starts the page's view anew when it
 * closes.
 */
#pragma once

#include "KestovanApp/Features/Plugins/PluginsPage.h"
#include "KestovanApp/Layout/Pane.h"

// "Plug-ins & Rigs"
class PluginsWindow : public Pane {
public:
    PluginsWindow(Common &common, Rigs &rigs);

protected:
    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void describe();

    Rigs &m_rigs;
    PluginsPage m_page;
};
