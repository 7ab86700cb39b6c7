/*
 * Stores the imported profile and the kept bundles as one JSON record in the support folder.
 * Reading falls back to an empty record, while changing reads, edits and swaps in the whole file.
 */
#include "KestovanApp/Model/Plugins/UADSaved.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/UADCatalog.h"

static QString pathOf(const AnyThread &mac)
{
    return AppName(mac).supportFolder() + "/UAD.json";
}

UADSaved UADSaved::read(const AnyThread &mac)
{
    try {
        return Readable::record<UADSaved>(mac.files, pathOf(mac)).value_or(UADSaved());
    } catch (const FileError &) {
        return {};
    }
}

void UADSaved::change(const AnyThread &mac, const SafeWriter &writer,
                      const std::function<void(UADSaved &)> &change)
{
    const QString path = pathOf(mac);
    // A read that fails throws here, before anything is written. Only a file that is there but
    // yields no record is backed up and replaced.
    auto saved = Readable::record<UADSaved>(mac.files, path);
    mac.files.makePath(parentFolder(path));
    if (!saved && mac.files.exists(path)) writer.backup(path, "couldn't be read");
    if (!saved) saved.emplace();
    change(*saved);
    writer.swapIn(path, encode(*saved));
}

std::optional<UADProfile> UADSaved::datedProfile() const
{
    auto dated = profile;
    if (dated && !dated->date) dated->date = sourceModified;
    return dated;
}

bool UADSaved::isEnabled(Mac &mac)
{
    // A stored choice that isn't a boolean counts as off.
    if (const auto chosen = mac.defaults.value("uadEnabled"))
        return chosen->as<bool>().value_or(false);
    return mac.files.exists(UADCatalog::folder);
}
