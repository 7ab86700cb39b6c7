/*
 * Keeps a pointer to the first plug-in of each key; storing and finding both use `textKey`, so
 * they agree on spelling.
 */
#include "KestovanKit/Plugins/PluginIndex.h"

#include "KestovanKit/Base/TextRules.h"

PluginIndex::PluginIndex(const QList<RigPlugin> &plugins)
{
    m_plugins.reserve(plugins.size());
    for (const RigPlugin &plugin : plugins) {
        const RigPlugin *&entry = m_plugins[textKey(plugin.key)];
        if (!entry) entry = &plugin;
    }
}

const RigPlugin *PluginIndex::find(const QString &key) const
{
    return m_plugins.value(textKey(key));
}
