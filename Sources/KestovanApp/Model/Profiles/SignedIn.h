#pragma once

#include "KestovanApp/Model/Base/Common.h"
#include "KestovanKit/Profiles/StoredProfile.h"

struct Standing {
    std::optional<QString> current;    // who works here
    std::optional<QString> key;        // whose session was opened last, until they leave
    std::optional<QString> keySession; // unlocked by a session file that the person chose
    QSet<QString> made;                // in this run of the program; keys as `nameKey` makes them
    bool operator==(const Standing &) const = default;
};

// Who works here, and what they may change.
class SignedIn {
public:
    explicit SignedIn(Common &common);

    Standing now() const { return m_now; }
    // Why the profile can't be changed; nothing: it can.
    std::optional<QString> locked(const ProfileRef &profile,
                                  const QString &verb = QStringLiteral("changed")) const;
    std::optional<QString> lockedInShort(const ProfileRef &profile) const; // for menus
    bool isUnlocked(const ProfileRef &profile) const;
    bool unlockedOrTold(const ProfileRef &profile); // the person is told why not

    bool hasKey(const QString &name) const;

    void become(std::optional<QString> name); // by CurrentProfile::make only
    void setKey(std::optional<QString> name);
    void setKeySession(std::optional<QString> name);
    void lockKeySession(); // by the person
    void made(const QString &name);
    void renamed(const QString &from, const QString &to);
    void gone(const QString &name); // its last file: whatever unlocked it ends

    Event<QString> unlocked; // to Drives: compares the copies
    // Whose session is open now, also while somebody else works in it; AppModel tells.
    std::function<std::optional<QString>()> openSession = [] { return std::nullopt; };

private:
    enum class Lock { None, Room, Passive, NotLoaded, OthersWork, NoSession };
    Lock lock(const ProfileRef &profile) const;
    bool unlockedByName(const QString &name) const;

    Common &m_common;
    QProperty<Standing> m_now;
};
