/*
 * Keeps account of who has been at work in Pro Tools and which values changed under them, and
 * works out from it what could still be saved to a profile. Events arrive as notes, small
 * functions that alter m_atWork; they are applied at once, queued too while the stored account is
 * being read, and then written to disk. The questions put after a run combine that account with
 * the preferences snapshot in m_started, the live values and what people left unsaved earlier in
 * m_left. Preferences have to be reloaded before a comparison, since the comparisons go by the
 * last snapshot read.
 */
#include "KestovanApp/Model/Loading/Changes.h"

#include "KestovanApp/Model/Preferences/ProfileBuilder.h"
#include "KestovanKit/Preferences/ProTools.h"

static constexpr auto accountFile = "At Work.json";

// m_started begins with the snapshot that is there now, so there is something to compare with
// before the first proToolsStarted().
Changes::Changes(Common &common, Library &library, ProToolsPrefs &prefs, LiveSettings &live,
                 Surfaces &surfaces, Capture &capture)
    : m_common(common), m_library(library), m_prefs(prefs), m_live(live), m_surfaces(surfaces),
      m_capture(capture), m_started(prefs.now())
{
}

// Notes made while the file is being read must not get lost, so they are queued in m_since and
// played back over the stored people.
QCoro::Task<> Changes::recall()
{
    const qint64 run = ProTools::process(m_common.mac.workspace);
    if (!run) co_return;
    m_since.emplace();
    const auto stored = co_await m_prefs.stored<AtWork>(accountFile);
    // Closes the queue before the playback, which also lets store() write again. If asked() has
    // emptied it meanwhile, the stored people are not to come back.
    const auto since = std::exchange(m_since, {});
    if (!since) co_return; // everybody was asked
    // An account of another process tells nothing about this run. The run number and olderMenu
    // stay as they are in memory.
    if (stored && stored->run == run) {
        m_atWork.people = stored->people;
        m_atWork.surfacesOf = stored->surfacesOf;
        m_atWork.surfaces = stored->surfaces;
        // The loop variable hides the method of that name: this calls the function itself, so
        // nothing is queued or stored twice.
        for (const Note &note : *since)
            note(m_atWork);
    } else if (m_atWork.surfaces.isEmpty()) {
        // No account of this run and no surfaces noted: what EuControl has now becomes the state
        // to compare with, owned by nobody.
        surfacesAreOf({});
    }
    store();
}

// What is noted holds values only: it may come again, after what was known before.
void Changes::note(const Note &note)
{
    note(m_atWork);
    if (m_since) *m_since << note;
    store();
}

// Of each profile what changes are found by, should it be away after the next start: whole ones can
// be large.
void Changes::store()
{
    // Until recall() has read the file, writing would replace the earlier account with an
    // incomplete one.
    if (m_since) return;
    AtWork atWork = m_atWork;
    for (AtWork::Person &person : atWork.people) {
        Profile &profile = person.profile.profile;
        // The live values are set aside and put back, so they survive the rebuilding of the
        // profile. Only the copy is cut down; m_atWork keeps the whole profiles.
        const auto live = profile.live;
        profile = Profile::of(profile, profile.name, profile.created);
        profile.live = live;
    }
    m_prefs.store(accountFile, encode(atWork, JsonStyle::Compact));
}

// Milliseconds since the epoch, or 0 without a file. It is compared for equality only, as a mark
// of which version of the file was seen.
qint64 Changes::lastWritten() const
{
    const auto info = m_common.mac.files.target(ProTools::defaultPrefs(m_common.mac.places));
    return info ? info->modified.toMSecsSinceEpoch() : 0;
}

// The Options menu that Pro Tools wrote. After a crash an older one is there, which is nobody's
// change.
Changes::Values Changes::menuAtEnd() const
{
    // With a mark of 5000 and a file still of 5000, nothing was written since and the result is
    // empty; with a file of 9000 its options count.
    return lastWritten() == m_atWork.olderMenu ? Values() : m_prefs.now()->options;
}

// What was written before the menu was read tells nothing new.
void Changes::menuRead()
{
    // While the menu can't be used the mark stays, so a later look still takes the file as news.
    // This doesn't store; both callers make a note right after, which does.
    if (m_live.now().isUsable()) m_atWork.olderMenu = lastWritten();
}

void Changes::proToolsStarted()
{
    m_prefs.reload();
    const bool wereAsked = m_atWork.people.isEmpty();
    // The older snapshot stays while people are still to be asked, so changes of several runs are
    // measured from the first start. One that isn't whole is no use for that and is replaced.
    if (wereAsked || !m_started->isWhole()) m_started = m_prefs.now();
    const qint64 run = ProTools::process(m_common.mac.workspace);
    // With people not asked yet, a noted run of 410 and a process of 520 now, this is the next
    // run; 410 again is the same one.
    const bool isNext = !wereAsked && m_atWork.run && m_atWork.run != run;
    // Has to come before olderMenu is set below: afterwards the marks would be equal and the menu
    // would seem to hold nothing new.
    const Values ended = menuAtEnd();
    m_atWork.run = run;
    m_atWork.olderMenu = lastWritten();
    if (!isNext) return store();
    // Nobody is known in it yet.
    note([=, nobody = profileOf({}), found = present(),
          menu = m_prefs.now()->options](AtWork &atWork) {
        atWork.take(ended);
        atWork.comes(nobody, found);
        atWork.give(menu);
    });
}

// Dropping the queue makes a recall() that is still reading give up, and it must go before
// store(), which writes nothing while there is one. The surfaces and their owner are kept.
void Changes::asked()
{
    m_atWork.people.clear(); // answers go by the surfaces until the next start
    m_since.reset();
    store();
}

// Where Pro Tools ended with the profile's own value, what its person left before is over.
void Changes::proToolsEnded()
{
    m_prefs.reload();
    for (Unkept &left : m_left) {
        // The labels that a load of the profile would still change. What was left and isn't among
        // them has the profile's value by now.
        const QStringList differing = m_prefs.compare()->changedByLoad(left.profile.profile);
        left.prefs.removeIf([&](const QString &label) { return !differing.contains(label); });
    }
    m_left.removeIf([](const Unkept &left) { return left.isEmpty(); });
}

// Goes by name, so a profile that was edited since it was noted is taken as it is now; the noted
// copy serves while the library has none.
StoredProfile Changes::latest(const StoredProfile &profile) const
{
    return m_library.storedProfile(profile.profile.name).value_or(profile);
}

// Who comes first has had what was there since Pro Tools started.
Changes::Values Changes::present() const
{
    Values values = m_live.now().values();
    // Values from the start replace live ones of the same key: if the menu says on now and said
    // off at the start, off is given, and on can show as a change. While m_since is set, somebody
    // may have been there before, so this is left out.
    if (m_atWork.people.isEmpty() && !m_since) values.insert(m_started->options);
    return values;
}

// One that isn't there now is taken to be as Pro Tools was: what differs then was changed.
StoredProfile Changes::profileOf(const QString &name) const
{
    if (const auto stored = m_library.storedProfile(name)) return *stored;
    const QDateTime now = wholeSeconds(m_common.mac.clock.now());
    Profile asItWas{.created = now}; // a fresh Pro Tools has no preferences yet
    // Builds a whole new profile, so name and live values can only be set after it.
    if (m_started->file) asItWas = ProfileBuilder::capture({}, {.prefs = m_started, .now = now});
    asItWas.name = name;
    asItWas.live = present();
    return {{}, asItWas};
}

void Changes::works(const QString &name)
{
    // Comes before the note, because profileOf() and present() both read m_started.
    if (!m_started->isWhole()) { // it has made new ones since
        m_prefs.reload();
        m_started = m_prefs.now();
    }
    note([profile = profileOf(name), found = present()](AtWork &atWork) {
        atWork.comes(profile, found).works = true;
    });
}

void Changes::goesOn(const QString &name)
{
    // Both values are captured now, so a later playback doesn't pick up newer ones. The same found
    // goes to take and give, so both go by one state.
    note([profile = profileOf(name), found = present()](AtWork &atWork) {
        atWork.take(found);
        atWork.comes(profile, found);
        atWork.give(found);
    });
}

void Changes::surfacesAreOf(const QString &name)
{
    m_surfaces.readAgain();
    note([name, now = EuControl::prints(m_surfaces.euControl())](AtWork &atWork) {
        atWork.surfacesOf = name;
        atWork.surfaces = now;
    });
}

void Changes::surfacesDidntCome()
{
    // Empty surfaces are the sign, for held() and updated(), that nobody's settings came.
    note([](AtWork &atWork) {
        atWork.surfacesOf.clear();
        atWork.surfaces.clear();
    });
}

bool Changes::hasSurfaces(const QString &name) const
{
    return sameIgnoringCase(m_atWork.surfacesOf, name);
}

void Changes::nobodyWorks()
{
    note([nobody = profileOf({}), found = present()](AtWork &atWork) {
        atWork.comes(nobody, found);
    });
}

void Changes::updated(const StoredProfile &profile)
{
    const QStringList others = m_prefs.compare()->changedByLoad(profile.profile);
    menuRead();
    note([=, now = m_live.now().values()](AtWork &atWork) { atWork.saved(profile, others, now); });
    if (m_atWork.surfaces.isEmpty() && m_surfaces.changes(profile.profile).isEmpty())
        surfacesAreOf({}); // theirs never came, and they have saved what is there
    if (!hasSurfaces(profile.profile.name)) return;
    m_surfaces.readAgain();
    // Moves the mark on for the parts that the profile now holds just as EuControl has them. If
    // two parts were changed and one was saved, that one stops counting as a change and the other
    // still does.
    note([saved = EuControl::prints(profile.profile.eucon),
          now = EuControl::prints(m_surfaces.euControl())](AtWork &atWork) {
        for (const auto &[part, print] : now.asKeyValueRange())
            if (saved.value(part) == print) atWork.surfaces[part] = print;
    });
}

void Changes::gone(const QString &name)
{
    note([name](AtWork &atWork) {
        for (AtWork::Person &person : atWork.people)
            if (person.name() == nameKey(name))
                person.trashed |= std::exchange(person.works, false);
    });
}

QList<StoredProfile> Changes::worked() const
{
    QList<StoredProfile> profiles;
    // Who works counts even while their profile is away; who was trashed counts again once the
    // library has a profile of that name.
    for (const AtWork::Person &person : m_atWork.people)
        if (person.works ||
            (person.trashed && m_library.storedProfile(person.profile.profile.name)))
            profiles << latest(person.profile);
    return profiles;
}

QCoro::Task<bool> Changes::settled(Scope &scope)
{
    const bool waits = m_loads.isClosed();
    // The turn isn't kept, so waiting here doesn't hold up the next load.
    if (waits) co_await m_loads.enter(scope);
    co_return !waits;
}

QCoro::Task<LiveCounts> Changes::loadLive(StoredProfile profile, LiveSettings::Which which,
                                          bool byHand)
{
    // Held until the end, so that the account isn't mixed up by two loads. The run number is taken
    // before the long waits, to be compared after them.
    const Subscription turn = co_await m_loads.enter(m_scope);
    byHand |= which == LiveSettings::All;
    const int run = m_common.proTools.now().number;
    co_await m_live.refreshLive();
    menuRead();
    note([now = m_live.now().values()](AtWork &atWork) { atWork.take(now); });
    LiveOutcome outcome;
    // Without either, nothing is loaded and the outcome stays empty, but the person is still noted
    // as there.
    if (byHand || m_common.settings.autoApplyLive.value())
        outcome = co_await m_live.applyLive(profile.profile, which);
    // Another run has a menu of its own.
    if (const Run now = m_common.proTools.now(); now.running && now.number == run)
        note([=, found = present(), now = m_live.now().values()](AtWork &atWork) {
            const QString name = nameKey(profile.profile.name);
            // Has to be found out before comes(), which makes this person the one who is there.
            // Somebody who arrives only now keeps the changes noted earlier.
            const bool isThere = !atWork.people.isEmpty() && atWork.people.last().name() == name;
            AtWork::Person &person = atWork.comes(profile, found);
            if (byHand && isThere) person.changed.clear(); // they gave that up
            atWork.give(now);
        });
    co_return LiveCounts::of(outcome);
}

// What was there before that run, and was never loaded over, is still worth a load, and that takes
// along what was left.
QStringList Changes::open(const StoredProfile &profile) const
{
    const auto by = m_prefs.compare();
    return m_open.of({by, profile}, [&] {
        const QStringList labels = by->changedByLoad(profile.profile);
        const auto isLeft = [&](const QString &label) {
            return std::ranges::any_of(m_left, [&](const Unkept &left) {
                return left.held.isOfThisRun(label) && left.isLeft(label, profile, by->prefs());
            });
        };
        // All or nothing: of two labels with one left, both are returned, as a load would change
        // both; with both left, none is.
        return std::ranges::all_of(labels, isLeft) ? QStringList() : labels;
    });
}

std::optional<Held> Changes::held(const Profile &own) const
{
    auto held = m_capture.held(m_started);
    const bool areAnothers = !m_atWork.surfacesOf.isEmpty() && !hasSurfaces(own.name);
    if (!held || !held->profile.eucon || !own.eucon || areAnothers) return held;
    EuControlSettings &now = *held->profile.eucon;
    QSet<QString> changed;
    // A part counts as changed if its print isn't the noted one. With X and Y noted as 1 and 2 and
    // found as 1 and 5, Y is taken from EuControl and X from the person's own profile.
    if (!m_atWork.surfaces.isEmpty()) // else theirs never came
        for (const auto &[part, print] : EuControl::prints(now).asKeyValueRange())
            if (m_atWork.surfaces.value(part) != print) changed << part;
    now = ProfileBuilder::withParts(own.eucon, now, changed);
    return held;
}

Unkept Changes::unkept(const StoredProfile &profile, bool ofThisRun) const
{
    const auto held = this->held(profile.profile);
    if (!held) return {.profile = profile};
    const AtWork::Person person = m_atWork.person(profile.profile.name);
    Unkept found = whatIsUnkept({profile, *held, person, !ofThisRun, worked().size(), m_left});
    // The Mac's values are read live, but the menu comes from the file, as Pro Tools has ended.
    Values now = m_live.now().mac;
    now.insert(menuAtEnd());
    const Values changed = person.changedBy(now);
    found.live = m_live.differing(changed, profile.profile);
    // Wider than live: it also has what was changed but agrees with the profile, and what was
    // saved before.
    found.touched = QSet<QString>(changed.keyBegin(), changed.keyEnd());
    found.touched.unite(QSet<QString>(person.saved.begin(), person.saved.end()));
    return found;
}

QCoro::Task<Unkept> Changes::onceThere(Scope &scope, Unkept changed)
{
    const QString name = changed.profile.profile.name;
    auto there = m_library.storedProfile(name);
    if (!there)
        m_common.messages.say(quoted(name) +
                              " isn't there now - what was changed can be saved once it is");
    // Looks once a second, without a limit of its own. The profile may have come back with other
    // contents, so what it already holds is taken out below.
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
    const auto change = [&](Profile &profile) { profile = changed.savedTo(profile, prefs, live); };
    // The waits below can be long. A rename meanwhile reaches the copy here, and latest() then
    // finds the profile under its new name.
    const Subscription follows = m_library.renamed.subscribe(
        [&](const ProfileRef &from, const ProfileRef &to) { changed.profile.renamed(from, to); });
    const QString name = changed.profile.profile.name,
                  folder = parentFolder(latest(changed.profile).file);
    if (m_common.reachability.isOutOfReach(folder))
        m_common.messages.say(quoted(name) + " can't be reached now, and is updated once it can");
    const Subscription waits = m_common.writing.tell("Updating " + quoted(name) + "…");
    co_await m_common.reachability.mayCome(m_scope, folder);
    // Looked up again after the wait, so the edit starts from the profile as it is by then.
    co_return co_await m_library.edit(latest(changed.profile), change, Allowed::OwnChanges);
}

void Changes::leave(const Unkept &asked)
{
    m_left << asked;
    m_left.last().live.clear(); // changed once more, it is another change
    // What was left isn't part of what m_open compares, so its stored answer has to be dropped by
    // hand.
    m_open.forget();
}

void Changes::renamed(const ProfileRef &from, const ProfileRef &to)
{
    for (Unkept &left : m_left)
        left.profile.renamed(from, to);
    // As a note, so that a rename during recall() also reaches the people read from the file.
    note([=](AtWork &atWork) {
        for (AtWork::Person &person : atWork.people)
            person.profile.renamed(from, to);
        if (sameIgnoringCase(atWork.surfacesOf, from.name)) atWork.surfacesOf = to.name;
    });
}
