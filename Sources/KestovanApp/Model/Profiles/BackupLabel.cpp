/*
 * Builds a backup's label from its file name, whose parts are separated by " · ": the first stands
 * for the date, the rest for the reason.
 */
#include "KestovanApp/Model/Profiles/BackupLabel.h"

#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Base/TextRules.h"

QString backupLabel(Mac &mac, const QString &backup)
{
    const QString separator = " · ";
    const QStringList parts = lastComponent(backup).split(separator);
    const auto date = SafeWriter::backupDate(backup, mac.clock.zone());
    // "X · unknown profile · before load" gives "before load"; a name without a separator gives
    // "backup".
    const QString reason = parts.size() > 1
                               ? parts.mid(1).join(separator).remove("unknown profile" + separator)
                               : "backup";
    // Without a readable date, the name's first part stands in as it is.
    const QString made = date ? dateAndTimeText(*date, mac) : parts.first();
    return made + separator + reason;
}
