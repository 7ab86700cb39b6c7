/*
 * Lists the session templates below Pro Tools' folder and gives them titles for menus. The list is
 * kept for five seconds, and coming to the front makes it stale at once. Titles are told apart by
 * the list as last read, so files() has to be called before title().
 */
#include "KestovanKit/Sessions/SessionTemplates.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

// Links aren't followed, so this ends.
void collect(const FileOps &files, const QString &folder, QStringList &found)
{
    for (const QString &name : Readable::names(files, folder, FileOps::Hidden::Show)) {
        const QString path = folder + u'/' + name;
        if (pathExtension(name).toLower() == u"ptxt") found << path;
        if (const auto info = files.info(path); info && info->isFolder())
            collect(files, path, found);
    }
}

} // namespace

SessionTemplates::SessionTemplates(Mac &mac)
    : m_mac(mac), m_returning(mac.application.becameActive.subscribe([this] {
          // Forgotten before the property changes, because that may make views ask for the files
          // at once, and they would get the old list.
          m_looked.reset();
          m_returns = m_returns + 1;
      }))
{
}

QString SessionTemplates::folder() const
{
    return m_mac.places.documents() + "/Pro Tools/Session Templates";
}

QStringList SessionTemplates::files() const
{
    // Read only so that a binding which calls this depends on it and runs again when it changes.
    m_returns.value();
    const Clock::Duration now = m_mac.clock.steady();
    if (m_looked && now - *m_looked < std::chrono::seconds(5)) return m_files;
    m_looked = now;
    m_files.clear();
    collect(m_mac.files, folder(), m_files);
    const FinderOrder order;
    std::stable_sort(m_files.begin(), m_files.end(), [&](const QString &a, const QString &b) {
        return order(lastComponent(a), lastComponent(b));
    });
    return m_files;
}

QString SessionTemplates::title(const QString &file) const
{
    const QString name = fileTitle(file);
    const auto hasName = [&](const QString &other) { return sameText(fileTitle(other), name); };
    // Two files called Rock in the folders Film and Music become "Rock - Film" and "Rock - Music".
    return std::ranges::count_if(m_files, hasName) > 1
               ? name + " - " + lastComponent(parentFolder(file))
               : name;
}
