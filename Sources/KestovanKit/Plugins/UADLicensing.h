#pragma once

#include "KestovanKit/Plugins/RigInventory.h"
#include "KestovanKit/Plugins/UAConnectLog.h"
#include "KestovanKit/Plugins/UADCatalog.h"
#include "KestovanKit/Plugins/UADProfile.h"

// Decides which of Universal Audio's plug-ins a Mac may use.
namespace UADLicensing {

inline QString authFolder(const Places &places)
{
    return places.preferences() + "/Universal Audio/.uadauth";
}
// When an authorisation last changed, which the names of UA's files tell.
std::optional<QDateTime> authChanged(const FileOps &files, const QString &folder);

// Whether the status of a product is a refusal.
bool notAuthorized(const QString &status);

// The verdicts by the plug-ins' `file`; none for what isn't Universal Audio's.
QMap<QString, UADBundle> evaluate(const QList<RigPlugin> &plugins,
                                  const QMap<QString, QString> &products,
                                  const UAConnectLog::Events &log, const QStringList &keep,
                                  const UADCatalog &catalog);
// Nothing for a rig without such plug-ins and without a profile.
std::optional<UADState> state(const RigInventory &rig, const std::optional<UADProfile> &profile,
                              const QStringList &keep, const UADCatalog &catalog,
                              const UAConnectLog::Events &log,
                              const std::optional<QDateTime> &authChanged);

} // namespace UADLicensing
