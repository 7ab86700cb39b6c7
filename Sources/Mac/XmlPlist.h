#pragma once

#include "Mac/Value.h"

// Passes over single values that can't be read. Nothing for what is damaged or holds more than
// `deepest` lists within each other.
std::optional<Value> parseXmlPlist(const QByteArray &bytes, int deepest);
