#include "Mac/XmlPlist.h"

#include <QXmlStreamReader>

namespace {

class Reader {
public:
    Reader(const QByteArray &bytes, int deepest) : m_xml(bytes), m_deepest(deepest) {}

    std::optional<Value> read()
    {
        if (!m_xml.readNextStartElement()) return {};
        if (m_xml.name() == u"plist" && !m_xml.readNextStartElement()) return {};
        const auto value = element(0);
        while (value && !m_xml.atEnd())
            m_xml.readNext();
        return m_xml.hasError() ? std::nullopt : value;
    }

private:
    std::optional<Value> element(int depth)
    {
        const QString type = m_xml.name().toString();
        if (type == u"array") return depth < m_deepest ? list(depth) : std::nullopt;
        if (type == u"dict") return depth < m_deepest ? dictionary(depth) : std::nullopt;
        const QString text = m_xml.readElementText();
        if (type == u"string") return Value(text);
        if (type == u"true") return Value(true);
        if (type == u"false") return Value(false);
        if (type == u"data") return Value(QByteArray::fromBase64(text.toLatin1()));
        return number(type, text);
    }

    static std::optional<Value> number(const QString &type, const QString &text)
    {
        bool valid = false;
        if (type == u"integer") {
            qint64 whole = text.toLongLong(&valid);
            if (!valid) whole = qint64(text.toULongLong(&valid));
            return valid ? std::optional<Value>(whole) : std::nullopt;
        }
        if (type == u"real") {
            const double real = text.toDouble(&valid);
            return valid ? std::optional<Value>(real) : std::nullopt;
        }
        const QDateTime date = QDateTime::fromString(text, Qt::ISODate).toUTC();
        return type == u"date" && date.isValid() ? std::optional<Value>(date) : std::nullopt;
    }

    std::optional<Value> list(int depth)
    {
        Value::List list;
        while (m_xml.readNextStartElement()) {
            const auto value = element(depth + 1);
            if (!value) return {};
            list << *value;
        }
        return Value(list);
    }

    std::optional<Value> dictionary(int depth)
    {
        Value::Dictionary dictionary;
        while (m_xml.readNextStartElement()) {
            if (m_xml.name() != u"key") return {};
            const QString key = m_xml.readElementText();
            const auto value = m_xml.readNextStartElement() ? element(depth + 1) : std::nullopt;
            if (!value) return {};
            dictionary.insert(key, *value);
        }
        return Value(dictionary);
    }

    QXmlStreamReader m_xml;
    const int m_deepest;
};

} // namespace

std::optional<Value> parseXmlPlist(const QByteArray &bytes, int deepest)
{
    return Reader(bytes, deepest).read();
}
