#pragma once

#include "KestovanKit/Base/Bytes.h"

#include <QList>
#include <QMap>

// One plug-in that a preference of Pro Tools names.
struct FavoritePlugin {
    std::optional<QString> name; // as Pro Tools stored it
    QString id;
    std::optional<int> width; // channels
    std::optional<qint64> inStem;
    std::optional<qint64> outStem;
    bool operator==(const FavoritePlugin &) const = default;
};

// How Pro Tools' preferences hold a plug-in: a byte for the kind, the id of twelve bytes, then for
// an insert its two stem formats and its name after the name's length, for AudioSuite its stem
// format. An empty slot is the kind alone. Numbers take four bytes, the least significant first.
namespace PluginEntry {

// In hexadecimal text. Nothing when the id isn't twelve bytes or a stem isn't a known format.
std::optional<QString> insert(const QString &name, const QString &id, qint64 inStem,
                              qint64 outStem);
std::optional<QString> audioSuite(const QString &id);

struct Found {
    std::optional<FavoritePlugin> plugin; // nothing: an empty slot
    qint64 size = 0;
};
// The entry that begins there; nothing when the bytes are none.
std::optional<Found> read(QByteArrayView bytes, qint64 at);

// Makers that Pro Tools' own plug-in list may not name, by the first four characters of the id.
const QMap<QString, QString> &extraManufacturers();

} // namespace PluginEntry
