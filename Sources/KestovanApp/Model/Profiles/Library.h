#pragma once

#include "KestovanApp/Model/Base/Gate.h"
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanApp/Model/Profiles/SignedIn.h"
#include "KestovanKit/Base/Reachability.h"

#include <set>

// The copy of a profile that counts, seen from one that doesn't.
struct CopyInUse {
    QString place;
    bool same = true, newer = false;
    bool operator==(const CopyInUse &) const = default;
};

struct Saved {
    enum How {
        Done,
        Same,
        Locked,
        Taken,   // `profile` is the one that has the name
        Changed, // since it was read: nothing was done
        Failed
    } how = Done;
    StoredProfile profile; // as it is stored now
    QString why;           // not: a finished sentence
    explicit operator bool() const { return how <= Same; }
};
enum class Allowed {
    ByLock,
    RoomDefault,
    OwnChanges // made while the profile was unlocked
};

// The profile files, and the only gate that writes them.
class Library {
public:
    struct Relocated {
        StoredProfile profile;
        bool withBackups = true; // its earlier versions went along
    };
    Library(Common &common, SignedIn &signedIn);

    QList<StoredProfile> profiles() const; // newest first
    QList<ProfileLocation> locations() const;
    std::optional<StoredProfile>
    storedProfile(const std::optional<QString> &name) const; // the copy in use
    std::optional<StoredProfile> at(const QString &file) const;
    StoredProfile latest(const StoredProfile &profile) const;           // as it is listed now
    std::optional<CopyInUse> copyInUse(const QString &insteadOf) const; // nothing: that file is
    QString contentOf(const QString &file) const;                       // its hash, as listed
    bool isAltered(const QString &file) const; // outside the program, or damaged
    FavoriteNames favoriteNames() const { return m_listed.value().favorites; }
    std::optional<StoredProfile> selectedProfile() const;
    std::optional<QString> selectedFile() const; // may be one that can't be read
    std::optional<StoredProfile> roomDefault() const;
    bool isRoom(const QString &file) const;
    QString roomFolder() const;
    QString rigFolder() const { return m_places.rigFolder(); }
    bool isOnThisRig(const QString &file) const; // in that folder
    // Why nothing can be put there; nothing: it can.
    std::optional<QString> lockedFolder(const QString &folder) const;
    // Where a profile of that name lies that can't be reached now.
    std::optional<ProfileLocation> unavailableLocation(const QString &holding) const;
    // Why the one of that name can't be read now, though its place is there.
    std::optional<QString> whyUnreadable(const QString &name) const;
    // Whether no profile of that name was ever seen where profiles lie now.
    bool isUnknown(const QString &name) const;

    // At the start: profiles of earlier versions get their present names and place.
    void takeOverEarlier();
    // Reads the folders again, in the background.
    void refresh();
    // While it is held, `settled` waits: more profiles may be about to come.
    [[nodiscard]] Subscription expectMore();
    // Until all that can be reached has been read. Throws Cancelled when the scope ends.
    QCoro::Task<> settled(Scope &scope);
    // Shown once it is listed; until then the current profile, then the newest.
    void select(const QString &file);
    // It stays selected meanwhile: it is being edited.
    [[nodiscard]] Subscription hold(const QString &file);

    // Changes the profile as it is now, merges with what others changed on disk, backs up, writes,
    // lists anew. A new name renames the file, too. `change` runs when its turn has come, so
    // whoever calls awaits it.
    QCoro::Task<Saved> edit(StoredProfile profile, std::function<void(Profile &)> change,
                            Allowed allowed = Allowed::ByLock);
    // The same with what was changed since `asRead`.
    QCoro::Task<Saved> merge(StoredProfile asRead, Profile changed);
    // A new file. Refuses a name that is taken, also in folders that can't be reached.
    QCoro::Task<Saved> add(Profile profile, QString folder = {});
    QCoro::Task<Saved> move(StoredProfile profile, QString folder);
    QCoro::Task<Saved> trash(StoredProfile profile);
    // One copy of a profile takes the contents of another, byte for byte.
    QCoro::Task<Saved> replaceCopy(StoredProfile copy, StoredProfile by);
    QCoro::Task<> restoreProfile(StoredProfile profile, QString backup);
    QCoro::Task<> loadKeySession(std::optional<QString> hint);

    // These files lie elsewhere now, for another rig folder; `before`: all as they were listed.
    void tookAlong(const QList<StoredProfile> &before,
                   const QList<std::pair<QString, QString>> &files);

    void addLocation(const QString &folder, bool temporary);
    void removeLocation(const QString &folder);
    void removeTemporary(const QString &volume); // what was listed only while it was there

    // Whoever waits with a profile in mind finds it under its present name. Without a file: by
    // name.
    [[nodiscard]] Subscription follow(ProfileRef &profile);

    Event<> changed;                       // to AppModel::profilesChanged
    Event<QString> trashed, restored;      // a file, by the person
    Event<ProfileRef, ProfileRef> renamed; // file or name, from and to; to AppModel::profileRenamed

private:
    struct Listed {
        QList<StoredProfile> profiles;
        QList<ProfileLocation> locations;
        QHash<QString, qsizetype> inUse;   // by name: which of the profiles
        QMap<QString, CopyInUse> notInUse; // by file
        QHash<QString, QString> contents;  // by file
        QSet<QString> altered;             // files
        FavoriteNames favorites;           // of all
        bool operator==(const Listed &) const = default;
    };
    struct Folder {
        std::optional<ProfileFolder> read; // as it was then; nothing: not yet
        Subscription reading;              // in the background
        Subscription later;                // while something holds on to a file
        Clock::Duration since{};           // of the steady clock
        bool again = false;                // it may have changed since that began
    };
    Listed listed();
    struct Copy;
    static void compare(const std::vector<Copy> &copies, Listed &now);
    void publish(const QString &movedHere = {}); // a file that has left its place by our hand
    void followRenamed(const Listed &before, const QString &movedHere);
    void watch();
    void read(const QString &path);
    bool isSettled();
    void put(const StoredProfile &profile);
    void drop(const QString &file);
    void moved(const ProfileRef &from, const StoredProfile &to);
    std::optional<QString> listedFile(const QString &file) const;
    bool isHeld(const QString &file) const;
    std::optional<Saved> taken(const QString &name) const;
    std::optional<Saved> refused(const StoredProfile &profile, Allowed allowed = Allowed::ByLock);
    QString cantReach(const QString &folder) const;
    QCoro::Task<Subscription> turn(StoredProfile profile);
    struct Wanted {
        StoredProfile asRead;
        Profile changed;
    };
    QCoro::Task<Saved> save(StoredProfile profile, std::function<Wanted()> wanted, Allowed allowed);
    void tellBackups(const Relocated &now);
    Saved written(const StoredProfile &asRead, const Relocated &now);
    Saved saved(const StoredProfile &now);
    QCoro::Task<> renameAfterSave(QString file);
    void unlockWith(const QString &session, const QStringList &markers,
                    const std::optional<QString> &hint);

    Common &m_common;
    SignedIn &m_signedIn;
    ProfilePlaces m_places;
    Reachability &m_reachability;
    std::map<QString, Folder> m_folders;       // by path
    std::map<QString, Gate> m_turns;           // by file
    std::multiset<Clock::Duration> m_expected; // since when; of the steady clock
    QStringList m_watched;
    const std::unique_ptr<FileWatcher> m_watcher;
    Subscription m_reachable, m_takingOver;
    QProperty<Listed> m_listed;
    QProperty<QString> m_wanted; // the file that was selected last
    QProperty<std::optional<StoredProfile>> m_held;
    int m_holds = 0;
    Scope m_scope;
};
