/*
 * Builds one entry for each plug-in bundle from the cache folder. Text files are read line by line
 * through EntryReader, which gathers names and ids; files that end in "ignore" then add bundles
 * that no text file gave. Both kinds meet under the same sort of key, made by textKey.
 */
#include "KestovanKit/Plugins/CacheEntry.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/AaxCache.h"

using namespace PluginCatalog;

namespace {

class EntryReader {
public:
    void take(QStringView key, QStringView value)
    {
        if (key == u"fileName")
            bundle = value.toString();
        else if (key == u"name")
            takeFirst(entry.name, value);
        else if (key == u"manufacturerID")
            m_maker = fourCharacterCode(value);
        else if (key == u"productID")
            m_product = fourCharacterCode(value);
        else if (key == u"plugInID")
            takeId(fourCharacterCode(value));
        else if (key == u"MfgName")
            takeFirst(entry.manufacturer, value);
    }

    std::optional<QString> bundle;
    PluginInventory::CacheEntry entry;

private:
    static void takeFirst(std::optional<QString> &member, QStringView value)
    {
        // The first value that isn't empty stays, whatever later lines say.
        if (!member && !value.isEmpty()) member = value.toString();
    }
    void takeId(const std::optional<QString> &code)
    {
        // Depends on the order of lines: maker and product must come before the plug-in's id. They
        // stay in force for further ids until replaced, and a code that isn't valid clears its
        // member, so ids after it are dropped.
        if (m_maker && m_product && code) entry.ids << pluginId(*m_maker, *m_product, *code);
    }
    std::optional<QString> m_maker, m_product;
};

} // namespace

QMap<QString, PluginInventory::CacheEntry> PluginInventory::readCache(const FileOps &files,
                                                                      const QString &folder)
{
    QMap<QString, CacheEntry> entries;
    const QStringList names = Readable::namesUnlessMissing(files, folder, FileOps::Hidden::Show);
    for (const QString &name : names) {
        if (pathExtension(name) != u"txt") continue;
        EntryReader reader;
        const auto take = [&](QStringView key, QStringView value) { reader.take(key, value); };
        if (!cacheLines(files, folder + u'/' + name, take)) continue;
        // Used when no line named the bundle. "Reverb.aaxplugin_pluginrunner.txt" gives
        // "Reverb.aaxplugin"; a name without that part is taken whole.
        const QString named = name.left(name.indexOf(u"_pluginrunner"));
        entries.insert(textKey(reader.bundle.value_or(named)), reader.entry);
    }
    for (const QString &name : names) {
        if (pathExtension(name) != u"ignore") continue;
        const QString key = textKey(withoutExtension(name));
        // Text files went first because they tell more; this keeps their entry.
        if (entries.contains(key)) continue;
        const bool waves = key.startsWith(u"WaveShell");
        entries.insert(key, {{}, waves ? std::optional<QString>("Waves") : std::nullopt, {}});
    }
    return entries;
}
