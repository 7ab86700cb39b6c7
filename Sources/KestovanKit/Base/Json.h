#pragma once

#include "Mac/Failure.h"

#include <QByteArray>
#include <QDateTime>
#include <QJsonValue>
#include <optional>

class JsonError : public Failure {
public:
    using Failure::Failure;
};

enum class JsonStyle { Pretty, Compact };

// The one way in which JSON is written: hashes are made from these bytes, so they never change.
// Keys in the order of their code points, "/" as "\/", everything beyond ASCII as it is, whole
// numbers without a point. Throws JsonError for a number that JSON can't hold.
QByteArray writeJson(const QJsonValue &value, JsonStyle style);
// Throws JsonError unless the bytes are one JSON object or list.
QJsonValue parseJson(const QByteArray &bytes);

// "2025-03-01T14:05:09Z"; an offset is read too, fractions and times without a zone aren't.
QString jsonDate(const QDateTime &date);
std::optional<QDateTime> dateFromJson(const QString &text);
// Without the part of a second that no file keeps.
QDateTime wholeSeconds(const QDateTime &date);
