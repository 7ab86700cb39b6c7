/*
 * Turns readings of the preferences file, EuControl and the Mac into profiles and merges them into
 * saved ones. capture makes a fresh profile, which updating or replacing lays over an old one;
 * both return a new profile and leave their arguments alone. Live values go their own way through
 * liveValues, as capture fills none in. Nothing is kept between calls.
 */
#include "KestovanApp/Model/Preferences/ProfileBuilder.h"

#include "KestovanKit/Profiles/MacDevices.h"
#include "KestovanKit/Surfaces/EuControlChanges.h"

Profile ProfileBuilder::capture(const QString &name, const Facts &facts)
{
    const PrefsSnapshot &prefs = *facts.prefs;
    SavedPreferences captured =
        prefs.engine->capture(*prefs.file, {}, prefs.files, true).preferences;
    captured.proToolsVersion = prefs.engine->proToolsVersion();
    // Doubtful labels have to go before the settings move into the profile. updating then finds no
    // fresh value for them and keeps the saved one.
    for (const QString &label : prefs.doubtful.keys())
        captured.settings.remove(label);
    Profile profile = Profile::of(std::move(captured), name, facts.now);
    profile.eucon = facts.eucon;
    profile.rig = facts.rig;
    return profile;
}

EuControlSettings ProfileBuilder::withParts(const std::optional<EuControlSettings> &old,
                                            const EuControlSettings &fresh,
                                            const QSet<QString> &parts)
{
    // Without old settings, parts that aren't asked for stay at their defaults.
    EuControlSettings now = old.value_or(EuControlSettings());
    const auto takes = [&](EuControl::Part part) {
        return parts.contains(EuControl::itemName(part));
    };
    if (takes(EuControl::Part::Options)) {
        now.options = fresh.options;
        now.surfaces = fresh.surfaces;
    }
    if (takes(EuControl::Part::SoftKeys)) now.softKeys = fresh.softKeys;
    if (takes(EuControl::Part::KnobMaps)) now.knobMaps = fresh.knobMaps;
    now.version = fresh.version;
    return now;
}

Profile ProfileBuilder::updating(const Profile &profile, const Profile &fresh,
                                 const std::optional<QSet<QString>> &only,
                                 const QMap<QString, QString> &unreadableFiles)
{
    Profile now = profile;
    if (only) {
        for (const QString &label : *only) {
            // A label that the capture lacks keeps its saved value.
            if (fresh.settings.contains(label)) now.settings[label] = fresh.settings[label];
            if (fresh.files.contains(label)) now.files[label] = fresh.files[label];
        }
        const bool takesEucon = std::any_of(
            EuControl::allParts.begin(), EuControl::allParts.end(),
            [&](EuControl::Part part) { return only->contains(EuControl::itemName(part)); });
        if (takesEucon && fresh.eucon) now.eucon = withParts(profile.eucon, *fresh.eucon, *only);
    } else {
        // Settings are merged but files replaced: a saved setting missing from the capture
        // survives, a saved file text doesn't, unless its label is in unreadableFiles.
        now.settings.insert(fresh.settings);
        now.files = fresh.files;
        for (const QString &label : unreadableFiles.keys())
            if (profile.files.contains(label)) now.files[label] = profile.files[label];
        now.proToolsVersion = fresh.proToolsVersion;
        if (fresh.eucon) now.eucon = fresh.eucon;
    }
    if (fresh.rig) now.rig = fresh.rig;
    now.updated = fresh.created;
    return now;
}

Profile ProfileBuilder::replacing(const Profile &old, const Profile &fresh,
                                  const QMap<QString, QString> &unreadableFiles)
{
    Profile now = updating(old, fresh, {}, unreadableFiles); // with what no capture supplies
    now.mapVersion = fresh.mapVersion;
    now.live = fresh.live;
    // updating keeps the old rig when the fresh profile has none; here it goes.
    now.rig = fresh.rig;
    return now;
}

QMap<QString, QString>
ProfileBuilder::liveValues(const std::optional<QMap<QString, QString>> &saved,
                           const std::optional<QMap<QString, QString>> &proTools,
                           const QMap<QString, QString> &mac)
{
    const QMap<QString, QString> before = saved.value_or(QMap<QString, QString>());
    QMap<QString, QString> now = proTools.value_or(QMap<QString, QString>());
    if (!proTools)
        for (const auto &[key, value] : before.asKeyValueRange())
            if (Profile::isLive(key)) now.insert(key, value);
    // The Mac's values come last so that they win over the same keys from Pro Tools or the saved
    // profile.
    now.insert(mac);
    auto devices = MacDevices::decode(mac.value(MacDevices::key));
    const auto knownBefore = before.contains(MacDevices::key)
                                 ? std::optional(MacDevices::decode(before[MacDevices::key]))
                                 : std::nullopt;
    // If the saved list names A and B and the Mac reports only A, B's saved values are carried
    // over and B joins the list. A saved value of A comes back only if nothing has set it yet.
    // Values of a device that the saved list doesn't name aren't carried over; without a saved
    // list this check falls away.
    for (const auto &[key, value] : before.asKeyValueRange()) {
        const auto device = MacDevices::device(key);
        if (!device || mac.contains(key)) continue;
        if (devices.contains(*device) && now.contains(key)) continue;
        if (knownBefore && !knownBefore->contains(*device)) continue;
        now.insert(key, value);
        devices.insert(*device);
    }
    if (mac.contains(MacDevices::key)) now.insert(MacDevices::key, MacDevices::encode(devices));
    return now;
}
