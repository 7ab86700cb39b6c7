#pragma once

#include "Mac/FileOps.h"

#include <QMap>
#include <QSet>

// Which plug-in bundles belong to which of Universal Audio's products, as its own files say.
// Texts are held as `textKey` gives them.
struct UADCatalog {
    using Names = QSet<QString>; // file names of bundles

    QMap<QString, Names> products;   // by title
    QMap<QString, Names> productIds; // by plug-in identifier
    Names bundles;

    inline static const QString folder =
        QStringLiteral("/Library/Application Support/Universal Audio");
    // What can't be read adds nothing.
    static UADCatalog load(const FileOps &files, const QString &from = folder);

    // What an entry of UA Connect's log is about.
    Names bundlesOf(const QString &productId, const QString &software) const;
    // Whether the plug-in needs no UAD hardware.
    static bool isNative(const QString &file);

    static Names splitIds(const QString &text);
    static QMap<QString, QString> attributes(const QString &line);

    bool operator==(const UADCatalog &) const = default;
};
