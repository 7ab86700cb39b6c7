#pragma once

#include "KestovanApp/Model/Preferences/Comparison.h"

// Makes profiles of what Pro Tools and this Mac hold. Pure functions.
namespace ProfileBuilder {

struct Facts {
    std::shared_ptr<const PrefsSnapshot> prefs; // with a file
    std::optional<EuControlSettings> eucon;     // nothing when it isn't there
    std::optional<RigSnapshot> rig;
    QDateTime now; // whole seconds
};
// Without live settings; those that can't be trusted here are left out.
Profile capture(const QString &name, const Facts &facts);

// With what the fresh one has. `only`: these settings, or parts of EuControl's. A text that can't
// be read now is kept.
Profile updating(const Profile &profile, const Profile &fresh,
                 const std::optional<QSet<QString>> &only,
                 const QMap<QString, QString> &unreadableFiles);
// The old ones with those parts of the fresh ones.
EuControlSettings withParts(const std::optional<EuControlSettings> &old,
                            const EuControlSettings &fresh, const QSet<QString> &parts);
// The fresh one, with what no capture holds: windows, layouts, knob maps, the date it was made.
Profile replacing(const Profile &old, const Profile &fresh,
                  const QMap<QString, QString> &unreadableFiles);

// The live section: what Pro Tools tells, else what was saved; the Mac's settings as they are, with
// those of devices that aren't plugged in now carried over.
QMap<QString, QString> liveValues(const std::optional<QMap<QString, QString>> &saved,
                                  const std::optional<QMap<QString, QString>> &proTools,
                                  const QMap<QString, QString> &mac);

} // namespace ProfileBuilder
