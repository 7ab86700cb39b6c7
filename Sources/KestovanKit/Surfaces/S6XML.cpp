/*
 * Reads the console's document on top of Markup and makes the small pieces of text that a writer
 * puts into it. Elements are found by scanning and come back as ranges into the text, so a caller
 * can cut or replace exactly what was read. Layouts come first; their strips are read by handing a
 * layout's element to another call. Lookup tables become maps from number to text, which is how
 * the UID and name that a track tag refers to are found.
 */
#include "KestovanKit/Surfaces/S6XML.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6.h"

#include <limits>

// A missing attribute and one that isn't a number both give nothing, so callers can't tell them
// apart.
std::optional<qint64> numberOf(const QMap<QString, QString> &attributes, const QString &name)
{
    const auto found = attributes.constFind(name);
    return found == attributes.constEnd() ? std::nullopt : parseInt64(*found);
}

static std::optional<int> smallNumberOf(const QMap<QString, QString> &attributes,
                                        const QString &name)
{
    const auto number = numberOf(attributes, name);
    // A number too large for an int counts as missing instead of being cut down: 4294967301 would
    // otherwise turn into 5.
    return number && std::in_range<int>(*number) ? std::optional(int(*number)) : std::nullopt;
}

QList<S6XML::Layout> S6XML::layouts() const
{
    QList<Layout> found;
    const auto section = element("Layouts");
    if (!section) return found;
    for (const Element &element : elements("Layout", section->inner)) {
        const auto tag = attributes(element.tag);
        // Without a usable POS a layout takes the count of those before it, so the third one gets
        // 2.
        found << Layout{tag.value("NAME"), smallNumberOf(tag, "POS").value_or(int(found.size())),
                        smallNumberOf(tag, "BANK").value_or(0), element};
    }
    return found;
}

S6XML::Strips S6XML::strips(const Element &in) const
{
    Strips found;
    for (const Element &strip : elements("Strip", in.inner)) {
        const auto pos = smallNumberOf(attributes(strip.tag), "POS");
        // A strip without a usable position has no key and is left out.
        if (!pos || *pos < 0) continue;
        // If two strips have the same position, the later one replaces the earlier.
        Strip &read = found[*pos] = {strip.all, {}, {}};
        const auto track = findOpen("Track", strip.inner);
        // Only a tag that closes itself counts, since the range of the tag is then the whole
        // track.
        if (track && view(*track).endsWith("/>")) read.track = track;
        if (const auto context = element("Context", strip.inner)) read.context = context->all;
    }
    return found;
}

std::optional<Markup::Element> S6XML::tableElement(QByteArrayView type) const
{
    Range rest = all();
    while (const auto tag = findOpen("LookupTable", rest)) {
        // A tag without TYPE reads as "?", which keeps it apart from one whose TYPE is there but
        // blank.
        if (attributes(*tag).value("TYPE", "?") == QLatin1StringView(type))
            return elementAt("LookupTable", *tag, rest);
        // Goes on behind this tag; otherwise the same one would be found forever.
        rest.start = tag->end;
    }
    return {};
}

QMap<qint64, QString> S6XML::entries(const Element &table) const
{
    QMap<qint64, QString> found;
    for (const Element &entry : elements("Entry", table.inner)) {
        const auto id = numberOf(attributes(entry.tag), "ID");
        // An entry with markup inside isn't plain text and is left out. A repeated number keeps
        // its last text.
        if (id && !view(entry.inner).contains('<')) found.insert(*id, unescape(view(entry.inner)));
    }
    return found;
}

// A missing table and an empty one look the same here; tableElement tells them apart.
QMap<qint64, QString> S6XML::table(QByteArrayView type) const
{
    const auto found = tableElement(type);
    return found ? entries(*found) : QMap<qint64, QString>();
}

QByteArray S6XML::entry(qint64 id, const QString &text)
{
    return "<Entry ID=\"" + QByteArray::number(id) + "\">" + escape(text) + "</Entry>";
}

QList<Markup::Range> S6XML::trackTags() const
{
    QList<Range> found;
    for (Range rest = all(); const auto tag = findOpen("Track", rest); rest.start = tag->end)
        found << *tag;
    return found;
}

bool S6XML::hasBlankTables() const
{
    // All three have to hold. The last keeps a document without tracks from counting, and it
    // matches only tags with UID as their first attribute.
    return tableElement("") && table("UID").isEmpty() && bytes().contains("<Track UID=");
}

int S6XML::unnamedTracks() const
{
    const auto uids = table("UID"), names = table("NameID");
    const auto isNamed = [&](Range tag) {
        const auto all = attributes(tag);
        const auto uid = numberOf(all, "UID"), name = numberOf(all, "NAMEID");
        // Either entry is enough to name a track.
        return (uid && uids.contains(*uid)) || (name && names.contains(*name));
    };
    const auto tags = trackTags();
    return int(tags.size() - std::count_if(tags.begin(), tags.end(), isNamed));
}

QByteArray S6XML::unit() const
{
    for (const Layout &layout : layouts()) {
        const auto strip = findOpen("Strip", layout.element.inner);
        if (!strip) continue;
        const QByteArray outer = lineIndent(layout.element.all.start),
                         inner = lineIndent(strip->start);
        // With the layout indented by two blanks and its strip by four, a step is two blanks. A
        // strip that isn't deeper says nothing, so one blank is taken.
        return inner.size() > outer.size() ? inner.sliced(outer.size()) : " ";
    }
    return " ";
}

// The line is a break with the layout's own indent: children add one step to it, and the closing
// tag uses it as it is.
QByteArray S6XML::emptyLayout(const QString &app, const QDateTime &local, const QByteArray &line,
                              const QByteArray &unit)
{
    QByteArray text = line + unit + "<LastModifiedBy>Layout Editor : " + escape(app) +
                      "</LastModifiedBy>" + line + unit + "<ModifiedDate>" + timeStamp(local) +
                      "</ModifiedDate>";
    for (int pos = 0; pos < S6::faders; ++pos)
        text += line + unit + emptyStrip(pos);
    return text + line + "</Layout>";
}

QByteArray S6XML::emptyStrip(int pos)
{
    return "<Strip POS=\"" + QByteArray::number(pos) + "\" />";
}

QByteArray S6XML::timeStamp(const QDateTime &local)
{
    return local.toString("yyyy-MM-dd'T'HH:mm:ss").toUtf8();
}

std::optional<QString> S6XML::guidFromUid(const QString &uid)
{
    const QString opening = QStringLiteral("{00000000-2a000000-");
    const qsizetype at = uid.indexOf(opening);
    if (at < 0) return {};
    // 17 characters are two halves of eight and the dash between them.
    const QStringList halves = uid.mid(at + opening.size(), 17).split(u'-', Qt::SkipEmptyParts);
    if (halves.size() != 2 || halves[0].size() != 8 || halves[1].size() != 8) return {};
    // In lower case, since callers compare it with a track's guid as it stands.
    return (halves[0] + halves[1]).toLower();
}

QString S6XML::uid(const QString &system, const QString &guid)
{
    // Splits the guid after eight characters, which guidFromUid joins again.
    return "ProTools " + system + "/{00000000-2a000000-" + guid.left(8) + '-' + guid.mid(8) + '}';
}

QString S6XML::mostUsedSystem(const QMap<qint64, QString> &uids)
{
    const QString opening = QStringLiteral("ProTools ");
    Tally<QString> systems;
    // From "ProTools ABC/{...}" this counts "ABC". Texts of another form don't vote.
    for (const QString &uid : uids)
        if (uid.startsWith(opening) && uid.contains(u'/'))
            systems.count(uid.section(u'/', 0, 0).mid(opening.size()));
    return systems.most().value_or(QString());
}
