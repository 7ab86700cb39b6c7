/*
 * Holds the watch on the profile one works as and turns answers about its preferences into loads,
 * saves or a dropped question. The record in m_watched is the shared state: watch starts it anew,
 * make, answers and cancelled loads change or end it, and choice and openPrefs work out from it
 * what is still open. Loads go on to Loading, after make has changed the current profile where a
 * whole one takes over. Functions that wait look up the current profile or the run again
 * afterwards, since either may have changed meanwhile.
 */
#include "KestovanApp/Model/Following/CurrentProfile.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/TextRules.h"

CurrentProfile::CurrentProfile(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                               ProToolsPrefs &prefs, Surfaces &surfaces, FinderWindows &finder,
                               Changes &changes, Capture &capture, Loading &loading)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_surfaces(surfaces), m_finder(finder), m_changes(changes), m_capture(capture),
      m_loading(loading)
{
}

// The parameter hides the member of the same name, so the :: is needed to reach the free function.
void CurrentProfile::change(const std::function<void(Watched &)> &change)
{
    ::change(m_watched, change);
}

// Of its copies another may be in use by now, which wasn't just made.
std::optional<Watched> CurrentProfile::watched() const
{
    // A copy is corrected here; m_watched itself keeps the ref it was given. If the library knows
    // no profile of that name, the recorded ref is returned as it is.
    std::optional<Watched> watched = m_watched;
    const auto used = watched ? m_library.storedProfile(watched->profile.name) : std::nullopt;
    if (!used || used->file == watched->profile.file) return watched;
    watched->profile = used->ref();
    watched->created = false;
    return watched;
}

// Empty in two cases: nothing is watched, or the library has no profile at the watched file.
// Callers that must tell them apart ask watched() too.
std::optional<StoredProfile> CurrentProfile::watchedProfile() const
{
    const auto watched = this->watched();
    return watched ? m_library.at(watched->profile.file) : std::nullopt;
}

// Names decide, not files: another copy of the same profile counts as watched.
bool CurrentProfile::isWatched(const ProfileRef &profile) const
{
    const auto watched = m_watched.value();
    return watched && sameIgnoringCase(watched->profile.name, profile.name);
}

QStringList CurrentProfile::changedByLoad() const
{
    const auto watched = this->watched();
    const auto profile = watchedProfile();
    // A profile found means that something is watched, so watched can be dereferenced. The empty
    // list has several meanings: no watch, a profile that can't be found, one just created, or no
    // open changes.
    return profile && !watched->created ? m_changes.open(*profile) : QStringList();
}

bool CurrentProfile::hasKey() const
{
    const auto watched = m_watched.value();
    return watched && m_signedIn.hasKey(watched->profile.name);
}

// Preferences that the choice after a quit is about; what was loaded since is settled.
int CurrentProfile::choice() const
{
    const auto watched = m_watched.value();
    const auto profile = watchedProfile();
    // A profile that can't be found leaves the recorded number as it is, since there is nothing to
    // compare it with.
    if (!watched || !watched->choice || !profile) return watched ? watched->choice : 0;
    const qsizetype surfaces = m_surfaces.changesAsRead(profile->profile).size();
    // The number can shrink but not grow past what was recorded. With 5 recorded, and 2
    // preferences and 1 surface change still open, it is min(5, 3) = 3; once nothing is open it is
    // 0 and the choice is over.
    return std::min(watched->choice, int(changedByLoad().size() + surfaces));
}

OpenPrefs CurrentProfile::openPrefs() const
{
    // The order of these checks is the order of precedence. A choice hides a waiting load, and a
    // waiting load is told even when nothing is watched or Pro Tools is closed.
    if (const int count = choice()) return {OpenPrefs::Choice, count};
    const Waiting waiting = m_loading.waiting();
    if (waiting.load || waiting.restart) return {OpenPrefs::Waiting};
    const auto watched = m_watched.value();
    if (!watched || !m_common.proTools.now().running) return {};
    if (watched->manualChangesDone) return {OpenPrefs::DoneByHand};
    // Once askAtQuit is off, differences that remain count as 0, so the answer is Nothing although
    // the watch goes on.
    const int count = watched->askAtQuit ? changedByLoad().size() : 0;
    return {count ? OpenPrefs::Changed : OpenPrefs::Nothing, count};
}

void CurrentProfile::arrangeFinder(const QString &file, bool quiet)
{
    // Started in m_scope and not waited for, so the caller goes on while the windows are arranged.
    // A file that the library doesn't have is passed over.
    if (const auto stored = m_library.at(file))
        m_common.messages.start(m_scope, m_finder.arrangeFinder(stored->profile, quiet, true),
                                "Finder windows");
}

void CurrentProfile::make(const std::optional<ProfileRef> &profile, Finder finder)
{
    // Read before become, to see below whether the current profile really changes.
    const auto before = m_signedIn.now().current;
    m_signedIn.become(profile ? std::optional(profile->name) : std::nullopt);
    const auto watched = m_watched.value();
    // A choice after a quit is about the watched profile, so it ends when another takes over. A
    // watch without a choice stays: the caller replaces or clears it.
    if (watched && watched->choice &&
        (!profile || !sameIgnoringCase(profile->name, watched->profile.name)))
        clearWatchedProfile();
    // Making the current profile current again moves no windows and tells nobody.
    if (before == m_signedIn.now().current) return;
    if (profile && finder == Finder::Arrange) arrangeFinder(profile->file);
    changed.notify();
}

// The order matters: make may clear the watch of the profile before, and watch then sets the new
// one.
int CurrentProfile::watchProfile(const StoredProfile &profile, Finder finder)
{
    make(profile.ref(), finder);
    return watch(profile);
}

int CurrentProfile::watch(const StoredProfile &profile)
{
    // A whole new record, so the choice and the answers given in the old one are gone.
    m_watched = Watched{.profile = profile.ref()};
    m_loading.dropLoadsBut(profile.ref());
    // Comes before the count, which is taken from the comparison with what was read.
    m_prefs.reload();
    return changedByLoad().size();
}

void CurrentProfile::watchCreated(const StoredProfile &profile)
{
    watchProfile(profile);
    // Set after watchProfile, which replaces the record and would lose the mark. While it holds,
    // changedByLoad gives an empty list.
    change([](Watched &watched) { watched.created = true; });
}

void CurrentProfile::clearWatchedProfile()
{
    // The load is dropped first, while the record still tells whose it is.
    if (const auto watched = m_watched.value()) m_loading.dropLoadOf(watched->profile);
    m_watched = std::nullopt;
}

Before CurrentProfile::before() const
{
    const auto waiting = m_loading.waiting().load;
    // If A was current, a load of B waits and C is chosen, the state from before B's load is
    // returned, so cancelling leads back to A and not to B.
    if (waiting && waiting->before) return *waiting->before;
    return {m_signedIn.now().current, m_library.selectedFile(), m_watched,
            m_common.messages.status()};
}

// Goes back to the state in `before`, if there is one. With `undone` the status line is left
// alone, and the question at the quit is dropped even without a `before`.
void CurrentProfile::loadCancelled(const std::optional<Before> &before, bool undone)
{
    if (before) {
        std::optional<ProfileRef> current;
        if (const auto &name = before->current) {
            const auto stored = m_library.storedProfile(*name);
            // A profile that isn't found any more becomes current again by its name alone.
            current = stored ? stored->ref() : ProfileRef{.name = *name};
        }
        make(current);
        if (current && m_common.proTools.now().running) m_changes.goesOn(current->name);
        if (before->selected) m_library.select(*before->selected);
        // Comes after make, which could otherwise clear the watch just put back.
        m_watched = before->watched;
        if (!undone) m_common.messages.keepSaying(before->status); // else the undo has told
    }
    // Last, so that it changes the record put back above and not the one it replaced.
    if (undone) dontAskAtQuit();
}

void CurrentProfile::dontAskAtQuit()
{
    change([](Watched &watched) { watched.askAtQuit = false; });
}

void CurrentProfile::keepWatching()
{
    const auto watched = m_watched.value();
    if (!watched) return;
    // This also drops a load of that profile that waits. The new record keeps just the profile, so
    // the choice is gone.
    clearWatchedProfile();
    m_watched = Watched{.profile = watched->profile};
}

void CurrentProfile::expect(int differences)
{
    change([&](Watched &watched) { watched.choice = differences; });
}

QCoro::Task<bool> CurrentProfile::switchTo(StoredProfile profile)
{
    const Run then = m_common.proTools.now();
    co_await m_changes.loadLive(profile);
    const Run now = m_common.proTools.now();
    // Only a new run that is open now stops this: after run 4, finding run 5 running gives false,
    // with nothing selected or watched. If Pro Tools has merely quit, the switch goes on.
    if (now.running && now.number != then.number) co_return false;
    m_library.select(profile.file);
    watchProfile(profile);
    co_return true;
}

// Loads whoever is current once the transport has stopped and earlier changes are settled. Live
// settings go first, then the preferences are compared, and a load is requested unless all of them
// match already.
QCoro::Task<> CurrentProfile::applyCurrentProfile(std::optional<Before> before)
{
    ProfileRef wanted{.name = m_signedIn.now().current.value_or(QString())};
    const Subscription follows = m_library.follow(wanted);
    // It captures wanted by reference, so each call compares with what wanted holds by then, not
    // with the name at the start.
    const auto isStill = [&] { // else somebody else has come
        return sameIgnoringCase(m_signedIn.now().current.value_or(QString()), wanted.name);
    };
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, "loading the profile", wanted.name);
    if (turn != Turn::Go) co_return;
    co_await m_changes.settled(m_scope);
    if (!isStill()) co_return;
    const auto stored = m_library.storedProfile(wanted.name);
    if (!stored) {
        // With no current profile there is no name to tell about, so this ends without a message.
        if (!wanted.name.isEmpty())
            m_common.messages.showError(quoted(wanted.name) + " isn't there",
                                        "Its file is gone, or lies where this Mac can't reach it "
                                        "now. Nothing was loaded.");
        co_return;
    }
    wanted = stored->ref();
    m_drives.offerToRemember(stored->file);
    arrangeFinder(stored->file, false);
    m_prefs.reload();
    const LiveCounts live = co_await m_changes.loadLive(*stored, LiveSettings::All);
    if (!isStill()) co_return;
    const bool running = m_common.proTools.now().running;
    // Settings for new sessions count only while Pro Tools is closed: with 3 to load and 2 for new
    // sessions that is 5 when closed and 3 when running. The brackets are needed, since ?: binds
    // more loosely than +.
    const auto compare = m_prefs.compare();
    const int count =
        compare->toLoad(stored->profile) + (running ? 0 : compare->forNewSessions(stored->profile));
    // What was changed in Pro Tools since it started shows only once it quits.
    const bool resets =
        running && compare->isLoaded(stored->profile) && m_library.isRoom(stored->file);
    // A count of 0 proves a match only if the preferences were read whole. Otherwise the load is
    // requested all the same.
    if (m_prefs.now()->isWhole() && !count && !resets) {
        co_await alreadyLoaded(*stored, live);
        co_return;
    }
    if (live.loaded)
        m_common.messages.say("Loaded " + counted(live.loaded, "live setting") + " for " +
                              quoted(wanted.name));
    // A count of 0 is passed as no count at all. How is set only for a reset of the room, which
    // has to wait for the quit.
    co_await m_loading.requestApply({.source = wanted,
                                     .count = count ? std::optional(count) : std::nullopt,
                                     .how = resets ? std::optional(How::AtQuit) : std::nullopt,
                                     .before = before});
}

QCoro::Task<> CurrentProfile::alreadyLoaded(StoredProfile profile, LiveCounts live)
{
    const QString name = quoted(profile.profile.name);
    const bool eucon = !m_surfaces.changes(profile.profile).isEmpty();
    // The last title that applies wins: with both EuControl changes and live settings loaded, the
    // title tells of the live settings.
    QString title = name + " already loaded";
    if (eucon) title = "Loading " + name + "'s EuControl settings";
    if (live.loaded) title = "Loaded " + counted(live.loaded, "live setting") + " for " + name;
    QStringList body;
    if (eucon || live.loaded) body << "Preferences already match.";
    if (live.notSet) body << QString::number(live.notSet) + " couldn't be set.";
    m_common.messages.say(title);
    m_common.messages.notify(title, body.join(u' '));
    if (eucon) {
        m_surfaces.forgetUndo();
        co_await m_surfaces.loadEuControl(profile.profile);
    }
}

QCoro::Task<> CurrentProfile::loadTicked(StoredProfile profile, QSet<QString> labels,
                                         std::optional<How> chosen)
{
    if (labels.isEmpty()) co_return;
    m_prefs.reload();
    const auto compared = m_prefs.compare();
    const MergeEngine::Plan plan = compared->profilePlan(profile.profile);
    // Whole means that no counted change and no changed file was left unticked: 4 of 5 ticked is a
    // partial load. Without a preferences file it is never whole.
    bool whole = bool(compared->prefs().file);
    for (const MergeEngine::Change &change : compared->countedChanges(plan))
        whole = whole && labels.contains(change.setting.label);
    for (const QString &label : plan.fileChanges.keys())
        whole = whole && labels.contains(label);
    // A whole load takes along what is loadable but wasn't counted. These labels go into the set
    // before its size is taken, so they are in the load's count.
    if (whole)
        for (const MergeEngine::Change &change : compared->loadable(plan))
            labels << change.setting.label;

    LoadRequest load{.source = profile.ref(),
                     .only = labels,
                     .count = int(labels.size()),
                     .previewed = chosen.has_value(),
                     .how = chosen};
    const Subscription follows = m_loading.follow(load);
    const How how = co_await m_loading.accept(load);
    // Nothing has been changed up to here, so a refusal needs no undoing.
    if (how == How::No) co_return;
    // Read from the load after the wait, not from the profile passed in.
    const auto &wanted = std::get<ProfileRef>(load.source);
    const auto current = m_signedIn.now().current;
    if (whole && !(current && sameIgnoringCase(*current, wanted.name))) {
        // Must be taken before make, or it would record the new profile as the state to go back
        // to.
        load.before = before();
        make(wanted);
    } else {
        // A partial load, or one of the current profile, leaves who works here as it is and brings
        // just the windows.
        arrangeFinder(wanted.file);
    }
    co_await m_loading.carryOut(load, how);
}

QCoro::Task<> CurrentProfile::deleteProfile(StoredProfile profile)
{
    const QString name = quoted(profile.profile.name);
    // Noted before the wait for the Trash; the decision below rests on who was current when this
    // began.
    const auto current = m_signedIn.now().current;
    const bool wasCurrent = current && sameIgnoringCase(*current, profile.profile.name);
    const Saved saved = co_await m_library.trash(profile);
    if (!savedOrTold(m_common.messages, saved, "move", " to the Trash")) co_return;
    // Another copy of it, or another profile of that name, may still be there.
    const bool isLeft = m_library.storedProfile(profile.profile.name).has_value();
    // Changes kept under that name are given up only when no profile of the name is left.
    if (!isLeft) m_changes.gone(profile.profile.name);
    if (!wasCurrent || isLeft) {
        m_common.messages.say(name + " moved to the Trash");
        co_return;
    }
    const auto room = m_library.roomDefault();
    // Nothing is loaded for the one who takes over, so the windows stay where they are too.
    make(room ? std::optional(room->ref()) : std::nullopt, Finder::Leave);
    if (room) m_library.select(room->file);
    m_common.messages.say(name + " moved to the Trash - working as " +
                          (room ? quoted(room->profile.name) : QString("No Profile")) +
                          " (nothing loaded)");
}

std::optional<LoadRequest> CurrentProfile::watchedLoad() const
{
    const auto watched = this->watched();
    const auto profile = watchedProfile();
    if (!watched) return {};
    // Counted from the comparison and not by changedByLoad, which gives nothing for a profile just
    // created.
    const int count = profile ? m_prefs.compare()->changedByLoad(profile->profile).size() : 0;
    return LoadRequest{.source = watched->profile, .count = count};
}

QCoro::Task<> CurrentProfile::answer(PrefsAnswer answer)
{
    // Taken before the switch, because Load clears the watch that it is built from.
    auto load = watchedLoad();
    switch (answer) {
    case PrefsAnswer::Load:
        // While Pro Tools runs, Load leaves `how` unset and goes on to the check below.
        if (load && !m_common.proTools.now().running) {
            // The profile is read and announced before the watch is cleared; afterwards watched()
            // would be empty.
            settled.notify(watched()->profile, answer);
            clearWatchedProfile();
            load->how = How::Now;
        }
        break;
    case PrefsAnswer::Restart:
        if (load) load->how = How::Restart;
        break;
    case PrefsAnswer::AtQuit:
        change([](Watched &watched) { watched.askAtQuit = true; });
        if (load) load->how = How::AtQuit;
        break;
    case PrefsAnswer::Update:
        co_await updateWatched();
        co_return;
    case PrefsAnswer::ViewChanges:
        viewChanges();
        co_return;
    case PrefsAnswer::DoneByHand:
        if (choice()) { // Pro Tools is closed: there is nothing to make by hand
            notNow();
            co_return;
        }
        change([](Watched &watched) { watched.manualChangesDone = true; });
        // The text is a function of the state: it turns empty once Pro Tools quits or the watch no
        // longer has this mark.
        m_common.messages.keepSaying([this] {
            const auto watched = m_watched.value();
            return m_common.proTools.now().running && watched && watched->manualChangesDone
                       ? "Changes made by hand - checked again when Pro Tools quits"
                       : QString();
        });
        co_return;
    case PrefsAnswer::NotNow:
        notNow();
        co_return;
    }
    if (!load) co_return;
    // A late answer may find Pro Tools as the profile has it: that is nothing to restart it for.
    const auto profile = watchedProfile();
    // After Load with Pro Tools closed the watch is gone, so this is false and the load is
    // requested.
    const bool isLoaded = profile && m_prefs.compare()->isLoaded(profile->profile);
    if (!isLoaded || !m_common.proTools.now().running || load->how == How::AtQuit) {
        co_await m_loading.requestApply(*load);
        co_return;
    }
    const QString name = profile->profile.name;
    // The preferences match, so at most EuControl's settings are left to load.
    if (m_changes.hasSurfaces(name) || m_surfaces.changes(profile->profile).isEmpty())
        m_common.messages.say(quoted(name) + " already loaded");
    else
        co_await m_surfaces.loadEuControlNow(profile->profile);
}

QCoro::Task<> CurrentProfile::answer(PrefsAnswer answer, ProfileRef about)
{
    const QList loads{PrefsAnswer::Load, PrefsAnswer::Restart, PrefsAnswer::AtQuit};
    // Without this-> the name would mean the parameter. When another profile is watched, the three
    // loading answers are told as not done and the rest are passed over.
    if (isWatched(about))
        co_await this->answer(answer);
    else if (loads.contains(answer))
        m_common.messages.notify(quoted(about.name) + " wasn't loaded",
                                 "Something else came first. Choose it again.");
}

QCoro::Task<> CurrentProfile::updateWatched()
{
    const auto watched = m_watched.value();
    const auto profile = watchedProfile();
    if (!watched) co_return;
    if (!hasKey() || !profile) {
        const auto why = m_signedIn.locked(watched->profile);
        m_common.messages.showError(quoted(watched->profile.name) + " is locked",
                                    why.value_or("Its file can't be reached now."));
        co_return;
    }
    // The question is closed before the save is waited for. The profile was copied above, so
    // clearing the watch doesn't touch it.
    clearWatchedProfile();
    const auto held = m_changes.held(profile->profile);
    if (const Saved saved = co_await m_capture.savePrefs(*profile, held))
        settled.notify(saved.profile.ref(), PrefsAnswer::Update);
}

void CurrentProfile::viewChanges()
{
    // Worked out before the selection and the reload below. watchedProfile is asked too, because
    // changedByLoad is also empty for a profile that can't be found.
    const bool onlyEuControl = choice() && watchedProfile() && changedByLoad().isEmpty();
    if (const auto watched = this->watched()) m_library.select(watched->profile.file);
    m_common.showing.showDifferences();
    m_prefs.reload();
    m_common.showing.open(Window::Main);
    if (onlyEuControl) // the checklist has preferences
        m_common.showing.change([](Page &page) { page.tab = DetailTab::Eucon; });
    else
        m_common.showing.setSheet(ChecklistSheet{});
}

void CurrentProfile::notNow()
{
    const auto watched = m_watched.value();
    if (!watched) return;
    // Putting off a choice starts a plain watch. Without a choice the watch stays, and just the
    // question and a waiting load are dropped.
    if (watched->choice) {
        keepWatching();
        if (!m_common.proTools.now().running) m_common.messages.say("Pro Tools is closed");
        return;
    }
    dontAskAtQuit();
    m_loading.dropLoadOf(watched->profile);
}

void CurrentProfile::renamed(const ProfileRef &from, const ProfileRef &to)
{
    change([&](Watched &watched) {
        // Whole refs are compared here, not just names as in isWatched.
        if (watched.profile == from) watched.profile = to;
    });
}
