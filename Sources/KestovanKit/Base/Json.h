#pragma once

#include "Mac/Failure.h"

#include <QByteArray>
#include <QDateTime>
#include <QJsonValue>
#include <optional>
#include <vector>

class JsonError : public Failure {
public:
    using Failure::Failure;
};

enum class JsonStyle { Pretty, Compact };

// The one way in which JSON is written: hashes are made from these bytes, so they never change.
// Keys in the order of their code points, "/" as "\/", everything beyond ASCII as it is, whole
// numbers without a point. Throws JsonError for a number that JSON can't hold.
class JsonWriter {
public:
    explicit JsonWriter(JsonStyle style) : m_pretty(style == JsonStyle::Pretty) {}

    void null() { m_out += "null"; }
    void flag(bool value) { m_out += value ? "true" : "false"; }
    void whole(qint64 value) { m_out += QByteArray::number(value); }
    void number(double value);
    void text(const QString &value) { text(value.toUtf8()); }
    void value(const QJsonValue &value);

    // `members` calls `member` for each, in any order.
    template <class Members>
    void object(Members members)
    {
        const Group group = open();
        const size_t first = m_members.size();
        members();
        sort(group, first);
        m_members.erase(m_members.begin() + first, m_members.end());
        close(group, '{', '}');
    }
    template <class Value>
    void member(const QByteArray &key, Value value)
    {
        m_members.push_back({key, m_out.size()});
        next();
        text(key);
        m_out += m_pretty ? " : " : ":";
        value();
    }
    template <class Items, class Item>
    void list(const Items &items, Item item)
    {
        const Group group = open();
        for (const auto &value : items) {
            next();
            item(value);
        }
        close(group, '[', ']');
    }

    QByteArray bytes() && { return std::move(m_out); }

private:
    using Group = qsizetype; // where it begins
    struct Member {
        QByteArray key;
        qsizetype at, end = 0;
    };

    void text(const QByteArray &utf8);
    void escaped(char c);
    void line();
    // Each element begins with a comma; the first one's becomes the bracket.
    void next();
    Group open();
    void close(Group group, char opening, char closing);
    void sort(Group group, size_t first);

    const bool m_pretty;
    int m_depth = 0;
    QByteArray m_out;
    std::vector<Member> m_members; // of all objects that aren't finished
};

QByteArray writeJson(const QJsonValue &value, JsonStyle style);
// Throws JsonError unless the bytes are one JSON object or list.
QJsonValue parseJson(const QByteArray &bytes);

// "2025-03-01T14:05:09Z"; an offset is read too, fractions and times without a zone aren't.
QString jsonDate(const QDateTime &date);
std::optional<QDateTime> dateFromJson(const QString &text);
// Without the part of a second that no file keeps.
QDateTime wholeSeconds(const QDateTime &date);
