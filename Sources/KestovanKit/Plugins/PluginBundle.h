#pragma once

#include "Mac/FileOps.h"
#include "Mac/Value.h"

// What the scans read of one plug-in's bundle.
namespace PluginInventory {

// The bundle's information file; empty when it can't be read.
Value::Dictionary info(const FileOps &files, const QString &bundle);
// Nothing unless the value is text.
std::optional<QString> text(const Value::Dictionary &info, const QString &key);

// "1.2.3" of " 1.2.3 (45)"; a text that doesn't begin with a number stays whole.
std::optional<QString> cleanVersion(const std::optional<QString> &version);

// The processors that the bundle's executable has code for, in its order.
QStringList archs(const FileOps &files, const QString &bundle, const Value::Dictionary &info);
QStringList machOArchs(QByteArrayView head);

// As a record holds them: each once, in plain order; nothing for none.
std::optional<QStringList> recordIds(QStringList ids);

} // namespace PluginInventory
