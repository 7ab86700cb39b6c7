#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QMap>
#include <QString>
#include <optional>
#include <variant>

// A stored value that keeps its kind: the text "1", the number 1 and true are three things.
// What the Mac's settings and information files hold.
struct Value {
    using List = QList<Value>;
    using Dictionary = QMap<QString, Value>;
    std::variant<bool, qint64, double, QString, QByteArray, QDateTime, List, Dictionary> held;

    template <class T>
    Value(T value)
        requires(!std::is_same_v<T, const char *>)
        : held(std::move(value))
    {
    }
    Value(int value) : held(qint64(value)) {}
    Value(const char *text) : held(QString::fromUtf8(text)) {}

    // Nothing when it is of another kind.
    template <class T>
    std::optional<T> as() const
    {
        const T *value = std::get_if<T>(&held);
        return value ? std::optional<T>(*value) : std::nullopt;
    }
    std::optional<double> number() const
    {
        if (const auto whole = as<qint64>()) return double(*whole);
        return as<double>();
    }
    bool operator==(const Value &) const = default;
};
