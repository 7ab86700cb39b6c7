/*
 * Keeps each domain's settings in memory under the path of its property list. entries reads the
 * file on first use and hands out a reference into that cache, which value looks in and set
 * changes. set then writes the whole domain at once through synchronize; if that fails, the change
 * stays in memory and the path stays in m_unsaved for a later synchronize.
 */
#include "Studio/StudioDefaults.h"

#include "Mac/Plist.h"

StudioDefaults::StudioDefaults(StudioFiles &files, QString preferences)
    : m_files(files), m_folder(std::move(preferences))
{
}

QString StudioDefaults::path(const QString &domain, Host host) const
{
    // With host This, domain global becomes m_folder/ByHost/.GlobalPreferences.plist.
    const QString name = domain == own      ? ownDomain
                         : domain == global ? ".GlobalPreferences"
                                            : domain;
    return m_folder + (host == Host::This ? "/ByHost/" : "/") + name + ".plist";
}

QStringList StudioDefaults::stored() const
{
    QStringList paths;
    for (const QString &folder : {m_folder, m_folder + "/ByHost"})
        if (m_files.exists(folder))
            for (const QString &name : m_files.list(folder, FileOps::Hidden::Show))
                if (name.endsWith(".plist")) paths << folder + u'/' + name;
    return paths;
}

StudioDefaults::Entries &StudioDefaults::entries(const QString &domain, Host host) const
{
    const QString at = path(domain, host);
    const auto known = m_domains.find(at);
    if (known != m_domains.end()) return *known;
    Entries read;
    try {
        const auto plist = parsePlist(m_files.read(at));
        if (plist) read = plist->as<Entries>().value_or(Entries());
    } catch (const FileError &) {
        // Nothing was set there yet.
    }
    // An absent or unreadable file is kept as an empty domain, and the file isn't read again
    // afterwards.
    return *m_domains.insert(at, read);
}

std::optional<Value> StudioDefaults::value(const QString &key, const QString &domain,
                                           Host host) const
{
    const Entries &held = entries(domain, host);
    const auto found = held.constFind(key);
    return found == held.constEnd() ? std::nullopt : std::optional(*found);
}

void StudioDefaults::set(const QString &key, std::optional<Value> value, const QString &domain,
                         Host host)
{
    Entries &held = entries(domain, host);
    if (value)
        held.insert(key, *value);
    else
        held.remove(key);
    m_unsaved.insert(path(domain, host));
    synchronize(domain, host);
}

bool StudioDefaults::synchronize(const QString &domain, Host host)
{
    const QString at = path(domain, host);
    // Nothing left to write counts as success, and the file isn't touched.
    if (!m_unsaved.contains(at)) return true;
    try {
        m_files.keep(at, writePlist(entries(domain, host), PlistForm::Binary));
        m_unsaved.remove(at);
        return true;
    } catch (const FileError &) {
        return false;
    }
}
