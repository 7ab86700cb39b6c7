/*
 * Writes and reads JSON, and the dates in it, in one fixed form. The writer appends straight to
 * m_out, with a comma before each element, and close turns a group's first comma into its bracket.
 * Members may come in any order, so sort moves their finished bytes into place before close runs.
 * For a QJsonValue, value picks the fitting method and calls itself for what is nested.
 */
#include "KestovanKit/Base/Json.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>
#include <QRegularExpression>
#include <cmath>
#include <span>

void JsonWriter::value(const QJsonValue &value)
{
    switch (value.type()) {
    case QJsonValue::Null:
    case QJsonValue::Undefined:
        return null();
    case QJsonValue::Bool:
        return flag(value.toBool());
    case QJsonValue::Double: {
        const qint64 exact = value.toInteger(); // may have more digits than a double
        // A fraction such as 1.5 gives 0 as an integer, which differs from the double, so number
        // writes it.
        return double(exact) == value.toDouble() ? whole(exact) : number(value.toDouble());
    }
    case QJsonValue::String:
        return text(value.toString());
    case QJsonValue::Array:
        return list(value.toArray(), [this](const QJsonValue &item) { this->value(item); });
    case QJsonValue::Object:
        break;
    }
    const QJsonObject members = value.toObject();
    object([&] {
        for (auto it = members.begin(); it != members.end(); ++it)
            member(it.key().toUtf8(), [&] { this->value(it.value()); });
    });
}

void JsonWriter::number(double value)
{
    if (!std::isfinite(value)) throw JsonError("A number is not finite.");
    constexpr double beyondWhole = 9223372036854775808.0; // 2 to the 63rd
    // The bound is tested first, since casting a larger double to qint64 is undefined; 5.0 is
    // written as 5.
    if (std::abs(value) < beyondWhole && value == std::trunc(value)) return whole(qint64(value));
    m_out += QByteArray::number(value, 'g', QLocale::FloatingPointShortest);
}

void JsonWriter::text(const QByteArray &utf8)
{
    m_out += '"';
    qsizetype plain = 0; // where the part begins that is written as it is
    for (qsizetype i = 0; i < utf8.size(); ++i) {
        const char c = utf8[i];
        // The cast keeps bytes from 0x80 up, parts of UTF-8 characters, from looking negative and
        // so like control characters.
        if (uchar(c) >= 0x20 && c != '"' && c != '\\' && c != '/') continue;
        m_out.append(utf8.constData() + plain, i - plain);
        plain = i + 1;
        escaped(c);
    }
    m_out.append(utf8.constData() + plain, utf8.size() - plain);
    m_out += '"';
}

void JsonWriter::escaped(char c)
{
    switch (c) {
    case '\b':
        m_out += "\\b";
        break;
    case '\f':
        m_out += "\\f";
        break;
    case '\n':
        m_out += "\\n";
        break;
    case '\r':
        m_out += "\\r";
        break;
    case '\t':
        m_out += "\\t";
        break;
    default:
        if (uchar(c) < 0x20)
            m_out += "\\u00" + QByteArray(1, c).toHex();
        else
            (m_out += '\\') += c;
    }
}

void JsonWriter::line()
{
    if (!m_pretty) return;
    m_out += '\n';
    m_out.append(2 * m_depth, ' ');
}

void JsonWriter::next()
{
    m_out += ',';
    line();
}

JsonWriter::Group JsonWriter::open()
{
    ++m_depth;
    return m_out.size();
}

void JsonWriter::close(Group group, char opening, char closing)
{
    // Comes before line(), so that the closing bracket is indented like the line of the opening
    // one.
    --m_depth;
    // Nothing written since open means no comma to replace, so the brackets stand side by side.
    // Otherwise a compact ",1,2" becomes "[1,2" and then "[1,2]".
    if (group == m_out.size()) {
        m_out += opening;
    } else {
        m_out[group] = opening;
        line();
    }
    m_out += closing;
}

void JsonWriter::sort(Group group, size_t first)
{
    const auto before = [](const Member &a, const Member &b) { return a.key < b.key; };
    // Nested objects have removed their own entries by now, so all from first on belong to this
    // one.
    const std::span members(m_members.begin() + first, m_members.end());
    if (std::is_sorted(members.begin(), members.end(), before)) return;
    // A member ends where the next one begins, the last where the output does. This has to be
    // noted before sorting, which parts the neighbours.
    for (size_t i = 0; i < members.size(); ++i)
        members[i].end = i + 1 < members.size() ? members[i + 1].at : m_out.size();
    std::sort(members.begin(), members.end(), before);
    const QByteArray unsorted = m_out.sliced(group);
    m_out.truncate(group);
    for (const Member &member : members)
        m_out.append(unsorted.constData() + member.at - group, member.end - member.at);
}

QByteArray writeJson(const QJsonValue &value, JsonStyle style)
{
    JsonWriter writer(style);
    writer.value(value);
    return std::move(writer).bytes();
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
    // The Z is plain text in this format, so the time has to be brought to UTC first.
    return date.toUTC().toString(QStringLiteral("yyyy-MM-ddTHH:mm:ssZ"));
}

std::optional<QDateTime> dateFromJson(const QString &text)
{
    static const QRegularExpression form(
        QStringLiteral("\\A\\d{4}-\\d\\d-\\d\\dT\\d\\d:\\d\\d:\\d\\d(Z|[+-]\\d\\d:?\\d\\d)\\z"));
    if (!form.match(text).hasMatch()) return {};
    const QDateTime date = QDateTime::fromString(text, Qt::ISODate).toUTC();
    // A text of the right form can still hold an impossible date, such as month 13.
    return date.isValid() ? std::optional(date) : std::nullopt;
}

QDateTime wholeSeconds(const QDateTime &date)
{
    return QDateTime::fromSecsSinceEpoch(date.toSecsSinceEpoch(), Qt::UTC);
}
