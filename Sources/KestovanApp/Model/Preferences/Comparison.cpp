/*
 * Compares the preferences as last read with a profile, puts both into words and works out what a
 * load would change. profilePlan is the centre: it takes out plug-ins that aren't installed, lets
 * the merge engine plan, then corrects that plan for doubtful settings and unreadable files.
 * loadable and countedChanges narrow the plan step by step for the counts and lists. Doubtful
 * settings are those for which the text shown in Pro Tools' window is used in place of the file's
 * value, and they are handled first wherever they matter.
 */
#include "KestovanApp/Model/Preferences/Comparison.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/PrefsCheck.h"

namespace {

using Control = Setting::Control;

// The values of these two controls name plug-ins, so they have to be cleared of missing ones
// before they are compared.
bool namesPlugins(const Setting &setting)
{
    return setting.control == Control::Plugin || setting.control == Control::PluginList;
}

QString custom(const QString &hex)
{
    return "custom (" + hex + ")";
}

// With a format, two decimals at most and no trailing zeros: 2.499 gives "2.5". Without a scale a
// whole number, where std::round takes 2.5 to 3 while "%.0f" alone would give 2. Otherwise the
// scale decides: below 0.01 two decimals, else one, so 3.14 at a scale of 0.1 is "3.1".
QString shown(double value, const Setting &setting)
{
    if (setting.format) return QString::asprintf("%g", std::round(value * 100) / 100);
    if (!setting.scale) return QString::asprintf("%.0f", std::round(value));
    return QString::asprintf(*setting.scale < 0.01 ? "%.2f" : "%.1f", value);
}

QString numberFrom(const Setting &setting, const QString &hex)
{
    const auto value = setting.number(hex);
    if (!value) return custom(hex);
    const QString unit = setting.unit ? u' ' + *setting.unit : QString();
    // The small allowance takes in values that miss the minimum by a rounding error only. The unit
    // stays, as in "-∞ dB".
    if (setting.minIsMinusInfinity && setting.minValue && *value <= *setting.minValue + 1e-9)
        return "-∞" + unit;
    return shown(*value, setting) + unit;
}

// Labels go with spans by position. A label "Left %@" and the number 3 give "Left 3"; spans beyond
// the last label show the bare number.
QString numbersFrom(const Setting &setting, const QStringList &spans)
{
    const QStringList labels = setting.partLabels.value_or(QStringList());
    QStringList parts;
    for (qsizetype i = 0; i < spans.size(); ++i) {
        const QString number = numberFrom(setting, spans[i]);
        parts << (i < labels.size() ? QString(labels[i]).replace("%@", number) : number);
    }
    return parts.join(", ");
}

} // namespace

// An error goes before damage, since it is returned as it is. An empty result means that neither
// was found.
std::optional<QString> PrefsSnapshot::whyNotWhole() const
{
    if (error || health.isEmpty()) return error;
    return "Pro Tools' preferences are damaged (" + PrefsHealth::summary(health) + "). " + remedy;
}

bool PrefsSnapshot::holdsSame(const PrefsSnapshot &other, const QString &label) const
{
    // Another version may keep the same value in another form.
    const auto value = [&](const PrefsSnapshot &of) {
        // Only the raw spans are compared, and a label missing on both sides counts as the same.
        return of.current.settings.value(label).spans;
    };
    return value(*this) == value(other) && holdSame(files, other.files, label) &&
           holdSame(doubtful, other.doubtful, label);
}

// The facts are moved in first, because map() and prefs() are used in the body. The list takes
// mergeable settings and those kept in files, without the ones this version of Pro Tools lacks.
Comparison::Comparison(Facts facts) : m_facts(std::move(facts))
{
    for (const PluginCatalog::Variant &variant : m_facts.plugins->variants)
        m_installed.insert(variant.id);
    for (const Setting &setting : map().settings)
        if ((setting.isMergeable() || setting.storage == Storage::File) &&
            !prefs().notInThisVersion.contains(setting.label))
            m_listed << setting;
}

QString Comparison::displayTitle(const Setting &setting) const
{
    QStringList parts;
    for (const QString &group : setting.groups)
        if (!group.isEmpty() && group != setting.tab) parts << group;
    if (setting.name && !setting.name->startsWith(u'?')) {
        // A last group equal to the name would show twice, so it is taken off: groups "Meters" and
        // "Peak" with the name "Peak" give "Meters › Peak". A name that begins with "?" isn't
        // used, and the title stands in for it.
        if (!parts.isEmpty() && parts.last() == *setting.name) parts.removeLast();
        return (parts << *setting.name).join(" › ");
    }
    const QString title = (parts << setting.title).join(" › ");
    if (setting.control != Control::Popup || !setting.shownAs) return title;
    return title + "  (" + *setting.shownAs + ")";
}

QString Comparison::describe(const FavoritePlugin &plugin) const
{
    return Setting::describe({plugin}, m_facts.pluginNames, m_facts.plugins->manufacturers);
}

// A missing value is a dash. Favorites come before the general description because they need the
// plug-ins' names, and what can't be described otherwise ends as "custom" with its hex. Several
// spans of a Number are joined with a slash, as in "1 / 2".
QString Comparison::display(const Setting &setting, const std::optional<QStringList> &spans) const
{
    if (!spans) return "—";
    if (setting.control == Control::PluginList) {
        const auto favorites = spans->isEmpty() ? std::nullopt : Setting::favorites(spans->first());
        if (!favorites) return "unreadable";
        return Setting::describe(*favorites, m_facts.pluginNames, m_facts.plugins->manufacturers);
    }
    if (const auto text = setting.describe(*spans))
        return *text == "on" ? "On" : *text == "off" ? "Off" : *text;
    if (setting.control == Control::Numbers) return numbersFrom(setting, *spans);
    if (setting.control != Control::Number) return custom(spans->join(u' '));
    QStringList numbers;
    for (const QString &hex : *spans)
        numbers << numberFrom(setting, hex);
    return numbers.join(" / ");
}

// As Pro Tools' own window has it.
QString Comparison::displayShown(const Setting &setting, const QString &inWindow) const
{
    // Named values are tried first, then a number, which is turned into hex and back so that it
    // reads just like one from the file. Any other text is shown as it is.
    for (const auto &[name, spans] : setting.values.asKeyValueRange())
        if (sameLabel(name, inWindow)) return display(setting, spans);
    const auto number = parseNumber(trimWhite(inWindow));
    const auto spans = number ? setting.numberHex(*number) : std::nullopt;
    return spans ? display(setting, spans) : inWindow;
}

QString Comparison::currentValue(const Setting &setting) const
{
    if (setting.storage == Storage::File) {
        if (prefs().unreadableFiles.contains(setting.label)) return "can't read";
        const auto text = prefs().files.constFind(setting.label);
        // An absent file is passed on as nothing, so FileSettings words that case itself.
        return FileSettings::describe(
            setting, text == prefs().files.constEnd() ? std::nullopt : std::optional(*text));
    }
    // What the window showed goes before both an unreadable entry and the file's value. An empty
    // text falls through to them.
    if (const auto shown = prefs().doubtful.value(setting.label); !shown.isEmpty())
        return displayShown(setting, shown);
    if (prefs().unreadable.contains(setting.label)) return "can't read";
    const auto held = prefs().current.settings.constFind(setting.label);
    return held == prefs().current.settings.constEnd() ? "—" : display(setting, held->spans);
}

// Shows the whole saved value, including plug-ins that aren't installed, unlike savedSpans, which
// drops them for comparing.
QString Comparison::savedValue(const Setting &setting, const Profile &profile) const
{
    if (setting.storage == Storage::File) {
        const auto text = profile.files.constFind(setting.label);
        return text == profile.files.constEnd() ? "—" : FileSettings::describe(setting, *text);
    }
    if (const auto spans = prefs().engine->savedSpans(setting, profile))
        return display(setting, spans);
    // Something was saved but can't be turned into a value for the present map, which is not the
    // same as nothing saved.
    return prefs().engine->hasSaved(setting, profile) ? "needs updating" : "—";
}

// The first part is the preferences without missing plug-ins, the second the names left out, by
// setting label.
std::pair<SavedPreferences, QMap<QString, QStringList>>
Comparison::withInstalled(const SavedPreferences &preferences) const
{
    return MergeEngine::withInstalledPlugins(
        preferences, map(), m_installed,
        [this](const FavoritePlugin &plugin) { return describe(plugin); }, prefs().current);
}

// As a load would write them, without plug-ins that aren't installed.
std::optional<QStringList> Comparison::savedSpans(const Setting &setting,
                                                  const Profile &profile) const
{
    if (!namesPlugins(setting)) return prefs().engine->savedSpans(setting, profile);
    // Holds this one setting, so the rest of the profile needn't be filtered. The legacy label is
    // copied as well, because the profile may have the value under that one.
    SavedPreferences one;
    one.mapVersion = profile.mapVersion;
    one.proToolsVersion = profile.proToolsVersion;
    for (const QString &label :
         {setting.label, setting.legacy ? setting.legacy->label : setting.label})
        if (const auto saved = profile.settings.constFind(label);
            saved != profile.settings.constEnd())
            one.settings.insert(label, *saved);
    return prefs().engine->savedSpans(setting, withInstalled(one).first);
}

// Says false whenever there is nothing to compare: the profile lacks the setting, the present
// value can't be read, or this version doesn't have it.
bool Comparison::differs(const Setting &setting, const Profile &profile) const
{
    if (prefs().doubtful.contains(setting.label)) {
        // For a doubtful setting the saved value is held against the text from the window, not
        // against the file.
        const auto saved = savedSpans(setting, profile);
        return saved && !wasShown(setting, *saved);
    }
    if (prefs().unreadable.contains(setting.label) ||
        prefs().unreadableFiles.contains(setting.label) ||
        prefs().notInThisVersion.contains(setting.label))
        return false;
    if (setting.storage == Storage::File) {
        const auto saved = profile.files.constFind(setting.label);
        if (saved == profile.files.constEnd()) return false;
        const auto now = prefs().files.constFind(setting.label);
        // A file that is absent now can still differ from a saved one, so it is compared as
        // nothing rather than passed over.
        return !FileSettings::same(*saved, now == prefs().files.constEnd() ? std::nullopt
                                                                           : std::optional(*now));
    }
    const auto now = prefs().current.settings.constFind(setting.label);
    if (now == prefs().current.settings.constEnd()) return false;
    const auto saved = savedSpans(setting, profile);
    if (!saved) return false;
    // Two lists of favorites can be the same with different hex, so sameFavorites decides instead
    // of the plain comparison below.
    if (setting.control == Control::PluginList && saved->size() == 1 && now->spans.size() == 1)
        return !Setting::sameFavorites(saved->first(), now->spans.first());
    return *saved != now->spans;
}

// A reason from the preferences is found before one from the files.
std::optional<QString> Comparison::unreadableReason(const Setting &setting) const
{
    for (const auto *reasons : {&prefs().unreadable, &prefs().unreadableFiles})
        if (const auto reason = reasons->constFind(setting.label); reason != reasons->constEnd())
            return *reason;
    return {};
}

QStringList Comparison::missingPlugins(const Setting &setting, const Profile &profile) const
{
    return namesPlugins(setting) ? withInstalled(profile).second.value(setting.label)
                                 : QStringList();
}

// Counts only labels that the profile really holds, not all that this version lacks.
int Comparison::notInThisVersion(const Profile &profile) const
{
    return int(
        std::count_if(prefs().notInThisVersion.begin(), prefs().notInThisVersion.end(),
                      [&](const QString &label) { return profile.settings.contains(label); }));
}

// The choice made in the app comes first, then the setting's own default, then Recall.
Recall Comparison::appRecall(const Setting &setting) const
{
    const auto chosen = m_facts.recallDefaults.constFind(setting.label);
    if (chosen != m_facts.recallDefaults.constEnd()) return *chosen;
    return setting.room.value_or(Recall::Recall);
}

Recall Comparison::recall(const Setting &setting, const Profile &profile) const
{
    // The profile named as the room's default is recalled in full, whatever it or the app says
    // about single settings. Upper and lower case don't matter in the name.
    if (sameIgnoringCase(profile.name, m_facts.roomDefault)) return Recall::Recall;
    if (profile.recall)
        if (const auto own = profile.recall->constFind(setting.label);
            own != profile.recall->constEnd())
            return *own;
    return appRecall(setting);
}

// It may have been changed since.
bool Comparison::wasShown(const Setting &setting, const QStringList &value) const
{
    // False for a setting that isn't doubtful, so callers can ask this about any change.
    const auto shown = prefs().doubtful.constFind(setting.label);
    return shown != prefs().doubtful.constEnd() &&
           PrefsCheck::compare(setting, value, *shown, {}).outcome == PrefsCheck::Outcome::Matches;
}

// The file tells nothing about these, so they are always loaded.
void Comparison::loadDoubtful(MergeEngine::Plan &plan, const SavedPreferences &wanted,
                              const std::optional<QSet<QString>> &only,
                              const QSet<QString> &holdBack) const
{
    for (const QString &label : prefs().doubtful.keys()) {
        const Setting *setting = map().setting(label);
        const auto value = setting ? prefs().engine->savedSpans(*setting, wanted) : std::nullopt;
        // A value must be known to the setting and within its limits, since no other check follows
        // before it enters the plan.
        if (!value || !setting->isKnown(*value) || !setting->isWithinLimits(*value) ||
            (only && !only->contains(label)))
            continue;
        // Whatever the engine decided about this label is taken out of its lists first. Otherwise
        // the setting could stand in the plan twice, or be both skipped and loaded.
        for (auto *changes : {&plan.changes, &plan.storedOnly})
            changes->removeIf([&](const auto &change) { return change.setting.label == label; });
        plan.skipped.removeIf([&](const auto &skip) { return skip.label == label; });
        plan.unchanged.removeOne(label);
        (holdBack.contains(label) ? plan.storedOnly : plan.changes)
            << MergeEngine::Change{*setting, {}, *value};
    }
}

// Without `only`, settings marked Stored are held back and end in storedOnly. With it, the
// caller's selection counts and the marks aren't asked. No preferences file gives an empty plan.
MergeEngine::Plan Comparison::profilePlan(const Profile &profile,
                                          const std::optional<QSet<QString>> &only) const
{
    if (!prefs().file) return {};
    QSet<QString> holdBack;
    if (!only)
        for (const Setting &setting : map().settings)
            if (recall(setting, profile) == Recall::Stored) holdBack.insert(setting.label);
    const auto [installed, leftOut] = withInstalled(profile);
    MergeEngine::Plan plan =
        prefs().engine->plan(installed, *prefs().file, prefs().files, only, holdBack);
    // Has to follow the engine's plan, because it replaces entries in it.
    loadDoubtful(plan, installed, only, holdBack);
    // A change to a file that couldn't be read is withdrawn and listed as skipped with the reason.
    for (const auto &[label, reason] : prefs().unreadableFiles.asKeyValueRange())
        if (plan.fileChanges.remove(label)) plan.skipped << MergeEngine::Skip{label, reason};
    for (const auto &[label, names] : leftOut.asKeyValueRange()) {
        if (only && !only->contains(label)) continue;
        const Setting *setting = map().setting(label);
        // A single plug-in that is missing leaves nothing to load, while a list goes in without
        // it. For a list the text is "left out of the list - not installed on this Mac: A, B".
        const bool whole = setting && setting->control == Control::Plugin;
        plan.skipped << MergeEngine::Skip{
            label, (whole ? "not loaded" : "left out of the list") +
                       (" - not installed on this Mac: " + names.join(", "))};
    }
    return plan;
}

// Another value that waits there is another profile's, or an earlier one.
bool Comparison::isQueued(const MergeEngine::Change &change) const
{
    return m_facts.inWindowQueue.value(change.setting.label) == change.toHex;
}

// Drops the changes that isSessions picks out and those already waiting in the queue with the same
// value.
QList<MergeEngine::Change> Comparison::loadable(const MergeEngine::Plan &plan) const
{
    QList<MergeEngine::Change> found = plan.changes;
    found.removeIf([this](const MergeEngine::Change &change) {
        return isSessions(change.setting) || isQueued(change);
    });
    return found;
}

// Still counts doubtful values that the window showed as wanted, which countedChanges leaves out.
// With three loadable changes, one of them shown, and one file, this gives 4 and changedByLoad
// three labels.
int Comparison::toLoad(const Profile &profile) const
{
    const MergeEngine::Plan plan = profilePlan(profile);
    return int(loadable(plan).size() + plan.fileChanges.size());
}

QList<MergeEngine::Change> Comparison::countedChanges(const MergeEngine::Plan &plan) const
{
    QList<MergeEngine::Change> counted = loadable(plan);
    counted.removeIf([this](const MergeEngine::Change &change) {
        return wasShown(change.setting, change.toHex);
    });
    return counted;
}

QStringList Comparison::changedByLoad(const Profile &profile) const
{
    const MergeEngine::Plan plan = profilePlan(profile);
    QStringList labels;
    for (const MergeEngine::Change &change : countedChanges(plan))
        labels << change.setting.label;
    return labels += plan.fileChanges.keys();
}

// Starts from the plan's own changes and not from loadable, which has already dropped what
// isSessions picks out.
int Comparison::forNewSessions(const Profile &profile) const
{
    const auto changes = profilePlan(profile).changes;
    return int(std::ranges::count_if(changes, [this](const MergeEngine::Change &change) {
        return scopeOf(change.setting) == SettingScope::PerSession && !isQueued(change) &&
               !wasShown(change.setting, change.toHex);
    }));
}

// Gathers what waits in the queue, what is only stored and what names missing plug-ins, then takes
// away what a load changes. The subtraction comes last because a list can lack a plug-in and still
// be changed.
QSet<QString> Comparison::leftByLoad(const Profile &profile) const
{
    const auto &queue = m_facts.inWindowQueue;
    QSet<QString> labels(queue.keyBegin(), queue.keyEnd());
    for (const MergeEngine::Change &change : profilePlan(profile).storedOnly)
        labels << change.setting.label;
    for (const QString &label : withInstalled(profile).second.keys())
        labels << label;
    for (const QString &label : changedByLoad(profile))
        labels.remove(label);
    return labels;
}

// Keeps favorites that aren't installed here from being lost when a fresh capture replaces the
// profile's own. With A, X and B saved, X missing, and B and C captured, the result is B, C and X.
Profile Comparison::withMissingFavorites(Profile fresh, const Profile &own) const
{
    for (const QString &label : withInstalled(own).second.keys()) {
        const CapturedSetting saved = own.settings.value(label);
        const auto plugins = Setting::favorites(saved.spans.value(0));
        const auto entries = Setting::favoriteEntries(saved.spans.value(0));
        auto all = Setting::favoriteEntries(fresh.settings.value(label).spans.value(0));
        // If either list can't be read, the captured one stays as it is.
        if (!plugins || !entries || !all) continue;
        for (qsizetype i = 0; i < plugins->size(); ++i)
            if (!m_installed.contains(plugins->at(i).id) && !all->contains(entries->at(i)))
                *all << entries->at(i);
        CapturedSetting &now = fresh.settings[label];
        now.spans[0] = Setting::favoritesHex(*all);
        // The value belonged to the spans before the additions, so it can't stay.
        now.value.reset();
        // When the result is the same list as before, the saved form is taken over exactly, so the
        // profile doesn't appear changed.
        if (Setting::sameFavorites(now.spans[0], saved.spans[0])) {
            now.spans = saved.spans;
            now.value = saved.value;
        }
    }
    return fresh;
}

// The first test matters: a snapshot without a file gives an empty plan, which alone would pass
// for loaded.
bool Comparison::isLoaded(const Profile &profile) const
{
    return prefs().isWhole() && changedByLoad(profile).isEmpty();
}

QString Comparison::titleOf(const QString &label) const
{
    const Setting *setting = map().setting(label);
    return setting ? displayTitle(*setting) : label;
}

// Ticks only what differs, isn't picked out by isSessions and is to be recalled. Settings marked
// otherwise are left for the person to tick.
QSet<QString> Comparison::suggestedTicks(const Profile &profile,
                                         const QSet<QString> &differing) const
{
    QSet<QString> ticks;
    for (const Setting &setting : m_listed)
        if (differing.contains(setting.label) && !isSessions(setting) &&
            recall(setting, profile) == Recall::Recall)
            ticks.insert(setting.label);
    return ticks;
}

// Five names with `most` at 3 give "Changed: A, B, C and 2 more."; three names end with a full
// stop after C. No names give nothing.
std::optional<QString> changedList(const QStringList &names, qsizetype most)
{
    if (names.isEmpty()) return {};
    const qsizetype rest = names.size() - most;
    return "Changed: " + names.mid(0, most).join(", ") +
           (rest > 0 ? " and " + QString::number(rest) + " more." : QString("."));
}
