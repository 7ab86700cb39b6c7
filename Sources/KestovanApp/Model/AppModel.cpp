/*
 * Builds the parts of the program's state, joins their events and takes the program from start to
 * quit. start() reads what is stored, subscribes the handlers and leaves the slow work to
 * startUp(), a coroutine that goes step by step. Events then pass through the handlers of
 * connect(), which forward them to the parts that remember a profile, a session or a setting.
 * quit() is the way out: it waits for writes, asks about unsaved work and only then ends the
 * program. Much of the work goes through run() or attempt(), which turn a failure into a message
 * with a title.
 */
#include "KestovanApp/Model/AppModel.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

using namespace std::chrono_literals;

// Members are built in the order of their declaration in the header, not of this list, and each
// gets references only to ones already built. A part that needs another one has to be declared
// below it.
AppModel::AppModel(Mac &mac, Maps asShipped)
    : Common(mac, std::move(asShipped)), signedIn(*this), library(*this, signedIn),
      drives(*this, signedIn, library), prefs(*this, library), window(*this, prefs),
      live(*this, library), surfaces(*this, library), finder(*this, library),
      rigs(*this, library, prefs), capture(*this, signedIn, library, prefs, live, rigs),
      changes(*this, library, prefs, live, surfaces, capture),
      loading(*this, signedIn, library, drives, prefs, live, surfaces),
      current(*this, signedIn, library, drives, prefs, surfaces, finder, changes, capture, loading),
      draft(*this, signedIn, library, prefs, live, loading),
      sessions(*this, signedIn, library, drives, prefs, window, live, surfaces, changes, capture,
               loading, current),
      room(*this, signedIn, library, prefs, live, capture, loading, current, sessions),
      runFollower(*this, signedIn, library, prefs, window, live, rigs, changes, capture, loading,
                  current, sessions, room),
      automation(*this, signedIn, library, drives, prefs, live, finder, rigs, capture, loading,
                 current, room),
      updates(*this), diagnostics(*this, library, prefs), templateHelper(*this),
      console(*this, library, surfaces)
{
    // SignedIn is built before sessions and can't take a reference to it, so it gets a function
    // that looks the session up when called. Without a followed session it yields nothing.
    signedIn.openSession = [this] {
        const auto followed = sessions.now();
        return followed ? followed->marker : std::nullopt;
    };
}

// The handlers capture this. Their subscriptions are kept in m_events, which is declared after the
// parts and is therefore destroyed before them.
void AppModel::connect()
{
    const auto on = [this](auto &event, auto handler) {
        m_events.push_back(event.subscribe(std::move(handler)));
    };
    // A handler can't await, so a coroutine is handed to run() together with the title under which
    // its failure is told.
    on(proTools.launched, [this] { run(runFollower.proToolsLaunched(), "Pro Tools started"); });
    on(proTools.ended, [this] { run(runFollower.proToolsQuit(), "Pro Tools quit"); });
    on(proTools.sessionOpened, [this](const OpenSession &session) {
        run(sessions.sessionOpened(session), session.name());
    });
    on(proTools.sessionSaved,
       [this](const OpenSession &session) { run(sessions.sessionSaved(session), session.name()); });
    on(proTools.sessionClosed, [this] {
        sessions.sessionClosed();
        // The Options menu only works with a session.
        if (!proTools.now().session) run(live.refreshLive(), "Couldn't read the live settings");
    });
    on(library.changed, [this] { profilesChanged(); });
    on(library.renamed,
       [this](const ProfileRef &from, const ProfileRef &to) { profileRenamed(from, to); });
    on(library.trashed, [this](const QString &file) { profileTrashed(file); });
    on(library.restored, [this](const QString &file) { capture.forgetAtQuit(file); });
    on(reachability.told, [this](const QString &volume, bool answers) {
        const QString name = quoted(lastComponent(volume));
        if (answers)
            messages.say(name + " answers again");
        else
            messages.notify(name + " doesn't answer",
                            "All that lies elsewhere can be used as always. What was begun there "
                            "goes on once it answers.");
    });
    // An initializer list can't hold references, so the three events are walked by pointer.
    for (Event<StoredProfile> *updated : {&capture.updated, &live.updated, &surfaces.updated})
        on(*updated, [this](const StoredProfile &profile) { changes.updated(profile); });
    on(surfaces.loaded, [this](const QString &name) { changes.surfacesAreOf(name); });
    on(current.changed, [this] { sessions.updateKey(); });
    on(current.settled, [this](const ProfileRef &profile, PrefsAnswer answer) {
        runFollower.settled(profile, answer);
    });
    // News that goes against the order of construction travels as an event: loading is built
    // before current and holds no reference to it.
    on(loading.cancelled, [this](const std::optional<Before> &before, bool undone) {
        current.loadCancelled(before, undone);
    });
    on(mac.application.becameActive, [this] {
        try {
            refreshFromDisk();
        } catch (const Failure &failure) {
            messages.say(failure.text()); // a question would bring the program forward again
        }
    });
    on(mac.notifications.clicked, [this] { mac.application.activate(); });
    // The request only starts quit(). The program ends when that reaches terminate(), and stays
    // open if the person cancels.
    m_events.push_back(mac.application.onQuit([this] { run(quit(), "Couldn't quit"); }));
    m_events.push_back(mac.application.onOpenFiles([this](const QStringList &files) {
        run(drives.openProfileFiles(files), "Couldn't open the profile");
    }));
}

// Must run once only: connect() appends to m_events, so a second call would subscribe each handler
// twice.
void AppModel::start()
{
    // This sets the setting to its own value. What counts is that the writer gets the number
    // before the steps below.
    keepBackups(settings.backupKeepCount.value());
    prefs.recall();
    run(changes.recall(), "Couldn't read who worked");
    prefs.reload();
    library.takeOverEarlier();
    library.refresh();
    // Whatever the calls above announce doesn't reach these handlers yet; startUp() begins with
    // them in place.
    connect();
    if (!proTools.now().running)
        messages.say("Pro Tools is closed");
    else if (!settings.watchSessions.value())
        messages.say("Passive - Pro Tools is open");
    run(startUp(), "Start");
}

// What isn't a Failure passes through to the caller and ends its sequence. Task and title are
// taken by value, because a reference could dangle while the coroutine is suspended.
QCoro::Task<> AppModel::attempt(QCoro::Task<> task, QString title)
{
    try {
        co_await task;
    } catch (const Failure &failure) {
        messages.showError(title, failure.text());
    }
}

// The same for work that doesn't wait. References are enough here, since it returns before the
// caller's arguments are gone.
void AppModel::attempt(const std::function<void()> &work, const QString &title)
{
    try {
        work();
    } catch (const Failure &failure) {
        messages.showError(title, failure.text());
    }
}

// Each step is awaited before the next begins, apart from the request for notifications. Watching
// Pro Tools starts only once the live settings, the plug-in catalog and the Room Default are done
// or their failure has been told.
QCoro::Task<> AppModel::startUp()
{
    attempt([this] { surfaces.putRight(); }, "Couldn't read EuControl's settings");
    co_await attempt(loading.putRight(), "Couldn't read Pro Tools' preferences");
    co_await library.settled(m_scope);
    // Asked only after the library has settled, because a name it calls unknown makes the program
    // forget its current profile, both in memory and in the stored setting.
    const auto name = signedIn.now().current;
    if (name && library.isUnknown(*name)) {
        current.make({});
        settings.lastLoadedProfile.set({});
    }
    co_await attempt(live.refreshLive(), "Couldn't read the live settings");
    co_await attempt(prefs.reloadPluginCatalog(), "Couldn't read the plug-ins");
    run(mac.notifications.request(), "Notifications"); // a person may take long to answer
    co_await attempt(room.createRoomDefaultIfNeeded(), "Couldn't make the Room Default");
    proTools.startWatching();
    changes.proToolsStarted();
    // Pro Tools may have been open before this program; the check is then made here.
    if (proTools.now().running) runFollower.checkPrefsAtLaunch();

    co_await mac.clock.sleep(m_scope, 1s);
    attempt([this] { automation.startScriptCommands(); }, "Scripts");
    attempt([this] { updates.startUpdateChecks(); }, "Updates");
    attempt([this] { rigs.startRigTracking(); }, "Rigs");
    co_await messages.quiet(m_scope);
    drives.startDriveWatching();
    co_await messages.quiet(m_scope);
    co_await askOpenAtLoginOnce();
    co_await attempt(room.handleLogin(), "Couldn't load the Room Default");
    // Read again rather than kept from above: Pro Tools may have started or quit during the waits
    // and the question.
    if (proTools.now().running)
        co_await attempt(window.afterProToolsStarted(), "Pro Tools' Preferences window");
}

QCoro::Task<> AppModel::askOpenAtLoginOnce()
{
    const QString key = "openAtLoginDefaulted";
    // A bare executable isn't in an app bundle. It leaves before the key is set, so the one
    // question isn't used up by such a run.
    const bool isInstalled =
        mac.application.bundle().endsWith(".app") && mac.application.info("CFBundleIdentifier");
    if (!isInstalled || mac.defaults.get<bool>(key).value_or(false)) co_return;
    // Set before the question, so a program that ends while it is open doesn't ask again. It is
    // set, too, when the login item is already on and no question is needed.
    mac.defaults.set(key, true);
    if (mac.loginItem.enabled()) co_return;
    const QString display = AppName(mac).display();
    const Answer answer = co_await messages.ask(
        m_scope, {"Open " + display + " when you log in?",
                  display + " then sits in the menu bar and is ready when Pro Tools starts; the "
                            "Room Default can load at each login. You can change this in Settings "
                            "› General.",
                  {"Open at Login", "Not Now"}});
    if (Questions::yes(answer)) setLaunchAtLogin(true);
}

// No setting of the program mirrors this state: the system's login item is what is changed here
// and what askOpenAtLoginOnce() looks at.
void AppModel::setLaunchAtLogin(bool on)
{
    try {
        mac.loginItem.set(on);
    } catch (const Failure &failure) {
        messages.showError("Couldn't change Open at Login",
                           "Make sure " + AppName(mac).display() +
                               " is in your Applications folder, then try again. (" +
                               failure.text() + ")");
    }
}

// A Failure in one step skips those after it and goes to the caller. The becameActive handler
// catches it, and other callers have to expect it.
void AppModel::refreshFromDisk()
{
    library.refresh();
    surfaces.readAgain();
    finder.lookAgain();
    rigs.reloadRigs(); // not every server tells what other Macs write
    // This asks the system directly instead of proTools.now(). While Pro Tools runs, the
    // preferences aren't read again here.
    if (!ProTools::isRunning(mac.workspace)) prefs.reload();
    if (showing.page().showsLive()) // its rows lead to System Settings
        run(live.refreshLive(), "Couldn't read the live settings");
}

// A count of 3 limits the writer to 3 backups, while 0 or -2 becomes nullopt, which means no
// limit. The limit is set before the old ones are trashed, so that a lower count takes effect at
// once.
void AppModel::keepBackups(int count)
{
    settings.backupKeepCount.set(count);
    writer.setKeepCount(count > 0 ? std::optional(count) : std::nullopt);
    writer.trashOldBackups();
}

// The rigs and the script info each have their own attempt(), so a Failure in the first is told
// and the second still runs. The script info lists profile folders and has to follow the library.
void AppModel::profilesChanged()
{
    sessions.profilesChanged();
    runFollower.profilesChanged();
    attempt([this] { rigs.reloadRigs(); }, "Rigs");
    attempt([this] { automation.writeScriptInfo(); }, "Scripts");
}

// Everybody who remembers a profile by its file or name.
void AppModel::profileRenamed(const ProfileRef &from, const ProfileRef &to)
{
    // SignedIn is given names only. The others also get the files, since two profiles can share a
    // name.
    signedIn.renamed(from.name, to.name);
    capture.renamed(from, to);
    changes.renamed(from, to);
    loading.renamed(from, to);
    current.renamed(from, to);
    draft.renamed(from, to);
}

// Nothing waits any more to change or load it.
void AppModel::profileTrashed(const QString &file)
{
    draft.trashed(file);
    loading.dropLoadOf({.file = file});
    capture.forgetAtQuit(file);
}

// A result that isn't done is shown only if it has a text; an empty text stays silent. A thrown
// Failure isn't caught here but goes on to whoever awaits this.
QCoro::Task<> AppModel::tell(QCoro::Task<Outcome> task, QString title)
{
    const Outcome outcome = co_await task;
    if (!outcome.done && !outcome.text.isEmpty()) messages.showError(title, outcome.text);
}

void AppModel::undo()
{
    // The title is needed twice: tell() uses it for an Outcome that isn't done, run() for a
    // Failure that is thrown.
    run(tell(loading.undoLastApply(), "Couldn't undo the last load"),
        "Couldn't undo the last load");
}

QCoro::Task<> AppModel::arrangeFinder(Profile profile)
{
    co_await finder.arrangeFinder(std::move(profile), false, false); // it tells what went wrong
}

QCoro::Task<> AppModel::signOut()
{
    // No coroutine itself: the task goes to the caller, who awaits it and gets what it throws.
    return tell(room.signOut(), "Couldn't reset the room");
}

// False: the person stays. What takes long is told meanwhile, until it is done.
QCoro::Task<bool> AppModel::allWritten()
{
    // Whatever an earlier quit() still waits for in this scope, a pause or a question, ends with
    // Cancelled, so the new request doesn't put a second question beside it.
    m_quitting.cancel(); // asked again
    if (!writing.isAnything()) co_return true;
    // The end of the writing cancels either the pause or the open question. A write that is
    // finished within the first second therefore brings no question at all.
    const Subscription done = writing.ended.subscribe([this] { m_quitting.cancel(); });
    try {
        co_await mac.clock.sleep(m_quitting, std::chrono::seconds(1));
        const Answer answer = co_await messages.ask(
            m_quitting, {writing.now().value_or("Saving…"),
                         AppName(mac).display() +
                             " quits once that is done. If you quit now, some of it may stay as it "
                             "was before.",
                         {"Cancel", "Quit Anyway"},
                         0});
        // Buttons count from 0 in the order of the list, so 1 is Quit Anyway.
        co_return answer.button == 1;
    } catch (const Cancelled &) {
        // Done, or the program ends: then this wait does, too.
    }
    // A pause of zero lets the event loop turn once. Whoever waited for the same end can begin the
    // next write, and the check below then finds it and keeps the program open.
    co_await mac.clock.sleep(m_scope, Clock::Duration(0));
    co_return !writing.isAnything();
}

// What would be lost without a word, each with how it is kept.
QList<Alert> AppModel::unsaved() const
{
    // The order of the list is the order in which quit() asks. It only reads state, so it can be
    // called again after a cancelled quit.
    const QString quitting = "Quitting " + AppName(mac).display(),
                  discards = quitting + " discards them. ";
    QList<Alert> unsaved;
    // Changes that are being saved at this moment don't count as unsaved, here and for the
    // templates below.
    if (console.document.changed() && !console.saving.files.isWriting())
        unsaved << Alert{quoted(console.document.sessionName()) +
                             " has S4/S6 changes that aren't saved",
                         discards + "Save to Session in the S4/S6 window keeps them."};
    const auto file = templateHelper.now().file;
    if (file && templateHelper.pendingEdit() && !templateHelper.isSaving())
        unsaved << Alert{"Template Helper changes to " + quoted(fileTitle(*file)) + " aren't saved",
                         discards + "Save in the Template Helper window keeps them."};
    if (!draft.draftChanges().isEmpty())
        unsaved << Alert{"Changes to " + quoted(draft.editing()->base.profile.name) +
                             " aren't saved",
                         discards + "Save in the main window keeps them."};
    // One alert for each profile: with two of them open, the person is asked twice.
    for (const QString &name : runFollower.open())
        unsaved << Alert{
            "Changes made in Pro Tools aren't saved to " + quoted(name),
            quitting +
                " leaves the profile as it is. Cancel, and answer the question "
                "about them first." +
                (library.storedProfile(name) ? "" : " It comes once the profile is there.")};
    if (const auto due = capture.atQuit())
        unsaved << Alert{
            "Favorites and shortcuts aren't saved to " + quoted(due->profile.name) + " yet",
            "They're added when Pro Tools quits, if " + AppName(mac).display() + " is open then."};
    if (const auto load = loading.waiting().load)
        unsaved << Alert{loadLabel(*load) + " isn't loaded yet",
                         "It's loaded when Pro Tools quits, if " + AppName(mac).display() +
                             " is open then."};
    return unsaved;
}

QCoro::Task<> AppModel::quit()
{
    if (!co_await allWritten()) co_return;
    // Three alerts mean up to three questions, and the first answer other than Quit Anyway keeps
    // the program open. Answers aren't remembered, so a later quit() asks them all again.
    for (const Alert &one : unsaved()) {
        const Answer answer = co_await messages.ask(
            m_quitting, {one.title, one.message, {"Cancel", "Quit Anyway"}, 0});
        if (answer.button != 1) co_return;
    }
    mac.application.terminate();
}

QCoro::Task<> AppModel::showOtherRig(OtherRig other)
{
    return showOtherRigList(*this, m_scope, std::move(other));
}
