#include "KestovanApp/Model/Loading/Changes.h"

#include "KestovanApp/Model/Preferences/ProfileBuilder.h"
#include "KestovanKit/Preferences/ProTools.h"

using One = std::pair<const QString &, QString &>; // of a map

static constexpr auto accountFile = "At Work.json";

Changes::Changes(Common &common, Library &library, ProToolsPrefs &prefs, LiveSettings &live,
                 Surfaces &surfaces, Capture &capture)
    : m_common(common), m_library(library), m_prefs(prefs), m_live(live), m_surfaces(surfaces),
      m_capture(capture), m_started(prefs.now())
{
}

QCoro::Task<> Changes::recall()
{
    const qint64 run = ProTools::process(m_common.mac.workspace);
    if (!run) co_return;
    m_found.emplace();
    const auto stored = co_await m_prefs.stored<Account>(accountFile);
    const auto found = std::exchange(m_found, {});
    if (!found) co_return; // everybody was asked
    if (stored && stored->run == run) putFirst(stored->people, *found);
    store();
}

void Changes::putFirst(const QList<Person> &people, const Values &found)
{
    const QList<Person> since = std::exchange(m_account.people, people);
    takeBack(found);
    for (Person person : since) {
        const auto known = std::ranges::find(m_account.people, person.name(), &Person::name);
        if (known != m_account.people.end()) {
            person.works |= known->works;
            known->changed.insert(person.changed);
            person.changed = known->changed;
            m_account.people.erase(known);
        }
        give(m_account.people.emplaceBack(person), person.given);
    }
}

// Of each profile what changes are found by, should it be away after the next start: whole ones can
// be large.
void Changes::store()
{
    if (m_found) return;
    Account account = m_account;
    for (Person &person : account.people) {
        Profile &profile = person.profile.profile;
        const auto live = profile.live;
        profile = Profile::of(profile, profile.name, profile.created);
        profile.live = live;
    }
    m_prefs.store(accountFile, encode(account, JsonStyle::Compact));
}

qint64 Changes::lastWritten() const
{
    const auto info = m_common.mac.files.target(ProTools::defaultPrefs(m_common.mac.places));
    return info ? info->modified.toMSecsSinceEpoch() : 0;
}

void Changes::proToolsStarted()
{
    m_prefs.reload();
    const bool wereAsked = m_account.people.isEmpty();
    if (wereAsked || !m_started->file) m_started = m_prefs.now();
    const qint64 run = ProTools::process(m_common.mac.workspace);
    // Nobody is known in another run yet. After a crash an older Options menu is there, which
    // nobody has changed.
    if (!wereAsked && m_account.run && m_account.run != run) {
        const Values menu = m_prefs.now()->options;
        if (m_account.started != lastWritten()) takeBack(menu);
        give(comes(profileOf({})), menu);
    }
    m_account.run = run;
    m_account.started = lastWritten();
    store();
}

void Changes::asked()
{
    m_account = {};
    m_found.reset();
    store();
}

// Where Pro Tools ended with the profile's own value, what its person left before is over.
void Changes::proToolsEnded()
{
    m_prefs.reload();
    for (Unkept &left : m_left) {
        const QStringList differing = m_prefs.compare()->changedByLoad(left.profile.profile);
        left.prefs.removeIf([&](const QString &label) { return !differing.contains(label); });
    }
    m_left.removeIf([](const Unkept &left) { return left.isEmpty(); });
}

StoredProfile Changes::latest(const StoredProfile &profile) const
{
    if (const auto there = m_library.at(profile.file)) return *there;
    return m_library.storedProfile(profile.profile.name).value_or(profile);
}

// Who comes first has had what was there since Pro Tools started.
Changes::Values Changes::present() const
{
    Values values = m_live.now().values();
    if (m_account.people.isEmpty() && !m_found) values.insert(m_started->options);
    return values;
}

// One that isn't there now is taken to be as Pro Tools was: what differs then was changed.
StoredProfile Changes::profileOf(const QString &name) const
{
    if (const auto stored = m_library.storedProfile(name)) return *stored;
    const QDateTime now = wholeSeconds(m_common.mac.clock.now());
    Profile asItWas{.created = now}; // a fresh Pro Tools has no preferences yet
    if (m_started->file) asItWas = ProfileBuilder::capture({}, {.prefs = m_started, .now = now});
    asItWas.name = name;
    asItWas.live = present();
    return {{}, asItWas};
}

Changes::Person &Changes::comes(const StoredProfile &profile)
{
    QList<Person> &people = m_account.people;
    const auto known = std::ranges::find(people, nameKey(profile.profile.name), &Person::name);
    if (known != people.end()) {
        if (!profile.file.isEmpty()) known->profile = profile;
        std::rotate(known, known + 1, people.end());
        return people.last();
    }
    const Values values = present();
    takeBack();
    give(people.emplaceBack(Person{profile}), values);
    return people.last();
}

void Changes::give(Person &to, const Values &values)
{
    for (Person &person : m_account.people)
        person.given.removeIf([&](const One &one) { return values.contains(one.first); });
    to.given.insert(values);
}

// What isn't as it was given was changed, and may be replaced now.
void Changes::takeBack()
{
    const Values now = m_live.now().values();
    if (m_found && m_found->isEmpty()) m_found = now;
    takeBack(now);
}

void Changes::takeBack(const Values &now)
{
    for (Person &person : m_account.people)
        person.given.removeIf([&](const One &one) {
            const auto value = now.constFind(one.first);
            if (value == now.constEnd()) return false;
            if (*value != one.second) person.changed.insert(one.first, *value);
            return true;
        });
}

void Changes::works(const QString &name)
{
    comes(profileOf(name)).works = true;
    store();
}

void Changes::updated(const StoredProfile &profile)
{
    const auto person =
        std::ranges::find(m_account.people, nameKey(profile.profile.name), &Person::name);
    if (person == m_account.people.end()) return;
    const Profile then = std::exchange(person->profile, profile).profile;
    // What wasn't ticked may have been saved from elsewhere since they came.
    Profile &known = person->profile.profile;
    for (const QString &label : m_prefs.compare()->changedByLoad(profile.profile)) {
        if (then.settings.contains(label)) known.settings[label] = then.settings[label];
        if (then.files.contains(label)) known.files[label] = then.files[label];
    }
    const Values saved = profile.profile.live.value_or(Values()), now = m_live.now().values();
    for (auto [id, given] : person->given.asKeyValueRange())
        if (now.contains(id) && saved.value(id) == now[id]) given = now[id];
    store();
}

void Changes::nobodyWorks()
{
    comes(profileOf({}));
    store();
}

void Changes::gone(const QString &name)
{
    for (Person &person : m_account.people)
        if (person.name() == nameKey(name)) person.trashed |= std::exchange(person.works, false);
    store();
}

QList<StoredProfile> Changes::worked() const
{
    QList<StoredProfile> profiles;
    for (const Person &person : m_account.people)
        if (person.works ||
            (person.trashed && m_library.storedProfile(person.profile.profile.name)))
            profiles << latest(person.profile);
    return profiles;
}

QCoro::Task<bool> Changes::settled(Scope &scope)
{
    const bool waits = m_loads.isClosed();
    if (waits) co_await m_loads.enter(scope);
    co_return !waits;
}

QCoro::Task<LiveCounts> Changes::loadLive(StoredProfile profile, LiveSettings::Which which)
{
    const Subscription turn = co_await m_loads.enter(m_scope);
    const bool byHand = which == LiveSettings::All;
    const int run = m_common.proTools.now().number;
    co_await m_live.refreshLive();
    takeBack();
    store();
    LiveOutcome outcome;
    if (byHand || m_common.settings.autoApplyLive.value())
        outcome = co_await m_live.applyLive(profile.profile, which);
    // Another run has a menu of its own.
    if (const Run now = m_common.proTools.now(); now.running && now.number == run) {
        Person &person = comes(profile);
        if (byHand) person.changed.clear(); // they gave that up
        give(person, m_live.now().values());
        store();
    }
    co_return LiveCounts::of(outcome);
}

// Whether its person left that preference so, and both sides are still as they were.
bool Changes::isLeft(const StoredProfile &profile, const QString &label, bool ofThatRun) const
{
    return std::ranges::any_of(m_left, [&](const Unkept &left) {
        const Profile &then = left.profile.profile;
        return left.profile.file == profile.file && left.prefs.contains(label) &&
               (!ofThatRun || left.ofThisRun.contains(label)) &&
               m_prefs.now()->holdsSame(left.held.prefs(), label) &&
               holdSame(profile.profile, then, label);
    });
}

// What was there before that run, and was never loaded over, is still worth a load.
QStringList Changes::open(const StoredProfile &profile) const
{
    const auto by = m_prefs.compare();
    return m_open.of({by, profile}, [&] {
        QStringList labels = by->changedByLoad(profile.profile);
        labels.removeIf([&](const QString &label) { return isLeft(profile, label, true); });
        return labels;
    });
}

Unkept Changes::unkept(const StoredProfile &profile, bool ofThisRun) const
{
    Unkept found{.profile = profile};
    const auto held = m_capture.held(m_started);
    if (!held) return found;
    found.held = *held;
    const PrefsSnapshot &now = held->prefs();
    const QStringList differing = m_prefs.compare()->changedByLoad(profile.profile);
    const auto person =
        std::ranges::find(m_account.people, nameKey(profile.profile.name), &Person::name);
    // A late answer or another Mac has saved it since its person came: then it's no change here.
    const auto isSavedSince = [&](const QString &label) {
        if (person == m_account.people.end()) return false;
        const Profile &then = person->profile.profile, &now = profile.profile;
        return (then.settings.contains(label) && !holdSame(then.settings, now.settings, label)) ||
               (then.files.contains(label) && !holdSame(then.files, now.files, label));
    };
    for (const QString &label : differing) {
        if (now.doubtful.contains(label)) continue; // only Pro Tools' own window knows it
        const bool isOfThisRun = held->isOfThisRun(label);
        if (!isOfThisRun && (ofThisRun || isLeft(profile, label, false) || isSavedSince(label)))
            continue;
        if (isOfThisRun) found.ofThisRun << label;
        found.prefs << label;
    }
    // Who has left gets only these: EuControl and the session's own values may be the next one's.
    found.isAll = !ofThisRun && found.prefs == differing;
    found.others = !found.ofThisRun.isEmpty() && worked().size() > 1;
    if (worked().size() == 1)
        for (const Setting &setting : m_prefs.compare()->map().settings)
            if (!isSessions(setting) && held->isOfThisRun(setting.label))
                found.along << setting.label;

    // Where EuControl has no settings, or none that can be read, there are none to keep.
    if (!ofThisRun && held->profile.eucon) found.eucon = m_surfaces.changes(profile.profile);
    for (const Unkept &left : m_left) {
        const Profile &then = left.profile.profile;
        if (left.profile.file != profile.file) continue;
        if (!left.eucon.isEmpty() && left.held.profile.eucon == held->profile.eucon &&
            then.eucon == profile.profile.eucon)
            found.eucon.clear();
    }

    found.live = m_live.differing(changedLive(profile, now), profile.profile);
    return found;
}

Changes::Values Changes::changedLive(const StoredProfile &profile, const PrefsSnapshot &now) const
{
    const auto person =
        std::ranges::find(m_account.people, nameKey(profile.profile.name), &Person::name);
    if (person == m_account.people.end()) return {};
    Values live = m_live.now().mac; // and the Options menu, unless Pro Tools crashed
    if (lastWritten() != m_account.started) live.insert(now.options);
    live.removeIf(
        [&](const One &one) { return person->given.value(one.first, one.second) == one.second; });
    Values changed = person->changed;
    changed.insert(live);
    return changed;
}

Unkept Changes::notSince(Unkept earlier, const Unkept &now) const
{
    const ProfileRef its = earlier.profile.ref(), theirs = now.profile.ref();
    const bool isSame =
        its.file.isEmpty() ? sameIgnoringCase(its.name, theirs.name) : its.file == theirs.file;
    if (!isSame || !now.held.by) return earlier;
    const PrefsSnapshot &held = now.held.prefs();
    const bool isAlone = worked().size() == 1; // else somebody else may have changed them
    earlier.prefs.removeIf([&](const QString &label) {
        return (isAlone && now.held.isOfThisRun(label)) ||
               (now.prefs.contains(label) && held.holdsSame(earlier.held.prefs(), label));
    });
    const Values again = changedLive(now.profile, held);
    earlier.live.removeIf([&](const One &one) { return again.contains(one.first); });
    earlier.eucon.removeIf([&](const EuControl::Change &change) {
        return std::ranges::find(now.eucon, change.part, &EuControl::Change::part) !=
               now.eucon.end();
    });
    earlier.isAll = false;
    earlier.along.clear(); // it holds what was taken out here, too
    return earlier;
}

QCoro::Task<Unkept> Changes::onceThere(Scope &scope, Unkept changed)
{
    const QString name = changed.profile.profile.name;
    auto there = m_library.storedProfile(name);
    if (!there)
        m_common.messages.say(quoted(name) +
                              " isn't there now - what was changed can be saved once it is");
    while (!there) {
        co_await m_common.mac.clock.sleep(scope, std::chrono::seconds(1));
        there = m_library.storedProfile(name);
    }
    changed.profile = *there;
    const Profile &now = changed.profile.profile, &held = changed.held.profile;
    changed.prefs.removeIf([&](const QString &label) { return holdSame(now, held, label); });
    changed.live = m_live.differing(changed.live, now);
    changed.isAll = false; // it holds more than was changed
    co_return changed;
}

QCoro::Task<Saved> Changes::keep(Unkept changed, bool prefs, bool live)
{
    QSet<QString> only(changed.prefs.begin(), changed.prefs.end());
    for (const EuControl::Change &change : changed.eucon)
        only.insert(EuControl::itemName(change.part));
    const auto change = [&](Profile &profile) {
        // What an earlier answer or another Mac has saved since then stays.
        const bool isAsItWas = profile.isWrittenAs(changed.profile.profile);
        const QSet<QString> labels = isAsItWas ? only + changed.along : only;
        if (prefs)
            profile = changed.held.savedTo(
                profile, changed.isAll && isAsItWas ? std::nullopt : std::optional(labels));
        if (!live || changed.live.isEmpty()) return;
        if (!profile.live) profile.live.emplace();
        profile.live->insert(changed.live);
    };
    const Subscription follows = m_library.renamed.subscribe(
        [&](const ProfileRef &from, const ProfileRef &to) { changed.profile.renamed(from, to); });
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
    m_left << asked;
    m_left.last().live.clear(); // changed once more, it is another change
    m_open.forget();
}

void Changes::renamed(const ProfileRef &from, const ProfileRef &to)
{
    for (Person &person : m_account.people)
        person.profile.renamed(from, to);
    for (Unkept &left : m_left)
        left.profile.renamed(from, to);
    store();
}
