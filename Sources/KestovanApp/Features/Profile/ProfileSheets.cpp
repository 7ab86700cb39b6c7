/*
 * Hands the wanted sheet to the builder for the alternative it holds, and gives nothing for any
 * other alternative or when the picker's builder gives nothing.
 */
#include "KestovanApp/Features/Profile/ProfileSheets.h"

std::optional<Sheet> profileSheet(AppModel &model, const PageSheet &wanted)
{
    if (const auto *checklist = std::get_if<ChecklistSheet>(&wanted))
        return checklistSheet(model, *checklist);
    if (const auto *plan = std::get_if<PlanSheet>(&wanted)) return planSheet(model, *plan);
    if (const auto *picker = std::get_if<PluginPicker>(&wanted))
        return pluginPickerSheet(model, *picker);
    return {};
}
