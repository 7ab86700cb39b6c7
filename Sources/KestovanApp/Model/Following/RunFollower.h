#pragma once

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Following/RoomDefault.h"

struct TrashRequest {
    QStringList items;               // paths
    std::optional<ProfileRef> start; // loaded afterwards
    bool reopen = false;
    std::optional<QString> session; // to open then
    bool operator==(const TrashRequest &) const = default;
};

// What is due when Pro Tools starts and quits, trashing its preferences included.
class RunFollower {
public:
    RunFollower(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
                PrefsWindow &window, LiveSettings &live, Rigs &rigs, Changes &changes,
                Capture &capture, Loading &loading, CurrentProfile &current,
                SessionFollower &sessions, RoomDefault &room);

    QCoro::Task<> proToolsLaunched();
    QCoro::Task<> proToolsQuit();
    void checkPrefsAtLaunch();
    void applyWatchMode(bool follow);
    QCoro::Task<> startTrash(TrashRequest request);
    std::optional<TrashRequest> pendingTrash() const { return m_trash; }
    QList<StoredProfile> trashStartChoices() const; // the Room Default first

    // Whose profiles may still take what was changed in Pro Tools.
    QStringList open() const;
    // The last quit's question about that profile was answered in the banner or the menu.
    void settled(const ProfileRef &profile, PrefsAnswer answer);
    void profilesChanged(); // what was saved in another way isn't asked about any more

private:
    QCoro::Task<> becomeReady();
    QCoro::Task<> readable(Run quit); // what Pro Tools and EuControl wrote
    void keepOrTell(const Waiting &lost);
    // Each ends once Pro Tools has started again since that quit.
    QCoro::Task<> quitWork(Run quit);
    void askForThoseAtQuit();
    QCoro::Task<bool> continueLoad(Waiting waiting, Run quit); // false: nothing waited
    // What somebody may want to keep.
    struct Offer {
        Unkept changed;
        std::optional<Questions::QuitFacts> facts = {}; // nothing: they leave
        bool isAgreed = false;                          // already
        void renamed(const ProfileRef &from, const ProfileRef &to);
    };
    struct Open {
        Offer *offer;
        int quit; // the number of that run
        std::unique_ptr<Scope> asking = std::make_unique<Scope>();
    };
    QList<Offer> offers(const Waiting &waiting);
    std::optional<Offer> offerTo(const Watched &watched, const std::optional<Unkept> &ofWorker);
    void tellDiffering(const QString &name, qsizetype prefs, qsizetype live);
    void leaveRest(QList<Offer> &offers, const QString &name, Run quit);
    QCoro::Task<> offerAll(QList<Offer> offers, Run quit, bool loadWaits);
    QCoro::Task<> ask(Offer offer, Run quit);
    QCoro::Task<Questions::AtQuitAnswer> answerTo(Offer &offer, Run quit);
    void askAnew(const Unkept &now);
    void withdraw(std::list<Open>::iterator open);
    void start(Offer offer, Run quit);
    std::pair<QString, QStringList> told(const Unkept &changed) const;
    void tellKept(const Offer &offer, const Questions::AtQuitAnswer &answer);
    QCoro::Task<> performTrash(TrashRequest request, Waiting waiting = {});
    QCoro::Task<QString> startAfterTrash(LoadRequest load);
    bool isClosed() const;

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    PrefsWindow &m_window;
    LiveSettings &m_live;
    Rigs &m_rigs;
    Changes &m_changes;
    Capture &m_capture;
    Loading &m_loading;
    CurrentProfile &m_current;
    SessionFollower &m_sessions;
    RoomDefault &m_room;
    QProperty<std::optional<TrashRequest>> m_trash; // waits for Pro Tools to quit
    bool m_skipRoomOnce = false;
    std::list<Open> m_open; // not answered yet
    Scope m_scope;
};
