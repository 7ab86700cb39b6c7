#pragma once

#include "KestovanKit/Surfaces/S6Session.h"

// An edited surface tells of each layout under which number the session's file has it (`from`).
// When the file becomes another, surfaces that are kept must tell anew.
namespace S6History {

// The file now holds `written`.
S6::Surface afterSaving(S6::Surface surface, const S6::Surface &written);
// `mine` was made of what the file held before; others have written it since. What both did;
// where only one can stand, mine.
S6::Surface together(const S6Session &before, const S6::Surface &mine, const S6Session &after);

// Where the layout at `index` is after one more step of editing; nothing when it is gone.
std::optional<int> placeAfter(const S6::Surface &before, int index, const S6::Surface &now);

} // namespace S6History
