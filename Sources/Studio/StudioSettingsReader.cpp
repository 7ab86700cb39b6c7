#include "Studio/StudioSettingsReader.h"

#include "Mac/Plist.h"

void StudioSettingsReader::read()
{
    m_taken.clear();
    for (const QString &path : m_defaults.stored())
        if (const auto plist = parsePlist(m_files.read(path)))
            m_taken.insert(path, plist->as<Value::Dictionary>().value_or(Value::Dictionary()));
    ++reads;
}

std::optional<Value> StudioSettingsReader::value(const QString &key, const QString &domain,
                                                 Defaults::Host host) const
{
    const Value::Dictionary held = m_taken.value(m_defaults.path(domain, host));
    const auto found = held.constFind(key);
    return found == held.constEnd() ? std::nullopt : std::optional(*found);
}
