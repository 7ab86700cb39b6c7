/*
 * Keeps a profile and its marker in the open Pro Tools session together, when a profile is created
 * and when it is renamed. The marker is changed over a PTSL connection, and the followed state in
 * m_now is brought into line afterwards. A rename goes in a fixed order: marker, session save,
 * profile file; if the save fails, the marker is renamed back. The run of Pro Tools noted at the
 * start is compared again after waits, so that a marker doesn't go into a session that was opened
 * in between.
 */
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Following/SessionFollower.h"
#include "KestovanApp/Model/Profiles/ProfileNames.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

QCoro::Task<> SessionFollower::capture(QString name, bool addMarker)
{
    const Saved created = co_await m_capture.create(name);
    if (!created) {
        const QString listed = created.profile.profile.name; // in its own letter case
        m_common.messages.showError(created.how == Saved::Taken ? quoted(listed) + " already exists"
                                                                : QString("Couldn't save profile"),
                                    created.why);
        co_return;
    }
    m_library.select(created.profile.file);
    m_common.messages.say("Created " + quoted(created.profile.profile.name));
    // made is called here only without a marker; addMarker calls it itself wherever the new marker
    // doesn't become the followed one.
    if (addMarker)
        co_await this->addMarker(created.profile);
    else
        m_signedIn.made(name);
}

// The profile is saved by now and stays, whatever fails here. Each failure ends in a notification
// that tells how to add the marker by hand.
QCoro::Task<> SessionFollower::addMarker(StoredProfile profile)
{
    const QString name = profile.profile.name, marker = SessionFile::marker(name);
    const Run then = m_common.proTools.now();
    // Without its marker the profile still is the person's own, as long as the program runs.
    const auto failed = [&](const QString &why) {
        m_signedIn.made(name);
        const QString where = then.session ? quoted(then.session->name()) : QString("a session");
        m_common.messages.notify("Couldn't add the marker", "Add a marker named " + quoted(marker) +
                                                                " to " + where + " by hand. (" +
                                                                why + ")");
    };
    if (!then.session) {
        failed("No session is open.");
        co_return;
    }
    const Turn turn = co_await m_common.proTools.whenTransportStopped(m_scope, "adding the marker");
    // Two different ends share this branch: a turn other than Go is told as cancelled, a Go with
    // another session as a changed session.
    if (turn != Turn::Go || !m_common.proTools.still(then)) {
        failed(turn == Turn::Go ? "The session changed." : "You cancelled it.");
        co_return;
    }
    std::optional<QString> why;
    try {
        const PTSL::Connection connection = co_await m_common.ptsl.connect(m_scope);
        co_await connection.addNamedLocation(marker,
                                             AppName(m_common.mac).display() + " profile: " + name);
    } catch (const Failure &failure) {
        why = failure.text();
    }
    if (why) {
        failed(*why);
        co_return;
    }
    const QString session = then.session->name();
    // Asked again because connecting and adding take time. If another session is open by now,
    // m_now must not get this marker, and the profile is only noted as made.
    if (m_common.proTools.still(then)) {
        m_asking.reset();
        // Nothing may be followed yet, so an empty state for this session stands in. Otherwise the
        // other markers stay: “Mix” plus a new “Dub” gives both in markers, with “Dub” as the one
        // that counts.
        Followed now = m_now.value().value_or(Followed{.session = *then.session});
        now.markers << name;
        now.marker = name;
        now.guestOf.reset();
        now.question.reset();
        m_now = now;
        m_current.watchCreated(profile);
        updateKey();
        m_changes.works(name);
        m_announced = name;
        m_changes.surfacesAreOf(name);
    } else {
        m_signedIn.made(name);
    }
    m_common.messages.say("Added the memory location " + quoted(marker) + " to " + session);
    m_common.messages.notify("Added the marker " + quoted(marker),
                             "Save " + quoted(session) +
                                 " to keep it - from then on this session opens as " +
                                 quoted(name) + ".");
}

// The first obstacle found is the one told. Nothing comes back on one path only: not the Room
// Default, following switched on, the session's marker names this profile in whatever letter case,
// and its key is there.
std::optional<QString> SessionFollower::whyNotRenamed(const ProfileRef &profile) const
{
    if (m_library.isRoom(profile.file)) return "The Room Default can't be renamed";
    if (!m_common.settings.watchSessions.value())
        return "Choose “Follow session markers” in Settings › General to rename";
    const auto now = m_now.value();
    if (now && now->marker && sameIgnoringCase(*now->marker, profile.name))
        return m_signedIn.hasKey(profile.name)
                   ? std::nullopt
                   : std::optional("Work as " + quoted(profile.name) + " to rename");
    return "Open the session marked " + quoted(SessionFile::marker(profile.name)) +
           " in Pro Tools to rename";
}

std::optional<QString> SessionFollower::nameProblem(const QString &name, const QString &old) const
{
    if (const auto problem = profileNameProblem(name)) return problem;
    // Ahead of the search for duplicates, which could find the profile itself: “mix” may become
    // “Mix”.
    if (sameIgnoringCase(name, old)) return {};
    // A name also counts as taken when its profile is known but can't be reached or read now.
    if (m_library.storedProfile(name) || m_library.unavailableLocation(name) ||
        m_library.whyUnreadable(name))
        return "There's already a profile called " + quoted(name) + ".";
    return {};
}

QCoro::Task<> SessionFollower::renameProfile(StoredProfile profile)
{
    const QString old = profile.profile.name;
    if (const auto why = whyNotRenamed(profile.ref())) {
        m_common.messages.show({quoted(old) + " can't be renamed now", *why + "."});
        co_return;
    }
    // Noted before the question, which may stay open for long; renameMarker compares it with the
    // session open by then.
    const Run then = m_common.proTools.now();
    QString name = old;
    std::optional<QString> problem;
    // Asks until the name is usable or the person gives up. A refused name stays in the field,
    // with the reason above the text.
    do {
        const Answer answer = co_await m_common.messages.ask(
            m_scope,
            {.title = "Rename " + quoted(old),
             .message = (problem ? *problem + "\n\n" : QString()) +
                        "The marker in the open session becomes “" + SessionFile::markerPrefix +
                        ": NEW NAME” and the session is saved, so it opens as the renamed profile "
                        "from now on. Other sessions marked " +
                        quoted(SessionFile::marker(old)) + " need their marker renamed too.",
             .buttons = {"Rename", "Cancel"},
             .field = name});
        if (!Questions::yes(answer)) co_return;
        name = trimBlanks(answer.text);
        // An exact comparison: “ Mix ” is trimmed to “Mix” and ends here as unchanged, while “MIX”
        // goes on as a new spelling.
        if (name == old) co_return;
        problem = nameProblem(name, old);
    } while (problem);
    const Turn turn =
        co_await m_common.proTools.whenTransportStopped(m_scope, "renaming the profile");
    if (turn == Turn::Go) co_await renameMarker(profile, name, then);
}

// False: the open session has no marker of that profile.
QCoro::Task<bool> SessionFollower::renameLocation(PTSL::Connection connection, QString old,
                                                  QString name)
{
    // Matches by the profile name read from the location, in whatever letter case. Locations that
    // hold no profile name are passed over.
    co_return co_await connection.renameLocation(
        [old](const QString &location) {
            const auto named = SessionFile::profileName(location);
            return named && sameIgnoringCase(*named, old);
        },
        SessionFile::marker(name), AppName(m_common.mac).display() + " profile: " + name);
}

// Swaps the names, so after “Mix” became “Dub” it looks for “Dub” and writes “Mix”. It connects
// anew, and false means either that no such marker was found or that Pro Tools failed again.
QCoro::Task<bool> SessionFollower::renamedBack(QString name, QString old)
{
    try {
        co_return co_await renameLocation(co_await m_common.ptsl.connect(m_scope), name, old);
    } catch (const Failure &) {
        co_return false;
    }
}

// A profile may get another name without it: an earlier version brings its own.
void SessionFollower::markerRenamed(const OpenSession &session, const QString &from,
                                    const QString &to)
{
    const auto follow = [&](QString &name) {
        if (sameIgnoringCase(name, from)) name = to;
    };
    // Kept by session file, so this is corrected even when that session is no longer open. What
    // follows the next check is about the open session only.
    if (const auto chosen = m_chosen.find(session.file); chosen != m_chosen.end()) follow(*chosen);
    if (!isStill(session)) return;
    if (m_announced) follow(*m_announced);
    change([&](Followed &now) {
        if (now.marker) follow(*now.marker);
        for (QString &marker : now.markers)
            follow(marker);
    });
}

// The profile file comes last, so a marker that can't be renamed or saved leaves the profile with
// its old name. The checks before the first change end in refuse, which says that nothing was
// changed; that holds only as long as they stay ahead of renameLocation.
QCoro::Task<> SessionFollower::renameMarker(StoredProfile profile, QString name, Run then)
{
    const QString old = profile.profile.name, marker = SessionFile::marker(old);
    const auto refuse = [&](const QString &why) {
        m_common.messages.showError("Couldn't rename " + quoted(old),
                                    why + " Nothing was changed.");
    };
    bool isThere = false;
    try {
        // Asked through reachability because the folder may be on a drive that doesn't answer;
        // that silence ends the rename before Pro Tools is touched.
        isThere = co_await m_common.reachability.on(
            m_scope, parentFolder(profile.file),
            [&files = m_common.mac.files, file = profile.file] { return files.exists(file); });
    } catch (const NoAnswer &silence) {
        refuse(silence.text());
        co_return;
    }
    const auto latest = m_library.at(profile.file);
    // Checked after the wait for the drive, as the session, its marker or the key may have changed
    // since the question was put.
    if (!m_common.proTools.still(then) || whyNotRenamed(profile.ref())) {
        refuse("The session changed before the marker could be renamed.");
        co_return;
    }
    // The library must still hold the file under the exact old name, or the edit below would
    // overwrite somebody else's rename.
    if (!isThere || !latest || !sameText(latest->profile.name, old)) {
        refuse("The profile was moved, renamed or removed in the meantime.");
        co_return;
    }
    std::optional<QString> why;
    // unsaved is true only between the rename of the marker and the end of the save. If
    // renameLocation throws, both stay false and there is nothing to take back; if saveSession
    // throws, both are true and the marker has to go back.
    bool found = false, unsaved = false;
    try {
        const PTSL::Connection connection = co_await m_common.ptsl.connect(m_scope);
        found = unsaved = co_await renameLocation(connection, old, name);
        if (found) co_await connection.saveSession();
        unsaved = false;
    } catch (const Failure &failure) {
        why = failure.text();
    }
    // Stands outside the handler because C++ allows no co_await in one. why has a value here,
    // since only a caught Failure leaves unsaved true. When renaming back works, the next branch
    // tells the plain failure.
    if (unsaved && !co_await renamedBack(name, old)) {
        m_common.messages.showError(
            "Couldn't rename the marker",
            "Pro Tools didn't save the session, so the profile wasn't renamed. The open session "
            "still has the marker " +
                quoted(SessionFile::marker(name)) + ", unsaved: rename it back to " +
                quoted(marker) + " before you save. (" + *why + ")");
        co_return;
    }
    if (why) {
        m_common.messages.showError("Couldn't rename the marker",
                                    "Pro Tools didn't accept the change, so the profile wasn't "
                                    "renamed. (" +
                                        *why + ")");
        co_return;
    }
    if (!found) {
        refuse("The open session has no memory location named " + quoted(marker) + ".");
        co_return;
    }
    // The session is saved with the new marker by now, so the followed state takes the name before
    // the profile is edited, and is right even if that edit fails.
    markerRenamed(*then.session, old, name);
    const Saved saved =
        co_await m_library.edit(*latest, [&name](Profile &renamed) { renamed.name = name; });
    // The marker isn't taken back here, as it is saved already; the message names both ways to
    // bring the two together again.
    if (!saved) {
        m_common.messages.showError(
            "The marker was renamed, but the profile wasn't",
            "The session now says " + quoted(SessionFile::marker(name)) +
                ". Rename the profile again, or rename the marker back to " + quoted(marker) +
                ". (" + saved.why + ")");
        co_return;
    }
    m_library.select(saved.profile.file);
    m_common.messages.say("Renamed " + quoted(old) + " to " + quoted(name) +
                          " - marker and session saved");
}
