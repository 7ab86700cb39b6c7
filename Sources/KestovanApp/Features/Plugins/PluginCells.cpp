/*
 * Turns one row of the rig comparison into table cells. The name, maker and type cells depend on
 * the row alone, while the rig cell looks up that rig's plug-in and issues in the row and stacks
 * up to three lines: the version, the issues and the UAD licence. The cell's help spells out in
 * full what those lines shorten. Nothing is stored here, so equal input gives equal cells.
 */
#include "KestovanApp/Features/Plugins/PluginCells.h"

using Issue = RigComparison::Issue;

namespace {

// Needs at least one issue, since the first one sets the tone of the whole line; onRig() checks
// for that. An Older issue followed by an IntelOnly one reads "older · Intel only" in the
// Attention tone, not in Danger.
Line issuesLine(const QList<Issue> &issues)
{
    const auto shown = [](Issue::Kind kind) -> std::pair<QString, Tone> {
        switch (kind) {
        case Issue::Kind::Older:
            return {"older", Tone::Attention};
        case Issue::Kind::Newer:
            return {"newer", Tone::Accent};
        case Issue::Kind::Missing:
            return {"missing", Tone::Danger};
        case Issue::Kind::NotOnReference:
            return {"not on reference", Tone::Accent};
        case Issue::Kind::VersionsDiffer:
            return {"versions differ", Tone::Attention};
        case Issue::Kind::UnusedHere:
            return {"in Unused", Tone::Accent};
        case Issue::Kind::IntelOnly:
            return {"Intel only", Tone::Danger};
        case Issue::Kind::NotScanned:
            return {"not scanned", Tone::Attention};
        }
        // The switch has no default, so a compiler that warns about unhandled enumerators can
        // point out a new kind. Any other value ends here with no label.
        return {};
    };
    QStringList labels;
    for (const Issue &issue : issues)
        labels << shown(issue.kind).first;
    return {labels.join(" · "), shown(issues.first().kind).second};
}

// A null plug-in means the rig doesn't have it, and the issues then follow on the same line,
// separated by commas. For an installed one each issue gets a line of its own below the file and
// architectures.
QString helpOf(const RigPlugin *plugin, const QList<Issue> &issues)
{
    QStringList labels;
    for (const Issue &issue : issues)
        labels << issue.label();
    if (!plugin)
        return "Not installed" + (labels.isEmpty() ? QString() : " - " + labels.join(", "));
    QString help = plugin->name + ' ' + plugin->versionLabel() + " - " + plugin->file;
    if (!plugin->archs.isEmpty()) help += " (" + plugin->archs.join(", ") + ')';
    if (plugin->otherVersions)
        help += "\nAlso in older Waves folders: " + plugin->otherVersions->join(", ");
    if (!labels.isEmpty()) help += '\n' + labels.join('\n');
    return help;
}

} // namespace

Cell PluginCells::name(const RigComparison::Row &row)
{
    return {.lines = {{row.name}}};
}

Cell PluginCells::maker(const RigComparison::Row &row)
{
    return {.lines = {{row.manufacturer.value_or("—"),
                       row.manufacturer ? Tone::Secondary : Tone::Faint}}};
}

Cell PluginCells::type(const RigComparison::Row &row)
{
    const bool waves = row.kind == RigPlugin::Kind::Waves;
    return {.lines = {{waves ? "Waves" : "AAX", Tone::Secondary}},
            .help =
                waves ? "A Waves plug-in (loads through the WaveShell)" : "An AAX plug-in bundle"};
}

Cell PluginCells::onRig(const RigComparison::Row &row, const RigInventory &rig, bool withUAD)
{
    // The pointer leads into the row's own container and is used only within this call, so the
    // plug-in isn't copied. A rig without an entry gives null here and an empty list of issues
    // below.
    const auto found = row.cells.constFind(rig.id);
    const RigPlugin *plugin = found == row.cells.constEnd() ? nullptr : &*found;
    const QList<Issue> issues = row.issues.value(rig.id);
    // A dash means not installed and "?" installed with neither version nor build known. Plug-ins
    // in Unused are toned down like absent ones, and the capsule tells them apart.
    Cell cell{.lines = {{plugin ? plugin->versionOrBuild().value_or("?") : "—",
                         plugin && !plugin->unused ? Tone::Normal : Tone::Secondary}},
              .help = helpOf(plugin, issues)};
    if (plugin && plugin->unused) cell.capsules << "Unused";
    if (!issues.isEmpty()) cell.lines << issuesLine(issues);
    // Stays null without UAD, without a plug-in or when no licence entry is found, and the cell
    // then gets no licence line.
    const UADBundle *licence = withUAD && plugin ? licenceOf(rig, *plugin) : nullptr;
    if (licence) {
        const Tone tone = licensed(licence->licence)  ? Tone::Good
                          : movable(licence->licence) ? Tone::Danger
                                                      : Tone::Secondary;
        cell.lines << Line{label(licence->licence), tone};
        cell.help += '\n' + uadHelp(*licence);
    }
    return cell;
}

// The fallbacks apply only when there is no detail at all: OtherStatus then shows "?" and
// NotAuthorized shows "not authorized".
QString PluginCells::uadHelp(const UADBundle &bundle)
{
    switch (bundle.licence) {
    case UADLicence::Authorized:
        return "Authorized in the UAD System Profile (UAD-2) - its product is owned";
    case UADLicence::NativeActivated:
        return "UA Connect's log shows a native activation for it on this Mac";
    case UADLicence::OwnedDownload:
        return "UA Connect downloaded it from your own plug-ins list";
    case UADLicence::Keep:
        return "You marked it Keep";
    case UADLicence::OtherStatus:
        return "UAD System Profile: " + bundle.detail.value_or("?") + " - left alone";
    case UADLicence::NotAuthorized:
        return "UAD System Profile: " + bundle.detail.value_or("not authorized");
    case UADLicence::NoLicenceFound:
        return "Native: no licence in the UAD System Profile or UA Connect's log. An activation "
               "from before UA Connect's log began can't be seen - mark it Keep if it's yours.";
    case UADLicence::Unknown:
        return "No UAD System Profile yet, or its product isn't in UAD's list - left alone";
    }
    return {};
}
