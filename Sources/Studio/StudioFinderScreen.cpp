/*
 * Draws the Finder as a tree of accessibility controls: the menu bar, then its windows from front
 * to back. Each drawing starts from a fresh copy of the windows, and what is pressed goes back to
 * the Finder as a call.
 */
#include "Studio/StudioFinderScreen.h"

#include "Studio/Studio.h"

StudioFinderScreen::StudioFinderScreen(Studio &studio, StudioFinder &finder)
    : StudioScreen(studio, finder), m_finder(finder)
{
}

QList<StudioControl> StudioFinderScreen::draw()
{
    const QString disk = m_studio.places.startupVolume();
    // Neither item names a folder, so what they open shows Recents.
    QList<StudioControl> shown{studioMenuBar({
        {{"Finder", "About Finder"}},
        {{"File", "New Finder Window"}, [this] { m_finder.open({}); }, true, false, "⌘N"},
        {{"File", m_finder.newTabTitle.now()}, [this] { m_finder.openTab(); }, true, false, "⌘T"},
    })};
    for (const StudioFinder::Window &window : m_finder.windows()) {
        StudioControl control{"AXWindow", window.tabs[window.shown].name(disk)};
        control.attributes = {{"AXSubrole", "AXStandardWindow"},
                              {"AXPosition", QPointF(window.bounds.topLeft())},
                              {"AXSize", QSizeF(window.bounds.size())}};
        StudioControl tabs{"AXTabGroup", ""};
        for (int i = 0; i < window.tabs.size(); ++i) {
            const StudioFinder::Tab &tab = window.tabs[i];
            StudioControl button{"AXRadioButton", tab.name(disk)};
            button.attributes.insert("AXValue", double(i == window.shown));
            // Captures the id, not the index, which may belong to another tab by the time of the
            // press.
            button.actions.insert("AXPress", [this, id = tab.id] { m_finder.show(id); });
            tabs.children << button;
        }
        // A lone tab gets no tab bar, so the window then has no children.
        if (window.tabs.size() > 1) control.children << tabs;
        shown << control;
    }
    return shown;
}
