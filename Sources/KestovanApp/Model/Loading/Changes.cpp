#include "KestovanApp/Model/Loading/Changes.h"

#include "KestovanApp/Model/Preferences/ProfileBuilder.h"

using One = std::pair<const QString &, QString &>; // of a map

Changes::Changes(Common &common, Library &library, ProToolsPrefs &prefs, LiveSettings &live,
                 Surfaces &surfaces, Capture &capture)
    : m_common(common), m_library(library), m_prefs(prefs), m_live(live), m_surfaces(surfaces),
      m_capture(capture), m_started(prefs.now())
{
}

void Changes::proToolsStarted()
{
    m_prefs.reload();
    if (m_people.isEmpty()) m_started = m_prefs.now(); // else nobody was asked since
}

// Pro Tools puts some values back by itself. Where it ended with the profile's own, it didn't, and
// another one will be a change.
void Changes::proToolsEnded()
{
    m_prefs.reload();
    for (Unkept &left : m_left) {
        const Profile &profile = left.profile.profile;
        if (!isThere(left.profile) || !m_people.last().works) continue;
        const QStringList differing = m_prefs.compare()->differences(profile);
        left.prefs.removeIf([&](const QString &label) { return !differing.contains(label); });
        const auto live = m_live.liveChangesAtQuit(profile);
        left.live.removeIf([&](const One &one) { return !live.contains(one.first); });
    }
    m_left.removeIf([](const Unkept &left) { return left.isEmpty(); });
}

bool Changes::isThere(const StoredProfile &profile) const
{
    return !m_people.isEmpty() && m_people.last().profile.file == profile.file;
}

StoredProfile Changes::latest(const StoredProfile &profile) const
{
    if (const auto there = m_library.at(profile.file)) return *there;
    return m_library.storedProfile(profile.profile.name).value_or(profile);
}

Changes::Person &Changes::comes(const StoredProfile &profile)
{
    const auto known = std::ranges::find(m_people, profile.file, &Person::file);
    const Person person = known == m_people.end() ? Person{profile} : *known;
    if (known != m_people.end()) m_people.erase(known);
    return m_people.emplaceBack(person);
}

void Changes::works(const StoredProfile &profile)
{
    comes(profile).works = true;
}

QList<StoredProfile> Changes::worked() const
{
    QList<StoredProfile> profiles;
    for (const Person &person : m_people)
        if (person.works) profiles << latest(person.profile);
    return profiles;
}

// The last one who could be given it: without a session there is no menu to set.
qsizetype Changes::heldInMenu() const
{
    for (qsizetype i = m_people.size(); i-- > 0;)
        if (m_people[i].loaded) return i;
    return m_people.size() - 1;
}

QCoro::Task<> Changes::noteLive()
{
    if (m_people.isEmpty()) co_return;
    const StoredProfile then = m_people.last().profile;
    co_await m_live.refreshLive();
    if (!isThere(then)) co_return;
    const auto note = [this](Person &person, bool ofMenu) {
        for (const QString &id : m_live.liveDifferences(latest(person.profile).profile)) {
            const QString now = *m_live.now().current(id);
            const bool isOlder = !person.loaded && m_started->options.value(id, now) == now;
            if (Profile::isLive(id) == ofMenu && !isOlder &&
                m_live.setting(id)->scope != u"session")
                person.live[id] = now;
        }
    };
    note(m_people[heldInMenu()], true);
    note(m_people.last(), false);
}

QCoro::Task<LiveCounts> Changes::loadLive(StoredProfile profile, LiveSettings::Which which)
{
    const bool byHand = which == LiveSettings::All;
    if (!byHand && !m_common.settings.autoApplyLive.value()) {
        comes(profile);
        co_return LiveCounts();
    }
    if (byHand && isThere(profile))
        m_people.last().live.clear();
    else
        co_await noteLive();
    comes(profile).loaded = m_live.now().isUsable();
    if (!profile.profile.live || profile.profile.live->isEmpty()) co_return LiveCounts();
    const LiveOutcome outcome = co_await m_live.applyLive(profile.profile, which);
    for (Unkept &left : m_left) // changed once more, it is another change
        if (left.profile.file == profile.file)
            left.live.removeIf([&](const One &one) { return outcome.applied.contains(one.first); });
    co_return LiveCounts::of(outcome);
}

// Whether its person left that preference so, and both sides are still as they were.
bool Changes::isLeft(const StoredProfile &profile, const QString &label, bool ofThatRun) const
{
    return std::ranges::any_of(m_left, [&](const Unkept &left) {
        const Profile &then = left.profile.profile;
        return left.profile.file == profile.file && left.prefs.contains(label) &&
               (!ofThatRun || left.ofThisRun.contains(label)) &&
               m_prefs.now()->holdsSame(*left.held.prefs, label) &&
               holdSame(profile.profile.settings, then.settings, label) &&
               holdSame(profile.profile.files, then.files, label);
    });
}

// What was there before that run, and was never loaded over, is still worth a load.
QStringList Changes::open(const StoredProfile &profile) const
{
    const auto by = m_prefs.compare();
    return m_open.of({by, profile}, [&] {
        QStringList labels = by->differences(profile.profile);
        labels.removeIf([&](const QString &label) { return isLeft(profile, label, true); });
        return labels;
    });
}

Unkept Changes::unkept(const StoredProfile &profile, bool ofThisRun) const
{
    Unkept found{.profile = profile};
    const auto held = m_capture.held();
    if (!held) return found;
    found.held = *held;
    const PrefsSnapshot &now = *held->prefs;
    const QStringList differing = m_prefs.compare()->differences(profile.profile);
    for (const QString &label : differing) {
        if (isLeft(profile, label, false)) continue;
        if (now.doubtful.contains(label)) continue; // only Pro Tools' own window knows it
        const bool isOfThisRun = m_started->file && !now.holdsSame(*m_started, label);
        if (ofThisRun && !isOfThisRun) continue;
        if (isOfThisRun) found.ofThisRun << label;
        found.prefs << label;
    }
    found.isAll = found.prefs == differing;

    const auto person = std::ranges::find(m_people, profile.file, &Person::file);
    if (person != m_people.end()) found.live = person->live;
    const bool holdsMenu =
        m_people.isEmpty() || m_people[heldInMenu()].profile.file == profile.file;
    const bool holdsMac = m_people.isEmpty() || isThere(profile);
    const bool loaded = person != m_people.end() && person->loaded;
    for (const auto &[id, value] : m_live.liveChangesAtQuit(profile.profile).asKeyValueRange()) {
        const bool isOlder = ofThisRun && !loaded && m_started->options.value(id) == value;
        if (!isOlder && (Profile::isLive(id) ? holdsMenu : holdsMac)) found.live.insert(id, value);
    }
    if (!ofThisRun) found.eucon = m_surfaces.changes(profile.profile).size();

    const auto saved = profile.profile.live.value_or(QMap<QString, QString>());
    found.live.removeIf([&](const One &one) { return saved.value(one.first) == one.second; });
    for (const Unkept &left : m_left) {
        const Profile &then = left.profile.profile;
        if (left.profile.file != profile.file) continue;
        found.live.removeIf([&](const One &one) {
            return left.live.value(one.first) == one.second && then.live &&
                   then.live->value(one.first) == saved.value(one.first);
        });
        if (left.eucon && left.held.profile.eucon == held->profile.eucon &&
            then.eucon == profile.profile.eucon)
            found.eucon = 0;
    }
    return found;
}

QCoro::Task<Saved> Changes::keep(Unkept changed, bool prefs, bool live)
{
    std::optional<QSet<QString>> only;
    if (!changed.isAll) only.emplace(changed.prefs.begin(), changed.prefs.end());
    if (only && changed.eucon)
        for (const EuControl::Part part : EuControl::allParts)
            only->insert(EuControl::itemName(part));
    const auto change = [&](Profile &profile) {
        if (prefs)
            profile = ProfileBuilder::updating(profile, changed.held.profile, only,
                                               changed.held.prefs->unreadableFiles);
        if (!live || changed.live.isEmpty()) return;
        if (!profile.live) profile.live.emplace();
        profile.live->insert(changed.live);
    };
    const QString name = changed.profile.profile.name,
                  folder = parentFolder(latest(changed.profile).file);
    if (m_common.reachability.isOutOfReach(folder))
        m_common.messages.say(quoted(name) + " can't be reached now, and is updated once it can");
    const Subscription waits = m_common.writing.tell("Updating " + quoted(name) + "…");
    co_await m_common.reachability.mayCome(m_scope, folder);
    co_return co_await m_library.edit(latest(changed.profile), change, Allowed::OwnChanges);
}

void Changes::leave(const Unkept &asked)
{
    Unkept left = asked;
    if (m_live.now().isUsable()) { // theirs may have been loaded before they answered
        const QStringList differing = m_live.liveDifferences(latest(asked.profile).profile);
        left.live.removeIf([&](const One &one) { return !differing.contains(one.first); });
    }
    m_left << left;
    m_open.forget();
}

void Changes::renamed(const ProfileRef &from, const ProfileRef &to)
{
    const auto follow = [&](StoredProfile &profile) {
        if (profile.file == from.file) profile.file = to.file;
    };
    for (Person &person : m_people)
        follow(person.profile);
    for (Unkept &left : m_left)
        follow(left.profile);
}
