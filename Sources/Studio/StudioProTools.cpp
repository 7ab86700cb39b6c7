#include "Studio/StudioProTools.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Studio/Samples/PrefsSample.h"
#include "Studio/Studio.h"

#include <QFile>

using namespace std::chrono_literals;

StudioProTools::StudioProTools(Studio &studio)
    : StudioProgram(studio, ProTools::bundleId, "Pro Tools", 8s)
{
}

void StudioProTools::readFiles()
{
    const QString path = ProTools::defaultPrefs(m_studio.places);
    QByteArray bytes = m_studio.files.exists(path) ? m_studio.files.read(path) : QByteArray();
    if (!PrefsHealth::check(bytes).isEmpty()) { // or its last end was forced while it wrote
        bytes = PrefsSample().bytes(m_studio.mac);
        m_studio.files.put(path, bytes);
    }
    setMemory(bytes);
}

QCoro::Task<> StudioProTools::writePreferences()
{
    return writeInSteps(ProTools::defaultPrefs(m_studio.places), memoryBytes(), 700ms);
}

QByteArray StudioProTools::memoryBytes() const
{
    const QMutexLocker locked(&m_lock);
    return m_memory;
}

void StudioProTools::setMemory(const QByteArray &bytes)
{
    {
        const QMutexLocker locked(&m_lock);
        m_memory = bytes;
    }
    tellChanged();
}

PrefsFile StudioProTools::memory() const
{
    return PrefsFile(memoryBytes(), m_studio.proToolsScreen->maps().schema);
}

QByteArray StudioProTools::held(const SpanRef &span) const
{
    const PrefsFile prefs = memory();
    const PrefsFile::Range range = prefs.range(span);
    return prefs.bytes().mid(range.start, range.length());
}

void StudioProTools::hold(const SpanRef &span, const QByteArray &bytes)
{
    const PrefsFile prefs = memory();
    const PrefsFile::Range range = prefs.range(span);
    QByteArray changed = prefs.bytes();
    if (range.length() == bytes.size())
        changed.replace(range.start, bytes.size(), bytes);
    else
        changed = PrefsFile::splice(changed, range, bytes);
    setMemory(changed);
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
    m_unsaved = m_playing = m_opening = false;
    tellChanged();
}

QCoro::Task<> StudioProTools::open(QString path)
{
    if (!isRunning() || session() == path) co_return;
    if (!m_studio.files.exists(path)) {
        co_await ask({"“" + lastComponent(path) + "” could not be found.", {"OK"}});
        co_return;
    }
    if (!co_await close()) co_return;
    co_await m_studio.clock.sleep(m_scope, 2s);
    setMemory(PrefsSample::afterOpening(path, memoryBytes(), m_studio.places.startupVolume()));
    m_studio.proToolsScreen->takeSettingsOf(m_studio.files.read(path));
    setSession(path);
    if (openingTime == 0ms) co_return;
    m_opening = true;
    tellChanged();
    co_await m_studio.clock.sleep(m_scope, openingTime);
    if (session() != path) co_return;
    m_opening = false;
    tellChanged();
}

QCoro::Task<bool> StudioProTools::close()
{
    if (session().isEmpty()) co_return true;
    if (m_unsaved) {
        const QString name = fileTitle(session());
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
    QByteArray bytes = m_studio.files.read(session());
    if (sessionToSave) bytes = sessionToSave(bytes);
    bytes = m_studio.proToolsScreen->withSettings(bytes);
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
    if (session().isEmpty() || isOpening()) return;
    m_playing = true;
    tellChanged();
}

void StudioProTools::stop()
{
    m_playing = false;
    tellChanged();
}
