#pragma once

#include <QString>
#include <optional>

// One plug-in as Pro Tools' preferences hold it, in hexadecimal text. Nothing when the id isn't
// twelve bytes or a width isn't a known format.
namespace PluginEntry {

std::optional<QString> insert(const QString &name, const QString &id, qint64 inStem, qint64 outStem);
std::optional<QString> audioSuite(const QString &id);

} // namespace PluginEntry
