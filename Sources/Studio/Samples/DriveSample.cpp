/*
 * Makes sample profiles from what the studio Mac holds and writes them to a folder. Each set
 * starts with a capture by fromThisMac(), which is copied for other people, and change() then
 * moves a share of the settings, so the profiles differ to various degrees. The preferences must
 * be there before, and a folder that exists is left alone.
 */
#include "Studio/Samples/DriveSample.h"

#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/MergeEngine.h"
#include "KestovanKit/Preferences/PluginEntry.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/ProTools/LiveMap.h"
#include "KestovanKit/Profiles/MacSettings.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Studio/Studio.h"

namespace {

// Another of its named values for every `step`th setting.
void change(Profile &profile, const SettingsMap &map, int step)
{
    // Only settings that were captured and have at least two named values are counted. A step of
    // 40 changes the 40th, the 80th and so on of these.
    int count = 0;
    for (const Setting &setting : map.settings) {
        const auto captured = profile.settings.find(setting.label);
        if (captured == profile.settings.end() || setting.values.size() < 2 || ++count % step)
            continue;
        // The first value whose spans differ is taken, and spans and name are changed together so
        // that they keep matching.
        for (auto it = setting.values.begin(); it != setting.values.end(); ++it) {
            if (*it == captured->spans) continue;
            captured->spans = *it;
            captured->value = it.key();
            break;
        }
    }
}

// The other way round for every toggle of the Options menu that has a place in the preferences.
QMap<QString, QString> otherOptions(const LiveMap &live)
{
    QMap<QString, QString> values;
    // lastKey() is the last name in key order, so from "off" and "on" it is "on". A toggle without
    // such values gets "on" as well.
    for (const LiveSetting &setting : live.settings)
        if (setting.prefs && !setting.prefs->values.isEmpty())
            values.insert(setting.id, setting.prefs->values.lastKey());
        else if (setting.kind == LiveSetting::Kind::Toggle)
            values.insert(setting.id, "on");
    return values;
}

} // namespace

static Profile fromThisMac(Studio &studio, const SettingsMap &map, const QString &name)
{
    Mac &mac = studio.mac;
    // furnish() installs the program after the profiles are made, so there may be no version yet;
    // the fallback is the one it installs then.
    const MergeEngine engine(map, ProTools::installedVersion(mac).value_or("2024.10.2"));
    const PrefsFile prefs = PrefsFile::read(studio.files, ProTools::defaultPrefs(studio.places),
                                            BlockSchema::bundled(mac));
    const auto captured = engine.capture(prefs, {}, FileSettings::read(mac, map).texts);
    return Profile::of(captured.preferences, name, studio.clock.now());
}

static void write(Studio &studio, const QString &folder, const QList<Profile> &profiles)
{
    studio.files.makePath(folder);
    SafeWriter writer(studio.mac);
    for (const Profile &profile : profiles)
        ProfileFile::write(writer, folder + u'/' + profile.name + ".kestovan", profile);
}

void putProfiles(Studio &studio)
{
    const QString folder = studio.places.documents() + "/Kestovan/Profiles";
    if (studio.files.exists(folder)) return;
    const SettingsMap map = SettingsMap::bundled(studio.mac);
    const LiveMap live = LiveMap::bundled(studio.mac);
    Profile anna = fromThisMac(studio, map, "Anna");
    change(anna, map, 40);
    Profile emil = anna;
    emil.name = "Emil";
    // The copy has the first profile's changes already. The 280th counted setting falls to both
    // steps, and with two values the second change turns it back.
    change(emil, map, 7);
    emil.live = otherOptions(live);
    Profile frida = fromThisMac(studio, map, "Frida - Post");
    change(frida, map, 5);
    write(studio, folder, {anna, emil, frida});
}

void putGuestProfiles(Studio &studio, const QString &folder)
{
    if (studio.files.exists(folder)) return;
    const SettingsMap map = SettingsMap::bundled(studio.mac);
    Profile anna = fromThisMac(studio, map, "Anna");
    anna.created = anna.created.addDays(-3); // they were made in another studio

    Profile ben = anna;
    ben.name = "Ben";
    change(ben, map, 9);

    Profile chloe = anna;
    chloe.name = "Chloe - Mixing";
    change(chloe, map, 4);
    chloe.live = otherOptions(LiveMap::bundled(studio.mac));
    chloe.live->insert("mac.devices", "trackpad");
    chloe.live->insert("mac.tp.tapToClick", "on");

    Profile dana = ben;
    dana.name = "Dana (Studio B)";
    const QStringList favourites{*PluginEntry::insert("Halden Plate", "HldnHPltHPl1", 1, 1),
                                 *PluginEntry::insert("Brune Comp", "BrneBCmpBCm1", 1, 1)};
    // The check keeps the brackets from adding an entry for a list that wasn't captured.
    for (const Setting &setting : map.settings)
        if (setting.control == Setting::Control::PluginList &&
            dana.settings.contains(setting.label))
            dana.settings[setting.label].spans = {Setting::favoritesHex(favourites)};
    // This comes last, as the other guests were copied from the unchanged capture.
    change(anna, map, 30);

    write(studio, folder, {anna, ben, chloe, dana});
    // The file is read back after write() and cut to its first third: 9000 bytes leave 3000, a
    // profile that breaks off.
    const QByteArray whole = studio.files.read(folder + "/Ben.kestovan");
    studio.files.create(folder + "/Old mix room.kestovan", whole.first(whole.size() / 3));
}
