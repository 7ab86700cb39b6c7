#pragma once

#include "KestovanApp/Layout/SheetView.h"
#include "KestovanApp/Model/AppModel.h"

// The sheets that a profile's page opens; nothing when what they are about is gone.
std::optional<Sheet> profileSheet(AppModel &model, const PageSheet &wanted);

Sheet checklistSheet(AppModel &model, const ChecklistSheet &now);
Sheet planSheet(AppModel &model, const PlanSheet &now);
std::optional<Sheet> pluginPickerSheet(AppModel &model, const PluginPicker &now);
