/*
 * Lists what a preferences folder holds, in the order to show it, and backs up and trashes the
 * paths it is given, one at a time. A Failure with one item is noted and doesn't stop the rest.
 */
#include "KestovanApp/Model/Preferences/TrashService.h"

#include "KestovanKit/Base/TextRules.h"

QStringList TrashService::candidates(const FileOps &files, const QString &folder)
{
    QStringList names;
    try {
        names = files.list(folder);
    } catch (const FileError &) {
        return {};
    }
    const FinderOrder order;
    std::stable_sort(names.begin(), names.end(), [&](const QString &a, const QString &b) {
        const QString first = "Pro Tools Prefs";
        // When exactly one of the two has that name, it goes first; otherwise the Finder's order
        // decides.
        if ((a == first) != (b == first)) return a == first;
        return order(a, b);
    });
    for (QString &name : names)
        name = folder + u'/' + name;
    return names;
}

TrashService::Result TrashService::trash(Mac &mac, SafeWriter &writer, const QStringList &items,
                                         const QString &backupLabel)
{
    Result result;
    for (const QString &item : items) {
        const QString name = lastComponent(item);
        if (!mac.files.exists(item)) continue;
        try {
            // The backup comes first: if it throws, the item is never moved.
            writer.backup(item, backupLabel);
            mac.files.trash(item);
            result.trashed << name;
        } catch (const Failure &failure) {
            result.failed << name + ": " + failure.text();
        }
    }
    return result;
}
