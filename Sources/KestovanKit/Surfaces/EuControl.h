#pragma once

#include "KestovanKit/Surfaces/EuControlSettings.h"
#include "Mac/FileOps.h"
#include "Mac/Places.h"
#include "Mac/Workspace.h"

// EuControl connects control surfaces to this Mac. It writes its files when it quits, so nobody
// else may write them while it runs.
namespace EuControl {

inline const QString bundleId = QStringLiteral("com.Euphonix.EuControl");

struct Paths {
    QString configuration;
    QString softKeys, knobMaps; // folders

    static Paths standard(const Places &places);
    bool operator==(const Paths &) const = default;
};

bool isInstalled(const Workspace &workspace);
QList<RunningApp> running(const Workspace &workspace);
bool isRunning(const Workspace &workspace);

// Nothing when there is nothing at all. Throws Failure when something is there that can't be read
// now: taken for missing, it would be lost from a profile.
std::optional<EuControlSettings> read(const FileOps &files, const Paths &paths);

} // namespace EuControl
