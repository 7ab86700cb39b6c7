/*
 * Reads and changes single settings of a profile. isEditable, editNote, choices and rangeText tell
 * what can be entered; choice, number, plugin and favorites read what the profile holds now, and
 * the setters write a new value. Settings kept as files go into the profile's files, the others
 * through store, which writes the whole entry with its layouts. setChoice, setNumber and
 * removeFavorite ignore input that doesn't fit.
 */
#include "KestovanApp/Model/Preferences/ProfileEdits.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginCategory.h"
#include "KestovanKit/Profiles/MacDevices.h"

using Control = Setting::Control;

namespace {

std::optional<QStringList> spansOf(const Comparison &compare, const Setting &setting,
                                   const Profile &profile)
{
    return compare.prefs().engine->savedSpans(setting, profile);
}

// Where the value lies in the preferences file as it is now; what can't be known stays as saved.
std::optional<QMap<QString, int>> layouts(const Comparison &compare, const Setting &setting,
                                          const Profile &profile)
{
    if (const auto &file = compare.prefs().file)
        return compare.prefs().engine->layouts(setting, *file);
    return profile.settings.value(setting.label).layouts;
}

// The new entry replaces the old one entirely, so a value name that isn't passed here is gone.
// Without a preferences file the layouts come from the old entry, hence they are read before the
// insert.
void store(Profile &profile, const Comparison &compare, const Setting &setting,
           const QStringList &spans, const std::optional<QString> &value = {})
{
    const auto where = layouts(compare, setting, profile);
    profile.settings.insert(setting.label, {spans, value, where, {}});
}

// Only the hex texts are written; the decoded plugin of each entry isn't looked at.
void storeFavorites(Profile &profile, const Comparison &compare, const Setting &setting,
                    const QList<ProfileEdits::FavoriteEntry> &entries)
{
    QStringList texts;
    for (const auto &entry : entries)
        texts << entry.hex;
    store(profile, compare, setting, {Setting::favoritesHex(texts)});
}

QString limitText(double value)
{
    return value == std::floor(value) && std::abs(value) < 1e15 ? QString::number(qint64(value))
                                                                : QString::asprintf("%g", value);
}

bool isIn(const Setting &setting, const char *file)
{
    return setting.file && setting.file->endsWith(QLatin1String(file));
}

} // namespace

bool ProfileEdits::isEditable(const Setting &setting)
{
    if (setting.storage == Storage::File)
        return !isIn(setting, "PTCustomHotkeys.txt") && !setting.fileValues.isEmpty();
    switch (setting.control) {
    case Control::Checkbox:
    case Control::Radio:
    case Control::Popup:
        return !setting.values.isEmpty();
    case Control::Plugin:
    case Control::PluginList:
        return true;
    case Control::Number:
        // Both limits are needed because setNumber clamps to them and does nothing without them. A
        // limit of 0 counts as set.
        return setting.minValue && setting.maxValue;
    default:
        return false;
    }
}

std::optional<QString> ProfileEdits::editNote(const Setting &setting)
{
    if (isIn(setting, "PTCustomHotkeys.txt"))
        return "Edit shortcuts in Pro Tools: Setup › Keyboard Shortcuts";
    if (isIn(setting, "PTCustomTags.txt")) return "Edit tags in Pro Tools";
    if (setting.control == Control::Presets)
        return "Store Quick Presets in Pro Tools' " + setting.title + " window";
    if (setting.control == Control::Number && !(setting.minValue && setting.maxValue))
        return setting.limitsNote.value_or(
            "Pro Tools' limits for this field haven't been measured yet");
    return {};
}

QStringList ProfileEdits::choices(const Setting &setting)
{
    if (setting.storage == Storage::File) {
        QStringList names = setting.fileValues.keys();
        std::sort(names.begin(), names.end(), plainLess);
        return names;
    }
    QStringList names = setting.values.keys();
    const auto isSwitch = [](const QString &name) { return name == "on" || name == "off"; };
    // Putting on before off can make the order go in a circle: if finderCompare places a name such
    // as ok between the two, off comes before ok, ok before on, and on before off. std::sort must
    // not be given such a comparison.
    tolerantStableSort(names, [&](const QString &a, const QString &b) {
        if (isSwitch(a) && isSwitch(b)) return a == "on" && b == "off";
        return finderCompare(a, b) < 0;
    });
    return names;
}

QStringList ProfileEdits::choices(const LiveSetting &setting)
{
    if (setting.kind == LiveSetting::Kind::Toggle) return {"on", "off"};
    QStringList names;
    for (const LiveOption &option : setting.options.value_or(QList<LiveOption>()))
        names << option.name;
    return names;
}

QString ProfileEdits::rangeText(const Setting &setting)
{
    if (!setting.minValue || !setting.maxValue) return {};
    // Limits of -90 and 12 with the unit dB give "-90–12 dB", or "-∞–12 dB" when the minimum
    // stands for minus infinity. minValue must be set even then.
    return (setting.minIsMinusInfinity ? QString("-∞") : limitText(*setting.minValue)) + "–" +
           limitText(*setting.maxValue) + (setting.unit ? ' ' + *setting.unit : QString());
}

std::optional<quint32> ProfileEdits::requiredCategory(const Setting &setting)
{
    if (setting.control != Control::Plugin) return {};
    const QString name = setting.name.value_or(setting.title);
    // eq is tried first, so a name that contains both texts gets PluginCategory::eq.
    if (name.contains("eq", Qt::CaseInsensitive)) return PluginCategory::eq;
    if (name.contains("dyn", Qt::CaseInsensitive)) return PluginCategory::dynamics;
    return {};
}

std::optional<QString> ProfileEdits::choice(const Comparison &compare, const Setting &setting,
                                            const Profile &profile)
{
    if (setting.storage != Storage::File) {
        const auto spans = spansOf(compare, setting, profile);
        return spans ? setting.valueName(*spans) : std::nullopt;
    }
    const auto text = profile.files.constFind(setting.label);
    if (text == profile.files.constEnd()) return {};
    // The text must match exactly. One that fits no named value gives nothing, just as a missing
    // one does.
    for (const auto &[name, value] : setting.fileValues.asKeyValueRange())
        if (value == *text) return name;
    return {};
}

std::optional<double> ProfileEdits::number(const Comparison &compare, const Setting &setting,
                                           const Profile &profile)
{
    const auto spans = spansOf(compare, setting, profile);
    // Only the first span is read. The check for an empty list comes first, as first() needs an
    // element.
    return spans && !spans->isEmpty() ? setting.number(spans->first()) : std::nullopt;
}

std::optional<QString> ProfileEdits::plugin(const Setting &setting, const Profile &profile)
{
    // value() gives a default entry for an unknown label, so a missing setting and one without
    // spans both end as nothing.
    const QStringList spans = profile.settings.value(setting.label).spans;
    return spans.isEmpty() ? std::nullopt : std::optional(spans.first());
}

std::optional<QList<ProfileEdits::FavoriteEntry>> ProfileEdits::favoritesIn(const QString &hex)
{
    const auto texts = Setting::favoriteEntries(hex);
    const auto plugins = Setting::favorites(hex);
    // The two lists are joined by index, so with different lengths a text could get the wrong
    // plugin or the loop could read past the end.
    if (!texts || !plugins || texts->size() != plugins->size()) return {};
    QList<FavoriteEntry> entries;
    for (qsizetype i = 0; i < texts->size(); ++i)
        entries << FavoriteEntry{texts->at(i), plugins->at(i)};
    return entries;
}

std::optional<QList<ProfileEdits::FavoriteEntry>> ProfileEdits::favorites(const Setting &setting,
                                                                          const Profile &profile)
{
    const auto hex = plugin(setting, profile);
    // No saved value means an empty list, which addFavorite can extend. A text that can't be
    // decoded gives nothing, and then addFavorite and removeFavorite leave it as it is instead of
    // overwriting it.
    return hex ? favoritesIn(*hex) : QList<FavoriteEntry>();
}

void ProfileEdits::setChoice(Profile &profile, const Comparison &compare, const Setting &setting,
                             const QString &name)
{
    if (setting.storage == Storage::File) {
        if (setting.fileValues.contains(name))
            profile.files.insert(setting.label, setting.fileValues[name]);
    } else if (setting.values.contains(name)) {
        store(profile, compare, setting, setting.values[name], name);
    }
}

void ProfileEdits::setNumber(Profile &profile, const Comparison &compare, const Setting &setting,
                             double number)
{
    // NaN has to be caught here, since the std::max and std::min below would hand it through.
    // Infinity needs no such check: with limits of -90 and 12 it is stored as 12, just as 20 is.
    if (!setting.minValue || !setting.maxValue || std::isnan(number)) return;
    const double within = std::min(std::max(number, *setting.minValue), *setting.maxValue);
    if (const auto spans = setting.numberHex(within)) store(profile, compare, setting, *spans);
}

void ProfileEdits::setPlugin(Profile &profile, const Comparison &compare, const Setting &setting,
                             const QString &hex)
{
    store(profile, compare, setting, {hex}, Setting::pluginName(hex));
}

void ProfileEdits::addFavorite(Profile &profile, const Comparison &compare, const Setting &setting,
                               const QString &hex)
{
    const auto entries = favorites(setting, profile);
    // The new entry goes to the end with only its hex, which is all that storeFavorites uses.
    // Nothing checks whether it is there already.
    if (entries)
        storeFavorites(profile, compare, setting, *entries + QList<FavoriteEntry>{{hex, {}}});
}

void ProfileEdits::removeFavorite(Profile &profile, const Comparison &compare,
                                  const Setting &setting, qsizetype at)
{
    auto entries = favorites(setting, profile);
    if (!entries || at < 0 || at >= entries->size()) return;
    entries->removeAt(at);
    // Removing the last entry still stores a value, the text for an empty list, so the setting
    // stays in the profile.
    storeFavorites(profile, compare, setting, *entries);
}

// ProfileBuilder::liveValues doesn't carry over values of a device that the saved list leaves out,
// so the device has to join the list along with its value. A profile without a list doesn't get
// one, and liveValues then skips that check.
void ProfileEdits::setLive(Profile &profile, const QString &id, const QString &value)
{
    QMap<QString, QString> live = profile.live.value_or(QMap<QString, QString>());
    live.insert(id, value);
    // It loads where its device is, though it wasn't where the profile was saved.
    if (const auto device = MacDevices::device(id); device && live.contains(MacDevices::key))
        live[MacDevices::key] =
            MacDevices::encode(MacDevices::decode(live[MacDevices::key]) | QSet{*device});
    profile.live = live;
}
