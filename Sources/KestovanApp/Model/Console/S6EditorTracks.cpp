/*
 * Keeps the state of the editor's track list and works out which tracks it shows and on which
 * faders they are. Changes to `m_trackList` go through `edit`, and picks go through `pickTracks`,
 * which puts them in the session's order. `visibleTracks` filters the session's tracks by kind and
 * query, and a range click counts its places in the visible list that its caller hands in.
 * `whereTracksAre` reads the current strips instead, with the locks and the mode.
 */
#include "KestovanApp/Model/Console/S6EditorModel.h"
#include "KestovanKit/Base/TextRules.h"

#include <array>

using namespace S6Editor;

namespace S6Editor {

QString filterName(Filter filter)
{
    // Indexed by the enum's value, so the order must be that of `Filter`: `Filter::Midi` is 4 and
    // finds "MIDI".
    static const std::array<QString, filterCount> names{"Audio", "Aux",    "VCA",    "Instrument",
                                                        "MIDI",  "Folder", "Master", "Other"};
    return names[size_t(filter)];
}

Filter filterOf(const S6::Kind &kind)
{
    switch (kind.type) {
    case S6::Kind::Audio:
        return Filter::Audio;
    case S6::Kind::Aux:
        return Filter::Aux;
    case S6::Kind::Vca:
        return Filter::Vca;
    case S6::Kind::Folder:
    case S6::Kind::RoutingFolder:
        return Filter::Folder;
    case S6::Kind::Instrument:
        return Filter::Instrument;
    case S6::Kind::Midi:
        return Filter::Midi;
    case S6::Kind::Master:
        return Filter::Master;
    case S6::Kind::Other:
        break;
    }
    return Filter::Other;
}

QSet<Filter> allFilters()
{
    QSet<Filter> all;
    // Relies on the values running from 0 without gaps. A new filter needs a higher `filterCount`
    // and a name in `filterName` too.
    for (int i = 0; i < filterCount; ++i)
        all << Filter(i);
    return all;
}

} // namespace S6Editor

void S6EditorModel::setQuery(const QString &query)
{
    edit(m_trackList, [&](TrackList &now) { now.query = query; });
}

void S6EditorModel::setKinds(const QSet<Filter> &kinds)
{
    edit(m_trackList, [&](TrackList &now) { now.kinds = kinds; });
}

void S6EditorModel::setShowType(bool on)
{
    edit(m_trackList, [&](TrackList &now) { now.showType = on; });
}

void S6EditorModel::pickTracks(const QStringList &guids)
{
    // Built by walking the session, not the argument: this gives the session's order and drops
    // GUIDs the session doesn't have. Without a session nothing stays picked.
    QStringList picked;
    if (session())
        for (const S6::Track &track : session()->tracks)
            if (guids.contains(track.guid)) picked << track.guid;
    edit(m_trackList, [&](TrackList &now) { now.picked = picked; });
}

void S6EditorModel::clickTrack(const QString &guid, const QStringList &visible, Click click)
{
    preview({}); // its faders take no tracks
    const TrackList now = trackList();
    // -1 when there is no anchor or the filters hide it. A range click then falls through and acts
    // like a plain one.
    const qsizetype from = now.anchor ? visible.indexOf(*now.anchor) : -1;
    const qsizetype to = visible.indexOf(guid);
    if (click == Click::Range && from >= 0 && to >= 0) {
        // Works in both directions: from 5 to 2 takes 4 tracks starting at 2. The anchor stays
        // where it was, so the next range click starts from the same track.
        pickTracks(visible.mid(std::min(from, to), std::abs(to - from) + 1));
        return;
    }
    QStringList picked = now.picked;
    // A plain click on the only picked track unpicks it. With Add, `removeAll` returns 0 when the
    // track wasn't picked, and only then is it appended.
    if (click != Click::Add)
        picked = now.picked == QStringList{guid} ? QStringList() : QStringList{guid};
    else if (!picked.removeAll(guid))
        picked << guid;
    pickTracks(picked);
    edit(m_trackList, [&](TrackList &list) { list.anchor = guid; });
}

QList<S6::Track> S6EditorModel::visibleTracks() const
{
    if (!session()) return {};
    const auto plain = [](const QString &text) { return textKey(text).toLower(); };
    const QString wanted = plain(trimBlanks(trackList().query));
    QList<S6::Track> visible;
    // An empty query is contained in every name, so then the kinds alone decide.
    for (const S6::Track &track : session()->tracks)
        if (trackList().kinds.contains(filterOf(track.kind)) && plain(track.name).contains(wanted))
            visible << track;
    return visible;
}

QHash<QString, QString> S6EditorModel::whereTracksAre() const
{
    const S6::Strips strips = current();
    const S6::Strips &locks = document().surface.locks;
    const bool around = goesAround(), layouts = console().mode == Mode::Layouts;
    const S6Slots places = slots();
    QHash<QString, QString> result;
    for (auto strip = strips.begin(); strip != strips.end(); ++strip) {
        if (!strip->isTrack()) continue;
        const int slot = strip.key();
        // When layouts go around the locks, a slot isn't a fader number and `places` must
        // translate it. Otherwise the slot is the fader, and a negative one is on none.
        const auto fader = around      ? places.fader(slot)
                           : slot >= 0 ? std::optional(slot)
                                       : std::nullopt;
        QString where = fader ? QString::number(*fader + 1) : QStringLiteral("off");
        // Slot 4 reads "5", or "5*" when a lock holds it. A track on several strips gets them all
        // in one text, separated by commas.
        if (layouts && !around && locks.contains(slot)) where += '*';
        QString &all = result[strip->guid];
        all += (all.isEmpty() ? QString() : QStringLiteral(", ")) + where;
    }
    return result;
}
