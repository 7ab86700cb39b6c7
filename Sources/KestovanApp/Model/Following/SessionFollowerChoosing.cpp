/*
 * Turns a profile picked by hand into one of several courses: nothing, an approval for the
 * session's own profile, a quiet change, a load at once, or a switch after questions.
 * selectCurrentProfile waits for the transport to stop, gathers the state of that moment and lets
 * whatChoosingMeans pick; choose carries out what needs a stored profile. Much can change during a
 * wait, so the choice number, the library entry and the run of Pro Tools are looked at again
 * afterwards.
 */
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Following/SessionFollower.h"
#include "KestovanKit/Base/TextRules.h"

QCoro::Task<> SessionFollower::selectCurrentProfile(std::optional<QString> name)
{
    // A second choice during the wait ends the first: that one holds 1, m_choice is 2 by then, and
    // it stops without a message.
    const int number = ++m_choice;
    ProfileRef chosen{.name = name.value_or(QString())};
    const Subscription follows = m_library.follow(chosen);
    const Turn turn = co_await m_common.proTools.whenTransportStopped(m_scope, "switching profile");
    if (turn != Turn::Go || number != m_choice) co_return; // the last word counts
    // Read back because the name may have changed during the wait. Without the test, No Profile
    // would turn from nullopt into an empty name.
    if (name) name = chosen.name;
    const Run run = m_common.proTools.now();
    const auto followed = m_now.value();
    const auto stored = m_library.storedProfile(name);
    if (stored && run.running) m_prefs.reload();
    const int differences = stored ? m_prefs.compare()->toLoad(stored->profile) : 0;
    const Choosing meaning =
        whatChoosingMeans({.name = name,
                           .current = m_signedIn.now().current,
                           .marker = followed ? followed->marker : std::nullopt,
                           .listed = stored.has_value(),
                           .follows = m_common.settings.watchSessions.value(),
                           .running = run.running,
                           .session = run.session.has_value(),
                           .differences = differences});
    if (meaning != Choosing::SessionsOwn) // the last word counts
        withdrawApproval();
    switch (meaning) {
    case Choosing::Nothing:
        co_return;
    case Choosing::NoProfile:
        m_current.make({});
        m_current.clearWatchedProfile();
        m_common.messages.say("Working as No Profile");
        co_return;
    case Choosing::SessionsOwn:
        // A question already open is answered by this choice, rather than decided a second time.
        if (followed->question) {
            co_await switchToSessionProfile();
            co_return;
        }
        // Set before decideAnew, so that the approval stands in m_now while the markers are
        // decided again.
        change([&](Followed &now) { now.approval = Approval{*name}; });
        co_await decideAnew(followed->session);
        co_return;
    case Choosing::NotListed:
        isntThere(*name);
        co_return;
    default:
        m_drives.offerToRemember(stored->file);
        co_await choose(*stored, meaning, differences);
    }
}

void SessionFollower::isntThere(const QString &name)
{
    m_common.messages.showError(quoted(name) + " isn't there",
                                "Its file is gone, or lies where this Mac can't reach it now.");
}

// Passive and LoadNow take effect at once. The other meanings collect the answers first and switch
// last, so a refusal leaves the current profile as it was.
QCoro::Task<> SessionFollower::choose(StoredProfile profile, Choosing meaning, int differences)
{
    LoadRequest load{.source = profile.ref(), .count = differences, .before = m_current.before()};
    // A reference into load, not a copy: what the subscription changes there also counts for the
    // lookup by file further down.
    const auto &chosen = std::get<ProfileRef>(load.source);
    const Subscription follows = m_loading.follow(load);
    if (meaning == Choosing::Passive || meaning == Choosing::LoadNow) {
        m_current.clearWatchedProfile();
        m_current.make(profile.ref());
        m_library.select(profile.file);
        if (meaning == Choosing::Passive) {
            m_common.messages.say("Working as " + quoted(profile.profile.name) +
                                  " - choose Load to set Pro Tools up");
            co_return;
        }
        load.how = How::Now;
        co_await m_loading.requestApply(load);
        co_return;
    }
    const bool session = meaning == Choosing::AskWithSession;
    if (session && !co_await leavesSession(profile.profile.name, differences > 0)) co_return;
    if (session) { // the question has said how
        load.reopenSession = false;
        load.how = How::Restart;
    }
    // With 3 differences, How::No is a refusal and ends the switch. With 0, accept isn't called
    // and How::No only means that there is nothing to load.
    const How how = differences ? co_await m_loading.accept(load) : How::No;
    if (differences && how == How::No) co_return;
    // It may play by the time that somebody answers.
    const Turn turn = co_await m_common.proTools.whenTransportStopped(m_scope, "switching profile");
    if (turn != Turn::Go) co_return;
    const auto now = m_library.at(chosen.file); // others may have changed it
    if (!now) {
        isntThere(chosen.name);
        co_return;
    }
    profile = *now;
    // Taken afresh after the waits, but ahead of switchTo, which changes the current profile.
    load.before = m_current.before();
    if (!co_await m_current.switchTo(profile)) {
        notSwitched(profile.profile.name);
        co_return;
    }
    m_common.messages.say("Switched to " + quoted(profile.profile.name));
    // Loading comes only after a successful switch. With a session open and no differences neither
    // branch runs.
    if (differences)
        co_await m_loading.carryOut(load, how);
    else if (!session)
        co_await matchSurfaces(profile);
}

// Needs an open session, whose name goes into the question. Only a session that changed meanwhile
// is reported; a refusal ends quietly.
QCoro::Task<bool> SessionFollower::leavesSession(QString name, bool restarts)
{
    const Run then = m_common.proTools.now();
    const Answer answer = co_await m_common.messages.ask(
        m_scope, Questions::switchWithSessionOpen(name, then.session->name(), restarts,
                                                  m_common.settings.autoApplyLive.value()));
    if (!Questions::yes(answer)) co_return false;
    const Turn turn = co_await m_common.proTools.whenTransportStopped(m_scope, "switching profile");
    if (turn != Turn::Go) co_return false;
    const bool still = m_common.proTools.still(then);
    if (!still) notSwitched(name);
    co_return still;
}

// Pro Tools' preferences are the profile's already.
QCoro::Task<> SessionFollower::matchSurfaces(StoredProfile profile)
{
    // Surfaces that match already aren't loaded again, but the notification comes either way.
    if (!m_surfaces.changes(profile.profile).isEmpty()) {
        m_announced.reset(); // who comes back to their session gets their own
        m_surfaces.forgetUndo();
        co_await m_surfaces.loadEuControl(profile.profile);
    }
    m_common.messages.notify("Profile changed to " + quoted(profile.profile.name), {});
}
