/*
 * Saves Pro Tools' current preferences into profiles: a new one, an existing one, or one made with
 * an older version. held() takes a picture of the preferences, EuControl's settings and the rig,
 * whole() first waits for undamaged files, and update() writes such a picture through the library.
 * What Pro Tools writes only when it quits is noted in m_atQuit by savePrefs() and added later by
 * updateAtQuit(). Many steps wait for a person or a file, so the lock, the run and the profile are
 * checked again after such waits.
 */
#include "KestovanApp/Model/Loading/Capture.h"
#include "KestovanApp/Model/Profiles/ProfileNames.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/ProfileBuilder.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Surfaces/EuControl.h"

Capture::Capture(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                 LiveSettings &live, Rigs &rigs)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_live(live),
      m_rigs(rigs)
{
}

// Empty only when there is no preferences file. Damaged preferences still give a Held, so whoever
// saves from it has to test isWhole().
std::optional<Held> Capture::held(std::shared_ptr<const PrefsSnapshot> started) const
{
    m_prefs.reload();
    const auto prefs = m_prefs.now();
    if (!prefs->file) return {};
    Mac &mac = m_common.mac;
    const QDateTime now = wholeSeconds(mac.clock.now());
    const auto rig = m_rigs.thisRig();
    std::optional<EuControlSettings> eucon;
    QString noEuControl;
    try {
        eucon = EuControl::read(mac.files, EuControl::Paths::standard(mac.places));
    } catch (const Failure &failure) {
        // EuControl's failure doesn't stop the capture: its settings stay empty and the reason
        // travels along for tellMissing().
        noEuControl = failure.text();
    }
    // The run is kept with the picture, so that savePrefs() can tell whether Pro Tools has quit or
    // started since.
    return Held{m_prefs.compare(), started,
                ProfileBuilder::capture(
                    {}, {.prefs = prefs,
                         .eucon = eucon,
                         .rig = rig ? std::optional(RigSnapshot(*rig, now)) : std::nullopt,
                         .now = now}),
                noEuControl, m_common.proTools.now()};
}

QCoro::Task<std::optional<Held>> Capture::whole()
{
    m_prefs.reload();
    // At most ten waits of 500 ms, about five seconds in all; healthy preferences pass without any
    // wait.
    for (int looks = 0; looks < 10 && !m_prefs.now()->health.isEmpty(); ++looks) {
        co_await m_common.mac.clock.sleep(m_scope, std::chrono::milliseconds(500));
        if (m_common.proTools.now().running) co_return std::nullopt; // it makes new ones
        m_prefs.reload();
    }
    // held() reloads once more, so the result can be newer than what was tested here; update()
    // therefore tests it again.
    co_return m_prefs.now()->isWhole() ? held() : std::nullopt;
}

// A profile keeps those that it has.
void Capture::tellMissing(const Held &saved)
{
    if (!saved.noEuControl.isEmpty())
        m_common.messages.notify("EuControl's settings weren't saved", saved.noEuControl);
}

// Builds a profile that isn't in the library yet. The live values are fetched before the files are
// read, and without whole preferences there is no profile at all.
QCoro::Task<std::optional<Profile>> Capture::fresh(QString name,
                                                   std::optional<QMap<QString, QString>> savedLive)
{
    const auto live = co_await m_live.liveValues(savedLive);
    const auto held = co_await whole();
    if (!held) co_return std::nullopt;
    tellMissing(*held);
    Profile profile = held->profile;
    profile.name = name;
    // Without live values the field stays unset instead of holding an empty map.
    if (!live.isEmpty()) profile.live = live;
    co_return profile;
}

QCoro::Task<Saved> Capture::create(QString name, std::optional<FinderLayout> finder)
{
    // Checked before anything is awaited, so a bad name fails at once and no file is read for it.
    if (const auto why = profileNameProblem(name)) // no marker could unlock it
        co_return Saved{Saved::Failed, {{}, {.name = name}}, *why};
    auto profile = co_await fresh(name);
    if (!profile)
        co_return Saved{
            Saved::Failed, {{}, {.name = name}}, m_prefs.now()->whyNotWhole().value_or(QString())};
    if (finder) profile->finder = finder;
    co_return co_await m_library.add(*profile);
}

// Into the profile as it is now, whatever became of it since it was shown.
QCoro::Task<Saved> Capture::update(StoredProfile into, std::optional<QSet<QString>> only,
                                   std::optional<Held> from, Allowed allowed)
{
    // Without a whole picture nothing is written, and the caller gets its own profile back as
    // Failed.
    if (!from || !from->prefs().isWhole())
        co_return Saved{Saved::Failed, into, m_prefs.now()->whyNotWhole().value_or(QString())};
    // A save of ticked labels leaves EuControl out of its messages.
    if (!only) tellMissing(*from);
    // The lambda borrows from and only, which live in this coroutine's frame, so edit() has to be
    // awaited here and not handed on.
    const auto change = [&](Profile &profile) { profile = from->savedTo(profile, only); };
    co_return co_await m_library.edit(into, change, allowed);
}

// True for Done and Same alike. After a failure the success message is skipped, and callers stop
// there.
bool Capture::tellSaved(const Saved &saved)
{
    if (!savedOrTold(m_common.messages, saved, "update")) return false;
    m_common.messages.say("Saved Pro Tools' preferences to " + quoted(saved.profile.profile.name));
    return true;
}

QCoro::Task<Saved> Capture::savePrefs(StoredProfile into, std::optional<Held> from,
                                      std::optional<QSet<QString>> only)
{
    const Saved saved = co_await update(into, only, from, Allowed::ByLock);
    if (!tellSaved(saved)) co_return saved;
    // update() fails without a picture, so from is set from here on and the lines below may
    // dereference it.
    updated.notify(saved.profile);
    const QString name = quoted(saved.profile.profile.name);
    QString body = only ? "Saved " + counted(only->size(), "ticked preference") + "."
                        : QString("It now has Pro Tools' current settings.");
    QSet<QString> later = quitOnlyLabels();
    // Of ticked {A, B} and quit-only {B, C}, only B has to wait for the quit; without ticks, all
    // quit-only labels wait.
    if (only) later &= *only;
    // The next run's may be somebody else's.
    const bool isSameRun = m_common.proTools.now().number == from->run.number;
    if (from->run.running && !later.isEmpty() && isSameRun) {
        // There is room for one entry, so this replaces an earlier one, even another profile's.
        // The profile as just saved goes along, because updateAtQuit() compares against it.
        m_atQuit = Due{{saved.profile.ref(), later}, saved.profile.profile};
        body = "Favorites and shortcuts will be added to " + name + " when Pro Tools quits.";
    } else if (from->run.running && !later.isEmpty()) {
        body = "Without favorites and shortcuts: Pro Tools quit before " + name + " was saved.";
    }
    // Counted for a full update only; with ticked labels the number is 0 and the sentence is left
    // out.
    if (const qsizetype left = only ? 0 : from->prefs().unreadable.size())
        body += ' ' + counted(left, "preference") +
                " can't be read in this Pro Tools version and " +
                (left == 1 ? "stays as it was." : "stay as they were.");
    m_common.messages.notify("Updated " + name, body);
    co_return saved;
}

// Asks first, then saves either the ticked labels or everything. The lock is tested before the
// question and again after it, since the answer may take long.
QCoro::Task<> Capture::updateProfile(StoredProfile profile, QSet<QString> ticked)
{
    if (!m_signedIn.unlockedOrTold(profile.ref())) co_return;
    const int count = int(ticked.size());
    const Answer answer = co_await m_common.messages.ask(
        m_scope,
        Questions::updateProfile(profile.profile.name, count, m_common.proTools.now().running));
    const Questions::Update what = Questions::updateProfileAnswer(answer, count);
    // Somebody else may work here by now.
    if (what == Questions::Update::Cancel || !m_signedIn.unlockedOrTold(profile.ref())) co_return;

    auto held = co_await whole(); // others' may be there later
    std::optional<QSet<QString>> only;
    // Comes after the files were read, and its result is used for a full update only; ticked
    // labels go without the live settings.
    co_await m_live.refreshLive();
    if (what == Questions::Update::Ticked)
        only = ticked;
    else if (held)
        held->live = m_live.now();
    // Saved converts to true for Done and Same, so the profile is selected even when nothing had
    // to be written. A missing held ends as Failed in update().
    if (const Saved saved = co_await savePrefs(profile, held, only))
        m_library.select(saved.profile.file);
}

void Capture::forgetAtQuit(const QString &file)
{
    // Matches by file, so an entry that waits for another profile stays.
    if (const auto due = atQuit(); due && due->profile.file == file) forgetAtQuit();
}

// Runs the entry that savePrefs() left behind. It saves only those labels which the profile still
// holds as they were saved then.
QCoro::Task<> Capture::updateAtQuit()
{
    const auto due = m_atQuit.value();
    if (!due) co_return;
    // Forgotten before the first co_await, so that an entry which savePrefs() makes during the
    // save isn't dropped with this one.
    forgetAtQuit();
    const auto listed = m_library.at(due->profile.file);
    const StoredProfile profile =
        listed.value_or(StoredProfile{due->profile.file, {.name = due->profile.name}});
    // What was edited or saved elsewhere since the update stays.
    QSet<QString> labels = due->labels;
    // If the update saved A for a label and the profile holds B by now, the label is left out. A
    // profile that isn't listed can't be compared, so all its labels stay.
    labels.removeIf([&](const QString &label) {
        return listed && !holdSame(listed->profile, due->saved, label);
    });
    if (labels.isEmpty()) co_return;
    // Reads the preferences once, without the waiting of whole(); damaged ones make update() fail,
    // and tellSaved() gets that result.
    const Saved saved = co_await update(profile, labels, held(), Allowed::OwnChanges);
    // Same means there was nothing to add, so only Done brings this message.
    if (tellSaved(saved) && saved.how == Saved::Done)
        m_common.messages.notify(
            "Added favorites and shortcuts",
            "Pro Tools wrote them when it quit, and they're now in the profile.");
}

// Only words the question; nothing is saved here. The profile must have a proToolsVersion and the
// preferences a file, as both are dereferenced without a test.
Question Capture::updateForVersion(const StoredProfile &profile, const QString &version) const
{
    const auto comparison = m_prefs.compare();
    const PrefsSnapshot &prefs = comparison->prefs();
    const QString name = quoted(profile.profile.name);
    QString message = name + " was saved with Pro Tools " + *profile.profile.proToolsVersion +
                      ". Pro Tools " + version +
                      " has updated its preferences file - updating the profile saves your "
                      "settings as this version stores them.";

    QStringList changed, unknown;
    for (const auto &change : comparison->countedChanges(comparison->profilePlan(profile.profile)))
        changed << comparison->displayTitle(change.setting);
    // Cuts the nine characters of "Changed: " off the text from changedList(), so the two wordings
    // have to change together.
    if (const auto list = changedList(changed))
        message += "\n\nDifferent from the profile now (the update may have changed them): " +
                   list->mid(QStringLiteral("Changed: ").size());

    for (const Setting &setting : comparison->map().settings)
        if (prefs.engine->unknownLayout(setting, *prefs.file))
            unknown << comparison->displayTitle(setting);
    unknown.sort();
    // Different settings can share a display title, which is listed once.
    unknown.removeDuplicates();
    if (!unknown.isEmpty()) {
        // Up to six titles are named: with eight, rest is 2 and the text ends in "and 2 more.";
        // with four it is -2 and a full stop follows.
        const qsizetype rest = unknown.size() - 6;
        message += "\n\n" + AppName(m_common.mac).display() + " can't read these in Pro Tools " +
                   version + " yet, so they're left as they are: " + unknown.mid(0, 6).join(", ") +
                   (rest > 0 ? " and " + QString::number(rest) + " more." : QString("."));
    }
    return {"Pro Tools is now " + version + ". Update " + name + "?",
            message,
            {"Update Profile", "Not Now"}};
}

// True only when the profile was updated. The silent conditions come first, then the lock, then
// the state of the preferences, and the question last.
QCoro::Task<bool> Capture::offerUpdateForNewVersion(std::optional<Held> held)
{
    const auto version = ProTools::installedVersion(m_common.mac);
    const auto name = m_signedIn.now().current;
    if (!m_common.settings.watchSessions.value() || !version || !name) co_return false;
    const auto profile = m_library.storedProfile(*name);
    if (!profile || m_library.isRoom(profile->file) || !profile->profile.proToolsVersion)
        co_return false;
    const QString saved = *profile->profile.proToolsVersion;
    // A refusal is kept per profile and version: for “Anna” the key begins with
    // versionUpdateDeclined.anna. and ends in the installed version, so the next version is
    // offered again.
    const QString declined = "versionUpdateDeclined." + name->toLower() + '.' + *version;
    Defaults &defaults = m_common.mac.defaults;
    // Another rig may have a newer one.
    if (!ProTools::isOlder(saved, {*version}) || defaults.get<bool>(declined).value_or(false))
        co_return false;

    Messages &messages = m_common.messages;
    const QString shown = quoted(profile->profile.name);
    // Nothing is stored as declined here, so the offer can come once the profile is unlocked.
    if (!m_signedIn.isUnlocked(profile->ref())) {
        messages.say(shown + " was saved with Pro Tools " + saved +
                     " - open a session with its marker to update it for " + *version);
        co_return false;
    }
    if (!held || !held->prefs().isWhole()) co_return false;
    // What differs after another's load is theirs, not the new version's doing.
    const QString loaded = m_common.settings.lastLoadedProfile.value().value_or(*name);
    // If no load was recorded, the current profile counts as loaded. After another's load the
    // offer goes on only if the preferences match this profile anyway.
    if (!sameIgnoringCase(loaded, *name) && !m_prefs.compare()->isLoaded(profile->profile))
        co_return false;
    const Answer answer = co_await messages.ask(m_scope, updateForVersion(*profile, *version));
    if (!Questions::yes(answer)) {
        defaults.set(declined, Value(true));
        messages.say(shown + " kept as saved with Pro Tools " + saved);
        co_return false;
    }
    tellMissing(*held);
    // Saves from the held that was passed in, not from a new reading after the question, and
    // changes the profile as edit() hands it over.
    const auto change = [&](Profile &now) { now = held->savedTo(now, {}, &profile->profile); };
    if (!tellSaved(co_await m_library.edit(*profile, change, Allowed::OwnChanges))) co_return false;
    messages.notify("Updated " + shown + " for Pro Tools " + *version,
                    "Saved with this version's preferences.");
    co_return true;
}

void Capture::renamed(const ProfileRef &from, const ProfileRef &to)
{
    // updateAtQuit() looks the profile up by its file, so the waiting entry has to follow a rename
    // or move.
    change(m_atQuit, [&](Due &due) {
        if (due.profile.file == from.file) due.profile = to;
    });
}
