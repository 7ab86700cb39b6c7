#include "KestovanKit/Plugins/CacheEntry.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/AaxCache.h"

using namespace PluginCatalog;

namespace {

class EntryReader {
public:
    void take(const QString &line)
    {
        if (const auto file = cacheValue(line, QLatin1StringView("fileName:")))
            bundle = file;
        else if (const auto name = cacheValue(line, QLatin1StringView("name:")))
            takeFirst(entry.name, *name);
        else if (const auto code = cacheValue(line, QLatin1StringView("manufacturerID:")))
            m_maker = fourCharacterCode(*code);
        else if (const auto code = cacheValue(line, QLatin1StringView("productID:")))
            m_product = fourCharacterCode(*code);
        else if (const auto code = cacheValue(line, QLatin1StringView("plugInID:")))
            takeId(fourCharacterCode(*code));
        else if (const auto maker = cacheValue(line, QLatin1StringView("MfgName:")))
            takeFirst(entry.manufacturer, *maker);
    }

    std::optional<QString> bundle;
    PluginInventory::CacheEntry entry;

private:
    static void takeFirst(std::optional<QString> &member, const QString &value)
    {
        if (!member && !value.isEmpty()) member = value;
    }
    void takeId(const std::optional<QString> &code)
    {
        if (m_maker && m_product && code) entry.ids << pluginId(*m_maker, *m_product, *code);
    }
    std::optional<QString> m_maker, m_product;
};

} // namespace

QMap<QString, PluginInventory::CacheEntry> PluginInventory::readCache(const FileOps &files,
                                                                      const QString &folder)
{
    QMap<QString, CacheEntry> entries;
    const QStringList names = Readable::names(files, folder, FileOps::Hidden::Show);
    for (const QString &name : names) {
        if (pathExtension(name) != u"txt") continue;
        const auto lines = cacheLines(files, folder + u'/' + name);
        if (!lines) continue;
        EntryReader reader;
        for (const QString &line : *lines)
            reader.take(trimBlanks(line));
        const QString named = name.left(name.indexOf(u"_pluginrunner"));
        entries.insert(textKey(reader.bundle.value_or(named)), reader.entry);
    }
    for (const QString &name : names) {
        if (pathExtension(name) != u"ignore") continue;
        const QString key = textKey(withoutExtension(name));
        if (entries.contains(key)) continue;
        const bool waves = key.startsWith(u"WaveShell");
        entries.insert(key, {{}, waves ? std::optional<QString>("Waves") : std::nullopt, {}});
    }
    return entries;
}
