/*
 * Creates and updates the Room Default, and puts the room back to it at login, at sign-out and
 * after a quit. signOut goes through CurrentProfile's full load, which may have to wait;
 * resetRoomAtQuit runs its load directly and needs Pro Tools closed. Both note the state before
 * they change anything, so that the load carries it. The library is asked again after waits, since
 * a Room Default may come or go meanwhile.
 */
#include "KestovanApp/Model/Following/RoomDefault.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/ProfileBuilder.h"
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

static const QString created = QStringLiteral("roomDefaultCreated");

RoomDefault::RoomDefault(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                         LiveSettings &live, Capture &capture, Loading &loading,
                         CurrentProfile &current, SessionFollower &sessions)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_live(live),
      m_capture(capture), m_loading(loading), m_current(current), m_sessions(sessions)
{
}

// Once on this Mac: a Room Default that was deleted stays so.
QCoro::Task<> RoomDefault::createRoomDefaultIfNeeded()
{
    // The mark is kept in the Mac's defaults, so it outlasts this run of the app.
    if (m_library.roomDefault() || m_common.mac.defaults.get<bool>(created).value_or(false))
        co_return;
    auto profile = co_await m_capture.fresh(ProfilePlaces::roomName);
    if (!profile || m_library.roomDefault()) co_return; // made by hand meanwhile
    // The Options menu may be as the person of an open session has it.
    if (profile->live)
        profile->live->removeIf([](const std::pair<const QString &, QString &> &one) {
            // What isLive accepts is taken out; the other live entries stay in the new Room
            // Default.
            return Profile::isLive(one.first);
        });
    // The mark is set only after a save that worked, so a failed one is tried again at the next
    // call.
    if (co_await m_library.add(std::move(*profile), m_library.roomFolder()))
        m_common.mac.defaults.set(created, true);
}

QCoro::Task<> RoomDefault::updateRoomDefault()
{
    const bool isNew = !m_library.roomDefault();
    const Answer answer = co_await m_common.messages.ask(
        m_scope,
        Questions::saveRoomDefault(isNew ? "Create" : "Update", m_common.proTools.now().running,
                                   m_common.settings.loadRoomAtQuit.value()));
    if (!Questions::yes(answer)) co_return;
    const auto before = m_library.roomDefault();
    const auto fresh = co_await m_capture.fresh(ProfilePlaces::roomName,
                                                before ? before->profile.live : std::nullopt);
    if (!fresh) {
        m_common.messages.showError("Couldn't read Pro Tools' preferences",
                                    m_prefs.now()->whyNotWhole().value_or("Nothing was changed."));
        co_return;
    }
    // Asked a third time, after the capture: this decides between editing and adding, whatever the
    // question said.
    const auto room = m_library.roomDefault();
    // The unreadable files are copied into the lambda as they are now; a reload during the wait
    // can't change them for this edit.
    const auto change = [&, unreadable = m_prefs.now()->unreadableFiles](Profile &now) {
        now = ProfileBuilder::replacing(now, *fresh, unreadable);
    };
    const Saved saved = room ? co_await m_library.edit(*room, change, Allowed::RoomDefault)
                             : co_await m_library.add(*fresh, m_library.roomFolder());
    if (!saved) {
        m_common.messages.showError("Couldn't save the Room Default", saved.why);
        co_return;
    }
    m_common.mac.defaults.set(created, true);
    const QString done = room ? "Updated the Room Default" : "Created the Room Default";
    m_common.messages.say(done);
    m_common.messages.notify(done, "Sign Out / Reset Room and every login load it.");
}

QCoro::Task<Outcome> RoomDefault::signOut()
{
    const auto room = m_library.roomDefault();
    if (!room) co_return {false, "There is no Room Default."};
    // Must come before the watch and make below, which change what it records.
    const Before before = m_current.before();
    m_signedIn.setKey({});
    m_sessions.dropQuestion();
    if (m_common.settings.watchSessions.value()) {
        // The windows are left here because applyCurrentProfile arranges them.
        m_current.watchProfile(*room, Finder::Leave);
    } else {
        m_current.clearWatchedProfile();
        m_current.make(room->ref(), Finder::Leave);
    }
    m_library.select(room->file);
    co_await m_current.applyCurrentProfile(before);
    // What still waits, or was refused, has been told.
    if (!m_loading.waiting().load && m_prefs.compare()->isLoaded(room->profile))
        m_common.messages.say("Room reset to " + quoted(room->profile.name));
    co_return {};
}

QCoro::Task<Outcome> RoomDefault::resetRoomAtQuit()
{
    const auto room = m_library.roomDefault();
    // The workspace is asked directly whether Pro Tools is running.
    if (!room || ProTools::isRunning(m_common.mac.workspace)) co_return {};
    const Before before = m_current.before();
    m_signedIn.setKey({});
    m_current.clearWatchedProfile();
    // Arranges the windows itself, since the direct load below doesn't pass through
    // applyCurrentProfile.
    m_current.make(room->ref());
    m_library.select(room->file);
    if (room->profile.live) co_await m_live.applyLive(room->profile, LiveSettings::OnlyMac);
    const LoadOutcome loaded = co_await m_loading.run({.source = room->ref(), .before = before});
    if (loaded.error) co_return {false, {}}; // told already
    m_common.messages.say("Room reset to " + quoted(room->profile.name));
    co_return {};
}

// The first start ever only remembers the login.
static bool isFirstStartSinceLogin(Mac &mac)
{
    const QString key = "handledLogin";
    const auto login = mac.system.consoleLogin();
    const auto begun = login ? login : mac.system.bootTime();
    if (!begun) return false;
    const qint64 time = begun->toSecsSinceEpoch();
    const auto handled = mac.defaults.value(key);
    // The boot time moves whenever the clock is set right.
    const qint64 slack = login ? 0 : 60;
    if (handled && qAbs(handled->as<qint64>().value_or(0) - time) <= slack) return false;
    // Stored before anything is done about the login, so a second call for the same login gives
    // false.
    mac.defaults.set(key, time);
    return handled.has_value();
}

QCoro::Task<> RoomDefault::handleLogin()
{
    if (!isFirstStartSinceLogin(m_common.mac)) co_return;
    if (m_library.roomDefault()) {
        co_await signOut();
        co_return;
    }
    // Without a Room Default no preferences are loaded; the current profile's live settings are
    // applied for the Mac alone.
    const auto stored = m_library.storedProfile(m_signedIn.now().current);
    if (stored && stored->profile.live)
        co_await m_live.applyLive(stored->profile, LiveSettings::OnlyMac);
}
