#pragma once

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/StoredProfile.h"

// Who was there in one run of Pro Tools, and which live settings each of them changed. Such a
// setting is one person's at a time: what isn't as it was given to them, they changed. A value; it
// lasts when this program starts again meanwhile.
struct AtWork {
    using Values = QMap<QString, QString>; // live settings, by id
    struct Person {
        StoredProfile profile; // without a file: never seen in this run
        bool works = false;
        bool trashed = false; // it, while they worked: it may be put back
        Values given;
        Values changed;    // and given to the next one since
        QStringList saved; // ids: changed, and their profile holds it

        QString name() const { return nameKey(profile.profile.name); }
        Values changedBy(Values now) const;
        // A late answer or another Mac has saved that preference: then it's no change here.
        bool isSavedSince(const QString &label, const Profile &now) const;

        template <class Members>
        static void members(Members &m)
        {
            m("profile", &Person::profile);
            m("works", &Person::works);
            m.orElse("trashed", &Person::trashed, false);
            m("given", &Person::given);
            m("changed", &Person::changed);
            m.orElse("saved", &Person::saved, {});
        }
    };
    qint64 run = 0;       // the process
    qint64 olderMenu = 0; // is in the preferences that were written then
    QList<Person> people; // the last one is there now
    QString surfacesOf;   // whose EuControl settings are there
    // Prints of their parts, as they were given or saved by hand. None: they couldn't be loaded.
    QMap<QString, QString> surfaces;

    qsizetype find(const QString &name) const;
    // One who wasn't there has changed nothing.
    Person person(const QString &name) const { return people.value(find(name)); }

    Person &comes(const StoredProfile &profile, const Values &found);
    void give(const Values &values); // to who is there now
    void take(const Values &now);    // they may be replaced, which is nobody's change
    // Somebody has saved how things are, but for these labels: to go back from there is a change,
    // too.
    void saved(const StoredProfile &profile, const QStringList &others, const Values &now);

    template <class Members>
    static void members(Members &m)
    {
        m("run", &AtWork::run);
        m("people", &AtWork::people);
        m.orElse("surfacesOf", &AtWork::surfacesOf, {});
        m.orElse("surfaces", &AtWork::surfaces, {});
    }
};
