#pragma once

#include "KestovanApp/Model/Loading/AtWork.h"
#include "KestovanApp/Model/Loading/Held.h"
#include "KestovanKit/Surfaces/EuControlChanges.h"

// What a person changed in Pro Tools and on the Mac, and their profile doesn't hold. A value: it
// can be saved whatever comes next.
struct Unkept {
    StoredProfile profile; // as it was then
    Held held;             // all that there was
    QStringList prefs;     // labels
    QSet<QString> along;   // by them alone in this run: also only stored, or new to the profile
    bool alone = false;    // in that run
    bool others = false;   // worked, too: Pro Tools doesn't tell whose preferences these are
    QList<EuControl::Change> eucon;
    QMap<QString, QString> live; // by id
    QSet<QString> touched;       // ids: also what the profile holds so
    bool isAll = false;          // what differs: nothing was left out

    qsizetype count() const { return prefs.size() + eucon.size() + live.size(); }
    bool isEmpty() const { return !count(); }
    Unkept only(bool withPrefs, bool withLive) const;
    // For a new version: that takes what was changed in this run, and no live settings.
    Unkept afterUpdate() const;
    // What an earlier run left to ask: without what is asked now, or was changed again since.
    Unkept notSince(const Unkept &now) const;
    // Whether its person left that preference so, and both sides are still as they were.
    bool isLeft(const QString &label, const StoredProfile &now, const PrefsSnapshot &prefs) const;
    bool isHeldBy(const Profile &now) const; // all of it
    // What an answer makes of the profile.
    Profile savedTo(const Profile &now, bool withPrefs, bool withLive) const;
};

// Of a run that has ended, what tells whose a difference is.
struct UnkeptFacts {
    StoredProfile profile;
    Held held;
    AtWork::Person person; // as they came
    bool isThere = true;   // and hasn't put aside what differed before
    qsizetype workers = 1; // in that run
    QList<Unkept> left;    // by their people, earlier
};
Unkept whatIsUnkept(const UnkeptFacts &facts); // without live settings
