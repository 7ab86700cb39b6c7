/*
 * Works out, when a table is made, what would be too slow to ask for later: each row's search
 * words and height, and what each rig lacks of the profiles' plug-ins. The rows come from the
 * comparison, the licences from licenceOf(). Pointers given out by rig() and licenceOf() lead into
 * the rigs themselves and last only as long as those.
 */
#include "KestovanApp/Model/Plugins/RigTable.h"

#include "KestovanKit/Base/TextRules.h"

static RigTable::Facts factsOf(const RigComparison::Row &row, const QList<RigInventory> &rigs)
{
    RigTable::Facts facts{
        RigTable::searchable(row.name + u'\n' + row.manufacturer.value_or(QString()))};
    for (const RigInventory &rig : rigs) {
        const auto cell = row.cells.constFind(rig.id);
        const UADBundle *licence = cell == row.cells.constEnd() ? nullptr : licenceOf(rig, *cell);
        // An issue adds a line, and a licence adds one to linesWithUAD only. If one rig has an
        // issue and another a licence, both maxima are 2, as no single cell has all three lines.
        const int lines = row.issues.contains(rig.id) ? 2 : 1;
        facts.lines = std::max(facts.lines, lines);
        facts.linesWithUAD = std::max(facts.linesWithUAD, lines + (licence ? 1 : 0));
        facts.unlicensed |= licence && movable(licence->licence);
    }
    return facts;
}

RigTable::RigTable(QList<RigInventory> rigs, const std::optional<QString> &reference,
                   QList<ProfileUse> profiles)
    : comparison(std::move(rigs), reference), profiles(std::move(profiles))
{
    // The arguments have been moved from, so the members are read through `this`. Facts must be
    // added in the rows' order, as they are found by place.
    facts.reserve(comparison.rows().size());
    for (const RigComparison::Row &row : comparison.rows())
        facts << factsOf(row, this->rigs());

    QList<QMap<QString, QString>> used;
    for (const ProfileUse &profile : this->profiles)
        used << profile.plugins;
    for (const RigInventory &rig : this->rigs()) {
        // One entry for each profile, in the order of `used`, so `i` finds the profile's name. An
        // empty entry means that nothing is missing.
        const auto missing = RigComparison::missingProfilePlugins(used, rig);
        for (qsizetype i = 0; i < missing.size(); ++i)
            if (!missing[i].isEmpty()) lacks << Lack{rig.id, this->profiles[i].profile, missing[i]};
    }
}

const RigInventory *RigTable::rig(const QString &id) const
{
    for (const RigInventory &rig : rigs())
        if (rig.id == id) return &rig;
    return nullptr;
}

QString RigTable::searchable(const QString &text)
{
    return textKey(text.toLower());
}

const UADBundle *licenceOf(const RigInventory &rig, const RigPlugin &plugin)
{
    if (!rig.uad) return nullptr;
    const auto found = rig.uad->bundles.constFind(plugin.file);
    return found == rig.uad->bundles.constEnd() ? nullptr : &*found;
}
