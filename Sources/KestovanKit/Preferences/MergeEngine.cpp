/*
 * Captures settings from a preferences file as hex, one text for each span, and plans what loading
 * them into another file would change. Nothing is written here: plan only sorts the settings into
 * changes, unchanged ones and those left out with a reason. Both directions share the checks on
 * block layouts and on values that read wrong, since a span read at the wrong place would give
 * plausible nonsense. Apart from this, withInstalledPlugins takes plug-ins that aren't installed
 * out of a profile.
 */
#include "KestovanKit/Preferences/MergeEngine.h"

#include "KestovanKit/Preferences/FileSettings.h"

namespace {

const QString needsUpdate = QStringLiteral(" - update the profile on this Mac to load it");

// The profile's value of the setting, under its own label or the one it had before.
const CapturedSetting *savedValue(const Setting &setting, const SavedPreferences &preferences)
{
    auto saved = preferences.settings.constFind(setting.label);
    if (saved == preferences.settings.constEnd() && setting.legacy)
        saved = preferences.settings.constFind(setting.legacy->label);
    // Points into the preferences, so it holds only as long as they aren't changed.
    return saved == preferences.settings.constEnd() ? nullptr : &*saved;
}

// Places are indexes into the old spans: of a, b and c, the places 2 and 0 pick c and a. One index
// out of range gives up the whole value, since a partial one would be written to the wrong spans.
std::optional<QStringList> picked(const QStringList &spans, const QList<int> &places)
{
    QStringList found;
    for (const int place : places) {
        if (place < 0 || place >= spans.size()) return {};
        found << spans[place];
    }
    return found;
}

// In lower case and of the sizes that the file has room for.
std::optional<QStringList> fitted(const Setting &setting, const QStringList &value)
{
    // Must come first, as the loop uses one index for both lists.
    if (value.size() != setting.spans.size()) return {};
    QStringList fitting;
    for (qsizetype i = 0; i < value.size(); ++i) {
        const auto bytes = bytesFromHex(value[i]);
        const int length = setting.spans[i].length;
        // A span of 2 bytes takes "0A1B" but not "0A". One that runs to the field's end takes any
        // length.
        if (!bytes || (length != SpanRef::toFieldEnd && length != bytes->size())) return {};
        fitting << hexText(*bytes);
    }
    return fitting;
}

// Lists of favorites have their own comparison; all other values must match text for text, which
// is why fitted brings saved hex to one spelling.
bool sameValue(const Setting &setting, const QStringList &a, const QStringList &b)
{
    if (setting.control == Setting::Control::PluginList && a.size() == 1 && b.size() == 1)
        return Setting::sameFavorites(a[0], b[0]);
    return a == b;
}

QString blockText(const QString &key)
{
    return "block " + key.toUpper();
}

} // namespace

MergeEngine::MergeEngine(SettingsMap map, std::optional<QString> proToolsVersion)
    : m_map(std::move(map)), m_proToolsVersion(std::move(proToolsVersion))
{
}

// In the order of the map's spans, which saved values rely on. Throws PrefsError when a span can't
// be read, so callers either catch it or rule it out beforehand.
QStringList MergeEngine::currentHex(const Setting &setting, const PrefsFile &file) const
{
    QStringList value;
    for (const SpanRef &span : setting.spans)
        value << file.hex(span);
    return value;
}

// A block that isn't in the file is left out, so the layout checks raise no objection to it;
// reading its span is what fails.
QMap<QString, int> MergeEngine::layouts(const Setting &setting, const PrefsFile &file) const
{
    QMap<QString, int> layouts;
    for (const SpanRef &span : setting.spans)
        if (const PrefsBlock *block = file.block(span.block))
            layouts.insert(span.block, block->blockType);
    return layouts;
}

bool MergeEngine::hasSaved(const Setting &setting, const SavedPreferences &preferences) const
{
    return savedValue(setting, preferences);
}

// Nothing can mean that no value is saved or that it doesn't fit. Ask hasSaved first to tell them
// apart.
std::optional<QStringList> MergeEngine::savedSpans(const Setting &setting,
                                                   const SavedPreferences &preferences) const
{
    const CapturedSetting *saved = savedValue(setting, preferences);
    if (!saved) return {};
    if (preferences.settings.contains(setting.label)) return fitted(setting, saved->spans);
    // The value was found under the old label, so legacy is set here. The old setting may have
    // held more spans than this one needs.
    const auto spans = picked(saved->spans, setting.legacy->spans);
    return spans ? fitted(setting, *spans) : std::nullopt;
}

std::optional<QString> MergeEngine::layoutMismatch(const Setting &setting,
                                                   const SavedPreferences &preferences,
                                                   const PrefsFile &target) const
{
    const CapturedSetting *saved = savedValue(setting, preferences);
    // A value saved without layouts can't be compared and passes.
    if (!saved || !saved->layouts) return {};
    const QMap<QString, int> now = layouts(setting, target);
    for (auto block = now.begin(); block != now.end(); ++block) {
        // A block that the profile has no layout for counts as unchanged.
        const int then = saved->layouts->value(block.key(), *block);
        const QList<int> alike = m_map.compatibleLayouts.value(block.key());
        // Different layouts pass only when both are listed as compatible: with 3 and 4 listed, a
        // value from 3 loads into 4 but not into 5.
        if (then == *block || (alike.contains(then) && alike.contains(*block))) continue;
        return "saved from a Pro Tools version that stores this part of the file differently (" +
               blockText(block.key()) + ", layout " + QString::number(then) + " there and " +
               QString::number(*block) + " here)" + needsUpdate;
    }
    return {};
}

std::optional<QString> MergeEngine::unknownLayout(const Setting &setting,
                                                  const PrefsFile &file) const
{
    const QMap<QString, int> now = layouts(setting, file);
    for (auto block = now.begin(); block != now.end(); ++block) {
        const auto known = m_map.compatibleLayouts.constFind(block.key());
        // A block without a list in the map isn't restricted, so only a listed block with an
        // unlisted layout is unknown.
        if (known != m_map.compatibleLayouts.constEnd() && !known->contains(*block))
            return "this Pro Tools version stores it in a way that isn't known yet (" +
                   blockText(block.key()) + ", layout " + QString::number(*block) + ")";
    }
    return {};
}

// Labels of settings that this file doesn't have at all. Those in an unknown layout or a damaged
// part are left to untrusted, because failing to read them doesn't show that they're absent.
QSet<QString> MergeEngine::absent(const PrefsFile &file) const
{
    QSet<QString> labels;
    for (const Setting &setting : m_map.settings) {
        if (!setting.isMergeable() || unknownLayout(setting, file)) continue;
        try {
            currentHex(setting, file);
        } catch (const PrefsError &error) {
            if (error.kind != PrefsError::Kind::Damaged) labels << setting.label;
        }
    }
    return labels;
}

// Works in two passes: the first finds settings that read wrong by themselves, the second casts
// doubt on their direct neighbours.
QMap<QString, QString> MergeEngine::untrusted(const PrefsFile &file) const
{
    QMap<QString, QString> reasons;
    // By field and offset, so that neighbours in the file are neighbours here.
    QMap<std::pair<QString, int>, const Setting *> places;
    for (const Setting &setting : m_map.settings) {
        if (!setting.isMergeable()) continue;
        if (const auto unknown = unknownLayout(setting, file)) {
            reasons.insert(setting.label, *unknown);
            continue;
        }
        try {
            if (!setting.isKnown(currentHex(setting, file)))
                reasons.insert(setting.label, "the file holds a value here that isn't known");
            // Reached only when all spans could be read. A setting with an unknown value is
            // entered too, as it is the one that makes its neighbours doubtful.
            for (const SpanRef &span : setting.spans)
                places.insert({span.block + u'/' + span.field, span.at}, &setting);
        } catch (const PrefsError &error) {
            if (error.kind == PrefsError::Kind::Damaged)
                reasons.insert(setting.label, error.text());
        }
    }

    // A place that slipped can read well by chance; then the one beside it rarely does.
    const QMap<QString, QString> wrong = reasons;
    // Looks at the copy, not at the growing reasons, so doubt reaches one step only: if A reads
    // wrong, B beside it is doubted, but C beyond B isn't. A setting with a reason of its own
    // keeps it.
    const auto doubt = [&](const Setting *setting, const Setting *neighbour) {
        if (wrong.contains(neighbour->label) && !wrong.contains(setting->label))
            reasons.insert(setting->label, "it lies next to “" + neighbour->title +
                                               "” in the file, which reads wrong");
    };
    for (auto place = places.begin(); place != places.end(); ++place) {
        const auto next = std::next(place);
        // Places in different fields aren't neighbours, even when they follow each other in the
        // map.
        if (next == places.end() || next.key().first != place.key().first) continue;
        // Asked both ways, since the wrong one may lie before or after.
        doubt(*place, *next);
        doubt(*next, *place);
    }
    return reasons;
}

// A setting that can't be read becomes a warning and the rest is still captured. With strict,
// those that untrusted has a reason against are left out as well; without it they are saved as
// they read.
MergeEngine::Captured MergeEngine::capture(const PrefsFile &from,
                                           const std::optional<QString> &themeText,
                                           const QMap<QString, QString> &files, bool strict) const
{
    Captured captured;
    SavedPreferences &preferences = captured.preferences;
    preferences.mapVersion = m_map.version;
    preferences.proToolsVersion = m_proToolsVersion;
    preferences.files = files;

    const QMap<QString, QString> doubtful = strict ? untrusted(from) : QMap<QString, QString>();
    for (const Setting &setting : m_map.settings) {
        // Replaces a theme text that came with the files. It stands before the test for mergeable
        // settings so that it doesn't depend on it.
        if (themeText && setting.file == u"UITheme.txt")
            preferences.files.insert(setting.label, *themeText);
        if (!setting.isMergeable()) continue;
        if (const auto doubt = doubtful.constFind(setting.label); doubt != doubtful.constEnd()) {
            captured.warnings << setting.label + ": " + *doubt;
            continue;
        }
        try {
            const QStringList value = currentHex(setting, from);
            preferences.settings.insert(
                setting.label, {value, setting.describe(value), layouts(setting, from), {}});
        } catch (const PrefsError &error) {
            captured.warnings << setting.label + ": " + error.text();
        }
    }
    return captured;
}

// Each setting ends up in at most one of the plan's lists; one with no saved value is in none.
MergeEngine::Plan MergeEngine::plan(const SavedPreferences &preferences, const PrefsFile &target,
                                    const QMap<QString, QString> &currentFiles,
                                    const std::optional<QSet<QString>> &selection,
                                    const QSet<QString> &holdBack) const
{
    Plan plan;
    const QSet<QString> missing = absent(target);
    const QMap<QString, QString> doubtful = untrusted(target);
    const auto isHeldBack = [&](const Setting &setting) {
        // An explicit selection overrides holding back: what was picked is loaded even if its
        // label is in holdBack.
        return !selection && holdBack.contains(setting.label);
    };

    const auto planFile = [&](const Setting &setting) {
        const auto wanted = preferences.files.constFind(setting.label);
        if (wanted == preferences.files.constEnd()) return;
        const auto now = currentFiles.constFind(setting.label);
        // Compared before the text is checked, so a saved text that can't be read but equals the
        // current one is unchanged, not skipped. A missing file is passed as nothing, which same
        // can match with hotkeys that hold only a heading.
        if (FileSettings::same(*wanted,
                               now == currentFiles.constEnd() ? std::nullopt : std::optional(*now)))
            plan.unchanged << setting.label;
        else if (!FileSettings::isWritable(setting, *wanted))
            plan.skipped << Skip{setting.label, "its saved text can't be read" + needsUpdate};
        else if (isHeldBack(setting))
            plan.storedOnly << Change{setting, {}, {}};
        else
            plan.fileChanges.insert(setting.label, *wanted);
    };

    const auto planBytes = [&](const Setting &setting) {
        if (!hasSaved(setting, preferences)) return;
        // Comes before the other checks, so that a setting this version lacks is reported as such
        // and not as a value that doesn't fit.
        if (missing.contains(setting.label)) {
            plan.notInThisVersion << setting.label;
            return;
        }
        const auto skip = [&](const QString &reason) {
            plan.skipped << Skip{setting.label, reason};
        };
        // Layouts are compared before the value is fitted, because spans saved from another layout
        // may have the right sizes and still mean something else.
        if (const auto mismatch = layoutMismatch(setting, preferences, target))
            return skip(*mismatch);
        const auto wanted = savedSpans(setting, preferences);
        if (!wanted)
            return skip("its saved value doesn't fit this Pro Tools version" + needsUpdate);
        if (!setting.isKnown(*wanted)) return skip("its saved value isn't known" + needsUpdate);
        if (const auto doubt = doubtful.constFind(setting.label); doubt != doubtful.constEnd())
            return skip(*doubt);

        // This read can't throw PrefsError: settings that fail to read are in missing or doubtful,
        // and both have been dealt with above.
        const Change change{setting, currentHex(setting, target), *wanted};
        // Equality goes before the limits, so a number beyond them that the file already holds is
        // unchanged and not skipped.
        if (sameValue(setting, change.fromHex, change.toHex))
            plan.unchanged << setting.label;
        else if (!setting.isWithinLimits(*wanted))
            skip("its saved number is beyond what Pro Tools allows");
        else
            (isHeldBack(setting) ? plan.storedOnly : plan.changes) << change;
    };

    for (const Setting &setting : m_map.settings) {
        if (selection && !selection->contains(setting.label)) continue;
        if (setting.storage == Storage::File)
            planFile(setting);
        else if (setting.isMergeable())
            planBytes(setting);
    }
    return plan;
}

std::pair<SavedPreferences, QMap<QString, QStringList>> MergeEngine::withInstalledPlugins(
    const SavedPreferences &preferences, const SettingsMap &map, const QSet<QString> &installed,
    const std::function<QString(const FavoritePlugin &)> &name, const SavedPreferences &current)
{
    SavedPreferences fitting = preferences;
    QMap<QString, QStringList> leftOut;
    // An empty set leaves the profile whole; going on would take out every plug-in that it names.
    if (installed.isEmpty()) return {fitting, leftOut};

    // Returns false when no favorite is left, which tells the loop below to drop the setting.
    const auto keepInstalled = [&](const Setting &setting, CapturedSetting &saved) {
        const auto plugins = Setting::favorites(saved.spans.value(0));
        const auto entries = Setting::favoriteEntries(saved.spans.value(0));
        // A list that can't be parsed is left alone, for plan to judge.
        if (!plugins || !entries) return true;
        const QStringList now = current.settings.value(setting.label).spans;
        const auto there = Setting::favoriteEntries(now.value(0)).value_or(QStringList());
        QStringList kept, missing;
        for (qsizetype i = 0; i < plugins->size(); ++i) {
            // The two lists run in parallel. An entry that the current preferences already hold is
            // kept even if its plug-in isn't installed, so that loading doesn't remove it.
            if (installed.contains(plugins->at(i).id) || there.contains(entries->at(i)))
                kept << entries->at(i);
            else
                missing << name(plugins->at(i));
        }
        if (missing.isEmpty()) return true;
        leftOut.insert(setting.label, missing);
        saved.spans[0] = Setting::favoritesHex(kept);
        // The description was made for the full list and no longer fits the shortened one.
        saved.value.reset();
        return !kept.isEmpty();
    };

    for (const Setting &setting : map.settings) {
        const auto saved = fitting.settings.find(setting.label);
        if (saved == fitting.settings.end()) continue;
        if (setting.control == Setting::Control::Plugin) {
            const auto id = Setting::pluginId(saved->spans.value(0));
            // A value without an id names no plug-in that could be missing, so it stays.
            if (!id || installed.contains(*id)) continue;
            // The name is read before the erase, which ends the iterator. Without a readable name
            // the id is shown.
            leftOut.insert(setting.label, {Setting::pluginName(saved->spans[0]).value_or(*id)});
            fitting.settings.erase(saved);
        } else if (setting.control == Setting::Control::PluginList &&
                   !keepInstalled(setting, *saved)) {
            fitting.settings.erase(saved);
        }
    }
    return {fitting, leftOut};
}
