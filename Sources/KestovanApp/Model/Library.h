#pragma once

#include "KestovanApp/Model/SignedIn.h"
#include "KestovanKit/Profiles/Profile.h"

struct StoredProfile {
    QString file;
    Profile profile;
    ProfileRef ref() const { return {file, profile.name}; }
    bool operator==(const StoredProfile &) const = default;
};

// One folder in which profiles lie.
struct ProfileLocation {
    enum Kind { Rig, Added, Temporary, Room };
    struct Unreadable {
        QString file, why;
        bool operator==(const Unreadable &) const = default;
    };
    QString folder;
    Kind kind = Added;
    bool reachable = true;
    QStringList knownNames = {}; // as last seen, while it can't be reached
    QList<Unreadable> unreadable = {};
    bool operator==(const ProfileLocation &) const = default;
    QString displayName() const;
};

struct Saved {
    enum How { Done, Same, Locked, Failed } how = Done;
    StoredProfile profile; // as it is stored now
    QString why;           // not: a finished sentence
    explicit operator bool() const { return how <= Same; }
};
enum class Allowed { ByLock, RoomDefault };

// The profile files, and the only gate that writes them.
class Library {
public:
    Library(Common &common, SignedIn &signedIn);

    QList<StoredProfile> profiles() const; // newest first
    QList<ProfileLocation> locations() const;
    std::optional<StoredProfile> storedProfile(const QString &name) const; // the copy in use
    std::optional<StoredProfile> at(const QString &file) const;
    std::optional<StoredProfile> selectedProfile() const;
    std::optional<QString> selectedFile() const; // may be one that can't be read
    std::optional<StoredProfile> roomDefault() const;
    bool isRoom(const QString &file) const;
    QString roomFolder() const;
    // Where a profile of that name lies that can't be reached now.
    std::optional<ProfileLocation> unavailableLocation(const QString &holding) const;

    // Reads the folders again; one that may hang is tested in the background.
    void refresh();
    // Shown once it is listed; until then the current profile, then the newest.
    void select(const QString &file);
    // It stays selected meanwhile: it is being edited.
    [[nodiscard]] Subscription hold(const QString &file);

    // Merges with what others changed on disk, backs up, writes, lists anew.
    [[nodiscard]] Saved edit(const StoredProfile &asRead,
                             const std::function<void(Profile &)> &change,
                             Allowed allowed = Allowed::ByLock);
    // A new file. Refuses a name that is taken, also in folders that can't be reached.
    [[nodiscard]] Saved add(Profile profile, const QString &folder = {});
    [[nodiscard]] Saved move(const StoredProfile &profile, const QString &folder);
    [[nodiscard]] Saved trash(const StoredProfile &profile);
    QCoro::Task<> restoreProfile(StoredProfile profile, QString backup);
    QCoro::Task<> loadKeySession(std::optional<QString> hint);

    void addLocation(const QString &folder, bool temporary);
    void removeLocation(const QString &folder);

    Event<> changed;                       // to AppModel::profilesChanged
    Event<ProfileRef, ProfileRef> renamed; // file or name, from and to; to AppModel::profileRenamed

private:
    Common &m_common;
    SignedIn &m_signedIn;
    Scope m_scope;
};
