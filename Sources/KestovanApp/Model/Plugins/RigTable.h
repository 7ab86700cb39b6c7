#pragma once

#include "KestovanKit/Plugins/RigComparison.h"

// Every rig's plug-ins side by side, with what a window asks of each row thousands of times. Made
// in the background, then shared and never changed.
struct RigTable {
    // What a rig lacks of the plug-ins that a profile uses.
    struct Lack {
        QString rig, profile;
        QStringList plugins;
        bool operator==(const Lack &) const = default;
    };
    struct ProfileUse {
        QString profile;
        QMap<QString, QString> plugins; // names by id
        bool operator==(const ProfileUse &) const = default;
    };
    struct Facts {
        QString words;                   // name and maker, to be searched
        bool unlicensed = false;         // a Universal Audio plug-in without a licence, on any rig
        int lines = 1, linesWithUAD = 1; // of its tallest cell
    };

    RigTable() = default;
    RigTable(QList<RigInventory> rigs, const std::optional<QString> &reference,
             QList<ProfileUse> profiles);

    RigComparison comparison{{}, {}};
    QList<ProfileUse> profiles;
    QList<Facts> facts; // by the rows' places
    QList<Lack> lacks;  // by rig, then by profile

    const QList<RigInventory> &rigs() const { return comparison.rigs(); }
    const RigInventory *rig(const QString &id) const;
    // The text as `words` has it.
    static QString searchable(const QString &text);
};

// What is known of a plug-in's licence on a rig; nothing for another maker's.
const UADBundle *licenceOf(const RigInventory &rig, const RigPlugin &plugin);
