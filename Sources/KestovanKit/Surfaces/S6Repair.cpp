/*
 * Brings back the names of faders in a session whose lookup tables have lost their types, so that
 * the numbers in its track tags lead nowhere. `planRepair` gives the tables their types by their
 * order if their entries allow it; `Names` then fills gaps from other sessions and from what is
 * known here. The tables are written back, and `Strips` names what is still open from the
 * session's own tracks or empties the fader. Spill zones are handled apart, in the text. The
 * outcome is checked before a plan is returned, and `apply` saves it.
 */
#include "KestovanKit/Surfaces/S6Repair.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Surfaces/S6Blank.h"

#include <QRegularExpression>
#include <QSet>

namespace {

using Attributes = QMap<QString, QString>;
using Table = QMap<qint64, QString>;
using Tables = QMap<QString, Table>; // by type

QList<Attributes> trackTags(const S6XML &document)
{
    QList<Attributes> tags;
    for (const Markup::Range &tag : document.trackTags())
        tags << document.attributes(tag);
    return tags;
}

// Tags with the same key are the same fader, in two versions of a session.
QString faderKey(const Attributes &tag)
{
    // The tag is const, so a missing attribute reads as an empty part and adds nothing to the map.
    // UID 12, NAMEID 7, ORDER 3 and TYPE 1 give "12|7|3|1".
    return QStringList{tag["UID"], tag["NAMEID"], tag["ORDER"], tag["TYPE"]}.join(u'|');
}

// With 0 in place of each, so that a tag without one stays different.
QString withoutNumbers(const QByteArray &tags)
{
    // No word boundary stands before ID, so UID="12" and NAMEID="7" both match and end in ID="0".
    static const QRegularExpression numbers("ID=\"\\d{1,18}\"");
    return QString::fromUtf8(tags).replace(numbers, "ID=\"0\"");
}

// The text behind a tag's number.
std::optional<QString> lookUp(const Tables &tables, const Attributes &tag,
                              const S6XML::Lookup &lookup)
{
    const Table table = tables.value(lookup.table);
    const auto id = numberOf(tag, lookup.attribute);
    // A tag without the number and a number without an entry come out alike, as nothing.
    const auto found = id ? table.constFind(*id) : table.constEnd();
    return found == table.constEnd() ? std::nullopt : std::optional(*found);
}

// These places depend on the order of `S6XML::lookups`, by which `tablesByOrder` and `withTables`
// also tell which blank table is which. A change of that order reaches all of them.
constexpr S6XML::Lookup uidLookup = S6XML::lookups[4], nameLookup = S6XML::lookups[2];

bool isNamed(const Tables &tables, const Attributes &tag)
{
    return lookUp(tables, tag, uidLookup) && lookUp(tables, tag, nameLookup);
}

// The session's track that the tag means, by the tables of any session.
const S6::Track *trackOf(const S6Session &session, const Tables &tables, const Attributes &tag)
{
    const auto guid = S6XML::guidFromUid(lookUp(tables, tag, uidLookup).value_or(QString()));
    return guid ? session.track(*guid) : nullptr;
}

Tables tablesOf(const S6XML &document)
{
    Tables tables;
    for (const auto &lookup : S6XML::lookups)
        tables.insert(lookup.table, document.table(lookup.table));
    return tables;
}

QList<Markup::Element> blankTables(const S6XML &document)
{
    QList<Markup::Element> blank;
    // A table with no TYPE at all reads as "?" and isn't taken; just one whose TYPE is there but
    // empty counts as blank.
    for (const auto &table : document.elements("LookupTable", document.all()))
        if (document.attributes(table.tag).value("TYPE", "?").isEmpty()) blank << table;
    return blank;
}

bool isOfKind(const S6::Track &track, const Attributes &tag)
{
    const auto type = track.kind.s6Type();
    // A kind for which the console's number isn't known fits only a tag that has no TYPE either.
    return type ? tag.value("TYPE") == QString::number(*type) : !tag.contains("TYPE");
}

// The fader's track by its number and kind.
const S6::Track *trackAt(const QList<S6::Track> &tracks, const Attributes &tag)
{
    const auto order = numberOf(tag, "ORDER");
    // The first track with this number decides. If its kind differs the answer is nothing, not a
    // search for another. A tag without ORDER equals no track's number and gives nothing too.
    for (const S6::Track &track : tracks)
        if (track.order == order) return isOfKind(track, tag) ? &track : nullptr;
    return nullptr;
}

// Another session that knows some of the faders.
struct Source {
    QString name, path;
    QMap<QString, Attributes> faders; // by our key
    Tables tables;
    // Of these, our own tracks: none in another song, or where ours were imported from; some where
    // both have one template.
    qsizetype ours = 0;
    QMap<QString, Attributes> same; // those of them that are ours: only the names were lost
};

class Names {
public:
    Names(const S6Session &session, Tables tables) : m_session(session), m_tables(std::move(tables))
    {
        for (const Attributes &tag : trackTags(session.document)) {
            m_tags << tag;
            // Tags with equal keys have equal numbers, so what names the first of them names the
            // rest.
            if (!m_own.contains(faderKey(tag))) m_own.insert(faderKey(tag), tag);
            // Wanted are the faders that lack their identity or their name in the tables known so
            // far. If the tables could be put in order, this may be few or none, and `takeFrom`
            // then needn't open any other session.
            if (!isNamed(m_tables, tag)) m_wanted.insert(faderKey(tag));
        }
    }

    const Tables &tables() const { return m_tables; }
    int total() const { return int(m_tags.size()); }

    QList<S6RepairReport::Source> takeFrom(const AnyThread &mac, const QStringList &candidates)
    {
        QList<S6RepairReport::Source> used;
        if (m_wanted.isEmpty()) return used;
        // The sources come best first, and that matters: once one has filled in a number, a later
        // one that says otherwise is refused by `take`.
        for (const Source &source : sources(mac, candidates)) {
            if (m_wanted.isEmpty()) break;
            int faders = 0;
            // `faders` may hold keys that already have a name, so each is checked against the
            // wanted ones. The count is of keys: a fader that several layouts show with the same
            // numbers counts once.
            for (auto fader = source.faders.begin(); fader != source.faders.end(); ++fader)
                if (m_wanted.contains(fader.key()) && take(source, fader.key(), *fader)) ++faders;
            if (faders) used << S6RepairReport::Source{source.name, source.path, faders};
        }
        return used;
    }

    // The console, computer and session are taken to be the present ones.
    void fillIn(const AnyThread &mac)
    {
        const QMap<QString, QString> present{
            {"AppID", S6Blank::appName(ProTools::installedVersion(mac))},
            {"HostID", mac.system.hostName()},
            {"SessionID", m_session.name()},
        };
        // Taken before the loop, so that identities added in it don't sway which system is used
        // for the rest.
        const QString system = S6XML::mostUsedSystem(m_tables[uidLookup.table]);
        for (const Attributes &tag : m_tags) {
            for (const auto &lookup : S6XML::lookups)
                if (present.contains(lookup.table)) addMissing(tag, lookup, present[lookup.table]);
            // Tracks of one name share its number: else the first would be taken for all of them.
            const auto name = lookUp(m_tables, tag, nameLookup);
            const S6::Track *here = trackAt(m_session.tracks, tag);
            // An identity is made up only where two things agree: the tag's number and kind lead
            // to a track, and that track has the name which the table gives.
            if (name && here && sameText(*name, here->name))
                addMissing(tag, uidLookup, S6XML::uid(system, here->guid));
        }
    }

private:
    QList<Source> sources(const AnyThread &mac, const QStringList &candidates) const
    {
        QList<Source> found;
        for (const QString &path : candidates)
            if (!sameText(standardPath(path), standardPath(m_session.path)))
                if (const auto source = read(mac, path)) found << *source;
        // More than half of the wanted keys must be ours: of 10 wanted, 6 will do and 5 won't.
        const auto isOurSong = [&](const Source &one) { return one.ours * 2 > m_wanted.size(); };
        // First our own song, then the most faders in layouts written alike, then the most faders
        // at all. The path settles what is left, with the later one in order first, so the outcome
        // doesn't depend on the order of the candidates.
        std::stable_sort(found.begin(), found.end(), [&](const Source &a, const Source &b) {
            if (isOurSong(a) != isOurSong(b)) return isOurSong(a);
            if (a.same.size() != b.same.size()) return a.same.size() > b.same.size();
            if (a.faders.size() != b.faders.size()) return a.faders.size() > b.faders.size();
            return plainLess(b.path, a.path);
        });
        return found;
    }

    std::optional<Source> read(const AnyThread &mac, const QString &path) const
    {
        try {
            const S6Session session = S6Session::open(mac, path);
            // A session with blank tables itself has no names to give.
            if (session.isNew || session.hasBlankLookupTables()) return {};
            Source source{session.name(), path, {}, tablesOf(session.document)};
            for (const Attributes &tag : trackTags(session.document))
                if (m_wanted.contains(faderKey(tag))) source.faders.insert(faderKey(tag), tag);
            // Has to come before the test for an empty source, since a session whose numbers all
            // differ from ours may still hold layouts written alike.
            addSameFaders(source, session.document);
            if (source.faders.isEmpty()) return {};
            // Counts the faders whose identity, by the source's tables, is a track of our session.
            // `sources` sorts by it, and without at least one `uidFor` hands on none of the
            // source's identities.
            source.ours = std::count_if(
                source.faders.begin(), source.faders.end(),
                [&](const Attributes &tag) { return trackOf(m_session, source.tables, tag); });
            return source;
        } catch (const Failure &) {
            return {}; // no help, no harm
        }
    }

    // What identifies the fader's track, nothing when the source may mean another one. The keys are
    // small numbers that any two songs share: a track's identity tells them apart or, where it was
    // imported, its name at the same place. A fader that is ours needs no place.
    std::optional<QString> uidFor(const Source &source, const Attributes &theirs,
                                  const Attributes &own) const
    {
        const auto uid = lookUp(source.tables, theirs, uidLookup);
        const auto name = lookUp(source.tables, theirs, nameLookup);
        const S6::Track *track = trackOf(m_session, source.tables, theirs),
                        *here = trackAt(m_session.tracks, own);
        const bool isOurs = source.same.contains(faderKey(own));
        if (!uid || !name) return {};
        // The name at the same number and kind is proof enough. Without it, a fader from a layout
        // written alike may have moved, so the one track of that name and kind is taken, if there
        // is just one.
        const S6::Track *imported = here && sameText(*name, here->name) ? here
                                    : isOurs                            ? onlyTrack(*name, own)
                                                                        : nullptr;
        // The source's identity is unknown here, but the track was recognised by name. The new one
        // joins the source's system with our track's identity: if theirs names a "Bass" at 3 and
        // ours at 3 is also "Bass", ours is what gets written.
        if (!track && imported)
            return S6XML::uid(S6XML::mostUsedSystem(source.tables[uidLookup.table]),
                              imported->guid);
        // The source's own identity is passed on if the source shares tracks with us and nothing
        // at this place speaks against it: the fader is known to be ours, no track of ours stands
        // there, or it is the very same track.
        return source.ours && (isOurs || !here || track == here) ? uid : std::nullopt;
    }
    // Of the fader's kind, with this name; nothing when there are several.
    const S6::Track *onlyTrack(const QString &name, const Attributes &own) const
    {
        const S6::Track *found = nullptr;
        // `std::exchange` gives back the earlier find, so the second match ends the search with
        // nothing, while the first merely gets stored.
        for (const S6::Track &track : m_session.tracks)
            if (sameText(track.name, name) && isOfKind(track, own) && std::exchange(found, &track))
                return nullptr;
        return found;
    }
    // By our keys: in layouts that are written alike, with their dates, and in what lies beside
    // such. The numbers may be others: one fader less can change all that follow. Beside layouts,
    // where no date tells what changed, such faders still need their place.
    void addSameFaders(Source &source, const S6XML &theirs) const
    {
        const S6XML &ours = m_session.document;
        const auto compare = [&](const Markup::Element &here, const Markup::Element &there,
                                 QMap<QString, Attributes> &same) {
            const QByteArray own = ours.text(here.all), other = theirs.text(there.all);
            if (withoutNumbers(own) != withoutNumbers(other)) return;
            const QList<Attributes> faders = trackTags(S6XML(own)), tags = trackTags(S6XML(other));
            // Both texts are equal apart from their numbers, so they hold equally many track tags
            // in the same order, and the index fits both lists.
            for (qsizetype i = 0; i < faders.size(); ++i)
                same.insert(faderKey(faders[i]), tags[i]);
        };
        const QList<S6XML::Layout> layouts = theirs.layouts();
        // Only layouts at the same position are compared. One that was moved to another number
        // isn't recognised.
        for (const S6XML::Layout &here : ours.layouts())
            for (const S6XML::Layout &there : layouts)
                if (here.pos == there.pos) compare(here.element, there.element, source.same);
        for (const char *name : {"LockedStrips", "SpillZones"}) {
            const auto here = ours.element(name), there = theirs.element(name);
            // Without a single layout written alike, likeness here proves nothing, so the sections
            // are left out.
            if (source.same.isEmpty() || !here || !there) continue;
            // Equal down to the numbers, they count as ours. If just the numbers differ, they go
            // among the ordinary faders, which `uidFor` still holds to their place.
            const bool isSame = ours.text(here->all) == theirs.text(there->all);
            compare(*here, *there, isSame ? source.same : source.faders);
        }
        // Inserting the map overwrites equal keys, so a fader found in a layout written alike wins
        // over one that merely has the same numbers.
        source.faders.insert(source.same);
    }

    bool take(const Source &source, const QString &key, const Attributes &theirs)
    {
        const Attributes &own = m_own[key];
        const auto uid = uidFor(source, theirs, own);
        const auto name = lookUp(source.tables, theirs, nameLookup);
        if (!uid || !name) return false;
        // A number can have an entry already, from the tables or an earlier source. If 7 is "Kick"
        // here and the source says "Snare", the whole fader is refused before anything is changed.
        for (const auto &[lookup, text] : {std::pair{uidLookup, *uid}, {nameLookup, *name}})
            if (lookUp(m_tables, own, lookup).value_or(text) != text) return false;

        // Both numbers are there to be read: the source's tag had them, or `uidFor` would have
        // given nothing, and ours has the same key or differs only in what the numbers are.
        m_tables[uidLookup.table].insert(*numberOf(own, uidLookup.attribute), *uid);
        m_tables[nameLookup.table].insert(*numberOf(own, nameLookup.attribute), *name);
        for (const auto &lookup : S6XML::lookups)
            if (const auto text = lookUp(source.tables, theirs, lookup))
                addMissing(own, lookup, *text);
        m_wanted.remove(key);
        return true;
    }

    void addMissing(const Attributes &tag, const S6XML::Lookup &lookup, const QString &text)
    {
        const auto id = numberOf(tag, lookup.attribute);
        // The first text for a number stays; a number below 0 gets no entry.
        if (id && *id >= 0 && !m_tables[lookup.table].contains(*id))
            m_tables[lookup.table].insert(*id, text);
    }

    const S6Session &m_session;
    Tables m_tables;
    QList<Attributes> m_tags;
    QMap<QString, Attributes> m_own; // the first of each key
    QSet<QString> m_wanted;          // keys without a name
};

// The tables' entries by their place; nothing when they can't be what the place says.
std::optional<Tables> tablesByOrder(const S6XML &document, const QList<Markup::Element> &blank)
{
    Tables tables;
    // Needs as many blank tables as there are lookups, at most; `planRepair` checks the count
    // before it calls this.
    for (qsizetype i = 0; i < blank.size(); ++i)
        tables.insert(S6XML::lookups[i].table, document.entries(blank[i]));
    const auto all = [&](const char *table, auto fits) {
        const Table &entries = tables[table];
        return !entries.isEmpty() && std::all_of(entries.begin(), entries.end(), fits);
    };
    // Two tables whose entries are easily known vouch for the order of all. An empty one of these
    // vouches for nothing, and one odd entry is enough to give up the order; `Names` then starts
    // without any entries.
    const bool right =
        all("AppID", [](const QString &text) { return text.startsWith(u"Pro Tools"); }) &&
        all("UID", [](const QString &text) {
            return text.startsWith(u"ProTools ") && text.contains(u"/{");
        });
    return right ? std::optional(tables) : std::nullopt;
}

QByteArray withTables(const S6XML &document, const QList<Markup::Element> &blank,
                      const Tables &tables)
{
    Edits edits;
    const QByteArray unit = document.unit();
    // The table's place alone decides its type, as in `tablesByOrder`, so entries read by place go
    // back to the same place.
    for (qsizetype i = 0; i < blank.size(); ++i) {
        const QByteArray line = document.newline() + document.lineIndent(blank[i].all.start);
        const char *type = S6XML::lookups[i].table;
        const Table &entries = tables[type];
        QByteArray text = "<LookupTable TYPE=\"" + QByteArray(type) + '"';
        if (entries.isEmpty()) {
            text += " />";
        } else {
            text += '>';
            // The map is sorted, so the entries are written by rising number.
            for (auto entry = entries.begin(); entry != entries.end(); ++entry)
                text += line + unit + S6XML::entry(entry.key(), *entry);
            text += line + "</LookupTable>";
        }
        edits.replace(blank[i].all, text);
    }
    return edits.applied(document.bytes());
}

// What can't be named from the tables is named from the session's tracks, or taken off.
class Strips {
public:
    Strips(const S6Session &session, S6RepairReport &report)
        : m_session(session), m_tables(tablesOf(session.document)),
          m_layouts(session.document.layouts()), m_report(report)
    {
    }

    S6::Surface mended()
    {
        S6::Surface surface = m_session.original;
        // Asked once for the whole document: if the track numbers have shifted anywhere, no layout
        // is named by them.
        const bool numbersHold = this->numbersHold();
        for (qsizetype i = 0; i < surface.layouts.size(); ++i) {
            S6::Layout &layout = surface.layouts[i];
            const QList<int> faders = unnamed(layout.strips);
            if (faders.isEmpty()) continue;
            // The layout and its strips are found by the same index, so `m_layouts` must keep the
            // order that the surface was read in.
            const QList<int> lost = numbersHold && isAllOurTracks(m_layouts[i])
                                        ? nameFromTracks(layout.strips, faders)
                                        : faders;
            if (lost.size() < faders.size()) m_report.fromTracks << layout.name;
            if (!lost.isEmpty()) clear(layout.strips, lost, layout.name);
        }
        // Locked faders aren't named by track number; those without a name are emptied.
        if (const QList<int> faders = unnamed(surface.locks); !faders.isEmpty())
            clear(surface.locks, faders, "Locked faders");
        return surface;
    }

private:
    QList<int> unnamed(const S6::Strips &strips) const
    {
        QList<int> faders;
        // A strip that was tied to a track needs nothing more. Any other must find both its
        // identity and its name in the rebuilt tables.
        for (auto strip = strips.begin(); strip != strips.end(); ++strip)
            if (!strip->isTrack() && !isNamed(m_tables, Markup::attributes(strip->xml)))
                faders << strip.key();
        return faders;
    }
    // Gives back those that can't be named: nobody knows how a console writes some kinds.
    QList<int> nameFromTracks(S6::Strips &strips, const QList<int> &faders) const
    {
        QList<int> lost;
        for (const int fader : faders) {
            const auto *track = trackAt(m_session.tracks, Markup::attributes(strips[fader].xml));
            // `trackAt` also accepts a track of unknown kind for a tag without TYPE. Without the
            // second condition such a fader would be tied to a track whose number for the console
            // isn't known.
            if (track && track->kind.s6Type())
                strips[fader] = S6::Assignment::track(track->guid);
            else
                lost << fader;
        }
        return lost;
    }
    bool isAllOurTracks(const S6XML::Layout &layout) const
    {
        const auto strips = m_session.document.strips(layout.element);
        // Every occupied strip has to match a track by number and kind, with or without a name. A
        // single one that doesn't shows that the layout may be about other tracks, and all its
        // unnamed faders are then given up.
        return !m_session.system.isEmpty() &&
               std::all_of(strips.begin(), strips.end(), [&](const auto &strip) {
                   return !strip.track ||
                          trackAt(m_session.tracks, m_session.document.attributes(*strip.track));
               });
    }
    // Faders with a name show whether tracks still are where the document has them.
    bool numbersHold() const
    {
        const QList<Attributes> tags = trackTags(m_session.document);
        return std::all_of(tags.begin(), tags.end(), [&](const Attributes &tag) {
            const S6::Track *track = trackOf(m_session, m_tables, tag);
            // A tag with ORDER 5 whose identity belongs to what is now track 6 shows that the
            // numbers have moved. Tags that lead to none of our tracks say nothing either way.
            return !track || track->order == numberOf(tag, "ORDER");
        });
    }
    void clear(S6::Strips &strips, const QList<int> &faders, const QString &layout)
    {
        // An empty fader is one without an entry, so removing it is all that is needed.
        for (const int fader : faders)
            strips.remove(fader);
        m_report.cleared << S6RepairReport::Cleared{layout, int(faders.size())};
    }

    const S6Session &m_session;
    const Tables m_tables;
    const QList<S6XML::Layout> m_layouts; // as the surface has them
    S6RepairReport &m_report;
};

// Spill zones are no part of a surface that we edit: their unnamed faders are emptied in place.
QByteArray withoutUnnamedSpills(const S6XML &document, S6RepairReport &report)
{
    const auto section = document.element("SpillZones");
    if (!section) return document.bytes();
    const Tables tables = tablesOf(document);
    Edits edits;
    int faders = 0;
    for (const Markup::Element &strip : document.elements("Strip", section->inner)) {
        const auto track = document.findOpen("Track", strip.inner);
        // A strip that holds no track is empty already and isn't counted.
        if (!track || isNamed(tables, document.attributes(*track))) continue;
        // The opening tag loses its closing bracket and is ended in itself, so the strip keeps its
        // attributes and loses its contents.
        edits.replace(strip.all, document.text(strip.tag).chopped(1) + " />");
        ++faders;
    }
    if (faders) report.cleared << S6RepairReport::Cleared{"Spill zones", faders};
    return edits.applied(document.bytes());
}

QString faderCount(int count)
{
    return QString::number(count) + (count == 1 ? " fader" : " faders");
}

} // namespace

int S6RepairReport::clearedCount() const
{
    int count = 0;
    for (const Cleared &layout : cleared)
        count += layout.faders;
    return count;
}

QString S6RepairReport::summary() const
{
    QStringList sentences;
    if (byOrder)
        sentences << "The track names were still there; their tables are put back in order.";
    for (const Source &source : sources)
        sentences << source.name + " names " + faderCount(source.faders) + '.';
    if (!fromTracks.isEmpty())
        sentences
            << fromTracks.join(", ") + (fromTracks.size() == 1 ? " is" : " are") +
                   " named from this session's tracks (each fader's track number and kind match).";
    if (!cleared.isEmpty()) {
        QStringList layouts;
        for (const Cleared &layout : cleared)
            layouts << layout.layout + ' ' + QString::number(layout.faders);
        // With 3 faders in "Mix" and 1 among the locked ones this reads "4 faders can't be named
        // and will be left empty: Mix 3, Locked faders 1."
        sentences << faderCount(clearedCount()) +
                         " can't be named and will be left empty: " + layouts.join(", ") + '.';
    }
    return sentences.join(' ');
}

S6Session::Repair S6Session::planRepair(const AnyThread &mac, const QStringList &candidates) const
{
    if (!hasBlankLookupTables())
        throw PrefsError::damaged(name() + "'s S6 track names aren't blank.");
    const auto blank = blankTables(document);
    // The tables are told apart by their place alone, so one too few or too many would give types
    // to the wrong ones.
    if (blank.size() != qsizetype(S6XML::lookups.size()))
        throw PrefsError::damaged(
            QStringLiteral("%1 has %2 blank tables, not 5, so it wasn't repaired.")
                .arg(name(), QString::number(blank.size())));

    S6RepairReport report;
    const auto byOrder = tablesByOrder(document, blank);
    Names names(*this, byOrder.value_or(Tables()));
    report.byOrder = byOrder.has_value();
    report.total = names.total();
    // Other sessions go first, since `fillIn` adds only what is still missing.
    report.sources = names.takeFrom(mac, candidates);
    names.fillIn(mac);

    const auto rebuilt = edited(withTables(document, blank, names.tables()));
    if (!rebuilt) throw PrefsError::damaged(name() + "'s repair changed nothing.");
    S6Session repaired = read(mac, path, m_data, rebuilt->bytes);
    // The surface is taken before the spill zones are emptied. It still holds afterwards, because
    // they are no part of it.
    const S6::Surface surface = Strips(repaired, report).mended();
    if (const auto spills = repaired.edited(withoutUnnamedSpills(repaired.document, report)))
        repaired = read(mac, path, m_data, spills->bytes);

    // If the surface calls for no edit, the session as rebuilt so far is the result.
    const Edited result = repaired.edited(mac, surface)
                              .value_or(Edited{repaired.m_file.bytes(), repaired.document.bytes()});
    // The finished document is read afresh and tested, so a plan with a blank table or an unnamed
    // track never gets to the caller, nor to `apply`.
    const S6XML written(result.document);
    if (written.hasBlankTables() || written.unnamedTracks())
        throw PrefsError::damaged(
            name() + "'s repair would leave faders without a name, so nothing can be repaired.");
    return {report, repaired, surface, result};
}

SessionEditor::Written S6Session::apply(const SafeWriter &writer, const Repair &repair)
{
    return repair.session.save(writer, repair.result, "before S6 repair");
}
