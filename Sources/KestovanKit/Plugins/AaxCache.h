#pragma once

#include "KestovanKit/Plugins/PluginCatalog.h"

// The files in which Pro Tools remembers the AAX plug-ins that it has loaded.
namespace PluginCatalog {

// Gives `take` the lines "key: value" of a text file, in order. False when it can't be read.
using TakeLine = std::function<void(QStringView key, QStringView value)>;
bool cacheLines(const FileOps &files, const QString &path, const TakeLine &take);
// "ABCD" of "ABCD (1094861636)"; nothing unless it is four bytes.
std::optional<QString> fourCharacterCode(QStringView value);
// Of three such codes; the id holds each of them backwards.
QString pluginId(const QString &maker, const QString &product, const QString &plugin);

// The plug-ins in the bytes of a record file, with the types that the text files give by id.
QList<Variant> variants(const QByteArray &records, const QMap<QString, QString> &types);

} // namespace PluginCatalog
