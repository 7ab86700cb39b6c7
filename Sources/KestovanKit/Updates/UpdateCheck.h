#pragma once

#include <QDateTime>
#include <QString>
#include <optional>

// Whether there is a newer version of the program, by the record that its maker publishes.
namespace UpdateCheck {

inline const QString url = QStringLiteral("https://kestovan.invalid/version.json");

struct Latest {
    QString version; // as people read it
    qint64 build = 0;
    std::optional<QDateTime> released;
    std::optional<QString> download, notes; // web pages
    bool operator==(const Latest &) const = default;
};

// Nothing unless all of it can be read.
std::optional<Latest> decode(const QByteArray &record);
// What to offer. Only the very build that was dismissed isn't offered again.
std::optional<Latest> offer(const Latest &latest, qint64 running, std::optional<qint64> dismissed);

} // namespace UpdateCheck
