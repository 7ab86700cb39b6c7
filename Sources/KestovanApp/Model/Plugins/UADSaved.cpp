#include "KestovanApp/Model/Plugins/UADSaved.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/UADCatalog.h"

static constexpr qint64 largestFile = 16 << 20;

static QString pathOf(const AnyThread &mac)
{
    return AppName(mac).supportFolder() + "/UAD.json";
}

static std::optional<UADSaved> stored(const AnyThread &mac)
{
    try {
        return decode<UADSaved>(mac.files.read(pathOf(mac), largestFile));
    } catch (const Failure &) {
        return {};
    }
}

UADSaved UADSaved::read(const AnyThread &mac)
{
    return stored(mac).value_or(UADSaved());
}

void UADSaved::save(const AnyThread &mac, SafeWriter &writer) const
{
    const QString path = pathOf(mac);
    mac.files.makePath(parentFolder(path));
    if (mac.files.exists(path) && !stored(mac)) writer.backup(path, "couldn't be read");
    writer.swapIn(path, encode(*this));
}

std::optional<UADProfile> UADSaved::datedProfile() const
{
    auto dated = profile;
    if (dated && !dated->date) dated->date = sourceModified;
    return dated;
}

bool UADSaved::isEnabled(Mac &mac)
{
    if (const auto chosen = mac.defaults.value("uadEnabled"))
        return chosen->as<bool>().value_or(false);
    return mac.files.exists(UADCatalog::folder);
}
