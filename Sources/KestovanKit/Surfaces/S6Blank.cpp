/*
 * Makes console data for a new session out of another session's document. `learn` stores such a
 * document and `titleTemplate` fetches it again, or the one in the package. `blank` then gives a
 * document new identifiers and dates, a sole Title Layout and lookup tables that name just the
 * present program, computer and session; `blockContents` puts the binary framing around a
 * document. Each step of `blank` takes a whole document and returns another, so every step finds
 * its places afresh.
 */
#include "KestovanKit/Surfaces/S6Blank.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/PackageResources.h"
#include "KestovanKit/Base/SwapIn.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Surfaces/S6Session.h"

namespace S6Blank {

namespace {

using Element = Markup::Element;

// The document with every element of that name as `changed` gives it.
S6XML withEach(const S6XML &document, QByteArrayView name, auto changed)
{
    // The edits are gathered by the ranges of the unchanged document and applied in one go, so
    // that no replacement shifts the place of a later one. Where `changed` gives nothing, the
    // element stays as it is.
    Edits edits;
    for (const Element &element : document.elements(name, document.all()))
        if (const std::optional<QByteArray> text = changed(element))
            edits.replace(element.all, *text);
    return S6XML(edits.applied(document.bytes()));
}

S6XML withText(const S6XML &document, const QByteArray &name, const QByteArray &text)
{
    return withEach(document, name, [&](const Element &) {
        return std::optional('<' + name + '>' + text + "</" + name + '>');
    });
}

S6XML emptied(const S6XML &document, const QByteArray &name)
{
    return withEach(document, name,
                    [&](const Element &) { return std::optional('<' + name + " />"); });
}

S6XML withTitleLayoutOnly(const S6XML &document, const QString &app, const QDateTime &local)
{
    const auto section = document.element("Layouts");
    if (!section) return document;
    QList<Markup::Range> old;
    for (const S6XML::Layout &layout : document.layouts())
        old << layout.element.all;
    const QByteArray unit = document.unit();
    // With no layout to copy it from, the indentation is the section's own and one unit more.
    const QByteArray indent = old.isEmpty() ? document.lineIndent(section->all.start) + unit
                                            : document.lineIndent(old.first().start);
    Edits edits;
    document.setChildren(edits, *section, old,
                         {"<Layout NAME=\"Title Layout\" POS=\"0\">" +
                          S6XML::emptyLayout(app, local, document.newline() + indent, unit)},
                         unit);
    return S6XML(edits.applied(document.bytes()));
}

// Strips elsewhere, and the layouts that other parts of the console had open.
S6XML withoutTracks(const S6XML &document)
{
    // A strip shrinks to its number: one at POS 3 keeps that and loses all it held. One without a
    // readable number, or with nothing in it, stays as it is.
    const S6XML stripped = withEach(document, "Strip", [&](const Element &strip) {
        const auto pos = numberOf(document.attributes(strip.tag), "POS");
        return pos && !strip.isEmptyTag()
                   ? std::optional("<Strip POS=\"" + QByteArray::number(*pos) + "\" />")
                   : std::nullopt;
    });
    // Either kind of quote matches, but digits alone between them; the value goes back in double
    // quotes.
    static const QRegularExpression open(
        QStringLiteral("(LASTLAYOUT|LASTMETERLAYOUT|LASTPOSTLAYOUT)\\s*=\\s*[\"'][0-9]+[\"']"));
    return S6XML(QString::fromUtf8(stripped.bytes())
                     .replace(open, "\\1=\"" + QString::number(S6XML::none) + '"')
                     .toUtf8());
}

S6XML withTable(const S6XML &document, const QByteArray &type, const QList<QByteArray> &entries)
{
    return withEach(
        document, "LookupTable", [&](const Element &table) -> std::optional<QByteArray> {
            if (document.attributes(table.tag).value("TYPE") != QLatin1StringView(type)) return {};
            const QByteArray opening = "<LookupTable TYPE=\"" + type + '"';
            return entries.isEmpty() ? opening + " />"
                                     : opening + '>' + entries.join() + "</LookupTable>";
        });
}

} // namespace

QString templatePath(const AnyThread &mac)
{
    return AppName(mac).supportFolder() + "/S6 Title Template.json";
}

void learn(const AnyThread &mac, const S6Session &session)
{
    // Returning here keeps a session without console data of its own from replacing the template
    // learned before.
    if (session.isNew || session.system.isEmpty()) return;
    const Template learned{session.system, QString::fromUtf8(session.document.bytes()),
                           session.name()};
    try {
        mac.files.makePath(parentFolder(templatePath(mac)));
        swapIn(mac, templatePath(mac), encode(learned, JsonStyle::Compact));
    } catch (const FileError &) {
        // The one learned before stays.
    }
}

std::optional<Template> titleTemplate(const AnyThread &mac)
{
    try {
        return decode<Template>(mac.files.read(templatePath(mac)));
    } catch (const Failure &) {
        // None learned yet, or damaged.
    }
    // Reached when the learned one can't be read or decoded. If this fails too, the caller gets
    // nothing and has to do without a template.
    try {
        return decode<Template>(PackageResources::read(mac, "s6-title-template", "json"));
    } catch (const Failure &) {
        return {};
    }
}

QString appName(const std::optional<QString> &proToolsVersion)
{
    const QStringList numbers = proToolsVersion.value_or(QString()).split(u'.', Qt::SkipEmptyParts);
    // "2024.10.1" begins with a year of four digits and gives "Pro Tools 24Mac"; "12.8" gives "Pro
    // Tools 12Mac". Without a version, 26 is taken.
    const QString major = numbers.isEmpty() ? QStringLiteral("26") : numbers.first();
    return "Pro Tools " + (major.size() == 4 ? major.right(2) : major) + "Mac";
}

QByteArray blank(const AnyThread &mac, const QByteArray &document, const QString &session)
{
    // Read once, so that both dates and the new layout carry the same moment.
    const QDateTime local = mac.clock.local();
    S6XML text(document);
    text = withText(text, "TitleUID", mac.system.uuid().toUtf8());
    text = withText(text, "CreationDate", S6XML::timeStamp(local));
    text = withText(text, "ModifiedDate", S6XML::timeStamp(local));
    text = withTitleLayoutOnly(text, AppName(mac).display(), local);
    for (const char *section : {"LockedStrips", "SpillZones", "KnobMaps"})
        text = emptied(text, section);
    // Comes after the layouts are replaced and the sections emptied, so it deals just with strips
    // that are left elsewhere.
    text = withoutTracks(text);
    text = withTable(text, "AppID", {S6XML::entry(1, appName(ProTools::installedVersion(mac)))});
    text = withTable(text, "HostID", {S6XML::entry(2, mac.system.hostName())});
    text = withTable(text, "SessionID", {S6XML::entry(3, session)});
    text = withTable(text, "NameID", {});
    text = withTable(text, "UID", {});
    return text.bytes();
}

QByteArray blockContents(const QByteArray &document)
{
    const qsizetype length = document.size();
    // Each length but the last counts all that follows it, so a change to any part of the framing
    // changes the lengths before it. For a document of 100 bytes they are 125 (8 + 4 + 113), 113
    // (3 + 4 + 2 + 4 + 100), 106 (2 + 4 + 100) and 100.
    return QByteArray::fromHex("010000005a0100") + u32leBytes(length + 25) +
           QByteArray::fromHex("0123130000000000") + u32leBytes(length + 13) +
           QByteArray::fromHex("5a0001") + u32beBytes(length + 6) + QByteArray::fromHex("0001") +
           u32beBytes(length) + document;
}

} // namespace S6Blank
