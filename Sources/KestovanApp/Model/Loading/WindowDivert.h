#pragma once

#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"

// A plan without what isn't safe to write into the preferences file, and what Pro Tools' own
// window can set instead.
struct DivertedPlan {
    MergeEngine::Plan plan;
    WindowQueue queue;
    QStringList notLoaded; // labels that neither way takes
};
DivertedPlan divertToWindow(MergeEngine::Plan plan, const Profile &profile,
                            const Comparison &comparison, bool whole);
