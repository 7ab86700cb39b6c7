/*
 * Finds and changes elements and attributes in XML by searching its bytes, without building a
 * tree. Elements are found as ranges, positions in m_bytes, and a search stays within the range it
 * is given. Changes are gathered in Edits, with positions in the unchanged text, and applied all
 * at once, so what no edit touches keeps its bytes, line ends and indentation. Attributes are
 * changed in the same way, with the tag as a text of its own. The check for well-formedness is
 * left to Qt's XML reader.
 */
#include "KestovanKit/Base/Markup.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"

#include <QXmlStreamReader>
#include <charconv>

namespace {

bool isBlank(char c)
{
    return c == ' ' || c == '\t';
}
bool isWhite(char c)
{
    return isBlank(c) || c == '\n' || c == '\r';
}
bool isNamePart(char c)
{
    // Bytes from 0x80 up are parts of UTF-8 characters; counting them keeps a name with such
    // letters whole.
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_' ||
           c == '-' || c == '.' || c == ':' || quint8(c) >= 0x80;
}

// Just past the ">" that ends a tag; one inside quotes doesn't. A "<" ends every search, so a
// quote left open can't reach into what follows.
std::optional<qsizetype> tagEnd(QByteArrayView text, qsizetype at, qsizetype end)
{
    char quote = 0;
    for (; at < end && text[at] != '<'; ++at) {
        const char c = text[at];
        if (quote) {
            if (c == quote) quote = 0;
        } else if (c == '>') {
            return at + 1;
        } else if (c == '"' || c == '\'') {
            quote = c;
        }
    }
    return {};
}

struct Attribute {
    QByteArrayView name;
    Markup::Range value; // in the tag, between its quotes
};

// The value after an attribute's name: ="5", ='5', = "5". Nothing when there is none.
std::optional<Markup::Range> valueAfter(QByteArrayView tag, qsizetype at)
{
    const auto skipWhite = [&] {
        while (at < tag.size() && isWhite(tag[at]))
            ++at;
    };
    skipWhite();
    if (at >= tag.size() || tag[at] != '=') return {};
    ++at;
    skipWhite();
    if (at >= tag.size() || (tag[at] != '"' && tag[at] != '\'')) return {};
    const qsizetype close = tag.indexOf(tag[at], at + 1);
    return close < 0 ? std::nullopt : std::optional(Markup::Range{at + 1, close});
}

// The names are views into the tag, which has to outlive them. In x b="1" the loop passes x, which
// no value follows, then finds b with its value from 5 to 6 and goes on at 7.
QList<Attribute> attributesOf(QByteArrayView tag)
{
    QList<Attribute> found;
    qsizetype at = 0;
    while (at < tag.size()) {
        if (tag[at] == '"' || tag[at] == '\'') { // a value that isn't one of ours
            const qsizetype close = tag.indexOf(tag[at], at + 1);
            if (close < 0) break;
            at = close + 1;
            continue;
        }
        if (!isNamePart(tag[at])) {
            ++at;
            continue;
        }
        const qsizetype name = at;
        while (at < tag.size() && isNamePart(tag[at]))
            ++at;
        const auto value = valueAfter(tag, at);
        if (!value) continue;
        found.append({tag.sliced(name, at - name), *value});
        at = value->end + 1;
    }
    return found;
}

QString utf8(QByteArrayView text)
{
    const QByteArray bytes = text.toByteArray();
    const auto decoded = decodeUtf8(bytes); // keeps a byte-order mark, as Qt's own wouldn't
    // Where decodeUtf8 gives nothing, fromUtf8 still returns a text, with replacement characters
    // for the invalid bytes.
    return decoded ? *decoded : QString::fromUtf8(bytes);
}

struct Reference {
    QByteArray character;
    qsizetype length;
};

// For &#x41; the digits begin at 3, reading stops at the semicolon at 5, and the result is A with
// a length of 6. No digits, too large a number or no semicolon right after them gives nothing.
std::optional<Reference> numericReference(QByteArrayView text)
{
    const bool hex = text.startsWith("&#x");
    const char *digits = text.data() + (hex ? 3 : 2), *end = text.data() + text.size();
    quint32 code = 0;
    const auto [read, error] = std::from_chars(digits, end, code, hex ? 16 : 10);
    if (error != std::errc() || read == end || *read != ';') return {};
    // Half of a surrogate pair is no character of its own and has no valid UTF-8 form.
    if (code > 0x10FFFF || QChar::isSurrogate(code)) return {};
    const char32_t character = code;
    return Reference{QString::fromUcs4(&character, 1).toUtf8(), read + 1 - text.data()};
}

std::optional<Reference> referenceAt(QByteArrayView text)
{
    if (text.startsWith("&#")) return numericReference(text);
    for (const auto &[name, character] :
         {std::pair{"&amp;", "&"}, {"&lt;", "<"}, {"&gt;", ">"}, {"&quot;", "\""}, {"&apos;", "'"}})
        if (text.startsWith(name)) return Reference{character, qsizetype(qstrlen(name))};
    return {};
}

} // namespace

QByteArrayView Markup::view(Range range) const
{
    return QByteArrayView(m_bytes).sliced(range.start, range.length());
}

std::optional<Markup::Range> Markup::findOpen(QByteArrayView name, Range in) const
{
    const QByteArray opening = '<' + name.toByteArray();
    const QByteArrayView text = QByteArrayView(m_bytes).first(in.end);
    for (qsizetype at = in.start; (at = text.indexOf(opening, at)) >= 0; ++at) {
        const qsizetype after = at + opening.size();
        // A longer name that merely begins the same: a search for track must pass tracks.
        if (after < in.end && isNamePart(text[after])) continue;
        if (const auto end = tagEnd(text, after, in.end)) return Range{at, *end};
    }
    return {};
}

std::optional<Markup::Element> Markup::elementAt(QByteArrayView name, Range tag, Range in) const
{
    // A tag that closes itself is the whole element, with an empty inner range at its end.
    if (m_bytes[tag.end - 2] == '/') return Element{tag, tag, {tag.end, tag.end}};
    const QByteArray closing = "</" + name.toByteArray() + '>';
    const qsizetype close = QByteArrayView(m_bytes).first(in.end).indexOf(closing, tag.end);
    if (close < 0) return {};
    return Element{{tag.start, close + closing.size()}, tag, {tag.end, close}};
}

std::optional<Markup::Element> Markup::element(QByteArrayView name, Range in) const
{
    const auto tag = findOpen(name, in);
    return tag ? elementAt(name, *tag, in) : std::nullopt;
}

QList<Markup::Element> Markup::elements(QByteArrayView name, Range in) const
{
    QList<Element> found;
    bool closes = true; // once no closing tag follows, none follows later either
    while (const auto tag = findOpen(name, in)) {
        in.start = tag->end;
        // Without closes, each further opening would search the rest again for a closing tag that
        // isn't there. Tags that close themselves need none and are still taken.
        if (!closes && m_bytes[tag->end - 2] != '/') continue;
        const auto element = elementAt(name, *tag, in);
        closes = closes && element;
        if (!element) continue;
        found << *element;
        // Goes on behind the element, so one of the same name inside it isn't listed. After an
        // opening that has no end, the search goes on right behind that tag.
        in.start = element->all.end;
    }
    return found;
}

// Counts nested openings and those never closed too, which elements leaves out.
qsizetype Markup::countOpenings(QByteArrayView name, Range in) const
{
    qsizetype count = 0;
    for (; const auto tag = findOpen(name, in); in.start = tag->end)
        ++count;
    return count;
}

QMap<QString, QString> Markup::attributes(QByteArrayView tag)
{
    QMap<QString, QString> all;
    for (const Attribute &attribute : attributesOf(tag))
        all.insert(utf8(attribute.name),
                   unescape(tag.sliced(attribute.value.start, attribute.value.length())));
    return all;
}

// Replaces the value where the attribute exists and adds it otherwise: right behind `after` if the
// tag has that one, else before the tag's end and any white space there.
QByteArray Markup::withAttribute(const QByteArray &tag, QByteArrayView name, const QString &value,
                                 QByteArrayView after)
{
    Edits edits;
    qsizetype at = tag.size() - (tag.endsWith("/>") ? 2 : 1);
    while (at > 0 && isWhite(tag[at - 1]))
        --at;
    for (const Attribute &attribute : attributesOf(tag)) {
        if (attribute.name == name) edits.replace(attribute.value, escape(value));
        if (attribute.name == after) at = attribute.value.end + 1;
    }
    if (edits.isEmpty()) edits.insert(at, ' ' + name.toByteArray() + "=\"" + escape(value) + '"');
    return edits.applied(tag);
}

QByteArray Markup::withoutAttribute(const QByteArray &tag, QByteArrayView name)
{
    Edits edits;
    for (const Attribute &attribute : attributesOf(tag)) {
        if (attribute.name != name) continue;
        // The name is a view into the tag, so the distance between the pointers is its position.
        // The white space before it goes too, and the tag's opening sign stops that loop at the
        // latest.
        qsizetype start = attribute.name.data() - tag.data();
        while (isWhite(tag[start - 1]))
            --start;
        edits.replace({start, attribute.value.end + 1}, {});
    }
    return edits.applied(tag);
}

QByteArray Markup::opened(const QByteArray &tag)
{
    return tag.endsWith("/>") ? tag.chopped(2).trimmed() + '>' : tag;
}

bool Markup::isWellFormed() const
{
    QXmlStreamReader xml(m_bytes);
    // A prefix that no namespace declares is then no error.
    xml.setNamespaceProcessing(false);
    while (!xml.atEnd())
        xml.readNext();
    return !xml.hasError();
}

qsizetype Markup::lineStart(qsizetype at) const
{
    // A line break at `at` itself doesn't count, and on the first line -1 + 1 gives 0. At 0 the
    // search would start from -1, which Qt takes as the last byte.
    return at > 0 ? m_bytes.lastIndexOf('\n', at - 1) + 1 : 0;
}

QByteArray Markup::lineIndent(qsizetype at) const
{
    const qsizetype start = lineStart(at);
    qsizetype end = start;
    while (end < at && isBlank(m_bytes[end]))
        ++end;
    return m_bytes.sliced(start, end - start);
}

bool Markup::beginsLine(qsizetype at) const
{
    while (at > 0 && isBlank(m_bytes[at - 1]))
        --at;
    return at == 0 || m_bytes[at - 1] == '\n';
}

QByteArray Markup::textWithIndent(Range range) const
{
    return text({beginsLine(range.start) ? lineStart(range.start) : range.start, range.end});
}

QByteArray Markup::newline() const
{
    const qsizetype first = m_bytes.indexOf('\n');
    return first > 0 && m_bytes[first - 1] == '\r' ? "\r\n" : "\n";
}

// Reuses the places of the old children in order, then removes or adds the rest: with three old
// and two new, the first two are replaced where they differ and the third goes with the white
// space before it. The old ranges have to be in the order of the text, as new children go behind
// the last.
void Markup::setChildren(Edits &edits, const Element &parent, const QList<Range> &old,
                         const QList<QByteArray> &now, const QByteArray &unit) const
{
    const qsizetype kept = std::min(old.size(), now.size());
    for (qsizetype i = 0; i < kept; ++i)
        if (view(old[i]) != now[i]) edits.replace(old[i], now[i]);
    for (qsizetype i = kept; i < old.size(); ++i)
        edits.replace({withoutWhite(old[i].start, parent.inner.start), old[i].end}, {});
    if (now.size() > kept)
        addChildren(edits, parent, old.isEmpty() ? std::nullopt : std::optional(old.last()),
                    now.sliced(kept), unit);
}

void Markup::addChildren(Edits &edits, const Element &parent, std::optional<Range> last,
                         const QList<QByteArray> &added, const QByteArray &unit) const
{
    const QByteArray outer = newline() + lineIndent(parent.all.start);
    const bool inLine = last && !beginsLine(last->start);
    // Behind a child that shares its line, the new ones follow without a gap; behind one that
    // begins its line, each gets the same indentation; a first child gets the parent's and one
    // unit more.
    const QByteArray before = inLine ? QByteArray()
                              : last ? newline() + lineIndent(last->start)
                                     : outer + unit;
    const QByteArray text = before + added.join(before);
    if (last) {
        edits.insert(last->end, text);
    } else if (parent.isEmptyTag()) {
        // An empty tag has no inside to insert into, so its end, from before the slash, becomes
        // the children and a closing tag, whose name is read from the tag itself.
        const qsizetype slash = withoutWhite(parent.tag.end - 2, parent.tag.start);
        qsizetype name = parent.tag.start + 1;
        while (isNamePart(m_bytes[name]))
            ++name;
        edits.replace({slash, parent.tag.end},
                      '>' + text + outer + "</" + this->text({parent.tag.start + 1, name}) + '>');
    } else {
        const qsizetype end = withoutWhite(parent.inner.end, parent.inner.start);
        // The white space before the closing tag stays behind what is inserted; if it has no line
        // break, outer puts the closing tag on its own line.
        const bool closesOwnLine = view({end, parent.inner.end}).contains('\n');
        edits.insert(end, closesOwnLine ? text : text + outer);
    }
}

// Where the white space before `at` begins.
qsizetype Markup::withoutWhite(qsizetype at, qsizetype from) const
{
    while (at > from && isWhite(m_bytes[at - 1]))
        --at;
    return at;
}

QString Markup::allowed(const QString &text)
{
    QString kept;
    kept.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        // A pair is kept whole, and i++ steps over its second half, which the next branch would
        // drop as a stray one.
        if (c.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate())
            kept += text.mid(i++, 2);
        else if (c.isSurrogate() || c.unicode() >= 0xFFFE)
            continue;
        else if (c.unicode() >= 0x20 || c == u'\t' || c == u'\n' || c == u'\r')
            kept += c;
    }
    return kept;
}

QByteArray Markup::escape(const QString &text)
{
    // The ampersand goes first: later it would change those that the other replacements write, and
    // &lt; would become &amp;lt;.
    return allowed(text)
        .replace(u'&', QStringLiteral("&amp;"))
        .replace(u'<', QStringLiteral("&lt;"))
        .replace(u'>', QStringLiteral("&gt;"))
        .replace(u'"', QStringLiteral("&quot;"))
        .replace(u'\'', QStringLiteral("&apos;"))
        .toUtf8();
}

// Goes through once and doesn't read again what it put in, so &amp;lt; becomes &lt; and no more.
// An ampersand that begins no known reference stays as it is.
QString Markup::unescape(QByteArrayView text)
{
    QByteArray plain;
    qsizetype done = 0;
    for (qsizetype at = 0; (at = text.indexOf('&', at)) >= 0;) {
        const auto reference = referenceAt(text.sliced(at));
        if (!reference) {
            ++at;
            continue;
        }
        plain += text.sliced(done, at - done).toByteArray() + reference->character;
        done = at += reference->length;
    }
    return utf8(done ? plain + text.sliced(done).toByteArray() : text);
}

void Edits::replace(Markup::Range range, QByteArray with)
{
    m_edits.append({range, std::move(with)});
}

QByteArray Edits::applied(const QByteArray &text) const
{
    QList<Edit> edits = m_edits;
    // Stable, so several insertions at one place come out in the order in which they were added.
    std::stable_sort(edits.begin(), edits.end(),
                     [](const Edit &a, const Edit &b) { return a.range.start < b.range.start; });
    QByteArray result;
    qsizetype done = 0;
    for (const auto &[range, with] : edits) {
        // done is where the edit before ended: 2 to 5 and then 4 to 6 fails, as 4 is less than 5,
        // while 5 to 6 may follow directly. A failure throws away the result, so no text with half
        // of the edits gets out.
        if (range.start < done || range.end < range.start || range.end > text.size())
            throw PrefsError::damaged(
                "two changes would touch the same place, so nothing was written.");
        result += QByteArrayView(text).sliced(done, range.start - done);
        result += with;
        done = range.end;
    }
    return result += QByteArrayView(text).sliced(done);
}
