#pragma once

#include "KestovanApp/Layout/SheetView.h"
#include "KestovanApp/Model/AppModel.h"

// The selected profile: one of its parts, or what the filter finds, and the column about it.
Group profilePage(AppModel &model);

// The sheets that a profile's page opens.
std::optional<Sheet> profileSheet(AppModel &model, const PageSheet &wanted);
