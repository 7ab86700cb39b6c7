#include "KestovanApp/Model/Loading/Held.h"

#include "KestovanApp/Model/Preferences/ProfileBuilder.h"

bool Held::isOfThisRun(const QString &label) const
{
    // In place of damaged ones Pro Tools starts with its own.
    return started && started->isWhole() && !prefs().holdsSame(*started, label);
}

Profile Held::savedTo(const Profile &own, const std::optional<QSet<QString>> &only,
                      const Profile *asked) const
{
    // Where a load has left others' values, the profile's own stay, unless changed since or named.
    QSet<QString> stay = started && !only ? by->leftByLoad(own) : QSet<QString>();
    if (asked)
        for (const Setting &setting : by->listedSettings())
            if (by->differs(setting, own)) stay << setting.label;
    stay.removeIf([&](const QString &label) { return isOfThisRun(label); });
    Profile fresh = profile;
    if (asked) { // What others saved while the question stood stays, too.
        for (const QString &label : own.settings.keys() + own.files.keys())
            if (!holdSame(own, *asked, label)) stay << label;
        if (own.eucon != asked->eucon) fresh.eucon.reset();
    }
    for (const QString &label : std::as_const(stay)) {
        fresh.settings.remove(label);
        if (own.files.contains(label)) fresh.files[label] = own.files[label];
    }
    // Favorites that aren't installed here were never loaded, so nobody has taken them out.
    fresh = by->withMissingFavorites(fresh, own);
    Profile saved = ProfileBuilder::updating(own, fresh, only, prefs().unreadableFiles);
    if (live) saved.live = live->toSave(own.live);
    return saved;
}
