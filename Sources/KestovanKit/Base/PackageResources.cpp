/*
 * Tries fixed folders inside the running application in turn; the overload with an extension
 * accepts only a file, and reading builds on that one and turns a miss into an error.
 */
#include "KestovanKit/Base/PackageResources.h"

#include "KestovanKit/Base/PrefsError.h"

std::optional<QString> PackageResources::path(const AnyThread &mac, const QString &name)
{
    const QString resources = mac.application.bundle() + "/Contents/Resources/";
    const QString own = resources + "Kestovan_KestovanKit.bundle/";
    // The first hit wins, so an entry in the package's own bundle hides one of the same name
    // directly in Resources.
    for (const QString &folder : {own, own + "Contents/Resources/", resources}) {
        const QString path = folder + name;
        if (mac.files.target(path)) return path;
    }
    return {};
}

std::optional<QString> PackageResources::path(const AnyThread &mac, const QString &name,
                                              const QString &extension)
{
    const auto found = path(mac, name + u'.' + extension);
    // When the first hit is a folder of that name, the result is nothing: later folders aren't
    // tried.
    return found && mac.files.target(*found)->isFile() ? found : std::nullopt;
}

QByteArray PackageResources::read(const AnyThread &mac, const QString &name,
                                  const QString &extension)
{
    const auto found = path(mac, name, extension);
    if (!found)
        throw PrefsError::io(name + u'.' + extension + " is missing from the package resources");
    return mac.files.read(*found);
}
