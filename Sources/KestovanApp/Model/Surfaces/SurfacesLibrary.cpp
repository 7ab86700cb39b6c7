/*
 * Edits the S6 layouts and knob maps kept in profiles, and sends knob maps into EuControl's own
 * files. An edit hands a lambda to the library, which runs it on the profile and gives back what
 * became of it. Knob maps are stored as texts and parsed whenever they are compared. Sending works
 * out its changes twice, once to see whether there is anything to do and again after EuControl was
 * closed, and only the second list is written.
 */
#include "KestovanApp/Model/Surfaces/Surfaces.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6Library.h"

using EuControl::Change;

QList<StoredProfile> Surfaces::profilesWithS6Layouts() const
{
    QList<StoredProfile> found = m_library.profiles();
    found.removeIf([](const StoredProfile &one) {
        // A missing list and an empty one count the same.
        return !one.profile.s6Layouts || one.profile.s6Layouts->isEmpty();
    });
    return found;
}

QCoro::Task<Saved> Surfaces::addS6Layouts(StoredProfile profile, QList<PortableLayout> layouts,
                                          bool replacing)
{
    // The lambda refers to parameters that live in this coroutine's frame. Awaiting the edit here,
    // rather than handing its task on, keeps them alive until it has run.
    co_return co_await m_library.edit(profile, [&](Profile &changed) {
        QList<PortableLayout> all = changed.s6Layouts.value_or(QList<PortableLayout>());
        // Each layout is added to the result of the one before, so layouts in the same call also
        // meet each other.
        for (const PortableLayout &layout : std::as_const(layouts))
            all = S6Library::adding(layout, all, replacing);
        changed.s6Layouts = all;
    });
}

QCoro::Task<Saved> Surfaces::removeS6Layout(StoredProfile profile, QString name)
{
    co_return co_await m_library.edit(profile, [&](Profile &changed) {
        if (!changed.s6Layouts) return;
        changed.s6Layouts->removeIf([&](const auto &one) { return sameText(one.name, name); });
        // The last layout takes the list with it, so the profile goes back to having none rather
        // than an empty one.
        if (changed.s6Layouts->isEmpty()) changed.s6Layouts.reset();
    });
}

QList<StoredProfile> Surfaces::profilesWithKnobMaps() const
{
    QList<StoredProfile> found = m_library.profiles();
    found.removeIf([](const StoredProfile &one) {
        const bool own = one.profile.knobMaps && !one.profile.knobMaps->isEmpty();
        // Maps that came with the profile's EuControl settings count as much as its own.
        return !own && !(one.profile.eucon && !one.profile.eucon->knobMaps.isEmpty());
    });
    return found;
}

// The first that is for the same plug-in's same function.
template <class Maps>
static auto sameTarget(Maps &maps, const KnobMap &map)
{
    return std::find_if(maps.begin(), maps.end(),
                        [&](const KnobMap &other) { return map.sameTarget(other); });
}

// The profile's own maps come first, in stored order and unfiltered. One of EuControl's is added
// only when no map in the list so far has its target: own A with EuControl's A and B gives own A,
// then B. Texts that can't be parsed are left out.
QList<KnobMap> Surfaces::knobMaps(const Profile &profile)
{
    QList<KnobMap> maps;
    for (const QString &text : profile.knobMaps.value_or(QStringList()))
        if (const auto map = KnobMap::parse(text.toUtf8())) maps << *map;
    if (!profile.eucon) return maps;
    QStringList texts = profile.eucon->knobMaps.values();
    // Sorted by text, not by file name. This also decides which of two EuControl maps for the same
    // target is kept: the first in this order.
    std::stable_sort(texts.begin(), texts.end(), plainLess);
    for (const QString &text : texts)
        if (const auto map = KnobMap::parse(text.toUtf8());
            map && sameTarget(maps, *map) == maps.end())
            maps << *map;
    return maps;
}

// Texts that can't be read stay where they are.
QCoro::Task<Saved> Surfaces::addKnobMaps(StoredProfile profile, QList<KnobMap> maps)
{
    co_return co_await m_library.edit(profile, [&](Profile &changed) {
        QStringList texts = changed.knobMaps.value_or(QStringList());
        for (const KnobMap &map : std::as_const(maps)) {
            // Searches the texts as changed so far. A match is replaced in its place, so the order
            // stays, and of two given maps for the same target the later one wins.
            const auto same = std::find_if(texts.begin(), texts.end(), [&](const QString &text) {
                const auto stored = KnobMap::parse(text.toUtf8());
                return stored && map.sameTarget(*stored);
            });
            if (same == texts.end())
                texts << QString::fromUtf8(map.xml);
            else
                *same = QString::fromUtf8(map.xml);
        }
        changed.knobMaps = texts;
    });
}

QCoro::Task<Saved> Surfaces::removeKnobMap(StoredProfile profile, KnobMap map)
{
    co_return co_await m_library.edit(profile, [&](Profile &changed) {
        if (!changed.knobMaps) return;
        // Compares the whole map, not just its target, so a map that was changed since stays. A
        // text that can't be parsed equals no map and stays too.
        changed.knobMaps->removeIf(
            [&](const QString &text) { return KnobMap::parse(text.toUtf8()) == map; });
        if (changed.knobMaps->isEmpty()) changed.knobMaps.reset();
    });
}

QList<KnobMap> Surfaces::euControlKnobMaps() const
{
    QList<KnobMap> maps;
    // Until the settings have been read there are no maps to give.
    if (const auto now = euControl())
        for (const QString &text : now->knobMaps)
            if (const auto map = KnobMap::parse(text.toUtf8())) maps << *map;
    return maps;
}

// A file of another plug-in's map isn't written over.
static QString freeFile(const KnobMap &map, const QMap<QString, QString> &files)
{
    const auto taken = [&](const QString &name) {
        return std::ranges::any_of(files.keys(),
                                   [&](const auto &one) { return sameIgnoringCase(one, name); });
    };
    const QString name = map.fileName();
    QString file = name;
    // Counting starts at 2: if the map's name is Pan.xml, and that and Pan 2.xml are taken, the
    // result is Pan 3.xml.
    for (int count = 2; taken(file); ++count)
        file = withoutExtension(name) + u' ' + QString::number(count) + ".xml";
    return file;
}

// Each map goes into the file that drives the same knobs, whose further layouts stay.
static QList<Change> sending(const QList<KnobMap> &maps,
                             const std::optional<EuControlSettings> &now)
{
    // A working copy that takes in each map as it is placed, so a later map sees the files as the
    // earlier ones leave them. `changed` holds just the files to write, each once with its last
    // text.
    QMap<QString, QString> files = now ? now->knobMaps : QMap<QString, QString>();
    QMap<QString, QString> changed;
    for (const KnobMap &map : maps) {
        QString file;
        KnobMap sent = map;
        for (const auto &[name, text] : files.asKeyValueRange()) {
            const auto there = KnobMap::parse(text.toUtf8());
            if (!there || !map.sameTarget(*there)) continue;
            file = name;
            sent = map.adding(*there).value_or(map);
            // The emptied text is the mark for nothing to send, tested after the loop.
            if (sent.content() == there->content()) sent.xml.clear();
            break;
        }
        if (sent.xml.isEmpty()) continue; // EuControl has it
        if (file.isEmpty()) file = freeFile(map, files);
        files[file] = changed[file] = QString::fromUtf8(sent.fileText());
    }
    QList<Change> changes;
    for (const auto &[file, text] : changed.asKeyValueRange())
        changes.append({EuControl::Part::KnobMaps, file, {}, text});
    return changes;
}

QCoro::Task<Outcome> Surfaces::sendKnobMapsToEuControl(QList<KnobMap> maps)
try {
    const Outcome alreadyThere{true,
                               QString("EuControl already has ") +
                                   (maps.size() == 1 ? "this knob map." : "these knob maps.")};
    // Looked at first, so that nobody waits for the transport or has EuControl closed for nothing.
    if (sending(maps, euControlNow()).isEmpty()) co_return alreadyThere;
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, QStringLiteral("sending knob maps to EuControl"));
    if (turn != Turn::Go) co_return Outcome{false, {}};
    // Held until the function ends, so it outlives the write below.
    const auto closed = co_await closeEuControl(QStringLiteral("adding knob maps"));
    if (!closed) co_return Outcome{false, {}};

    // The files may have changed during the waits, so the first list is out of date by now.
    const QList<Change> changes = sending(maps, euControlNow());
    if (changes.isEmpty()) co_return alreadyThere;
    write(changes, "EuControl · before S6 editor knob maps");
    co_return Outcome{true, "Sent " + counted(changes.size(), "knob map") +
                                " to EuControl. Undo Last Load takes " +
                                (changes.size() == 1 ? "it" : "them") + " back out."};
} catch (const Failure &failure) {
    co_return Outcome{false, "Couldn't send the knob maps to EuControl: " + failure.text()};
}
