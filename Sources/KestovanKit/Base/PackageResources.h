#pragma once

#include "Mac/Mac.h"

// The resource files that come with the application.
namespace PackageResources {

// Where a file or folder lies inside the running application: "Help", "Help/start.html". Nothing
// when it isn't there.
std::optional<QString> path(const AnyThread &mac, const QString &name);
// The same of a file.
std::optional<QString> path(const AnyThread &mac, const QString &name, const QString &extension);
// Its bytes. Throws PrefsError "NAME is missing from the package resources", or FileError.
QByteArray read(const AnyThread &mac, const QString &name, const QString &extension);

} // namespace PackageResources
