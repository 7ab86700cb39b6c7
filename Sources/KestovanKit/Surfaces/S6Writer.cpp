/*
 * Turns a changed surface into new text for a session's document by collecting edits against the
 * old text instead of writing it anew. The constructor indexes the entries that are there and
 * finds the first free number; render then places what differs, applies the edits at once and
 * reads the result back. Making a track tag may ask entryFor for a number, which queues a new
 * entry, so the queue can be written only after all tags are made. Numbers, known entries and
 * edits pile up in the members along the way, so nothing here is reset for a second run.
 */
#include "KestovanKit/Surfaces/S6Writer.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6KnobMaps.h"
#include "KestovanKit/Surfaces/S6Origins.h"
#include "KestovanKit/Surfaces/S6Reader.h"

#include <set>

namespace {

constexpr qint64 mostStrips = 4096; // far more than any console has; a damaged number asks for more

// What withStrips matches strips by: a track counts as the same wherever its guid is, whatever
// number its tag has; anything else must have the same XML.
QString keyOf(const S6::Assignment &assignment)
{
    return assignment.isTrack() ? assignment.guid : QString::fromUtf8(assignment.xml);
}

// Only the opening tag is rewritten; the text behind it is joined on again byte for byte. The text
// has to hold an opening Strip tag.
QByteArray moved(const QByteArray &strip, int to)
{
    const qsizetype tag = Markup(strip).findOpen("Strip")->end;
    return Markup::withAttribute(strip.first(tag), "POS", QString::number(to)) + strip.sliced(tag);
}

// The layouts in the order in which a document holds them, named as XML can.
S6::Surface asWritten(S6::Surface surface)
{
    for (S6::Layout &layout : surface.layouts)
        layout.name = Markup::allowed(layout.name);
    // Stable, so layouts with equal positions keep their order on both sides of the comparison in
    // prove.
    std::stable_sort(surface.layouts.begin(), surface.layouts.end(),
                     [](const S6::Layout &a, const S6::Layout &b) { return a.pos < b.pos; });
    return surface;
}

} // namespace

// The session is held by reference and must outlive the writer. The members after m_document are
// read through it, so it has to stay declared before them.
S6Writer::S6Writer(const S6Session &session, QString app, QDateTime local)
    : m_session(session), m_document(session.document), m_app(std::move(app)),
      m_local(std::move(local)), m_layouts(m_document.layouts()), m_uids(m_document.table("UID")),
      m_unit(m_document.unit()), m_newline(m_document.newline())
{
    // Only these tables ever get new entries. The maps run by rising number, so of two entries
    // with the same text, say 4 and 9, the lower one is reused.
    for (const char *table : {"SessionID", "NameID", "UID"}) {
        const auto entries = m_document.table(table);
        for (auto entry = entries.begin(); entry != entries.end(); ++entry)
            if (auto &known = m_known[table]; !known.contains(textKey(*entry)))
                known.insert(textKey(*entry), entry.key());
    }
    // A tag may refer to an entry that is gone: a new one must not take its number.
    const auto taken = [this](std::optional<qint64> id) {
        // The mark for "none" and anything above it is passed over; counted, it would push
        // m_nextId past the limit in entryFor, and every new entry would be refused. With 17 as
        // the highest real number, the next is 18.
        if (id && *id < S6XML::none) m_nextId = std::max(m_nextId, *id + 1);
    };
    // Entries of all tables count together, so a new number is unique in the document and not just
    // in its own table.
    for (const Element &entry : m_document.elements("Entry", m_document.all()))
        taken(numberOf(m_document.attributes(entry.tag), "ID"));
    for (const Markup::Range &tag : m_document.trackTags()) {
        const auto attributes = m_document.attributes(tag);
        for (const auto &lookup : S6XML::lookups)
            taken(numberOf(attributes, lookup.attribute));
    }
}

// The reason is joined straight to the file name, so it has to begin with "'s" or a blank.
void S6Writer::refuse(const QString &why) const
{
    throw PrefsError::damaged(m_session.fileName() + why);
}

QByteArray S6Writer::render(const S6::Surface &surface)
{
    const S6::Surface &original = m_session.original;
    if (surface == original) return m_document.bytes();
    if (surface.layouts != original.layouts) {
        placeLayouts(asWritten(surface).layouts);
        followOpenLayout(surface.layouts);
    }
    if (surface.locks != original.locks) placeLocks(surface.locks);
    S6KnobMaps::edit(m_edits, m_document, surface.knobMaps, m_session.fileName());
    // Has to follow the placing of layouts and locks, which fills the queue of new entries.
    addEntries();
    // The collected ranges all refer to the old text, so they are applied together and not one
    // after the other.
    const QByteArray text = m_edits.applied(m_document.bytes());
    prove(text, surface);
    return text;
}

void S6Writer::prove(const QByteArray &text, S6::Surface wanted) const
{
    // Both sides go through asWritten, so neither the order of the list nor a character that XML
    // can't hold counts as a difference.
    if (asWritten(S6::readSurface(S6XML(text), m_session.tracks)) != asWritten(std::move(wanted)))
        refuse("'s S6 data didn't read back as written, so it wasn't changed.");
}

void S6Writer::placeLayouts(const QList<S6::Layout> &layouts)
{
    const auto section = m_document.element("Layouts");
    // One that wasn't read would be lost, or taken for a part of its neighbour.
    if (!section || m_document.countOpenings("Layout", section->inner) != m_layouts.size())
        refuse("'s S6 layouts aren't laid out as expected, so nothing was written.");

    // Without a layout to copy the indentation from, a new one goes one step deeper than the
    // section.
    const QByteArray indent = m_layouts.isEmpty()
                                  ? m_document.lineIndent(section->all.start) + m_unit
                                  : m_document.lineIndent(m_layouts.first().element.all.start);
    // Has to be set before layoutText runs, since new strips take this first context of the
    // section. If there is none, they go without.
    if (const auto context = m_document.element("Context", section->inner))
        m_context = m_document.text(context->all);
    QList<Markup::Range> ranges;
    for (const S6XML::Layout &layout : m_layouts)
        ranges << layout.element.all;
    QList<QByteArray> texts;
    // For each wanted layout the index of the original it continues, or nothing for a new one. The
    // index also fits m_layouts, whose elements layoutText takes the old text from.
    const auto origins = S6::originsOf(layouts, m_session.original.layouts, S6::likeness);
    for (qsizetype i = 0; i < layouts.size(); ++i)
        texts << layoutText(layouts[i], origins[i], indent);
    m_document.setChildren(m_edits, *section, ranges, texts, m_unit);
}

// Keeps LASTLAYOUT on the layout that was open when that one gets another position: opened at 2
// and now at 5, it becomes 5. If the open layout is gone, no layout matches and the tag stays as
// it is.
void S6Writer::followOpenLayout(const QList<S6::Layout> &layouts)
{
    if (!m_session.openLayout) return;
    for (const S6::Layout &layout : layouts) {
        if (layout.from != m_session.openLayout) continue;
        const auto tag = m_document.findOpen("BankingLayout");
        if (layout.pos != *layout.from)
            m_edits.replace(*tag, Markup::withAttribute(m_document.text(*tag), "LASTLAYOUT",
                                                        QString::number(layout.pos)));
        return;
    }
}

// A layout counts its strips from its bank, the document from the first fader: with bank 8, strip
// 3 is at position 11.
S6::Strips S6Writer::byPosition(const S6::Layout &layout) const
{
    S6::Strips strips;
    for (auto strip = layout.strips.begin(); strip != layout.strips.end(); ++strip) {
        // Added in 64 bits, so that a huge bank can't overflow before the range is checked.
        const qint64 pos = qint64(strip.key()) + layout.bank;
        if (pos < 0 || pos >= mostStrips)
            refuse("'s S6 layout “" + layout.name +
                   "” has a fader that no S6 has, so nothing was written.");
        strips.insert(int(pos), *strip);
    }
    return strips;
}

// Starts from the original's text, or from a bare tag for a new layout, and changes only the
// attributes and strips that differ.
QByteArray S6Writer::layoutText(const S6::Layout &layout, std::optional<qsizetype> origin,
                                const QByteArray &indent)
{
    const S6::Layout before = origin ? m_session.original.layouts[*origin] : S6::Layout{};
    QByteArray tag = "<Layout NAME=\"\" POS=\"0\">", rest;
    if (origin) {
        const Element &element = m_layouts[*origin].element;
        tag = m_document.text(element.tag);
        rest = m_document.text({element.tag.end, element.all.end});
    }
    if (layout.name != before.name) tag = Markup::withAttribute(tag, "NAME", layout.name);
    // Compared with the tag itself, not with the original layout: a tag without POS was given a
    // position while reading, and that must now be written out.
    if (numberOf(Markup::attributes(tag), "POS") != layout.pos)
        tag = Markup::withAttribute(tag, "POS", QString::number(layout.pos));
    if (layout.bank != before.bank)
        tag = Markup::withAttribute(tag, "BANK", QString::number(layout.bank));
    // The bank counts too, because the same strips under another bank are at other positions.
    if (origin && layout.strips == before.strips && layout.bank == before.bank) return tag + rest;

    // A new layout has no rest at all, and an empty one has at most its closing tag. Both get a
    // whole body, which brings its own closing tag, so the opening tag must not close itself.
    if (rest.count('<') < 2) // nothing in it
        rest = S6XML::emptyLayout(m_app, m_local, m_newline + indent, m_unit);
    const S6XML text = alone(indent, Markup::opened(tag) + rest);
    const Element element = *text.element("Layout");
    const S6::Strips after = byPosition(layout);
    // An empty map has no last key, hence the -1. The count is at least that of the faders and
    // reaches the highest strip: one at position 59 makes it 60.
    const int highest = after.isEmpty() ? -1 : after.lastKey();
    return withStrips(text, element, byPosition(before), after, std::max(S6::faders, highest + 1));
}

void S6Writer::placeLocks(const S6::Strips &locks)
{
    const auto section = m_document.element("LockedStrips");
    if (!section) refuse(" has no locked-fader section, so nothing was written.");
    const S6XML text =
        alone(m_document.lineIndent(section->all.start), m_document.text(section->all));
    // With a count of 0 no empty strips are filled in, so a fader that is no longer locked loses
    // its strip altogether.
    const QByteArray placed =
        withStrips(text, *text.element("LockedStrips"), m_session.original.locks, locks, 0);
    const bool none = Markup(placed).countOpenings("Strip", {0, placed.size()}) == 0;
    m_edits.replace(section->all, none ? "<LockedStrips />" : placed);
}

// An element to be changed by itself, behind the line break and the blanks that its own lines take.
S6XML S6Writer::alone(const QByteArray &indent, const QByteArray &element) const
{
    // The break and indent in front let lineIndent work on the piece as it does in the whole
    // document; withStrips cuts them off again.
    return S6XML(m_newline + indent + element);
}

// Goes through the positions in rising order and gives each its old text, the text of a strip
// moved there, a new strip or an empty one, in that order of preference. Then all old strips are
// replaced by this list.
QByteArray S6Writer::withStrips(const S6XML &text, const Element &section, const S6::Strips &before,
                                const S6::Strips &after, int count)
{
    // One that isn't closed would take its neighbour along.
    if (text.countOpenings("Strip", section.inner) != text.elements("Strip", section.inner).size())
        refuse("'s S6 faders aren't laid out as expected, so nothing was written.");
    const S6XML::Strips old = text.strips(section);
    QList<Markup::Range> ranges;
    std::set<int> positions;
    QHash<QString, int> known; // what shows something moves with it, as it is
    for (auto strip = old.begin(); strip != old.end(); ++strip) {
        ranges << strip->all;
        positions.insert(strip.key());
        // If several strips showed the same thing, the one at the lowest position lends its text.
        if (before.contains(strip.key()) && !known.contains(keyOf(before[strip.key()])))
            known.insert(keyOf(before[strip.key()]), strip.key());
    }
    // The map is ordered by POS, but the text needn't be. The first range also sets the
    // indentation of new strips below.
    std::sort(ranges.begin(), ranges.end(), [](auto a, auto b) { return a.start < b.start; });
    for (int pos = 0; pos < count; ++pos)
        positions.insert(pos);
    for (auto strip = after.begin(); strip != after.end(); ++strip)
        positions.insert(strip.key());

    const QByteArray line =
        m_newline + (ranges.isEmpty() ? text.lineIndent(section.all.start) + m_unit
                                      : text.lineIndent(ranges.first().start));
    QList<QByteArray> now;
    for (const int pos : positions) {
        const S6::Assignment shows = after.value(pos);
        // A position in neither surface has default values on both sides, which are equal, so a
        // strip that was read as nothing keeps its text. If a track goes from 2 to 5, position 5
        // gets strip 2's text with a new POS, and 2 becomes an empty strip, or none when the count
        // is 0.
        if (old.contains(pos) && shows == before.value(pos))
            now << stripAsIs(text, old[pos], shows);
        else if (known.contains(keyOf(shows)))
            now << moved(stripAsIs(text, old[known[keyOf(shows)]], shows), pos);
        else if (after.contains(pos))
            now << strip(pos, shows, count ? m_context : QByteArray(), line);
        else if (count)
            now << S6XML::emptyStrip(pos);
    }
    Edits edits;
    text.setChildren(edits, section, ranges, now, m_unit);
    return edits.applied(text.bytes()).sliced(section.all.start);
}

// But for a track that was imported anew and found by its name: the console goes by its identity.
QByteArray S6Writer::stripAsIs(const S6XML &text, const S6XML::Strip &strip,
                               const S6::Assignment &shows)
{
    QByteArray all = text.text(strip.all);
    if (!m_session.track(shows.guid)) return all;
    const QByteArray tag = text.text(*strip.track);
    const auto uid = numberOf(Markup::attributes(tag), "UID");
    // A number without an entry gives an empty text and so no guid; the tag is then pointed to
    // another entry as well.
    if (uid && S6XML::guidFromUid(m_uids.value(*uid)) == shows.guid) return all;
    const qint64 now = entryFor("UID", S6XML::uid(m_session.system, shows.guid));
    // The range counts from the start of the document, the copy from the start of the strip: a tag
    // at 130 in a strip at 100 is at 30 here.
    return all.replace(strip.track->start - strip.all.start, tag.size(),
                       Markup::withAttribute(tag, "UID", QString::number(now)));
}

// The line passed in is a break with the strip's own indent, so context and tag go one step deeper
// and the closing tag lines up with the opening one.
QByteArray S6Writer::strip(int pos, const S6::Assignment &shows, const QByteArray &context,
                           const QByteArray &line)
{
    return "<Strip POS=\"" + QByteArray::number(pos) + "\">" +
           (context.isEmpty() ? QByteArray() : line + m_unit + context) + line + m_unit +
           trackTag(shows) + line + "</Strip>";
}

QByteArray S6Writer::trackTag(const S6::Assignment &assignment)
{
    if (!assignment.isTrack()) return assignment.xml;
    const S6::Track *track = m_session.track(assignment.guid);
    if (!track) throw PrefsError::damaged("a track on the S6 isn't in the session any more");
    const auto type = track->kind.s6Type();
    // Thrown while the text is still being put together, so the caller gets no half-made document.
    if (!type)
        throw PrefsError::damaged(
            track->name + " is a track of another kind. The editor doesn't know how the S6 stores "
                          "those yet, so nothing was written.");
    const Ids &common = ids();
    const qint64 uid = entryFor("UID", S6XML::uid(m_session.system, track->guid));
    const qint64 name = entryFor("NameID", track->name);
    QByteArray tag = "<Track";
    const auto add = [&](const char *attribute, const QString &value) {
        tag += ' ' + QByteArray(attribute) + "=\"" + Markup::escape(value) + '"';
    };
    // UID has to stay the first attribute: hasBlankTables searches the text for "<Track UID=".
    add("UID", QString::number(uid));
    add("NAMEID", QString::number(name));
    add("SESSIONID", QString::number(common.session));
    add("APPID", QString::number(common.app));
    add("HOSTID", QString::number(common.host));
    add("ORDER", QString::number(track->order));
    add("TYPE", QString::number(*type));
    add("WSINDEX", common.wsIndex);
    return tag + " />";
}

const S6Writer::Ids &S6Writer::ids()
{
    // Picked once, so that all new tags of a rendering agree, and only when a tag is needed, since
    // picking can refuse.
    if (!m_ids) m_ids = pickIds();
    return *m_ids;
}

// A new tag names the session, console and host that the others name.
S6Writer::Ids S6Writer::pickIds()
{
    // The most frequent number wins: with APPID 3 in forty tags and 7 in two, new tags get 3.
    Tally<qint64> sessions, apps, hosts;
    Tally<QString> indexes;
    for (const Markup::Range &tag : m_document.trackTags()) {
        const auto attributes = m_document.attributes(tag);
        if (const auto id = numberOf(attributes, "SESSIONID")) sessions.count(*id);
        if (const auto id = numberOf(attributes, "APPID")) apps.count(*id);
        if (const auto id = numberOf(attributes, "HOSTID")) hosts.count(*id);
        if (attributes.contains("WSINDEX")) indexes.count(attributes["WSINDEX"]);
    }
    // If no tag has a number, the table's lowest entry stands in; with an empty table there is
    // still nothing.
    const auto orFirstOf = [this](std::optional<qint64> id, const char *table) {
        const auto entries = m_document.table(table);
        return id || entries.isEmpty() ? id : entries.firstKey();
    };
    const auto app = orFirstOf(apps.most(), "AppID"), host = orFirstOf(hosts.most(), "HostID");
    if (!app || !host || m_session.system.isEmpty())
        refuse(" hasn't been on the S6 with tracks placed yet, so the editor can't tell which "
               "console it's for. "
               "Place one track on the S6 and save the session, then try again.");

    // An entry with the session's present name comes first, then the number that most tags use. A
    // new entry is made only when there is neither.
    const bool known = m_known["SessionID"].contains(textKey(m_session.name()));
    const auto session = known ? std::nullopt : sessions.most();
    return {session ? *session : entryFor("SessionID", m_session.name()), *app, *host,
            indexes.most().value_or("0")};
}

// The number of the entry with this text. A new one is remembered at once, so a second call for
// the same text gets the same number and queues nothing.
qint64 S6Writer::entryFor(const QByteArray &table, const QString &text)
{
    auto &known = m_known[table];
    const auto found = known.constFind(textKey(text));
    if (found != known.constEnd()) return *found;
    // Keeps each number handed out below the mark for "none".
    if (m_nextId >= S6XML::none - 1)
        refuse("'s S6 data has no room for more tracks, so nothing was written.");
    m_newEntries[table] << S6XML::entry(m_nextId, text);
    known.insert(textKey(text), m_nextId);
    return m_nextId++;
}

void S6Writer::addEntries()
{
    for (auto added = m_newEntries.cbegin(); added != m_newEntries.cend(); ++added) {
        const auto table = m_document.tableElement(added.key());
        if (!table && m_document.hasBlankTables())
            throw PrefsError::damaged(
                "the S6 saved " + m_session.name() +
                "'s track names blank, so tracks can't be added to its faders. Repair in "
                "the S4/S6 editor puts the names back; then place the tracks. Nothing was "
                "written.");
        if (!table) refuse("'s S6 data has no " + added.key() + " table, so nothing was written.");
        // New entries go behind the last one; an empty table has none to follow.
        const auto entries = m_document.elements("Entry", table->inner);
        m_document.addChildren(m_edits, *table,
                               entries.isEmpty() ? std::nullopt : std::optional(entries.last().all),
                               *added, m_unit);
    }
}
