/*
 * Turns records into JSON and back through one template, JsonForm, specialised for each kind of
 * value. For a record, JsonForm hands a visitor to the record's own `members`: record::Write emits
 * each member it is given, and record::Read fills each from a parsed object. Both visitors offer
 * the same four calls, so one list of members serves both directions. Nested values go through
 * JsonForm again, and a JsonError thrown at any depth ends the whole reading.
 */
#pragma once

#include "KestovanKit/Base/Json.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QList>
#include <QMap>
#include <array>
#include <cmath>
#include <concepts>
#include <cstring>
#include <optional>
#include <utility>

// JSON for plain records. A record states its members once, for both directions:
//
//     template <class Members> static void members(Members &m)
//     {
//         m("name", &Track::name);                  // required; std::optional: left out when
//         absent m.orElse("open", &Track::open, true);     // always written, may be missing when
//         read m.whenSet("unused", &Track::unused);      // written only when it isn't the type's
//         default m.alsoNamed("colour", &Track::color);     // an optional's second name, only ever
//         read
//     }
//
// Reading is strict: a missing or mistyped member refuses the whole record (JsonError); null is
// absent; unknown members are passed over. An enumeration counts from 0 and gives its names with
//     constexpr std::array<const char *, 2> jsonNames(Recall) { return {"recall", "stored"}; }
// found beside it. A record that is built on another gives that one's with "Other::members(m);".

template <class T>
struct JsonForm;

template <class T>
T fromJson(const QJsonValue &value)
{
    return JsonForm<T>::read(value);
}

template <class T>
QByteArray encode(const T &record, JsonStyle style = JsonStyle::Pretty)
{
    JsonWriter writer(style);
    JsonForm<T>::write(writer, record);
    return std::move(writer).bytes();
}

template <class T>
QJsonValue toJson(const T &value)
{
    // The brackets let a bare value pass through the parser as part of an array: 5 becomes [5],
    // and its first element is the result.
    return parseJson('[' + encode(value, JsonStyle::Compact) + ']').toArray().first();
}

template <class T>
T decode(const QByteArray &bytes)
{
    return fromJson<T>(parseJson(bytes));
}

namespace record {

template <class T>
struct IsOptional : std::false_type {};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {};

// The visitor for writing. It holds references only, so the writer and the record must outlive it.
template <class T>
class Write {
public:
    Write(JsonWriter &writer, const T &record) : m_writer(writer), m_record(record) {}
    template <class V, class Owner>
    void operator()(const char *key, V Owner::*member)
    {
        const V &value = m_record.*member;
        if constexpr (IsOptional<V>::value) {
            // An empty optional writes neither key nor null. A filled one is unwrapped here, so
            // the optional's own JsonForm isn't used for such members.
            if (value) write(key, *value);
        } else {
            write(key, value);
        }
    }
    // The fallback matters only for reading. Here the member is written even when it equals the
    // fallback.
    template <class V, class Owner>
    void orElse(const char *key, V Owner::*member, const V &)
    {
        (*this)(key, member);
    }
    template <class V, class Owner>
    void whenSet(const char *key, V Owner::*member)
    {
        // Compares with a value-initialised V, so a 0, a false or an empty text is left out. V
        // therefore needs an equality operator, and Read::whenSet restores the same value.
        if (!(m_record.*member == V{})) (*this)(key, member);
    }
    // Nothing is written under the second name, so a record read by it has only the first name
    // once it is written again.
    template <class V, class Owner>
    void alsoNamed(const char *, V Owner::*)
    {
    }

private:
    template <class V>
    void write(const char *key, const V &value)
    {
        // The key's characters are wrapped without a copy, so they must stay alive during the
        // call, as string literals do. Keys should be plain ASCII, because reading takes the same
        // characters as Latin-1.
        m_writer.member(QByteArray::fromRawData(key, qsizetype(std::strlen(key))),
                        [&] { JsonForm<V>::write(m_writer, value); });
    }
    JsonWriter &m_writer;
    const T &m_record;
};

// The visitor for reading. The members are filled in the order in which the record states them,
// and a failure leaves the record half filled, which is why JsonForm reads into a local value.
template <class T>
class Read {
public:
    Read(T &record, const QJsonObject &object) : m_record(record), m_object(object) {}
    template <class V, class Owner>
    void operator()(const char *key, V Owner::*member)
    {
        const QJsonValue value = m_object.value(QLatin1StringView(key));
        if constexpr (IsOptional<V>::value) {
            // When the key is absent, the member keeps what the record's own initialiser gave it.
            if (!absent(value)) m_record.*member = read<typename V::value_type>(key, value);
        } else {
            if (absent(value))
                throw JsonError(QStringLiteral("“%1” is missing.").arg(QLatin1StringView(key)));
            m_record.*member = read<V>(key, value);
        }
    }
    template <class V, class Owner>
    void orElse(const char *key, V Owner::*member, const V &otherwise)
    {
        const QJsonValue value = m_object.value(QLatin1StringView(key));
        m_record.*member = absent(value) ? otherwise : read<V>(key, value);
    }
    template <class V, class Owner>
    void whenSet(const char *key, V Owner::*member)
    {
        orElse(key, member, V{});
    }
    template <class V, class Owner>
    void alsoNamed(const char *key, V Owner::*member)
    {
        // Must follow the line with the member's first name: the second name is tried only while
        // the optional is still empty, so the first wins when both are there. With a member that
        // isn't optional, a missing second name would be refused.
        if (!(m_record.*member)) (*this)(key, member);
    }

private:
    static bool absent(const QJsonValue &value) { return value.isUndefined() || value.isNull(); }
    template <class V>
    static V read(const char *key, const QJsonValue &value)
    {
        try {
            return fromJson<V>(value);
        } catch (const JsonError &error) {
            // Each level puts its key in front, so the message leads from the outside in: a
            // nameless element in a list gives “tracks”: “name” is missing. List elements add no
            // index of their own.
            throw JsonError(QStringLiteral("“%1”: %2").arg(QLatin1StringView(key), error.text()));
        }
    }
    T &m_record;
    const QJsonObject &m_object;
};

[[noreturn]] inline void refuse(const char *wanted)
{
    throw JsonError(QStringLiteral("That isn't %1.").arg(QLatin1StringView(wanted)));
}

} // namespace record

// A type counts as a record when its `members` can be called with the writing visitor. That picks
// the JsonForm below, so no registration is needed.
template <class T>
concept Record = requires(T &record, record::Write<T> &write) { T::members(write); };

template <Record T>
struct JsonForm<T> {
    static void write(JsonWriter &writer, const T &value)
    {
        writer.object([&] {
            record::Write<T> members(writer, value);
            // The order of the calls in `members` is the order of the keys in the output.
            T::members(members);
        });
    }
    static T read(const QJsonValue &value)
    {
        if (!value.isObject()) record::refuse("an object");
        const QJsonObject object = value.toObject();
        // Needs a type that can be made without arguments. Members that `members` doesn't state
        // keep their initialisers.
        T result{};
        record::Read<T> members(result, object);
        T::members(members);
        return result;
    }
};

template <class T>
    requires std::is_enum_v<T>
struct JsonForm<T> {
    static void write(JsonWriter &writer, T value)
    {
        // The value serves both to find the right jsonNames overload and as the index, so the
        // names must be in the order of the enumerators and cover each of them.
        writer.text(QLatin1StringView(jsonNames(value)[size_t(value)]));
    }
    static T read(const QJsonValue &value)
    {
        // The zero value only selects the overload. The position of the matching name becomes the
        // enumerator: with {"recall", "stored"}, “stored” gives 1. Case counts.
        const auto names = jsonNames(T{});
        for (size_t i = 0; i < names.size(); ++i)
            if (value.isString() && value.toString() == QLatin1StringView(names[i])) return T(i);
        record::refuse("one of the known words");
    }
};

template <>
struct JsonForm<QString> {
    static void write(JsonWriter &writer, const QString &value) { writer.text(value); }
    static QString read(const QJsonValue &value)
    {
        if (!value.isString()) record::refuse("a text");
        return value.toString();
    }
};

template <>
struct JsonForm<bool> {
    static void write(JsonWriter &writer, bool value) { writer.flag(value); }
    static bool read(const QJsonValue &value)
    {
        if (!value.isBool()) record::refuse("true or false");
        return value.toBool();
    }
};

// C++ counts bool as integral, so it is excluded here and keeps its own form with true and false.
template <std::integral T>
    requires(!std::same_as<T, bool>)
struct JsonForm<T> {
    static void write(JsonWriter &writer, T value) { writer.whole(qint64(value)); }
    static T read(const QJsonValue &value)
    {
        const qint64 whole = value.toInteger();
        // toInteger gives 0 for what isn't a whole number, so 2.5 is caught because 0 differs from
        // it. The range check refuses 300 for an 8-bit member instead of cutting it short. Qt
        // reports whole numbers as Double too.
        if (!value.isDouble() || double(whole) != value.toDouble() || !std::in_range<T>(whole))
            record::refuse("a whole number");
        return T(whole);
    }
};

template <>
struct JsonForm<double> {
    static void write(JsonWriter &writer, double value) { writer.number(value); }
    static double read(const QJsonValue &value)
    {
        if (!value.isDouble()) record::refuse("a number");
        return value.toDouble();
    }
};

template <>
struct JsonForm<QDateTime> {
    static void write(JsonWriter &writer, const QDateTime &value)
    {
        // An invalid date stops the writing, so `encode` can throw JsonError as well. A date that
        // may be missing belongs in an optional.
        if (!value.isValid()) throw JsonError("A date is missing.");
        writer.text(jsonDate(value));
    }
    static QDateTime read(const QJsonValue &value)
    {
        const auto date = value.isString() ? dateFromJson(value.toString()) : std::nullopt;
        if (!date) record::refuse("a date");
        return *date;
    }
};

template <>
struct JsonForm<QJsonObject> {
    static void write(JsonWriter &writer, const QJsonObject &value) { writer.value(value); }
    static QJsonObject read(const QJsonValue &value)
    {
        if (!value.isObject()) record::refuse("an object");
        return value.toObject();
    }
};

// An element that is null in the JSON, where a record's member would be left out.
template <class T>
struct JsonForm<std::optional<T>> {
    static void write(JsonWriter &writer, const std::optional<T> &value)
    {
        value ? JsonForm<T>::write(writer, *value) : writer.null();
    }
    static std::optional<T> read(const QJsonValue &value)
    {
        // Keeps an element's place in a list: [1, null] gives two elements, the second empty.
        return value.isNull() ? std::nullopt : std::optional(fromJson<T>(value));
    }
};

template <class T>
struct JsonForm<QList<T>> {
    static void write(JsonWriter &writer, const QList<T> &value)
    {
        writer.list(value, [&](const T &item) { JsonForm<T>::write(writer, item); });
    }
    static QList<T> read(const QJsonValue &value)
    {
        if (!value.isArray()) record::refuse("a list");
        const QJsonArray array = value.toArray();
        QList<T> list;
        list.reserve(array.size());
        // One element that can't be read refuses the list as a whole; none is skipped.
        for (const QJsonValue &item : array)
            list.append(fromJson<T>(item));
        return list;
    }
};

template <class T>
struct JsonForm<QMap<QString, T>> {
    static void write(JsonWriter &writer, const QMap<QString, T> &value)
    {
        writer.object([&] {
            // QMap goes through its keys in sorted order, so equal maps give the same output.
            for (auto it = value.begin(); it != value.end(); ++it)
                writer.member(it.key().toUtf8(), [&] { JsonForm<T>::write(writer, *it); });
        });
    }
    static QMap<QString, T> read(const QJsonValue &value)
    {
        if (!value.isObject()) record::refuse("an object");
        const QJsonObject object = value.toObject();
        QMap<QString, T> map;
        for (auto it = object.begin(); it != object.end(); ++it)
            map.insert(it.key(), fromJson<T>(it.value()));
        return map;
    }
};
