#pragma once

#include "KestovanKit/Surfaces/S6.h"

// An edited surface tells of each layout under which number the session's file has it (`from`).
// When the file becomes another, surfaces that are kept must tell anew.
namespace S6History {

// The file now holds `written`.
S6::Surface afterSaving(S6::Surface surface, const S6::Surface &written);
// The file held `before`, and now holds `after`, whoever wrote it.
S6::Surface afterReading(S6::Surface surface, const S6::Surface &before, const S6::Surface &after);
// Where a layout is found again: numbers can occur twice, then the name tells.
std::optional<int> find(const S6::Layout &layout, const QList<S6::Layout> &in);

} // namespace S6History
