/*
 * Turns an XML property list into a Value by walking through it once with a stream reader.
 * element() looks at the type of the current element and hands lists and dictionaries to methods
 * that call it again one level deeper. Each of them leaves the reader at the end of its element,
 * which the loops rely on to find the next sibling. A value that can't be read is an empty
 * optional and is passed over, while an error in the XML makes the whole result empty.
 */
#include "Mac/XmlPlist.h"

#include <QXmlStreamReader>

namespace {

class Reader {
public:
    Reader(const QByteArray &bytes, int deepest)
        : m_xml(withoutBlanksBefore(bytes)), m_deepest(deepest)
    {
    }

    std::optional<Value> read()
    {
        if (!m_xml.readNextStartElement()) return {};
        // The plist element around the value may be absent; an empty one gives nothing.
        if (m_xml.name() == u"plist" && !m_xml.readNextStartElement()) return {};
        const auto value = element(0);
        return m_xml.hasError() ? std::nullopt : value;
    }

private:
    // XML allows none before its declaration, but people's editors leave them there.
    static QByteArray withoutBlanksBefore(const QByteArray &bytes)
    {
        const qsizetype start = bytes.startsWith("\xef\xbb\xbf") ? 3 : 0;
        qsizetype at = start;
        while (at < bytes.size() && QByteArrayView(" \t\r\n").contains(bytes[at]))
            ++at;
        // With blanks to remove, a byte order mark before them goes too; otherwise the bytes stay
        // as they are, mark included.
        return at == start ? bytes : bytes.sliced(at);
    }

    // Nothing for a value that can't be read; the others stay.
    std::optional<Value> element(int depth)
    {
        const QString type = m_xml.name().toString();
        const bool isList = type == u"array";
        if (isList || type == u"dict") {
            // The raised error ends the loops on every level and makes read() return nothing. With
            // a deepest of 2, lists at depth 0 and 1 pass and one at depth 2 fails.
            if (depth >= m_deepest) m_xml.raiseError("nested too deeply");
            return isList ? list(depth) : dictionary(depth);
        }
        const QString text = m_xml.readElementText(QXmlStreamReader::SkipChildElements);
        if (type == u"string") return Value(text);
        if (type == u"true") return Value(true);
        if (type == u"false") return Value(false);
        // fromBase64 skips characters outside its alphabet, so line breaks and indentation do no
        // harm.
        if (type == u"data") return Value(QByteArray::fromBase64(text.toLatin1()));
        return number(type, text);
    }

    static std::optional<Value> number(const QString &type, const QString &text)
    {
        bool valid = false;
        if (type == u"integer") {
            qint64 whole = text.toLongLong(&valid);
            // Numbers above the signed range keep their 64 bits: 18446744073709551615 becomes -1.
            if (!valid) whole = qint64(text.toULongLong(&valid));
            return valid ? std::optional<Value>(whole) : std::nullopt;
        }
        if (type == u"real") {
            const double real = text.toDouble(&valid);
            return valid ? std::optional<Value>(real) : std::nullopt;
        }
        // Element types not known here end up here as well and give nothing.
        const QDateTime date = QDateTime::fromString(text, Qt::ISODate).toUTC();
        return type == u"date" && date.isValid() ? std::optional<Value>(date) : std::nullopt;
    }

    std::optional<Value> list(int depth)
    {
        Value::List list;
        while (m_xml.readNextStartElement()) {
            if (const auto value = element(depth + 1)) list << *value;
        }
        return Value(list);
    }

    std::optional<Value> dictionary(int depth)
    {
        Value::Dictionary dictionary;
        std::optional<QString> key;
        while (m_xml.readNextStartElement()) {
            if (m_xml.name() == u"key") {
                key = m_xml.readElementText(QXmlStreamReader::SkipChildElements);
                continue;
            }
            const auto value = element(depth + 1);
            if (key && value) dictionary.insert(*key, *value);
            // A key serves one value, even an unreadable one; otherwise the next value without a
            // key would be stored under it. Of two equal keys the later value wins.
            key.reset();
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
