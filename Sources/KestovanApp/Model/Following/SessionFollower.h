#pragma once

#include "KestovanApp/Model/Following/CurrentProfile.h"
#include "KestovanApp/Model/Following/MarkerDecision.h"
#include "KestovanApp/Model/Preferences/PrefsWindow.h"

struct SwitchQuestion {
    QString marker, current;
    bool create = false;
    bool operator==(const SwitchQuestion &) const = default;
};
// Until the switch is made; ends with its session, and that is told.
struct Approval {
    QString marker;
    bool create = false;
    bool operator==(const Approval &) const = default;
};
struct Followed {
    OpenSession session;
    QStringList markers;
    std::optional<QString> marker, guestOf;
    std::optional<SwitchQuestion> question;
    std::optional<Approval> approval;
    bool away = false;    // the marker's profile, which may come back
    bool decided = false; // what these markers mean; a save alone brings that up no more
    bool operator==(const Followed &) const = default;
};

// What an open session's markers mean for the profile, and choosing a profile.
class SessionFollower {
public:
    SessionFollower(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                    ProToolsPrefs &prefs, PrefsWindow &window, LiveSettings &live,
                    Surfaces &surfaces, Changes &changes, Capture &capture, Loading &loading,
                    CurrentProfile &current);

    std::optional<Followed> now() const { return m_now; }
    void dropQuestion(); // and the guest state
    void forget();       // the session
    void forgetRun();    // also which profile was announced
    QCoro::Task<> sessionOpened(OpenSession session);
    QCoro::Task<> sessionSaved(OpenSession session);
    void sessionClosed();
    void updateKey(); // another person may be there

    QCoro::Task<> selectCurrentProfile(std::optional<QString> name);
    QCoro::Task<> switchToSessionProfile();
    void stayAsCurrentProfile();

    // A new profile from Pro Tools, marked in the open session when that is wanted.
    QCoro::Task<> capture(QString name, bool addMarker);
    // The marker in the open session, too.
    QCoro::Task<> renameProfile(StoredProfile profile);
    // Why not now, without a full stop; nothing: it can be.
    std::optional<QString> whyNotRenamed(const ProfileRef &profile) const;
    void profilesChanged();

private:
    // What was done for an opened session, for its report.
    struct Report {
        std::optional<QString> live, session, switched;
        QStringList notes() const;
    };

    void change(const std::function<void(Followed &)> &change);
    bool isStill(const OpenSession &session) const;
    QCoro::Task<Answer> ask(Question question); // ends with the session
    void withdrawApproval();                    // something else came first
    void notSwitched(const QString &marker);
    void sayGuest(const OpenSession &session);
    QCoro::Task<bool> mayAct(OpenSession session);
    QCoro::Task<> decideAnew(OpenSession session);
    QCoro::Task<> readMarkers(OpenSession session);
    QCoro::Task<> decide(OpenSession session, std::optional<QStringList> markers);
    QCoro::Task<> noMarker(OpenSession session);
    QCoro::Task<> askWhich(OpenSession session, QStringList markers);
    QCoro::Task<> workAsGuest(OpenSession session, QString marker);
    QCoro::Task<> follow(OpenSession session, FollowMarker decision);
    QCoro::Task<> createProfile(OpenSession session, QString name, Report report);
    QCoro::Task<> finish(OpenSession session, StoredProfile profile, Report report);
    QCoro::Task<> askAboutPrefs(StoredProfile profile, int count, QStringList notes);
    void sayFollowed(const OpenSession &session, const QString &file, const Report &report,
                     const Outcome &eucon);
    void tell(const OpenSession &session, const StoredProfile &profile, const Report &report);
    bool isAway(const OpenSession &session, const QString &marker, bool guest);

    void isntThere(const QString &name);
    QCoro::Task<> choose(StoredProfile profile, Choosing meaning, int differences);
    QCoro::Task<bool> leavesSession(QString name, bool restarts);
    QCoro::Task<> matchSurfaces(StoredProfile profile);
    QCoro::Task<> addMarker(StoredProfile profile);
    QCoro::Task<bool> renameLocation(PTSL::Connection connection, QString old, QString name);
    QCoro::Task<bool> renamedBack(QString name, QString old);
    void markerRenamed(const OpenSession &session, const QString &from, const QString &to);
    QCoro::Task<> renameMarker(StoredProfile profile, QString name, Run then);
    std::optional<QString> nameProblem(const QString &name, const QString &old) const;

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    PrefsWindow &m_window;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    Changes &m_changes;
    Capture &m_capture;
    Loading &m_loading;
    CurrentProfile &m_current;

    QProperty<std::optional<Followed>> m_now;
    QMap<QString, QString> m_chosen;    // of several markers, by session file
    std::optional<QString> m_announced; // the profile told last in this run of Pro Tools
    int m_choice = 0;                   // of a profile, by hand; each has its number
    std::unique_ptr<Scope> m_asking;    // of the question about the open session
    Scope m_scope;
};
