/*
 * Books live settings to the people of one Pro Tools run by comparing what each was given with
 * what is found later. The last in the list is there now; comes() puts a person there, and for a
 * new one first takes the found values from the others, then gives them to the newcomer.
 */
#include "KestovanApp/Model/Loading/AtWork.h"

#include "KestovanApp/Model/Preferences/Comparison.h"

using One = std::pair<const QString &, QString &>; // of a map

AtWork::Values AtWork::Person::changedBy(Values now) const
{
    // An id that was never given falls back to its own value and drops out. Given {a: 1} and now
    // {a: 2, b: 3}, only a: 2 remains, and it replaces an older change of a.
    now.removeIf([&](const One &one) { return given.value(one.first, one.second) == one.second; });
    Values all = changed;
    all.insert(now);
    return all;
}

bool AtWork::Person::isSavedSince(const QString &label, const Profile &now) const
{
    const Profile &then = profile.profile;
    return (then.settings.contains(label) || then.files.contains(label)) &&
           !holdSame(then, now, label);
}

qsizetype AtWork::find(const QString &name) const
{
    // Gives people.size() when nobody matches, which callers test for.
    return std::ranges::find(people, nameKey(name), &Person::name) - people.begin();
}

AtWork::Person &AtWork::comes(const StoredProfile &profile, const Values &found)
{
    if (const qsizetype place = find(profile.profile.name); place < people.size()) {
        people.move(place, people.size() - 1);
        StoredProfile &known = people.last().profile;
        const bool isAnother = // it was made anew, or is there only now
            known.file.isEmpty() || known.profile.created != profile.profile.created;
        if (isAnother && !profile.file.isEmpty()) known = profile;
    } else {
        // take() must come before give(): give() clears these ids from everyone's given, and
        // without that base no change could be seen.
        take(found);
        people << Person{profile};
        give(found);
    }
    return people.last();
}

void AtWork::give(const Values &values)
{
    for (Person &person : people)
        person.given.removeIf([&](const One &one) { return values.contains(one.first); });
    people.last().given.insert(values);
}

void AtWork::take(const Values &now)
{
    for (Person &person : people) {
        // Compared before the next step removes the base from given.
        person.changed = person.changedBy(now);
        person.given.removeIf([&](const One &one) { return now.contains(one.first); });
    }
}

void AtWork::saved(const StoredProfile &profile, const QStringList &others, const Values &now)
{
    const qsizetype known = find(profile.profile.name);
    if (known == people.size()) return;
    Person &person = people[known];
    const Profile then = std::exchange(person.profile, profile).profile;
    Profile &saved = person.profile.profile;
    // Puts back the older values, so that isSavedSince() still notices that these labels were
    // saved elsewhere.
    for (const QString &label : others) { // they may have been saved from elsewhere since
        if (then.settings.contains(label)) saved.settings[label] = then.settings[label];
        if (then.files.contains(label)) saved.files[label] = then.files[label];
    }
    const Values live = saved.live.value_or(Values());
    // given refers into the map, so assigning to it moves the base. Given 1, now 2 and 2 in the
    // saved profile: the base becomes 2, the id goes from changed to saved, and a later return to
    // 1 counts as a change.
    for (auto [id, given] : person.given.asKeyValueRange()) {
        const QString value = now.value(id, given);
        if (value == given && value != person.changed.value(id)) continue;
        given = value;
        if (live.value(id) == value) {
            person.changed.remove(id);
            person.saved << id;
        } else
            person.changed.insert(id, value);
    }
}
