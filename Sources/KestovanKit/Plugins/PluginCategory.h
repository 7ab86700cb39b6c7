#pragma once

#include <QStringList>

// What a plug-in is for, as bits that Pro Tools keeps.
namespace PluginCategory {

constexpr quint32 eq = 0x1;
constexpr quint32 dynamics = 0x2;
constexpr quint32 instrument = 0x800;

// In display order; "Other" for a plug-in without any known bit.
QStringList names(quint32 bits);
// The place of a name in that order.
int order(const QString &name);

} // namespace PluginCategory
