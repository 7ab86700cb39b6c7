#pragma once

#include <QByteArrayView>
#include <QString>
#include <optional>

// Texts inside Pro Tools' blocks of which nothing else is known: 4 bytes of length, then UTF-8.
namespace SessionText {

struct Found {
    std::optional<QString> text; // nothing when no text is around the place
    qsizetype end = 0;           // no other text around a later place begins before this
};

Found around(QByteArrayView bytes, qsizetype at);

} // namespace SessionText
