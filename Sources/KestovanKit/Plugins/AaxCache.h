#pragma once

#include "KestovanKit/Plugins/PluginCatalog.h"

// The files in which Pro Tools remembers the AAX plug-ins that it has loaded.
namespace PluginCatalog {

// The lines of a text file; nothing when it can't be read.
std::optional<QStringList> cacheLines(const FileOps &files, const QString &path);
// The value of a line that begins with `key`, a trimmed one.
std::optional<QString> cacheValue(const QString &line, QLatin1StringView key);
// "ABCD" of "ABCD (1094861636)"; nothing unless it is four bytes.
std::optional<QString> fourCharacterCode(const QString &value);
// Of three such codes; the id holds each of them backwards.
QString pluginId(const QString &maker, const QString &product, const QString &plugin);

// The plug-ins in the bytes of a record file, with the types that the text files give by id.
QList<Variant> variants(const QByteArray &records, const QMap<QString, QString> &types);

} // namespace PluginCatalog
