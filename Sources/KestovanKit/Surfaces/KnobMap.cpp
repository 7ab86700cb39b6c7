/*
 * Reads a knob map out of a text that holds one, and derives what names, identifies and compares
 * it. parse() cuts out the element, brings it to one indentation and fills the fields from the
 * resulting XML. The methods for kind, identity, file name and target work from those fields,
 * while content(), fileText() and the comparison work from the XML.
 */
#include "KestovanKit/Surfaces/KnobMap.h"

#include "KestovanKit/Base/Markup.h"
#include "KestovanKit/Base/TextRules.h"

#include <QRegularExpression>

static std::optional<QString> textOf(const Markup &markup, QByteArrayView name)
{
    const auto element = markup.element(name);
    if (!element || element->isEmptyTag() || markup.view(element->inner).contains('<')) return {};
    return QString::fromUtf8(markup.view(element->inner));
}

// The next line without its indentation, taken off the text.
static QByteArrayView takeLine(QByteArrayView &text)
{
    while (!text.isEmpty() && (text.front() == ' ' || text.front() == '\t'))
        text = text.sliced(1);
    // The line feed stays part of the line, so "a" and "a" with a feed after it are different
    // lines.
    const qsizetype feed = text.indexOf('\n'), end = feed < 0 ? text.size() : feed + 1;
    const QByteArrayView line = text.first(end);
    text = text.sliced(end);
    return line;
}

bool KnobMap::operator==(const KnobMap &other) const
{
    QByteArrayView own = xml, its = other.xml;
    if (own == its) return true;
    while (!own.isEmpty() && !its.isEmpty())
        if (takeLine(own) != takeLine(its)) return false;
    // Text left over on one side alone makes the maps different.
    return own.isEmpty() && its.isEmpty();
}

std::optional<KnobMap> KnobMap::parse(const QByteArray &text)
{
    const Markup whole(text);
    const auto tag = whole.findOpen("KnobMap");
    const QByteArray closing = "</KnobMap>";
    const qsizetype close = text.lastIndexOf(closing);
    // Without a closing tag `close` is -1, which is below the end of the opening tag as well.
    if (!tag || close < tag->end) return {};
    const Markup markup(
        reindent(whole.textWithIndent({tag->start, close + closing.size()}), "    ", {}));

    KnobMap map;
    map.xml = markup.bytes();
    if (const auto name = textOf(markup, "KnobMapName"))
        map.name = Markup::unescape(name->toUtf8());
    map.uid = textOf(markup, "KnobMapUID");
    for (const auto &pid : markup.elements("PID", markup.all()))
        if (!markup.view(pid.inner).contains('<'))
            map.pids << Markup::unescape(markup.view(pid.inner));
    static const QRegularExpression layout(QStringLiteral("<(Map_[A-Za-z0-9]+)[ >/]"));
    // Latin-1 gives one character for each byte and can't fail; the pattern matches ASCII names
    // only, so other characters may come out wrong here without harm.
    const QString readable = QString::fromLatin1(map.xml);
    for (auto all = layout.globalMatch(readable); all.hasNext();)
        map.layouts << all.next().captured(1);
    map.layouts.removeDuplicates();
    // The blank after the name keeps "<KnobMap" out of the count, which runs over all layouts
    // together.
    map.knobs = int(map.xml.count("<Knob "));
    if (const auto body = markup.findOpen("KnobMapLayout")) {
        const auto attributes = markup.attributes(*body);
        if (attributes.contains("FC")) map.function = attributes["FC"];
    }
    return map;
}

QByteArray KnobMap::reindent(const QByteArray &text, const QByteArray &unit, const QByteArray &base)
{
    QList<QByteArray> lines = QByteArray(text).replace("\r\n", "\n").split('\n');
    QList<qsizetype> indents;
    // The least indentation counts as level 0 and the smallest distance above it as one level:
    // indentations of 2, 5 and 8 give a step of 3 and the levels 0, 1 and 2. Empty lines neither
    // count nor get an indentation. If all lines are equally deep, the step stays 0 and the
    // division is skipped.
    qsizetype least = -1;
    for (QByteArray &line : lines) {
        qsizetype indent = 0;
        while (indent < line.size() && (line[indent] == ' ' || line[indent] == '\t'))
            ++indent;
        line.remove(0, indent);
        indents << indent;
        if (!line.isEmpty() && (least < 0 || indent < least)) least = indent;
    }
    qsizetype step = 0;
    for (qsizetype i = 0; i < lines.size(); ++i)
        if (!lines[i].isEmpty() && indents[i] > least && (!step || indents[i] - least < step))
            step = indents[i] - least;
    for (qsizetype i = 0; i < lines.size(); ++i)
        if (!lines[i].isEmpty())
            lines[i].prepend(base + unit.repeated(step ? (indents[i] - least) / step : 0));
    return lines.join('\n');
}

static QString kindOf(const QString &function)
{
    const QString lower = function.toLower();
    return lower == u"inserts"    ? QStringLiteral("insert")
           : lower == u"dynamics" ? QStringLiteral("dyn")
                                  : lower;
}

QString KnobMap::kind() const
{
    // The function decides if there is one, then the name: a map named "Dynamics" without a
    // function is "dyn", one named "Compressor" is "insert".
    if (function && !function->isEmpty()) return kindOf(*function);
    const QString named = kindOf(name);
    return named == u"eq" || named == u"dyn" ? named : QStringLiteral("insert");
}

std::optional<QString> KnobMap::functionName() const
{
    if (!function || function->isEmpty()) return {};
    const QString known = kindOf(*function);
    if (known == u"insert") return "Inserts";
    if (known == u"eq") return "EQ function";
    if (known == u"dyn") return "Dynamics function";
    return *function + " function";
}

QString KnobMap::id() const
{
    if (uid) return *uid;
    // Sorted, so that the same plug-ins in another order give the same id. Knobs take no part in
    // it.
    QStringList sorted = pids;
    std::stable_sort(sorted.begin(), sorted.end(), plainLess);
    return kind() + u':' + name + u':' + sorted.join(u',');
}

QString KnobMap::fileName() const
{
    QString file = name;
    for (const QChar sign : {u'/', u':', u'\\'})
        file.replace(sign, u'-');
    if (file.isEmpty() || file.startsWith(u'.')) file.prepend(u'-'); // hidden files aren't read
    // With the extension that makes 254 bytes at most, within the 255 that common file systems
    // allow for a name.
    return fittingUtf8(file, 250) + ".xml";
}

QByteArray KnobMap::fileText() const
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n" + xml + '\n';
}

QByteArray KnobMap::content() const
{
    const QByteArray closing = "</KnobMapLayout>";
    const qsizetype start = xml.indexOf("<KnobMapLayout"), close = xml.lastIndexOf(closing);
    // Without a layout body to cut out, the whole XML stands for the content.
    return start < 0 || close < start ? xml : xml.sliced(start, close + closing.size() - start);
}

bool KnobMap::sameTarget(const KnobMap &other) const
{
    if (!sameText(kind(), other.kind())) return false;
    // When either map names no plug-in, the names decide. Otherwise one shared plug-in is enough:
    // maps for A, B and for B, C have the same target.
    if (pids.isEmpty() || other.pids.isEmpty()) return sameText(name, other.name);
    return std::any_of(pids.begin(), pids.end(),
                       [&](const QString &pid) { return other.pids.contains(pid); });
}
