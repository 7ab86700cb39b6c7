#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

inline constexpr int settingEditorWidth = 220;

// Edits one value of the draft, in the row of its setting.
QList<Trailing> settingEditor(AppModel &model, const Comparison &compare, const Setting &setting,
                              const Profile &draft);
