/*
 * Turns layouts into fader numbers with track names, which mean something in any session, and back
 * into assignments to the open session's tracks. `read` makes a `Source` from a session or a
 * layouts file, and `setSource` keeps it. `add` and `replace` then look up the names through
 * `S6TrackNames` and pass the result to the editor as a change that can be undone. Names that
 * aren't found leave their faders empty, which is why `missing` is there to be asked first.
 * `exportData` writes the format that `layoutsIn` accepts.
 */
#include "KestovanApp/Model/Console/S6LayoutImport.h"

#include "KestovanApp/Model/Console/S6LayoutsFile.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

// 16 × 1,048,576 = 16,777,216 bytes, passed to the read as its limit.
constexpr qint64 largestLayoutsFile = qint64(16) << 20;

QList<PortableLayout> portable(const QList<S6::Layout> &layouts, const S6Session &session)
{
    QList<PortableLayout> result;
    for (const S6::Layout &layout : layouts) {
        PortableLayout one{.name = layout.name, .from = session.name()};
        // Strips are keyed from 0 and portable ones count from 1: key 0 becomes fader 1.
        // `S6TrackNames::strips` takes the 1 off again.
        for (auto strip = layout.strips.begin(); strip != layout.strips.end(); ++strip)
            one.strips << PortableStrip{strip.key() + 1, session.nameOf(*strip)};
        result << one;
    }
    return result;
}

QList<PortableLayout> layoutsIn(Mac &mac, const QString &path)
{
    const QString program = AppName(mac).display();
    const auto file = decode<S6LayoutsFile>(mac.files.read(path, largestLayoutsFile));
    // The format contains the program's display name, so a file written under another name is
    // refused.
    if (file.format != S6LayoutsFile::formatName(program))
        throw PrefsError::io(lastComponent(path) + " isn't a " + program + " layouts file.");
    return file.layouts;
}

QString loose(const QString &name)
{
    return nameKey(trimBlanks(name));
}

} // namespace

S6TrackNames::S6TrackNames(const QList<S6::Track> &tracks)
{
    for (const S6::Track &track : tracks) {
        // Left out of both tables, so a layout's name never leads to such a track.
        if (track.kind.type == S6::Kind::Other) continue;
        // The first track with a name keeps it. Without this check a later one of the same name
        // would take its place.
        if (const QString key = textKey(track.name); !m_exact.contains(key))
            m_exact.insert(key, track);
        if (const QString key = loose(track.name); !m_loose.contains(key))
            m_loose.insert(key, track);
    }
}

std::optional<S6::Track> S6TrackNames::find(const QString &name) const
{
    // Exact names go first so that "Kick" and "KICK" in one session each find their own track.
    // "kick" then gets whichever of them comes first.
    if (const auto exact = m_exact.constFind(textKey(name)); exact != m_exact.constEnd())
        return *exact;
    const auto similar = m_loose.constFind(loose(name));
    return similar == m_loose.constEnd() ? std::nullopt : std::optional(*similar);
}

S6TrackNames::Missing S6TrackNames::missing(const PortableLayout &layout) const
{
    Missing missing;
    for (const PortableStrip &strip : layout.strips) {
        // A strip called "?" counts as unnamed only if no track is found for it. Two strips for a
        // missing "Bass" and two for "?" give one name and two unnamed, so `count()` is 3.
        if (find(strip.track)) continue;
        if (strip.track == u'?')
            ++missing.unnamed;
        else if (!missing.names.contains(strip.track))
            missing.names << strip.track;
    }
    return missing;
}

S6::Strips S6TrackNames::strips(const PortableLayout &layout) const
{
    S6::Strips strips;
    for (const PortableStrip &strip : layout.strips) {
        // Numbers come from a file and may be anything. Those below 1 or above the console's limit
        // are skipped, not moved to another fader.
        if (strip.fader < 1 || strip.fader > S6::maxLayoutStrips) continue;
        if (const auto track = find(strip.track))
            strips.insert(strip.fader - 1, S6::Assignment::track(track->guid));
    }
    return strips;
}

S6LayoutImport::Source S6LayoutImport::read(Mac &mac, const QString &path)
{
    const QString file = lastComponent(path);
    try {
        if (pathExtension(path).toLower() == u"json")
            return {withoutExtension(file), layoutsIn(mac, path), {}};
        const S6Session session = S6Session::open(mac, path);
        return {withoutExtension(file), portable(session.original.layouts, session), {}};
    } catch (const Failure &failure) {
        // Puts the file's name in front of whatever went wrong, for both kinds of files.
        throw PrefsError::io("Couldn't read " + file + ": " + failure.text());
    }
}

void S6LayoutImport::setSource(std::optional<Source> source)
{
    m_source = std::move(source);
    // The preview may show a layout of the source that was just replaced.
    m_editor.preview({});
}

S6TrackNames S6LayoutImport::tracks() const
{
    // Made anew on each call, so it fits the session that is open now. Without one it is empty,
    // and every name is missing.
    return S6TrackNames(m_editor.session() ? m_editor.session()->tracks : QList<S6::Track>());
}

S6TrackNames::Missing S6LayoutImport::missing(const PortableLayout &layout) const
{
    return tracks().missing(layout);
}

// Goes by the "?" alone and looks up no tracks, so unlike `missing` it needs no open session.
int S6LayoutImport::unnamed(const QList<PortableLayout> &layouts)
{
    int count = 0;
    for (const PortableLayout &layout : layouts)
        for (const PortableStrip &strip : layout.strips)
            count += strip.track == u'?';
    return count;
}

std::optional<int> S6LayoutImport::find(const QString &name) const
{
    const auto &layouts = m_editor.document().surface.layouts;
    for (int i = 0; i < layouts.size(); ++i)
        if (sameText(layouts[i].name, name)) return i;
    return {};
}

QString S6LayoutImport::uniqueName(const QString &name) const
{
    // Starts at 2 and doesn't try the plain name, which the caller has found taken. With "Drums 2"
    // taken as well, "Drums" becomes "Drums 3".
    for (int number = 2;; ++number)
        if (const QString free = name + ' ' + QString::number(number); !find(free)) return free;
}

void S6LayoutImport::add(const PortableLayout &layout, const QString &name)
{
    const QString session = m_editor.session() ? m_editor.sessionName() : "the session";
    // Must be asked before `append`, after which the list is no longer empty.
    const bool first = m_editor.document().surface.layouts.isEmpty(); // takes the title's place
    m_editor.append(name, tracks().strips(layout),
                    "Imported “" + name + "”. Save to Session writes it into " + session + ".",
                    first ? std::optional(0) : std::nullopt);
}

void S6LayoutImport::replace(const PortableLayout &layout)
{
    const auto index = find(layout.name);
    if (!index) {
        add(layout, layout.name);
        return;
    }
    S6::Surface surface = m_editor.document().surface;
    // Only the strips change. The layout keeps its name, its number and its `from`, which ties it
    // to the one in the session's file.
    surface.layouts[*index].strips = tracks().strips(layout);
    m_editor.change(std::move(surface), "Replaced “" + layout.name +
                                            "” with the imported layout. Undo brings the old one "
                                            "back.");
    m_editor.setMode(S6Editor::Mode::Layouts);
    // The index still holds, since the layout was changed in place.
    m_editor.selectLayout(*index);
}

QList<PortableLayout> S6LayoutImport::layoutsForProfile(bool all) const
{
    if (!m_editor.session()) return {};
    const auto chosen = m_editor.layout();
    // Taken from the edited surface, so changes that aren't saved yet go along. Without `all` and
    // with no layout chosen, the result is empty.
    return portable(all      ? m_editor.document().surface.layouts
                    : chosen ? QList{*chosen}
                             : QList<S6::Layout>(),
                    *m_editor.session());
}

QByteArray S6LayoutImport::exportData() const
{
    if (!m_editor.session()) throw PrefsError::io("No session open.");
    return encode(S6LayoutsFile{S6LayoutsFile::formatName(AppName(m_mac).display()), 1,
                                m_editor.sessionName(), m_mac.clock.now(),
                                layoutsForProfile(true)});
}
