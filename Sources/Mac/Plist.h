#pragma once

#include "Mac/Value.h"

// Property lists, XML and binary. Nothing for anything else, or for one nested too deeply.
std::optional<Value> parsePlist(const QByteArray &bytes);
enum class PlistForm { Xml, Binary };
QByteArray writePlist(const Value &value, PlistForm form = PlistForm::Xml);
