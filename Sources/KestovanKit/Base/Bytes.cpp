/*
 * Reads hexadecimal text strictly: fromHex skips what isn't a digit, so the bytes count only if
 * they spell the same digits again.
 */
#include "KestovanKit/Base/Bytes.h"

std::optional<QByteArray> bytesFromHex(const QString &text)
{
    const QByteArray digits = text.toLatin1();
    const QByteArray bytes = QByteArray::fromHex(digits);
    if (bytes.size() * 2 != digits.size() || bytes.toHex() != digits.toLower()) return {};
    return bytes;
}
