#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

// Whether a file of blocks is sound: header, start, chain, index, pointers.
namespace PrefsHealth {

constexpr qint64 prefsStart = 19, sessionStart = 20;

// What preferences, sessions and templates all begin with.
inline constexpr QByteArrayView signature("\x03"
                                          "0010111100101011");

struct Problem {
    QString part;
    QString detail;
    QString description() const { return part + ": " + detail; }
    bool operator==(const Problem &) const = default;
};

QList<Problem> check(const QByteArray &bytes, qint64 blocksStart = prefsStart);
// "no problems", or the first one and how many more.
QString summary(const QList<Problem> &problems);

} // namespace PrefsHealth
