/*
 * Builds the column of facts about the selected profile: its name and dates, what it holds, where
 * its file lies and which rig it was saved on. The library is asked for the selection once and the
 * rows are drawn from that one answer, so they agree with each other. Small helpers turn parts of
 * the profile into text. Without a selection the column has a single line saying so.
 */
#include "KestovanApp/Features/Profile/ProfileInfo.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Plugins/OtherRig.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

namespace {

QString holds(const Profile &profile)
{
    QString text = counted(profile.settings.size(), "preference");
    // The live part is optional: a profile without one shows its preference count alone.
    if (profile.live) text += ", " + counted(profile.live->size(), "live setting");
    return text;
}

QString storeOnly(const Profile &profile, const Comparison &compare)
{
    // Goes through the map's settings, so a label that the profile holds but the map doesn't have
    // isn't counted.
    const auto stored = std::ranges::count_if(compare.map().settings, [&](const Setting &each) {
        return profile.settings.contains(each.label) &&
               compare.recall(each, profile) == Recall::Stored;
    });
    return counted(stored, "setting");
}

QString locationName(const AppModel &model, const QString &file)
{
    // Both folders go through standardPath, so they are compared in the same form. A file outside
    // the known locations gets the last part of its folder's path, such as "Mixes" for
    // /Users/Shared/Mixes.
    const QString folder = parentFolder(standardPath(file));
    for (const ProfileLocation &location : model.library.locations())
        if (standardPath(location.folder) == folder) return location.displayName();
    return folder.section('/', -1);
}

QString check(const AppModel &model, const StoredProfile &profile)
{
    // Comes first, so a profile without an integrity record is reported as not checked and
    // isAltered isn't asked about it.
    if (!profile.profile.integrity) return "Not checked (saved by an earlier version)";
    if (!model.library.isAltered(profile.file)) return "Unchanged since saved";
    return "Changed outside " + AppName(model.mac).display() + ", or damaged";
}

// The caller must have checked that the profile has a rig, since it is dereferenced at once.
QList<Fact> rigFacts(AppModel &model, const Profile &profile)
{
    const RigSnapshot &rig = *profile.rig;
    const QString thisRig = model.settings.rigID();
    const auto used =
        std::ranges::count_if(rig.plugins, [](const auto &plugin) { return !plugin.unused; });
    QList<Fact> rows{{"Saved on", rig.name + (rig.id == thisRig ? " (this rig)" : "")},
                     {"Plug-ins", QString::number(used)},
                     {"macOS", rig.macOS}};
    // The "Here" row appears only when OtherRig gives a result. Counts of zero are left out: 2
    // missing and 1 older read "2 missing, 1 older", and none of either reads "All of its
    // plug-ins".
    if (const auto other = OtherRig::of(profile, thisRig, model.rigs.thisRig())) {
        QStringList differing;
        if (const auto missing = other->difference.missing.size())
            differing << QString::number(missing) + " missing";
        if (const auto older = other->difference.older.size())
            differing << QString::number(older) + " older";
        rows << Fact{"Here",
                     differing.isEmpty() ? QString("All of its plug-ins") : differing.join(", ")};
    }
    return rows;
}

} // namespace

Group profileInfo(AppModel &model)
{
    Group column{.margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin},
                 .scrolls = true};
    const auto selected = model.library.selectedProfile();
    if (!selected) {
        column.parts << Line{.text = "No profile selected", .tone = Tone::Secondary};
        return column;
    }
    const Profile &profile = selected->profile;
    const bool room = sameIgnoringCase(profile.name, ProfilePlaces::roomName);
    const auto date = [&model](const QDateTime &date) { return dateAndTimeText(date, model.mac); };
    // Entries with a title alone start the groups. "Rig" has to stay last, because the rig's rows
    // are appended after it.
    QList<Fact> rows{
        {"Profile"},
        {"Name", profile.name},
        {"Marker", room ? "None - the Room Default loads without a marker"
                        : SessionFile::marker(profile.name)},
        {"Saved", date(selected->date())},
        {"Created", date(profile.created)},
        {"Captured with",
         profile.proToolsVersion ? "Pro Tools " + *profile.proToolsVersion : "Unknown"},
        {"Holds", holds(profile)},
        {"Store Only", room ? "None - the Room Default loads everything"
                            : storeOnly(profile, *model.prefs.compare())},
        {"File"},
        {"Location", locationName(model, selected->file)},
        {"File", selected->file.section('/', -1)},
        {"Check", check(model, *selected)},
        {"Rig"},
    };
    if (profile.rig) rows << rigFacts(model, profile);
    column.parts << Part(facts(rows), "facts");
    if (!profile.rig)
        column.parts << Line{.text = "Not recorded yet - added the next time this profile is "
                                     "updated from Pro Tools.",
                             .tone = Tone::Secondary,
                             .size = Theme::Text::Secondary};
    // Takes a copy of the path, so the button still shows this file if another profile is selected
    // before it is pressed.
    const Action reveal{.title = "Show in Finder", .run = [&model, file = selected->file] {
                            model.mac.workspace.reveal({file});
                        }};
    column.parts << row({reveal, Space{}});
    return column;
}
