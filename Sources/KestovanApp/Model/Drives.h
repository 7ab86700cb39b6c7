#pragma once

#include "KestovanApp/Model/Library.h"

// Profiles that come and go: drives, opened files, copies of one profile, the loader beside them.
class Drives {
public:
    Drives(Common &common, SignedIn &signedIn, Library &library);

    void startDriveWatching();
    void checkCopies(); // asks later, when nothing else is asked
    QCoro::Task<> openProfileFiles(QStringList files);
    QCoro::Task<> importProfiles();
    QCoro::Task<> copy(StoredProfile profile, QString folder);
    QCoro::Task<> copyToOtherFolder(StoredProfile profile);
    void useTemporarily(const QString &folder, const std::optional<QString> &select);
    void offerToRemember(const QString &file); // asks later, once per folder

private:
    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Scope m_scope;
};
