/*
 * Keeps the window and its sheet in step with the rigs, the page's view and whether Pro Tools
 * runs. A change in any of them describes both anew; showing the window does so for its content
 * alone.
 */
#include "KestovanApp/Features/Plugins/PluginsWindow.h"

#include "KestovanKit/Base/Follow.h"

#include <QShowEvent>

PluginsWindow::PluginsWindow(Common &common, Rigs &rigs) : m_rigs(rigs), m_page(common, rigs)
{
    setWindowTitle("Plug-ins & Rigs");
    resize(1240, 700);
    auto *sheet = new SheetView(this);
    follow(
        this,
        [this, &common] {
            return std::tuple(m_rigs.now(), m_page.view(), common.proTools.now().running);
        },
        [this, sheet](const auto &now) {
            const auto &[rigs, view, proToolsRuns] = now;
            // Comes before describe(), which reads the view afresh and so sees what this changed.
            if (!rigs.uadEnabled) m_page.dropUADFilter();
            describe();
            sheet->set(m_page.sheet(rigs, view));
        });
}

void PluginsWindow::describe()
{
    set(m_page.describe(m_rigs.now(), m_page.view()));
    setMinimumSize(820, 520); // a pane sets its own
}

void PluginsWindow::showEvent(QShowEvent *event)
{
    Pane::showEvent(event);
    describe(); // the lists have grown older
    // Spontaneous events come from the window system, as when a minimised window returns, and
    // don't count as opening it.
    if (!event->spontaneous()) m_rigs.windowShown();
}

void PluginsWindow::closeEvent(QCloseEvent *event)
{
    m_page.beginAnew();
    Pane::closeEvent(event);
}
