#pragma once

#include "Studio/StudioScreen.h"

class StudioFinder;

// The Finder's menus and windows, as Accessibility shows them.
class StudioFinderScreen : public StudioScreen {
public:
    StudioFinderScreen(Studio &studio, StudioFinder &finder);

protected:
    QList<StudioControl> draw() override;

private:
    StudioFinder &m_finder;
};
