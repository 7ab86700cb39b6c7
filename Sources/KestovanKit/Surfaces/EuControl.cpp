/*
 * Gathers EuControl's settings from disk: its configuration file and two folders of XML files, one
 * for soft keys and one for knob maps. The configuration's options are sorted on the way into
 * those worth keeping, those that describe the connected surfaces, and mere screen state, which is
 * dropped. What is missing is left empty, but a configuration that isn't valid text throws. The
 * rest answers whether the program is installed or running, by its bundle identifier.
 */
#include "KestovanKit/Surfaces/EuControl.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/EuControlConfiguration.h"

namespace {

// In bytes, 64 MiB. It limits the configuration and each XML file alike.
constexpr qint64 largestFile = 64 << 20;

QMap<QString, QString> xmlFiles(const FileOps &files, const QString &folder)
{
    QMap<QString, QString> found;
    for (const QString &name : Readable::namesUnlessMissing(files, folder)) {
        if (!EuControlSettings::isFileName(name)) continue;
        const auto bytes = Readable::fileUnlessMissing(files, folder + u'/' + name, largestFile);
        // A file that has gone since the folder was listed gives no bytes and is left out, as is
        // one that isn't UTF-8.
        const auto text = bytes ? decodeUtf8(*bytes) : std::nullopt;
        if (text) found.insert(name, *text); // a profile can hold nothing else
    }
    return found;
}

bool describesSurfaces(const QString &section)
{
    return section == u"LinkedSurfaces" || section == u"ORDR" || section == u"TabletRoles";
}

bool isScreenState(const QString &option)
{
    return option == u"LastVisibleView" || option == u"SwitchVisibleView" ||
           option.startsWith(u"AppSoftKeysPage-") || option.startsWith(u"AppLowerSoftKeysPage-");
}

void addOptions(EuControlSettings &settings, const EuControlConfiguration &configuration)
{
    QMap<QString, QString> surfaces;
    const auto all = configuration.options();
    for (const auto &[key, value] : all.asKeyValueRange()) {
        const auto [section, option] = EuControlConfiguration::parts(key);
        // The section is asked before the option's name, so whatever stands in a surface section
        // is kept with the surfaces, even an option that would pass for screen state elsewhere.
        if (describesSurfaces(section))
            surfaces.insert(key, value);
        else if (!isScreenState(option))
            settings.options.insert(key, value);
    }
    // Set only when there are some, so that having no surfaces reads as nothing rather than as an
    // empty map.
    if (!surfaces.isEmpty()) settings.surfaces = surfaces;
    settings.version = configuration.version();
}

} // namespace

namespace EuControl {

Paths Paths::standard(const Places &places)
{
    return {places.preferences() + "/Euphonix/EuControl.cfg",
            "/Library/Application Support/Euphonix/UserSets/MC2User/MC_USER_SET__Root",
            places.preferences() + "/Avid/Consoles/KnobMaps"};
}

bool isInstalled(const Workspace &workspace)
{
    // Asks for the application itself, which may be there without running.
    return workspace.application(bundleId).has_value();
}

QList<RunningApp> running(const Workspace &workspace)
{
    return workspace.running(bundleId);
}

bool isRunning(const Workspace &workspace)
{
    return !running(workspace).isEmpty();
}

std::optional<EuControlSettings> read(const FileOps &files, const Paths &paths)
{
    EuControlSettings settings;
    if (const auto bytes = Readable::fileUnlessMissing(files, paths.configuration, largestFile)) {
        // The decoded text isn't used: this only makes sure that damaged bytes stop the reading
        // instead of being taken for settings.
        if (!decodeUtf8(*bytes)) throw PrefsError::io("EuControl.cfg is damaged.");
        addOptions(settings, EuControlConfiguration(*bytes));
    }
    settings.softKeys = xmlFiles(files, paths.softKeys);
    settings.knobMaps = xmlFiles(files, paths.knobMaps);
    // The surfaces are asked about separately, so a configuration that holds nothing but them
    // still counts as settings.
    return settings.isEmpty() && !settings.surfaces ? std::nullopt : std::optional(settings);
}

} // namespace EuControl
