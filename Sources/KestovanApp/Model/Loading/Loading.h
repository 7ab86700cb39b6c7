#pragma once

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Loading/LoadReport.h"
#include "KestovanApp/Model/Preferences/LiveSettings.h"
#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"
#include "KestovanApp/Model/Profiles/Drives.h"
#include "KestovanApp/Model/Surfaces/Surfaces.h"
#include "KestovanKit/Preferences/PrefsWriter.h"

// The profile that one works as, watched against Pro Tools.
struct Watched {
    ProfileRef profile;
    bool created = false; // just now, from Pro Tools: it can't differ
    int choice = 0;       // differences that were asked about
    bool manualChangesDone = false, askAtQuit = true;
    bool operator==(const Watched &) const = default;
};
// How things were before a load was accepted.
struct Before {
    std::optional<QString> current, selected;
    std::optional<Watched> watched;
    Messages::Line status;
    bool operator==(const Before &) const = default;
};

struct Backup {
    QString file, name; // "the backup from …"
    static Backup at(Mac &mac, const QString &file);
    bool operator==(const Backup &) const = default;
};
struct Undo {
    bool operator==(const Undo &) const = default;
};
struct LoadRequest {
    std::variant<ProfileRef, Backup, Undo> source;
    std::optional<QSet<QString>> only; // none: the whole profile
    std::optional<int> count;
    bool askFirst = false, reopenSession = true;
    bool followsTrash = false;
    bool previewed = false;            // its changes: the same window tells what came of them
    std::optional<How> how = {};       // chosen: by now, or from the start, and isn't asked again
    std::optional<Before> before = {}; // it makes its profile the current one
    bool operator==(const LoadRequest &) const = default;
};
// As texts name it: “Anna”, "the backup from …", "the previous preferences".
QString loadLabel(const LoadRequest &load);

struct Restart {
    std::optional<QString> session;
    bool operator==(const Restart &) const = default;
};
struct Waiting {
    std::optional<LoadRequest> load;
    std::optional<Restart> restart;
    bool operator==(const Waiting &) const = default;
};
// The load that Undo cancels: it waits for a quit that nobody has asked for yet.
std::optional<LoadRequest> loadWaitingForQuit(const Waiting &waiting);

// From a profile into Pro Tools, and back; the one load that waits.
class Loading {
public:
    Loading(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
            ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces);

    Waiting waiting() const;
    bool canUndo() const;

    // Whoever waits with a load in mind loads its profile under the name that it has by then.
    [[nodiscard]] Subscription follow(LoadRequest &load);
    // Readable? Undamaged? Then the question. Nothing has changed yet.
    QCoro::Task<How> accept(LoadRequest load);
    // Until it is written or waits; a restart goes on by itself.
    QCoro::Task<> carryOut(LoadRequest load, How how);
    QCoro::Task<How> requestApply(LoadRequest load); // both
    // Writes, once Pro Tools' file has settled, one load at a time, and reports. EuControl's part
    // and questions about what was left out follow by themselves.
    QCoro::Task<LoadOutcome> run(LoadRequest load, bool reopening = false);
    // Without a text the person knows already.
    QCoro::Task<Outcome> undoLastApply();
    QCoro::Task<> putRight(); // at the start: what the program's end cut short
    void stay();              // who is there works by now: a cancel sends nobody away
    void cancelQueuedApply(); // by the person
    void dropLoadOf(const ProfileRef &profile);
    void dropLoadsBut(const ProfileRef &profile); // profiles' only; both leave one after a trash
    void queueAfterTrash(LoadRequest load);       // loads at the quit after the next start
    bool isEnding() const; // Pro Tools has quit, and what waits for that comes yet
    void proToolsQuit();   // from here to `take` every accepted load waits and is taken along
    Waiting take();        // at Pro Tools' quit and start: whoever takes it answers for it
    bool undoneIn(const OpenSession &session, const QString &profile) const;
    void renamed(const ProfileRef &from, const ProfileRef &to);

    // By the person, also afterwards; to CurrentProfile, which puts it back. True: by Undo, not
    // asked at the quit.
    Event<std::optional<Before>, bool> cancelled;

private:
    struct Last {
        QString file;
        SafeWriter::Receipts replaced;
        std::optional<Before> before;
        std::optional<QString> loaded; // the profile that was there before
    };
    struct Undone {
        QString profile, session; // the session's file: it comes back after the restart
    };
    bool isRunning() const;
    bool isForRestart() const; // what waits
    QCoro::Task<bool> isSound(LoadRequest load);
    QCoro::Task<bool> isSound(ProfileRef profile);
    QCoro::Task<Profile> asStored(QString file);
    void changeWaiting(const std::function<void(Waiting &)> &change);
    void sayItWaits(const QString &note = {});
    std::optional<LoadRequest> drop();
    void cancel(bool byUndo);
    void dropLoads(const std::function<bool(const ProfileRef &)> &which);
    QCoro::Task<> restartOnceStopped(bool reopenSession);
    QCoro::Task<> restart(std::optional<QString> session);

    QCoro::Task<LoadOutcome> load(ProfileRef profile, LoadRequest load, bool reopening);
    QCoro::Task<LoadOutcome> load(Backup backup);
    QCoro::Task<LoadOutcome> load(Undo);
    QCoro::Task<LoadOutcome> write(Profile profile, LoadRequest load);
    QCoro::Task<QStringList> writePlan(MergeEngine::Plan plan, QString profile,
                                       std::optional<Before> before);
    PrefsWriter prefsWriter() const;
    QString backupLabel(const QString &reason) const;
    void queueForWindow(const WindowQueue &more, const std::optional<QSet<QString>> &only);
    void setLast(std::optional<Last> last);
    void forgetQueue();
    QCoro::Task<> offerToShow(QString file, QStringList notLoaded);

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Surfaces &m_surfaces;

    const Unfinished m_unfinished{m_common.mac, m_common.writer, "preferences"};
    QProperty<Waiting> m_waiting;
    int m_restart = 0;    // the number of the last one
    bool m_ended = false; // Pro Tools has quit, and nobody took what waits yet
    Gate m_file{m_common.mac.clock};
    std::optional<Undone> m_undone;
    QProperty<std::optional<Last>> m_last; // load that was written
    std::vector<Subscription> m_keptBackups;
    Scope m_scope;
};
