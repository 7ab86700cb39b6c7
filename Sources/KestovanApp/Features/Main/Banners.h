#pragma once

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/AppModel.h"

// Above the page: what needs a decision, and what explains the selected profile.
QList<Part> mainBanners(AppModel &model);

// How many listed differences a restart wouldn't change.
int extraListedDifferences(const AppModel &model);
