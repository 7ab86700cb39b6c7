#pragma once

#include "Mac/Value.h"

// A property list that begins with "bplist00". Nothing for a damaged one, for one nested deeper
// than `deepest`, or for a small one that would grow without end.
std::optional<Value> parseBinaryPlist(const QByteArray &bytes, int deepest);
