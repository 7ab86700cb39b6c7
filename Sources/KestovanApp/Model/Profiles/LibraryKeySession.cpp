/*
 * Unlocks a profile by a session that has its marker. loadKeySession lets the person choose the
 * file, reads its markers through m_reachability, brings the listing up to date and passes both to
 * unlockWith. That one settles on a single marker, looks up its profile and gives the name to
 * m_signedIn as the key session. A hint, passed in or taken from the selection or the current
 * profile, decides between several markers.
 */
#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

// The name for which a marker is looked for first.
static std::optional<QString> hinted(const Library &library, const Standing &standing)
{
    // The selection goes before the current profile. The Room Default is no hint in either place,
    // since a session doesn't unlock it; if it's selected, the current profile gets its chance.
    const auto selected = library.selectedProfile();
    if (selected && !library.isRoom(selected->file)) return selected->profile.name;
    const auto current = standing.current;
    const bool isRoom = current && sameIgnoringCase(*current, ProfilePlaces::roomName);
    return isRoom ? std::nullopt : current;
}

// Which of a session's markers to take: the hint's, else the first that names a listed profile.
static QString chosenMarker(const Library &library, const QStringList &markers,
                            const std::optional<QString> &hint)
{
    // The hint wins even if no such profile is listed: unlockWith then says that this one is
    // missing instead of quietly unlocking another.
    for (const QString &marker : markers)
        if (hint && sameIgnoringCase(marker, *hint)) return marker;
    for (const QString &marker : markers)
        if (library.storedProfile(marker)) return marker;
    // Needs at least one marker, which unlockWith has made sure of. With none listed, the first
    // serves for the message.
    return markers.first();
}

QCoro::Task<> Library::loadKeySession(std::optional<QString> hint)
{
    Mac &mac = m_common.mac;
    // Settled before the dialog opens, so a selection that changes meanwhile doesn't alter what
    // the dialog's example promised.
    if (!hint) hint = hinted(*this, m_signedIn.now());
    m_common.showing.open(Window::Main);
    const QString markers = hint ? " - e.g. “" + SessionFile::marker(*hint) + "”."
                                 : " (" + SessionFile::marker(QStringLiteral("NAME")) + ").";
    const QStringList files = co_await mac.dialogs.open(
        m_scope, {.message = "Choose a session or template with a profile's marker" + markers,
                  .extensions = {"ptx", "ptxt"}});
    if (files.isEmpty()) co_return;
    if (!m_common.settings.watchSessions.value())
        co_return m_common.messages.show({"Profiles can't be changed in Passive mode",
                                          "To change that, choose “Follow session markers” in "
                                          "Settings › General."});

    const QString session = "“" + fileTitle(files.first()) + "”";
    try {
        const QStringList marked = co_await m_reachability.atLength(
            m_scope, parentFolder(files.first()), [&disk = mac.files, file = files.first()] {
                return SessionFile::markedProfiles(disk, file);
            });
        // Markers are matched with listed profiles, so one that was added a moment ago must be in
        // the listing first.
        refresh();
        co_await settled(m_scope);
        unlockWith(session, marked, hint);
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't read " + session, failure.text());
    }
}

void Library::unlockWith(const QString &session, const QStringList &markers,
                         const std::optional<QString> &hint)
{
    Messages &messages = m_common.messages;
    if (markers.isEmpty())
        return messages.show({"No profile marker in " + session,
                              "Add a marker named “" + SessionFile::marker(QStringLiteral("NAME")) +
                                  "” to the session in Pro Tools and save it, or choose another "
                                  "session."});
    const QString marker = chosenMarker(*this, markers, hint);
    const auto profile = storedProfile(marker);
    if (!profile)
        return messages.show(
            {"There's no profile called “" + marker + "”",
             session + " has the marker for “" + marker + "”, but " +
                 AppName(m_common.mac).display() +
                 " has no profile with that name. Make it from Pro Tools first (New Profile from "
                 "Pro Tools…)."});
    // Has to come before setKeySession. The text is the lock's own reason, or empty if it isn't
    // locked.
    if (isRoom(profile->file))
        return messages.show({"The Room Default isn't unlocked by a session",
                              m_signedIn.locked(profile->ref()).value_or(QString())});
    // Set before isUnlocked is asked below, so that the message describes the state with the new
    // key.
    m_signedIn.setKeySession(profile->profile.name);
    select(profile->file);
    m_common.showing.open(Window::Main);
    messages.say("“" + profile->profile.name + "” can be changed" +
                 (m_signedIn.isUnlocked(profile->ref()) ? "" : " once it's loaded") +
                 " - unlocked with " + session);
}
