/*
 * Stands in for Pro Tools on the studio Mac, with its preferences held as bytes in memory, the
 * path of the open session, and whether that is unsaved or playing. Preferences enter memory from
 * the file in readFiles and go back to it in writePreferences. Opening a session first closes the
 * one that is open, which may ask the user and be cancelled. Changes of state end in tellChanged,
 * and m_lock guards the memory and the session path.
 */
#include "Mac/Studio/StudioProTools.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Mac/Studio/Studio.h"

#include <QFile>

using namespace std::chrono_literals;

StudioProTools::StudioProTools(Studio &studio)
    : StudioProgram(studio, ProTools::bundleId, "Pro Tools", 8s)
{
}

static QString preferencesFile(const Studio &studio)
{
    return studio.places.preferences() + "/Avid/Pro Tools/Pro Tools Prefs";
}

void StudioProTools::readFiles()
{
    const QString path = preferencesFile(m_studio);
    // Without newPreferences a missing file stays missing, and the memory is then set to empty
    // bytes.
    if (!m_studio.files.exists(path) && newPreferences) {
        m_studio.files.makePath(parentFolder(path));
        m_studio.files.create(path, newPreferences());
    }
    setMemory(m_studio.files.exists(path) ? m_studio.files.read(path) : QByteArray());
}

QCoro::Task<> StudioProTools::writePreferences()
{
    return writeInSteps(preferencesFile(m_studio), memoryBytes(), 700ms);
}

QByteArray StudioProTools::memoryBytes() const
{
    const QMutexLocker locked(&m_lock);
    return m_memory;
}

void StudioProTools::setMemory(const QByteArray &bytes)
{
    {
        // The inner block gives up the lock before tellChanged, so that whoever is told can call
        // memoryBytes without waiting on it.
        const QMutexLocker locked(&m_lock);
        m_memory = bytes;
    }
    tellChanged();
}

QString StudioProTools::session() const
{
    const QMutexLocker locked(&m_lock);
    return m_session;
}

void StudioProTools::setSession(const QString &path)
{
    {
        const QMutexLocker locked(&m_lock);
        m_session = path;
    }
    m_unsaved = m_playing = false;
    tellChanged();
}

QCoro::Task<> StudioProTools::open(QString path)
{
    if (!isRunning() || session() == path) co_return;
    if (!m_studio.files.exists(path)) {
        co_await ask({"“" + lastComponent(path) + "” could not be found.", {"OK"}});
        co_return;
    }
    // Cancel in the question leaves the old session open. After a close, no session is open for
    // the two seconds of the sleep.
    if (!co_await close()) co_return;
    co_await m_studio.clock.sleep(m_scope, 2s);
    setSession(path);
}

QCoro::Task<bool> StudioProTools::close()
{
    // Nothing to close counts as closed; false comes back just for Cancel.
    if (session().isEmpty()) co_return true;
    if (m_unsaved) {
        const QString name = withoutExtension(lastComponent(session()));
        const QString answer = co_await ask(
            {"Save changes to “" + name + "” before closing?", {"Don't Save", "Cancel", "Save"}});
        if (answer == "Cancel") co_return false;
        if (answer == "Save") saveSession();
    }
    setSession({});
    co_return true;
}

void StudioProTools::saveSession()
{
    if (session().isEmpty()) return;
    // Read before the file is opened, because WriteOnly empties it. The same bytes are written
    // back, and the session stays unsaved when the write fails or falls short.
    const QByteArray bytes = m_studio.files.read(session());
    QFile file(m_studio.files.real(session()));
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size()) return;
    m_unsaved = false;
    tellChanged();
}

void StudioProTools::edit()
{
    if (session().isEmpty()) return;
    m_unsaved = true;
    tellChanged();
}

void StudioProTools::play()
{
    if (session().isEmpty()) return;
    m_playing = true;
    tellChanged();
}

void StudioProTools::stop()
{
    m_playing = false;
    tellChanged();
}
