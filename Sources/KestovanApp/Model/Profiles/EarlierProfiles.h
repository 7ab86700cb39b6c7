#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "Mac/Mac.h"

// Profiles from earlier versions of the program. Each step passes over what it can't do, and finds
// it again at the next start. Any thread.
namespace EarlierProfiles {

// The file under its name with the current extension, backed up before; nothing: it keeps its own.
std::optional<QString> renamed(const AnyThread &mac, const SafeWriter &writer, const QString &file);
// All in these folders that are profiles. How many were renamed.
int renameAll(const AnyThread &mac, const SafeWriter &writer, const QStringList &folders);
// Out of the support folder, where they once lay.
void moveOld(const AnyThread &mac, const SafeWriter &writer, const QString &rigFolder);

} // namespace EarlierProfiles
