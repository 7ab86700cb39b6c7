#include "KestovanKit/Base/Json.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>
#include <QRegularExpression>
#include <cmath>

namespace {

// UTF-16 puts characters above U+FFFF before U+E000 to U+FFFF; UTF-8 keeps their order.
struct Member {
    QByteArray order;
    QJsonValue value;
    QString key;
};

class Writer {
public:
    explicit Writer(bool pretty) : m_pretty(pretty) {}

    void value(const QJsonValue &value)
    {
        switch (value.type()) {
        case QJsonValue::Null:
        case QJsonValue::Undefined: out += "null"; break;
        case QJsonValue::Bool: out += value.toBool() ? "true" : "false"; break;
        case QJsonValue::Double: number(value); break;
        case QJsonValue::String: text(value.toString()); break;
        case QJsonValue::Array: list(value.toArray()); break;
        case QJsonValue::Object: object(value.toObject()); break;
        }
    }

    QByteArray out;

private:
    void number(const QJsonValue &value)
    {
        const double number = value.toDouble();
        if (!std::isfinite(number)) throw JsonError("A number is not finite.");
        const qint64 whole = value.toInteger();
        if (double(whole) == number)
            out += QByteArray::number(whole);
        else
            out += QByteArray::number(number, 'g', QLocale::FloatingPointShortest);
    }

    void text(const QString &text)
    {
        out += '"';
        for (const char c : text.toUtf8()) {
            switch (c) {
            case '"': out += "\\\""; break;
            case '\\': out += "\\\\"; break;
            case '/': out += "\\/"; break;
            case '\b': out += "\\b"; break;
            case '\f': out += "\\f"; break;
            case '\n': out += "\\n"; break;
            case '\r': out += "\\r"; break;
            case '\t': out += "\\t"; break;
            default:
                if (uchar(c) < 0x20)
                    out += "\\u00" + QByteArray(1, c).toHex();
                else
                    out += c;
            }
        }
        out += '"';
    }

    void line()
    {
        if (!m_pretty) return;
        out += '\n';
        out.append(2 * m_depth, ' ');
    }

    template <class Items, class Write>
    void group(char open, char close, const Items &items, Write write)
    {
        out += open;
        ++m_depth;
        bool first = true;
        for (const auto &item : items) {
            if (!std::exchange(first, false)) out += ',';
            line();
            write(item);
        }
        --m_depth;
        if (!first) line();
        out += close;
    }

    void list(const QJsonArray &list)
    {
        group('[', ']', list, [this](const QJsonValue &item) { value(item); });
    }

    void object(const QJsonObject &object)
    {
        std::vector<Member> members;
        members.reserve(object.size());
        for (auto it = object.begin(); it != object.end(); ++it)
            members.push_back({it.key().toUtf8(), it.value(), it.key()});
        std::sort(members.begin(), members.end(),
                  [](const Member &a, const Member &b) { return a.order < b.order; });
        group('{', '}', members, [this](const Member &member) {
            text(member.key);
            out += m_pretty ? " : " : ":";
            value(member.value);
        });
    }

    const bool m_pretty;
    int m_depth = 0;
};

} // namespace

QByteArray writeJson(const QJsonValue &value, JsonStyle style)
{
    Writer writer(style == JsonStyle::Pretty);
    writer.value(value);
    return std::move(writer.out);
}

QJsonValue parseJson(const QByteArray &bytes)
{
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson(bytes, &error);
    if (error.error != QJsonParseError::NoError) throw JsonError(error.errorString() + ".");
    return document.isArray() ? QJsonValue(document.array()) : QJsonValue(document.object());
}

QString jsonDate(const QDateTime &date)
{
    return date.toUTC().toString(QStringLiteral("yyyy-MM-ddTHH:mm:ssZ"));
}

std::optional<QDateTime> dateFromJson(const QString &text)
{
    static const QRegularExpression form(QStringLiteral(
        "\\A\\d{4}-\\d\\d-\\d\\dT\\d\\d:\\d\\d:\\d\\d(Z|[+-]\\d\\d:?\\d\\d)\\z"));
    if (!form.match(text).hasMatch()) return {};
    const QDateTime date = QDateTime::fromString(text, Qt::ISODate).toUTC();
    return date.isValid() ? std::optional(date) : std::nullopt;
}

QDateTime wholeSeconds(const QDateTime &date)
{
    return QDateTime::fromSecsSinceEpoch(date.toSecsSinceEpoch(), Qt::UTC);
}
