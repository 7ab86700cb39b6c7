/*
 * Indexes the sections and options of a configuration text once, in the constructor, as ranges
 * into that text, and answers from those ranges. To set values, with() replaces the options that
 * exist where they stand and hands the others, gathered by section, to place(). The edits are
 * applied together to the original bytes. The result is then parsed afresh and compared with the
 * expected options before it is returned; the object itself stays as it was.
 */
#include "KestovanKit/Surfaces/EuControlConfiguration.h"

#include "KestovanKit/Base/PrefsError.h"

#include <QXmlStreamReader>

namespace {

// Of a tag that tells its name and nothing else, as it is written.
std::optional<QString> nameIn(QByteArrayView tag, const QByteArray &element)
{
    const QByteArray opening = '<' + element + " NAME=\"";
    if (!tag.startsWith(opening)) return {};
    const qsizetype close = tag.indexOf('"', opening.size());
    // Without a closing quote, `close` is -1 and `end` is the whole tag, which matches none of the
    // endings below. A tag with a second attribute fails there too.
    const QByteArrayView end = tag.sliced(close + 1);
    if (end != ">" && end != "/>" && end != " />") return {};
    return QString::fromUtf8(tag.sliced(opening.size(), close - opening.size()));
}

QByteArray optionText(const QString &name, const QString &value)
{
    return ("<Option NAME=\"" + name + "\">" + value + "</Option>").toUtf8();
}

QByteArray lines(const QList<QByteArray> &options, const QByteArray &indent)
{
    QByteArray text;
    for (const QByteArray &option : options)
        text += '\n' + indent + "    " + option;
    return text;
}

QByteArray sectionText(const QString &name, const QList<QByteArray> &options,
                       const QByteArray &indent)
{
    return "<Section NAME=\"" + name.toUtf8() + "\">" + lines(options, indent) + '\n' + indent +
           "</Section>";
}

bool isWellFormed(const QByteArray &text)
{
    QXmlStreamReader reader(text);
    while (!reader.atEnd())
        reader.readNext();
    return !reader.hasError();
}

} // namespace

EuControlConfiguration::EuControlConfiguration(QByteArray text) : m_text(std::move(text))
{
    for (const auto &section : m_text.elements("Section", m_text.all())) {
        const auto name = nameIn(m_text.view(section.tag), "Section");
        if (!name) continue;
        const auto known = m_sections.constFind(*name);
        // Of sections with the same name the first is kept, unless it is an empty tag and a later
        // one isn't: options can be inserted into that one.
        if (known == m_sections.constEnd() || (known->isEmptyTag() && !section.isEmptyTag()))
            m_sections.insert(*name, section);
        for (const auto &option : m_text.elements("Option", section.inner))
            if (const auto optionName = nameIn(m_text.view(option.tag), "Option"))
                m_options.insert(*name + u'/' + *optionName, option);
    }
}

QMap<QString, QString> EuControlConfiguration::options() const
{
    QMap<QString, QString> found;
    // An empty tag has no value to give, but stays in m_options so that with() can replace it.
    for (const auto &[key, option] : m_options.asKeyValueRange())
        if (!option.isEmptyTag()) found.insert(key, QString::fromUtf8(m_text.view(option.inner)));
    return found;
}

std::optional<QString> EuControlConfiguration::version() const
{
    const auto element = m_text.element("AppVersion");
    if (!element || element->isEmptyTag() || m_text.view(element->inner).contains('\n')) return {};
    return QString::fromUtf8(m_text.view(element->inner));
}

EuControlConfiguration::Key EuControlConfiguration::parts(const QString &key)
{
    // Splits at the first slash: "A/B/C" gives section "A" and option "B/C", and a key without a
    // slash gives an empty section.
    const qsizetype slash = key.indexOf(u'/');
    return {slash < 0 ? QString() : key.left(slash), key.mid(slash + 1)};
}

QByteArray EuControlConfiguration::with(const QMap<QString, QString> &values) const
{
    Edits edits;
    QMap<QString, QList<QByteArray>> added;
    auto expected = options();
    for (const auto &[key, value] : values.asKeyValueRange()) {
        const auto [section, name] = parts(key);
        const auto old = m_options.constFind(key);
        if (old == m_options.constEnd())
            added[section] << optionText(name, value);
        else if (old->isEmptyTag())
            edits.replace(old->all, optionText(name, value));
        else
            edits.replace(old->inner, value.toUtf8());
        expected.insert(key, value);
    }
    for (const auto &[section, options] : added.asKeyValueRange())
        place(edits, section, options);

    // A value may hold markup of its own; it must not reach beyond its option.
    const QByteArray text = edits.applied(m_text.bytes());
    // The value `1</Option><Option NAME="B">2` would read back as two options and be refused here.
    // Well-formedness is only asked for if the text had it before, so a file that was already
    // malformed can still be changed.
    if (EuControlConfiguration(text).options() != expected ||
        (isWellFormed(m_text.bytes()) && !isWellFormed(text)))
        throw PrefsError::damaged("EuControl.cfg didn't read back as written.");
    return text;
}

void EuControlConfiguration::place(Edits &edits, const QString &section,
                                   const QList<QByteArray> &options) const
{
    const auto known = m_sections.constFind(section);
    if (known != m_sections.constEnd()) {
        const QByteArray indent = m_text.lineIndent(known->all.start);
        if (known->isEmptyTag())
            return edits.replace(known->all, sectionText(section, options, indent));
        const qsizetype close = known->inner.end, line = m_text.lineStart(close);
        const bool closesOwnLine = m_text.beginsLine(close) && line > known->inner.start;
        // lines() begins each option with a line feed and ends without one. So the options go in
        // front of the feed that precedes a closing tag on its own line, and that tag keeps its
        // line and indentation.
        return edits.insert(closesOwnLine ? line - 1 : close, lines(options, indent));
    }
    const qsizetype end = m_text.bytes().indexOf("</Config>");
    if (end < 0) throw PrefsError::damaged("EuControl.cfg has no Config section.");
    const QByteArray indent = m_text.lineIndent(end) + "    ";
    // A new section goes in as whole lines above the closing tag, one level deeper than it.
    edits.insert(m_text.beginsLine(end) ? m_text.lineStart(end) : end,
                 indent + sectionText(section, options, indent) + '\n');
}
