#pragma once

#include "KestovanKit/Plugins/RigInventory.h"

#include <QHash>

// A rig's plug-ins by key; of several with one key the first counts. The list must outlive it.
class PluginIndex {
public:
    explicit PluginIndex(const QList<RigPlugin> &plugins);
    // Nothing when the rig doesn't have it.
    const RigPlugin *find(const QString &key) const;

private:
    QHash<QString, const RigPlugin *> m_plugins;
};
