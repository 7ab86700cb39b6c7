/*
 * Writes a comparison as plain text: a line for each rig, then a block for each row with issues,
 * in name order. The text ends with a line break.
 */
#include "KestovanKit/Plugins/RigComparison.h"

#include "KestovanKit/Base/DateText.h"

static QString cellText(const RigComparison::Row &row, const QString &rig)
{
    const auto cell = row.cells.constFind(rig);
    if (cell == row.cells.constEnd()) return "-";
    return cell->versionLabel() + (cell->unused ? " (Unused)" : "");
}

QString RigComparison::report(const Clock &clock, const QLocale &locale) const
{
    QStringList lines{"Plug-in differences - " + dateAndTimeText(clock.local(), locale)};
    // Without a reference no id matches, so no rig is marked. Update times are shown in the
    // clock's zone.
    for (const RigInventory &rig : m_rigs)
        lines << "  " + rig.name + (rig.id == m_reference ? " (reference)" : "") + ": Pro Tools " +
                     rig.proTools.value_or("?") + ", macOS " + rig.macOS + ", " +
                     QString::number(rig.plugins.size()) + " plug-ins, updated " +
                     dateAndTimeText(rig.updated.toTimeZone(clock.zone()), locale);
    lines << "";
    const QList<Row> rows = differences();
    for (const Row &row : rows) {
        lines << row.name + (row.manufacturer ? " - " + *row.manufacturer : QString());
        // Rigs without an issue are listed too, so that versions can be compared: "Studio B: 1.0 -
        // older (1.0, reference 2.0)" stands beside the reference's "2.0".
        for (const RigInventory &rig : m_rigs) {
            QStringList labels;
            for (const Issue &issue : row.issues.value(rig.id))
                labels << issue.label();
            lines << "    " + rig.name + ": " + cellText(row, rig.id) +
                         (labels.isEmpty() ? QString() : " - " + labels.join(", "));
        }
    }
    if (rows.isEmpty()) lines << "No differences.";
    return lines.join(u'\n') + u'\n';
}
