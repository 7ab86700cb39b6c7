/*
 * Decides from the markers in the open session whose profile Pro Tools follows. Opening a session
 * leads through readMarkers() and mayAct() to decide(), which hands over to askWhich(),
 * workAsGuest(), follow() or noMarker(); follow() ends in finish() or createProfile(). m_now holds
 * what is known about the session, and a choice made later returns through decideAnew(). Most
 * steps wait for something, so isStill() is tested again after waits before anything is done for
 * that session. Questions hang on m_asking, and resetting it ends the one that is up.
 */
#include "KestovanApp/Model/Following/SessionFollower.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

static QString capitalised(const QString &text)
{
    return text.left(1).toUpper() + text.mid(1);
}

QStringList SessionFollower::Report::notes() const
{
    // switched is a whole sentence already; the other two are fragments shared with the status
    // line, so they get their capital and full stop here.
    QStringList notes;
    if (switched) notes << *switched;
    for (const auto &note : {live, session})
        if (note) notes << capitalised(*note) + ".";
    return notes;
}

SessionFollower::SessionFollower(Common &common, SignedIn &signedIn, Library &library,
                                 Drives &drives, ProToolsPrefs &prefs, PrefsWindow &window,
                                 LiveSettings &live, Surfaces &surfaces, Changes &changes,
                                 Capture &capture, Loading &loading, CurrentProfile &current)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_window(window), m_live(live), m_surfaces(surfaces), m_changes(changes), m_capture(capture),
      m_loading(loading), m_current(current)
{
}

// The leading :: is needed: without it the member would call itself instead of the free function.
void SessionFollower::change(const std::function<void(Followed &)> &change)
{
    ::change(m_now, change);
}

bool SessionFollower::isStill(const OpenSession &session) const
{
    const auto now = m_common.proTools.now().session;
    // Compared by number, not by file, so the same file closed and opened again counts as another
    // session. Turning off session watching makes it false, too.
    return m_common.settings.watchSessions.value() && now && now->number == session.number;
}

void SessionFollower::dropQuestion()
{
    // Ends the coroutine that waits for the answer, so its code after the question doesn't run.
    // With guestOf cleared below, the guest status falls silent as well.
    m_asking.reset();
    change([](Followed &now) {
        now.question.reset();
        now.guestOf.reset();
    });
    withdrawApproval();
}

void SessionFollower::forget()
{
    m_asking.reset();
    // Before m_now is cleared, as the approval to withdraw is read from there.
    withdrawApproval();
    m_now = std::nullopt;
}

void SessionFollower::withdrawApproval()
{
    const auto now = m_now.value();
    if (!now || !now->approval) return;
    // Works on m_now, while the copy taken above still has the marker for the message.
    change([](Followed &now) { now.approval.reset(); });
    notSwitched(now->approval->marker);
}

void SessionFollower::notSwitched(const QString &marker)
{
    m_common.messages.notify("Not switched to " + quoted(marker),
                             "Something else came first. Choose it again.");
}

void SessionFollower::forgetRun()
{
    forget();
    // forget() leaves this alone, so a second session with the same marker in one run doesn't
    // bring up the same question; here that memory ends.
    m_announced.reset();
}

void SessionFollower::sessionClosed()
{
    forget(); // the key stays: what the session's person changed is kept at the quit
}

QCoro::Task<> SessionFollower::sessionOpened(OpenSession session)
{
    const auto loading = m_common.messages.loading();
    // What belonged to the session before, its question and approval included, goes before the new
    // state is set.
    forget();
    m_now = Followed{.session = session};
    co_await m_live.refreshLive();
    co_await m_prefs.learnAudioSuiteNames();
    // Another session may have been opened during the two waits; that one reads its own markers.
    if (isStill(session)) co_await readMarkers(session);
}

// Goes away when the session does, or when it is answered elsewhere.
QCoro::Task<Answer> SessionFollower::ask(Question question)
{
    // Replacing the Scope ends a question that is still up, so there is at most one at a time.
    m_asking = std::make_unique<Scope>();
    const Answer answer = co_await m_common.messages.ask(*m_asking, std::move(question));
    // Callers test isStill() right after the answer, so what has happened in Pro Tools meanwhile
    // is caught up with first.
    co_await m_common.proTools.catchUp(m_scope);
    co_return answer;
}

QCoro::Task<> SessionFollower::sessionSaved(OpenSession session)
{
    if (!isStill(session)) co_return;
    const auto now = m_now.value();
    // Without a followed marker the save may have brought one in, so the markers are read again.
    // With one, only the live settings below matter.
    if (!now || !now->marker) {
        co_await readMarkers(session);
        co_return;
    }
    co_await m_live.refreshLive();
    const auto watched = m_current.watched();
    const auto profile = watched ? m_library.at(watched->profile.file) : std::nullopt;
    // Live settings are saved along with the session only for a profile created while it was
    // watched; for others that takes a question.
    if (isStill(session) && watched && watched->created && profile)
        co_await m_live.saveLive(*profile);
}

// Once nothing is asked, nothing plays, nobody is being switched to, and Pro Tools' own window
// isn't in use, all at one time. False: the session has gone, the person gave up, or somebody else
// waits for the same.
QCoro::Task<bool> SessionFollower::mayAct(OpenSession session)
{
    // Each wait may take long enough for an earlier condition to fail again, so the round is
    // repeated until all of them hold one after the other.
    do {
        co_await m_common.messages.quiet(m_scope);
        const Turn turn = co_await m_common.proTools.whenTransportStopped(
            m_scope, "reading the session's marker",
            QString::number(session.number)); // its file may have been opened again
        // Giving up the wait also takes back a switch that was agreed to, and says so.
        if (turn == Turn::Cancelled) withdrawApproval();
        if (turn != Turn::Go || !isStill(session)) co_return false;
    } while (!m_common.messages.isQuiet() || !co_await m_changes.settled(m_scope) ||
             !co_await m_window.settled(m_scope));
    co_return true;
}

QCoro::Task<> SessionFollower::readMarkers(OpenSession session)
{
    if (!co_await mayAct(session)) co_return;
    const auto markers = co_await m_common.proTools.markers(m_scope, session);
    m_library.refresh();                 // not every server tells what other Macs write
    co_await m_library.settled(m_scope); // a drive may have come with the session
    // It may have begun to play while they were read.
    if (co_await mayAct(session)) co_await decide(session, markers);
}

QCoro::Task<> SessionFollower::decideAnew(OpenSession session)
{
    // Without this, decide() would stop early, since the markers are usually the same as before.
    change([](Followed &now) { now.decided = false; });
    co_await readMarkers(session);
}

QCoro::Task<> SessionFollower::decide(OpenSession session, std::optional<QStringList> markers)
{
    const Followed before = m_now.value().value_or(Followed{.session = session});
    // A further reading with the same markers changes nothing, so a question already answered
    // doesn't return. Markers that couldn't be read never equal the earlier list and go on.
    if (before.decided && markers == before.markers) co_return;
    const auto approved = before.approval ? std::optional(before.approval->marker) : std::nullopt;
    const auto chosen = m_chosen.constFind(session.file);
    const MarkerMeaning meaning = whatMarkersMean(
        {markers, m_signedIn.now().current,
         chosen == m_chosen.constEnd() ? std::nullopt : std::optional(*chosen), approved});

    // Starts afresh: marker, question, guest and away are dropped, and only the approval is
    // carried over, as it is what the decision may rest on.
    Followed now{.session = session, .approval = before.approval, .decided = true};
    now.markers = markers.value_or(QStringList());
    // An unreadable file tells nothing new, so the earlier state and an open question are left as
    // they are.
    if (!std::holds_alternative<UnreadableSession>(meaning)) {
        m_asking.reset();
        m_now = now;
    }
    if (std::holds_alternative<UnreadableSession>(meaning))
        m_common.messages.say(session.name() + ": couldn't read the session file");
    else if (const auto *which = std::get_if<AskWhich>(&meaning))
        co_await askWhich(session, which->markers);
    else if (const auto *guest = std::get_if<WorkAsGuest>(&meaning))
        co_await workAsGuest(session, guest->marker);
    else if (const auto *followed = std::get_if<FollowMarker>(&meaning))
        co_await follow(session, *followed);
    else
        co_await noMarker(session);
}

QCoro::Task<> SessionFollower::noMarker(OpenSession session)
{
    // A session without a marker belongs to nobody, so no profile may be changed from it, even
    // though the person stays signed in.
    m_signedIn.setKey({});
    const auto current = m_signedIn.now().current;
    QString status = session.name() + " has no " + SessionFile::markerPrefix + " marker";
    if (current) status += " - " + quoted(*current) + " can't be updated from it";
    m_common.messages.say(status);
    if (!current) m_changes.nobodyWorks();
    const auto profile = m_library.storedProfile(current);
    // Past this point current has a value, since no profile is found without one.
    if (!profile) co_return;
    const auto live = liveNote(co_await m_changes.loadLive(*profile));
    // The status was already said without the live settings; it is said again with them only if
    // there is something to add and the session is still there.
    if (!live || !isStill(session)) co_return;
    // "loaded 2 live settings from “Anna” (1 couldn't be set)"
    const qsizetype brackets = live->indexOf(" (");
    const QString from = " from " + quoted(*current);
    m_common.messages.say(status + " - " +
                          (brackets < 0 ? *live + from : QString(*live).insert(brackets, from)));
}

QCoro::Task<> SessionFollower::askWhich(OpenSession session, QStringList markers)
{
    const QString current = m_signedIn.now().current.value_or("now");
    QStringList names;
    for (const QString &marker : markers)
        names << quoted(marker);
    // At most three markers become buttons, with staying as the last. With 5 markers the text
    // names all 5, buttons 0 to 2 choose the first three and button 3 stays.
    const QStringList offered = markers.mid(0, 3);
    const Answer answer = co_await ask(
        {quoted(session.name()) + " has markers for " + QString::number(markers.size()) +
             " profiles. Which do you want to use?",
         "Markers: " + names.join(", ") +
             ". Remove the ones that don't belong in Pro Tools' Memory Locations window so it "
             "isn't asked again.",
         offered + QStringList{"Stay as " + current}});
    if (!isStill(session)) co_return;
    if (answer.button >= 0 && answer.button < offered.size()) {
        // Remembered by file, so opening the session again uses the same choice. decideAnew() then
        // passes it to whatMarkersMean().
        m_chosen.insert(session.file, offered[answer.button]);
        co_await decideAnew(session);
        co_return;
    }
    m_common.messages.say(session.name() + ": several markers - staying as " +
                          quoted(m_signedIn.now().current.value_or(QString())));
}

// The marker's profile is known, but lies where it can't be reached now.
bool SessionFollower::isAway(const OpenSession &session, const QString &marker, bool guest)
{
    const QString title = quoted(marker) + " profile isn't available";
    const auto current = m_signedIn.now().current;
    // Only a name the library doesn't know and that isn't the current person's is new. False tells
    // the caller to go on, to offer or create the profile.
    const bool isNew =
        m_library.isUnknown(marker) && (!current || !sameIgnoringCase(*current, marker));
    if (isNew) return false;
    // Lets profilesChanged() take the decision up again when the profile appears.
    change([](Followed &now) { now.away = true; });
    // From the most to the least certain reason: a file that is there but can't be read, a known
    // place that isn't connected, and last a file that is simply gone.
    if (const auto why = m_library.whyUnreadable(marker)) {
        m_common.messages.say(session.name() + ": " + quoted(marker) + " can't be read now");
        m_common.messages.notify(title, *why + " Reopen the session once it can be read.");
        return true;
    }
    const auto place = m_library.unavailableLocation(marker);
    if (!place) {
        // Somebody works with it, so it isn't new: a drive may have been unplugged.
        m_common.messages.say(session.name() + ": " + quoted(marker) + " isn't there now");
        m_common.messages.notify(title, "Its file is gone, or lies where this Mac can't reach it "
                                        "now.");
        return true;
    }
    const QString where = place->folderName();
    // A guest gets only the notification, because the status line already says whose guest they
    // are.
    if (guest) {
        m_common.messages.notify(title, "This session's marker is " + quoted(marker) +
                                            ", but that profile is in " + where +
                                            ", which isn't connected. You're still working as " +
                                            quoted(current.value_or(QString())) + ".");
        return true;
    }
    m_common.messages.say(session.name() + ": " + quoted(marker) + " is in " + where +
                          ", which isn't connected");
    m_common.messages.notify(title, "It's stored in " + where +
                                        ", which isn't connected. Connect it, then reopen the "
                                        "session.");
    return true;
}

void SessionFollower::sayGuest(const OpenSession &session)
{
    // The text is worked out anew each time it is needed. It is empty once the session has changed
    // or the guest state has ended.
    m_common.messages.keepSaying([this, session] {
        const auto now = m_now.value();
        if (!now || !now->guestOf || !isStill(session)) return QString();
        return m_signedIn.now().current.value_or(QString()) + " · guest in " + session.name() +
               " (marker " + quoted(*now->guestOf) + ")";
    });
}

void SessionFollower::profilesChanged()
{
    const auto now = m_now.value();
    if (!now || !now->away || !now->marker || !m_library.storedProfile(*now->marker)) return;
    // Cleared before the new decision starts, so further changes in the library don't start it
    // again. If the profile is still out of reach, isAway() sets it once more.
    change([](Followed &now) { now.away = false; });
    m_common.messages.start(m_scope, decideAnew(now->session), now->session.name());
}

QCoro::Task<> SessionFollower::workAsGuest(OpenSession session, QString marker)
{
    const QString current = m_signedIn.now().current.value_or(QString());
    // A guest's work must not change the session's profile or their own, so the key goes before
    // anything is waited for.
    m_signedIn.setKey({});
    change([&](Followed &now) {
        now.marker = marker;
        now.guestOf = marker;
    });
    sayGuest(session);
    const auto profile = m_library.storedProfile(marker);
    if (!profile && isAway(session, marker, true)) co_return;
    // The third value says that the profile would have to be created: there is none, and isAway()
    // has found that it is new.
    change([&](Followed &now) { now.question = SwitchQuestion{marker, current, !profile}; });

    int restartFor = 0;
    if (profile) {
        // Reloaded first, so that the number in the question is of preferences as they are on disk
        // now.
        m_prefs.reload();
        restartFor = m_prefs.compare()->toLoad(profile->profile);
    }
    const Answer answer = co_await ask(
        Questions::switchProfile({marker, current, session.name(), profile.has_value(),
                                  m_common.settings.autoCreateProfiles.value(), restartFor},
                                 AppName(m_common.mac).display()));
    // A yes that comes after the session has gone can't be carried out, so the person is told
    // instead of being left to wonder.
    if (Questions::yes(answer) && !isStill(session)) notSwitched(marker);
    const auto now = m_now.value();
    // If the question has left m_now, it was dealt with elsewhere, and acting on this answer would
    // do it twice.
    if (!isStill(session) || !now || !now->question) co_return;
    if (Questions::yes(answer))
        co_await switchToSessionProfile();
    else
        stayAsCurrentProfile();
}

QCoro::Task<> SessionFollower::switchToSessionProfile()
{
    const auto now = m_now.value();
    if (!now || !now->question || !isStill(now->session)) co_return;
    const SwitchQuestion asked = *now->question;
    // The question turns into an approval in one step. decide() carries it over and passes it to
    // whatMarkersMean(), and createProfile() reads from it whether a new profile was agreed to.
    change([&](Followed &now) {
        now.question.reset();
        now.approval = Approval{asked.marker, asked.create};
    });
    m_asking.reset(); // the question may still be up
    co_await decideAnew(now->session);
}

void SessionFollower::stayAsCurrentProfile()
{
    const auto now = m_now.value();
    if (!now || !now->question) return;
    m_asking.reset();
    // guestOf stays set, so the guest status goes on; only the offer to switch is gone.
    change([](Followed &now) { now.question.reset(); });
    sayGuest(now->session);
}

// Who works in a session of their own may change their profile.
void SessionFollower::updateKey()
{
    const auto now = m_now.value();
    const auto current = m_signedIn.now().current;
    // Compared without regard to case, so a marker typed differently still belongs to the same
    // person.
    const bool isOwn = now && now->marker && current && sameIgnoringCase(*now->marker, *current);
    m_signedIn.setKey(isOwn ? current : std::nullopt);
}

QCoro::Task<> SessionFollower::follow(OpenSession session, FollowMarker decision)
{
    const auto before = m_signedIn.now().current;
    // Set before updateKey(), which compares this marker with the person signed in.
    change([&](Followed &now) { now.marker = decision.marker; });
    updateKey();
    Report report;
    // On a switch works() isn't called yet: finish() does that once it is clear that no restart
    // takes place.
    if (decision.switched)
        report.switched = "Switched from " + quoted(*before) + " to match this session's marker.";
    else
        m_changes.works(decision.marker); // maybe since before it could be read
    const auto profile = m_library.storedProfile(decision.marker);
    if (!profile) {
        // If it only can't be reached, the approval is used up and nothing is created in its
        // place. A new name goes on to createProfile(), which still needs the approval.
        if (isAway(session, decision.marker, false))
            change([](Followed &now) { now.approval.reset(); });
        else
            co_await createProfile(session, decision.marker, report);
        co_return;
    }
    report.live = liveNote(co_await m_changes.loadLive(*profile));
    if (isStill(session) && m_common.settings.profileOverridesSession.value())
        report.session = co_await m_window.applySessionStoredPrefs(profile->profile);
    const bool isChosen = m_signedIn.now().current != before; // somebody, meanwhile
    if (isStill(session) && !isChosen) co_await finish(session, *profile, report);
}

QCoro::Task<> SessionFollower::finish(OpenSession session, StoredProfile profile, Report report)
{
    const QString name = profile.profile.name;
    // Taken before watchProfile() below can change it, for the load request to carry along.
    const Before before = m_current.before();
    const bool announced = m_announced && sameIgnoringCase(*m_announced, name);
    const auto watched = report.switched ? std::nullopt : m_current.watched();
    // If the same profile was announced and is still watched, its count is read without starting
    // the watch anew. After a switch watched is empty, so the watch starts again.
    const int count = announced && watched && watched->profile.file == profile.file
                          ? m_current.changedByLoad().size()
                          : m_current.watchProfile(profile);
    m_announced = name;
    change([](Followed &now) { now.approval.reset(); });
    m_library.select(profile.file);
    const QString here = session.name() + " → " + name;
    const int all = m_prefs.compare()->toLoad(profile.profile);
    // Only a switch restarts Pro Tools by itself, as it was agreed to; otherwise differing
    // preferences lead to a question further down.
    if (all && report.switched) { // EuControl's part comes with the load
        m_common.messages.say(here + ": restarting Pro Tools to load " +
                              counted(all, "preference"));
        const How how = co_await m_loading.requestApply(
            {.source = profile.ref(), .count = count, .how = How::Restart, .before = before});
        if (how == How::No) m_changes.works(name); // it couldn't be: they go on as it is
        co_return;
    }
    m_changes.works(name); // who only came to load theirs has changed nothing
    m_loading.stay();
    const bool undone = m_loading.undoneIn(session, name);
    Outcome eucon;
    // Done when the profile first comes up in a run, unless the surfaces are its own already.
    // Later sessions with the same marker don't load them again.
    if (!announced && !m_changes.hasSurfaces(name)) {
        // After an undone load nothing is loaded here either, and eucon keeps its initial value.
        if (!undone && !m_surfaces.changes(profile.profile).isEmpty()) {
            m_surfaces.forgetUndo();
            eucon = co_await m_surfaces.loadEuControl(profile.profile);
        }
        if (eucon.done)
            m_changes.surfacesAreOf(name);
        else
            m_changes.surfacesDidntCome();
        if (!isStill(session)) co_return;
    }

    // The person has taken this load back in this session, so the question isn't put again,
    // neither now nor at the quit.
    if (count && undone) {
        m_current.dontAskAtQuit();
        m_common.messages.say(here + ": previous preferences kept (Undo Last Load) - not loaded "
                                     "again this session");
        co_return;
    }
    sayFollowed(session, profile.file, report, eucon);
    // The first session of a run with 3 differing preferences brings up the question, which
    // includes the notes. In the next one for the same profile the notes are only told.
    if (count && !announced)
        co_await askAboutPrefs(profile, count, report.notes());
    else
        tell(session, profile, report);
}

void SessionFollower::sayFollowed(const OpenSession &session, const QString &file,
                                  const Report &report, const Outcome &eucon)
{
    // Looked up by file each time, so the count is current and a rename is followed. The text ends
    // when the session goes or the profile is no longer the current person's.
    m_common.messages.keepSaying([this, session, file, report, eucon] {
        const auto profile = m_library.at(file);
        const QString current = m_signedIn.now().current.value_or(QString());
        if (!profile || !isStill(session) || !sameIgnoringCase(profile->profile.name, current))
            return QString();
        QStringList parts;
        for (const auto &note : {report.live, report.session})
            if (note) parts << *note;
        if (!m_prefs.now()->isWhole()) parts << "preferences can't be read now";
        if (const int count = m_prefs.changedByLoad(profile->profile).size())
            parts << counted(count, "preference") + " changed";
        if (!eucon.done) parts << "EuControl settings not loaded";
        if (eucon.done && !eucon.text.isEmpty()) parts << "EuControl settings loaded";
        return session.name() + " → " + current + ": " +
               (parts.isEmpty() ? QString("everything matches") : parts.join(", "));
    });
}

void SessionFollower::tell(const OpenSession &session, const StoredProfile &profile,
                           const Report &report)
{
    const QString name = quoted(profile.profile.name);
    if (report.live) {
        QString title = capitalised(*report.live);
        const qsizetype brackets = title.indexOf(" (");
        // The name goes before the part in brackets: "Loaded 2 live settings (1 couldn't be set)"
        // gets " for " and the name after "settings". Without brackets it goes at the end.
        title.insert(brackets < 0 ? title.size() : brackets, " for " + name);
        Report rest = report;
        // Already in the title, so it is taken out of the copy that makes up the body.
        rest.live.reset();
        m_common.messages.notify(title, rest.notes().join(u' '));
    } else if (!report.notes().isEmpty()) {
        m_common.messages.notify(name + " loaded for " + session.name(), report.notes().join(u' '));
    }
}

QCoro::Task<> SessionFollower::askAboutPrefs(StoredProfile profile, int count, QStringList notes)
{
    QStringList titles;
    for (const QString &label : m_current.changedByLoad())
        titles << m_prefs.compare()->titleOf(label);
    if (const auto changed = changedList(titles)) notes.prepend(*changed);
    // Declared before the subscription, so it outlives it.
    ProfileRef about = profile.ref();
    const Subscription follows = m_library.follow(about);
    const auto answer = Questions::prefsChangedAnswer(
        co_await ask(Questions::prefsChanged(count, about.name, notes)));
    // Another session may be open by now: the profile is still the person's.
    if (answer != PrefsAnswer::NotNow && m_common.proTools.now().running)
        co_await m_current.answer(answer, about);
}

QCoro::Task<> SessionFollower::createProfile(OpenSession session, QString name, Report report)
{
    // Copied before it is cleared below: an approval counts for one attempt only.
    const auto approval = m_now.value() ? m_now.value()->approval : std::nullopt;
    // Agreeing to switch isn't enough; the approval must have been for creating a profile, and of
    // this name. Otherwise the setting decides, and without that the person is asked.
    const bool agreed = approval && approval->create && sameIgnoringCase(approval->marker, name);
    change([](Followed &now) { now.approval.reset(); });
    if (!agreed && !m_common.settings.autoCreateProfiles.value()) {
        m_common.messages.say(session.name() + ": no profile named " + quoted(name));
        const Answer answer =
            co_await ask(Questions::createProfile(name, AppName(m_common.mac).display()));
        if (!Questions::yes(answer) || !isStill(session)) co_return;
    }
    const Saved created = co_await m_capture.create(name);
    if (!created) {
        m_common.messages.showError("Couldn't create profile " + quoted(name), created.why);
        if (!isStill(session)) co_return;
        m_common.messages.say(session.name() + ": no profile named " + quoted(name));
        // Another Mac may have made one, on a server that isn't here yet.
        change([](Followed &now) { now.away = true; });
        // Called directly, too, as the profile may be in the library by now; if not, away stays
        // set for the next change there.
        profilesChanged();
        co_return;
    }
    m_library.select(created.profile.file);
    QStringList body;
    // The profile exists even if the session has gone meanwhile, but only in that session does its
    // person count as working. The notification then has no body.
    if (isStill(session)) {
        m_current.watchCreated(created.profile);
        m_changes.works(name);
        m_announced = name;
        m_changes.surfacesAreOf(name);
        m_common.messages.say(session.name() + " → created " + quoted(name));
        if (report.switched) body << *report.switched;
        body << "Quit Pro Tools to save new preferences.";
    }
    m_common.messages.notify("Created profile " + quoted(name), body.join(u' '));
}
