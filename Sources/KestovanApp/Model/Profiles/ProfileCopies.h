#pragma once

#include "KestovanApp/Model/Base/OnceMore.h"
#include "KestovanApp/Model/Profiles/CopyQuestion.h"
#include "KestovanApp/Model/Profiles/DriveScopes.h"
#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanApp/Model/Profiles/PortableLoader.h"

// One profile in several places: makes copies, notices when they differ, and keeps them in step.
class ProfileCopies {
public:
    ProfileCopies(Common &common, SignedIn &signedIn, Library &library);

    QCoro::Task<> copy(StoredProfile profile, QString folder);
    // Compares this Mac's profiles with their copies elsewhere, once nothing else is asked.
    void check();
    // Beside profiles on a drive. False: it failed, which the status line has told.
    QCoro::Task<bool> putLoader(QString folder, PortableLoader::Place place);

private:
    struct Pair {
        StoredProfile ours, other;
        ProfileSync::Relation relation = ProfileSync::Relation::Same;
        QString key; // of what a person decided about it
    };
    enum class Asked { ByPerson, ByItself };

    static Pair compared(const StoredProfile &ours, const StoredProfile &other);
    QCoro::Task<> checkWhenQuiet();
    struct Listed {
        ProfileRef ours;
        QString other, key;
    };
    QCoro::Task<QList<Listed>> differing();
    QString lockedText(const QList<Listed> &pairs) const; // of those that still differ
    QCoro::Task<std::optional<Pair>> asTheyAreNow(QString ours, QString other, Asked asked);
    QCoro::Task<> decide(QString ours, QString other, Asked asked);
    QCoro::Task<Saved> replace(Pair pair, CopyQuestion::Replace which);
    QCoro::Task<std::optional<QString>> copyInto(StoredProfile profile, QString folder);

    QStringList notNow() const;
    void rememberNotNow(const QString &key);
    QString placeOf(const QString &file) const;

    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    const PortableLoader m_loader;
    OnceMore m_checking{[this] { return checkWhenQuiet(); }};
    Scope m_scope;
    DriveScopes m_drives;
};
