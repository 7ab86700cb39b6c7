/*
 * Measures how deeply a property list nests without building it. A binary list is walked object by
 * object from the root that its trailer names, until the depth is exceeded, a reference is out of
 * range or the budget of visits is spent. For XML, a scan over the tags counts the open arrays and
 * dictionaries.
 */
#include "Mac/PlistDepth.h"

namespace {

// Header, objects, a table of their offsets, and a trailer that tells where all that is.
class BinaryWalk {
public:
    BinaryWalk(const QByteArray &bytes, int deepest)
        : m_bytes(bytes), m_deepest(deepest), m_visitsLeft(bytes.size())
    {
    }

    bool shallow()
    {
        constexpr qsizetype trailer = 32;
        const qsizetype at = m_bytes.size() - trailer;
        if (at < 8) return false;
        m_offsetSize = number(at + 6, 1);
        m_referenceSize = number(at + 7, 1);
        m_objects = number(at + 8, 8);
        m_table = number(at + 24, 8);
        return m_offsetSize <= 8 && m_referenceSize <= 8 && visit(number(at + 16, 8), 0);
    }

private:
    // Zero beyond the end, where the parser finds nothing either.
    quint64 number(quint64 at, quint64 size) const
    {
        const quint64 end = m_bytes.size();
        // For a huge offset at + size could wrap round, hence the subtraction.
        if (at > end || size > end - at) return 0;
        quint64 value = 0;
        for (quint64 i = 0; i < size; ++i)
            value = value << 8 | quint8(m_bytes[at + i]);
        return value;
    }

    // Every use of an object takes at least a byte of an honest file.
    bool visit(quint64 object, int depth)
    {
        // The root has depth 0, and a plain value counts as a level too. A list that contains
        // itself ends at the depth limit; one shared many times uses up the visits.
        if (object >= m_objects || depth > m_deepest || --m_visitsLeft < 0) return false;
        // Keeps the product below from overflowing, as an offset takes at most 8 bytes.
        if (object > quint64(m_bytes.size())) return false;
        quint64 at = number(m_table + object * m_offsetSize, m_offsetSize);
        const quint64 marker = number(at++, 1), kind = marker >> 4;
        const bool list = kind == 0xa || kind == 0xc, dictionary = kind == 0xd;
        if (!list && !dictionary) return true;
        quint64 count = marker & 0xf;
        // Counts from 15 up follow the marker: 0xaf 0x10 0x14 is a list whose count takes 1 byte
        // and is 20.
        if (count == 0xf) {
            const quint64 size = quint64(1) << (number(at++, 1) & 0xf);
            count = number(at, size);
            at += size;
        }
        if (count > quint64(m_bytes.size())) return false;
        if (dictionary) count *= 2;
        for (quint64 i = 0; i < count; ++i)
            if (!visit(number(at + i * m_referenceSize, m_referenceSize), depth + 1)) return false;
        return true;
    }

    const QByteArray &m_bytes;
    const int m_deepest;
    qint64 m_visitsLeft;
    quint64 m_offsetSize = 0, m_referenceSize = 0, m_objects = 0, m_table = 0;
};

bool xmlIsShallow(QByteArrayView text, int deepest)
{
    constexpr std::pair<QByteArrayView, QByteArrayView> passedOver[] = {
        {"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<?", "?>"}};
    int depth = 0;
    for (qsizetype at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at + 1)) {
        const QByteArrayView tag = text.sliced(at);
        for (const auto &[start, end] : passedOver) {
            if (!tag.startsWith(start)) continue;
            // Searched for after the opener, so that the dashes that start a comment can't also
            // end it.
            const qsizetype length = tag.indexOf(end, start.size());
            if (length < 0) return depth <= deepest;
            at += length;
        }
        // A self-closed array or dict adds 0, as a slash stands before its '>'. One with no '>'
        // counts as open: max() turns the -1 into index 0.
        if (tag.startsWith("</array") || tag.startsWith("</dict"))
            --depth;
        else if (tag.startsWith("<array") || tag.startsWith("<dict"))
            depth += tag.at(std::max<qsizetype>(tag.indexOf('>'), 1) - 1) != '/';
        if (depth > deepest) return false;
    }
    return true;
}

} // namespace

bool plistIsShallow(const QByteArray &bytes, int deepest)
{
    return bytes.startsWith("bplist") ? BinaryWalk(bytes, deepest).shallow()
                                      : xmlIsShallow(bytes, deepest);
}
