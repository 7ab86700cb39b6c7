#pragma once

#include "KestovanApp/Model/CurrentProfile.h"
#include "KestovanApp/Model/PrefsWindow.h"

struct SwitchQuestion {
    QString marker, current;
    bool create = false;
    bool operator==(const SwitchQuestion &) const = default;
};
// Lives in, and ends with, its session.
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
    bool stayed = false;
    bool operator==(const Followed &) const = default;
};

// What an open session's markers mean for the profile, and choosing a profile.
class SessionFollower {
public:
    SessionFollower(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                    ProToolsPrefs &prefs, PrefsWindow &window, LiveSettings &live,
                    Surfaces &surfaces, Capture &capture, Loading &loading,
                    CurrentProfile &current);

    std::optional<Followed> now() const;
    void dropQuestion(); // and the guest state
    void forget();       // the session
    void forgetRun();    // also which profile was announced
    QCoro::Task<> sessionOpened(OpenSession session);
    QCoro::Task<> sessionSaved(OpenSession session);
    void sessionClosed();
    QCoro::Task<> selectCurrentProfile(std::optional<QString> name);
    QCoro::Task<> switchToSessionProfile();
    void stayAsCurrentProfile();
    QCoro::Task<> capture(QString name, bool addMarker);
    QCoro::Task<> renameProfile(StoredProfile profile);
    // Why it can't be renamed now; nothing: it can.
    std::optional<QString> whyNotRenamed(const ProfileRef &profile) const;
    void renamed(const ProfileRef &from, const ProfileRef &to);

private:
    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    PrefsWindow &m_window;
    LiveSettings &m_live;
    Surfaces &m_surfaces;
    Capture &m_capture;
    Loading &m_loading;
    CurrentProfile &m_current;
    Scope m_scope;
};
