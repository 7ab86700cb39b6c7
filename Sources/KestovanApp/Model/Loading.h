#pragma once

#include "KestovanApp/Model/Drives.h"
#include "KestovanApp/Model/LiveSettings.h"
#include "KestovanApp/Model/ProToolsPrefs.h"
#include "KestovanApp/Model/Surfaces.h"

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
    QString status;
    bool operator==(const Before &) const = default;
};

struct Backup {
    QString file;
    bool operator==(const Backup &) const = default;
};
struct Undo {
    bool operator==(const Undo &) const = default;
};
enum class How { No, Now, AtQuit, Restart };
struct LoadRequest {
    std::variant<ProfileRef, Backup, Undo> source;
    std::optional<QSet<QString>> only; // none: the whole profile
    std::optional<int> count;
    bool askFirst = false, reopenSession = true;
    std::optional<How> how; // already chosen, not asked again
    bool operator==(const LoadRequest &) const = default;
};
// As texts name it: “Anna”, "the previous preferences".
QString loadLabel(const LoadRequest &load);

struct QueuedLoad {
    LoadRequest load;
    std::optional<Before> before;
    bool followsTrash = false;
    bool operator==(const QueuedLoad &) const = default;
};
struct Restart {
    std::optional<QString> session;
    bool operator==(const Restart &) const = default;
};
struct Waiting {
    std::optional<QueuedLoad> load;
    std::optional<Restart> restart;
    bool operator==(const Waiting &) const = default;
};
struct LoadOutcome {
    int written = 0, queued = 0;
    QStringList leftOut, notReadBack, notLoaded;
    QList<MergeEngine::Skip> skipped;
    std::optional<QString> error;
};

// From a profile into Pro Tools, and back; the one load that waits.
class Loading {
public:
    Loading(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
            ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces);

    Waiting waiting() const;
    bool canUndo() const;

    // Readable? Undamaged? Then the question. Nothing has changed yet.
    QCoro::Task<How> accept(LoadRequest load);
    // Until it is written or waits; a restart goes on by itself.
    QCoro::Task<> carryOut(LoadRequest load, How how, std::optional<Before> before = {});
    QCoro::Task<How> requestApply(LoadRequest load); // both
    // Writes, once Pro Tools' file has settled, one load at a time, and reports. EuControl's part
    // and questions about what was left out follow by themselves.
    QCoro::Task<LoadOutcome> run(LoadRequest load, bool reopening = false);
    QCoro::Task<Outcome> undoLastApply();
    void cancelQueuedApply(); // by the person
    void dropLoadOf(const ProfileRef &profile);
    void dropLoadsBut(const ProfileRef &profile); // both leave one that follows a trash
    void queueAfterTrash(LoadRequest load);       // loads at the quit after the next start
    void proToolsQuit(); // from here to `take` every accepted load waits and is taken along
    Waiting take();      // at Pro Tools' quit and start: whoever takes it answers for it
    bool undoneIn(const OpenSession &session, const QString &profile) const;
    void renamed(const ProfileRef &from, const ProfileRef &to);

    // By the person; to CurrentProfile, which puts it back. True: by Undo, not asked at the quit.
    Event<std::optional<Before>, bool> cancelled;

private:
    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    Scope m_scope;
};
