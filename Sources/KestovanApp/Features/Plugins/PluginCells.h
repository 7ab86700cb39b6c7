#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/Plugins/RigTable.h"

// How the table shows one plug-in on one rig.
namespace PluginCells {

Cell name(const RigComparison::Row &row);
Cell maker(const RigComparison::Row &row);
Cell type(const RigComparison::Row &row);
Cell onRig(const RigComparison::Row &row, const RigInventory &rig, bool withUAD);

// What a licence's state means.
QString uadHelp(const UADBundle &licence);

} // namespace PluginCells
