#include "KestovanKit/Surfaces/KnobMap.h"

#include "KestovanKit/Base/Markup.h"

#include <QRegularExpression>

static std::optional<QString> textOf(const Markup &markup, QByteArrayView name)
{
    const auto element = markup.element(name);
    if (!element || element->isEmptyTag() || markup.view(element->inner).contains('<')) return {};
    return QString::fromUtf8(markup.view(element->inner));
}

std::optional<KnobMap> KnobMap::parse(const QByteArray &text)
{
    const Markup whole(text);
    const auto element = whole.element("KnobMap");
    if (!element || element->isEmptyTag()) return {};
    const qsizetype start = element->all.start;
    const Markup markup(reindent(
        whole.text({whole.beginsLine(start) ? whole.lineStart(start) : start, element->all.end}),
        "    ", {}));

    KnobMap map;
    map.xml = markup.bytes();
    if (const auto name = textOf(markup, "KnobMapName"))
        map.name = Markup::unescape(name->toUtf8());
    map.uid = textOf(markup, "KnobMapUID");
    for (const auto &pid : markup.elements("PID", markup.all()))
        if (!markup.view(pid.inner).contains('<'))
            map.pids << Markup::unescape(markup.view(pid.inner));
    static const QRegularExpression layout(QStringLiteral("<(Map_[A-Za-z0-9]+)[ >/]"));
    const QString readable = QString::fromLatin1(map.xml);
    for (auto all = layout.globalMatch(readable); all.hasNext();)
        map.layouts << all.next().captured(1);
    map.layouts.removeDuplicates();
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
