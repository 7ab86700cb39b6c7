#include "KestovanKit/Base/PackageResources.h"

#include "KestovanKit/Base/PrefsError.h"

std::optional<QString> PackageResources::path(const AnyThread &mac, const QString &name,
                                              const QString &extension)
{
    const QString resources = mac.application.bundle() + "/Contents/Resources/";
    const QString own = resources + "Kestovan_KestovanKit.bundle/";
    for (const QString &folder : {own, own + "Contents/Resources/", resources}) {
        const QString path = folder + name + u'.' + extension;
        const auto found = mac.files.target(path);
        if (found && found->isFile()) return path;
    }
    return {};
}

QByteArray PackageResources::read(const AnyThread &mac, const QString &name,
                                  const QString &extension)
{
    const auto found = path(mac, name, extension);
    if (!found)
        throw PrefsError::io(name + u'.' + extension + " is missing from the package resources");
    return mac.files.read(*found);
}
