#pragma once

#include "KestovanKit/Plugins/RigSnapshot.h"

class RigComparison {
public:
    // What the rig that a profile was saved on had in use, and this one hasn't.
    struct ProfileRigDifference {
        struct Older {
            RigSnapshot::Plugin plugin;
            QString have; // this rig's version
            bool operator==(const Older &) const = default;
        };
        QList<RigSnapshot::Plugin> missing;
        QList<Older> older;
        bool isEmpty() const { return missing.isEmpty() && older.isEmpty(); }
        bool operator==(const ProfileRigDifference &) const = default;
    };
    static ProfileRigDifference difference(const RigSnapshot &from, const RigInventory &to);
};
