#pragma once

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/AppModel.h"

// What the main window shows where there is no profile's page; nothing when there is one.
std::optional<EmptyState> emptyState(AppModel &model);
