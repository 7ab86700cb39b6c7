#include "KestovanKit/Base/SwapIn.h"

#include "KestovanKit/Base/TextRules.h"

static const QString mark = QStringLiteral(".kestovan-");

// Its own, and what a crash left. Others may be in the middle of a save: only old ones go.
static void removeLeftovers(const AnyThread &mac, const QString &folder, const QString &own)
{
    try {
        for (const QString &name : mac.files.list(folder, FileOps::Hidden::Show)) {
            if (!name.startsWith(u'.') || !name.contains(mark)) continue;
            const auto left = mac.files.info(folder + u'/' + name);
            if (!left || !left->isFile()) continue;
            // By its name: what gave way keeps its own, old date.
            const qint64 made = name.section(mark, -1).section(u'-', 0, 0).toLongLong();
            if (name == own)
                mac.files.remove(folder + u'/' + name);
            else if (made < mac.clock.now().toSecsSinceEpoch() - 24 * 60 * 60)
                mac.files.trash(folder + u'/' + name); // it may be somebody's work
        }
    } catch (const FileError &) {
        // They do no harm, and the next write tries again.
    }
}

SwapIn::SwapIn(const AnyThread &mac, QString path, QByteArray bytes)
    : m_mac(mac), m_path(std::move(path)), m_bytes(std::move(bytes))
{
    const QString ending =
        mark + QString::number(mac.clock.now().toSecsSinceEpoch()) + u'-' + mac.system.uuid();
    const QString name = fittingUtf8(lastComponent(m_path), longestFileName - 1 - ending.size());
    // What a link points at may lie on another drive.
    m_isThere = mac.files.exists(m_path);
    m_folder = parentFolder(m_isThere ? mac.files.resolved(m_path) : m_path);
    m_beside = m_folder + "/." + name + ending;
    try {
        mac.files.create(m_beside, m_bytes);
    } catch (const FileError &error) {
        throw plain(error);
    }
}

// A person knows nothing of the file beside it.
FileError SwapIn::plain(const FileError &error) const
{
    QString reason = error.text();
    return {error.kind, reason.replace(lastComponent(m_beside), lastComponent(m_path))};
}

SwapIn::~SwapIn()
{
    QString own = lastComponent(m_beside);
    try {
        if (m_expected && !m_mac.files.holds(m_beside, *m_expected))
            own.clear(); // somebody's work
        else if (m_mac.files.exists(m_beside))
            m_mac.files.remove(m_beside);
    } catch (const FileError &) {
        if (m_expected) own.clear();
    }
    removeLeftovers(m_mac, m_folder, own);
}

bool SwapIn::readsBack() const
{
    try {
        return m_mac.files.holds(m_beside, m_bytes);
    } catch (const FileError &error) {
        throw plain(error);
    }
}

void SwapIn::replace()
{
    if (m_isThere)
        m_mac.files.replaceItem(m_path, m_beside);
    else
        m_mac.files.move(m_beside, m_path);
}

bool SwapIn::replaceOnly(const std::optional<QByteArray> &before)
{
    FileOps &files = m_mac.files;
    if (m_isThere != before.has_value()) return false;
    if (!before) {
        try {
            files.move(m_beside, m_path);
            return true;
        } catch (const FileError &error) {
            if (error.kind == FileError::Kind::Exists) return false;
            throw;
        }
    }
    // No disk compares and replaces in one step, but it tells what gave way: that goes back when it
    // isn't what was expected, and so does what others save in the meantime.
    QByteArray given = m_bytes, expected = *before;
    files.replaceItem(m_path, m_beside);
    m_expected = before;
    try {
        while (!files.holds(m_beside, expected)) {
            const QByteArray found = files.read(m_beside);
            files.replaceItem(m_path, m_beside);
            expected = std::exchange(given, found);
        }
    } catch (const FileError &error) {
        if (given == m_bytes) { // what gave way may be anybody's
            files.replaceItem(m_path, m_beside);
            m_expected = m_bytes; // others may have saved on top of it
        }
        throw plain(error);
    }
    m_expected.reset();
    return given == m_bytes;
}

void swapIn(const AnyThread &mac, const QString &path, const QByteArray &bytes)
{
    SwapIn(mac, path, bytes).replace();
}
