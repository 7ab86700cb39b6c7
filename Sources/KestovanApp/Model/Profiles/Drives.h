#pragma once

#include "KestovanApp/Model/Profiles/DriveScopes.h"
#include "KestovanApp/Model/Profiles/ProfileCopies.h"

// Profiles that come and go: drives, opened files, copies of one profile, the loader beside them.
class Drives {
public:
    Drives(Common &common, SignedIn &signedIn, Library &library);

    // Those that are there already, too.
    void startDriveWatching();
    void checkCopies() { m_copies.check(); } // asks later, when nothing else is asked
    QCoro::Task<> openProfileFiles(QStringList files);
    QCoro::Task<> importProfiles();
    QCoro::Task<> copy(StoredProfile profile, QString folder);
    QCoro::Task<> copyToOtherFolder(StoredProfile profile);
    // Lists the folder for this run, and shows the file once it is listed.
    void useTemporarily(const QString &folder, const std::optional<QString> &select);
    void offerToRemember(const QString &file); // asks later, once per folder

private:
    QCoro::Task<> driveCame(QString volume);
    QCoro::Task<> show(QString file);
    QCoro::Task<> askToRemember(QString folder);
    QCoro::Task<std::optional<StoredProfile>> read(QString file);
    QCoro::Task<> open(QString file);
    QCoro::Task<> copyToThisRig(QStringList files, QString from);
    bool isTemporary(const QString &folder) const;

    Common &m_common;
    Library &m_library;
    ProfileCopies m_copies;
    QSet<QString> m_askedToRemember; // folders
    QSet<QString> m_opening;         // files
    Subscription m_unlocked, m_mounted, m_unmounted;
    Scope m_scope;
    DriveScopes m_drives;
};
