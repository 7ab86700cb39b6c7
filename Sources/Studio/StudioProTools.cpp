/*
 * Acts as Pro Tools with its preferences held in memory and at most one session open. Opening a
 * session closes the old one first, which may ask about saving, and then takes preferences,
 * settings and memory locations from the new one. Unsaved work is tracked by two counters, m_edits
 * and m_savedEdits. Changes of state end in tellChanged, and the bytes and the session path are
 * guarded by m_lock.
 */
#include "Studio/StudioProTools.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "Studio/Samples/PrefsSample.h"
#include "Studio/Samples/SessionSample.h"
#include "Studio/Studio.h"

using namespace std::chrono_literals;

StudioProTools::StudioProTools(Studio &studio)
    : StudioProgram(studio, ProTools::bundleId, "Pro Tools", 8s)
{
}

void StudioProTools::readFiles()
{
    const QString path = ProTools::defaultPrefs(m_studio.places);
    QByteArray bytes = m_studio.files.held(path);
    // Preferences that don't pass the check are replaced by a sample, on disk as well as in
    // memory, so both start out the same.
    if (!PrefsHealth::check(bytes).isEmpty()) { // or its last end was forced while it wrote
        bytes = PrefsSample().bytes(m_studio.mac);
        m_studio.files.put(path, bytes);
    }
    setMemory(bytes);
}

QCoro::Task<> StudioProTools::writePreferences()
{
    // The bytes are taken now; what changes in memory during the steps isn't part of this write.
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
        // The lock is released before tellChanged, as whoever hears of it may read the memory and
        // would wait for the same lock.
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
    // Bytes of equal length go straight over the old ones; any other length moves what follows and
    // is left to splice.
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
    // Both counters are made equal instead of being reset, so the session starts without unsaved
    // edits.
    m_savedEdits = m_edits.load();
    m_playing = m_opening = false;
    tellChanged();
}

QCoro::Task<> StudioProTools::open(QString path)
{
    if (!isRunning() || session() == path) co_return;
    if (!m_studio.files.exists(path)) {
        co_await ask({"“" + lastComponent(path) + "” could not be found.", {"OK"}});
        co_return;
    }
    // False when the person cancels or the old session couldn't be fully saved; then it stays
    // open.
    if (!co_await close()) co_return;
    const auto held = co_await m_studio.background.off(
        m_scope, Background::Queue::General,
        [&files = m_studio.files, path] { return SessionSample::heldIn(files.read(path)); });
    co_await m_studio.clock.sleep(m_scope, 2s);
    // The contents are put in place before setSession announces the path, so whoever sees the new
    // path finds what belongs to it.
    setMemory(PrefsSample::afterOpening(path, memoryBytes(), m_studio.places.startupVolume()));
    m_studio.proToolsScreen->takeSettings(held.settings);
    m_studio.scripting.takeLocations(held.memoryLocations);
    setSession(path);
    if (openingTime == 0ms) co_return;
    m_opening = true;
    tellChanged();
    co_await m_studio.clock.sleep(m_scope, openingTime);
    // Another session may have been opened during the wait, and m_opening is then no longer this
    // call's to clear.
    if (session() != path) co_return;
    m_opening = false;
    tellChanged();
}

QCoro::Task<bool> StudioProTools::close()
{
    if (session().isEmpty()) co_return true;
    if (hasUnsavedChanges()) {
        const QString name = fileTitle(session());
        const QString answer = co_await ask(
            {"Save changes to “" + name + "” before closing?", {"Don't Save", "Cancel", "Save"}});
        if (answer == "Cancel") co_return false;
        if (answer == "Save") {
            co_await saveSession();
            // Still unsaved if the write failed or an edit came in meanwhile. "Don't Save" skips
            // this and closes.
            if (hasUnsavedChanges()) co_return false;
        }
    }
    setSession({});
    co_return true;
}

QCoro::Task<> StudioProTools::saveSession()
{
    const QString path = session();
    if (path.isEmpty()) co_return;
    // Noted before the write: with 5 edits now and a sixth made during it, the mark below becomes
    // 5 and the sixth still counts as unsaved.
    const int edits = m_edits;
    const SessionSample::Held held{m_studio.scripting.storedLocations(),
                                   m_studio.proToolsScreen->settingsForSession()};
    try {
        co_await m_studio.background.off(m_scope, Background::Queue::General, [this, path, held] {
            // Reading the file and putting it back must not mix with another save.
            const QMutexLocker one(&m_saving);
            StudioFiles &files = m_studio.files;
            files.keep(path, SessionSample::with(held, files.read(path)));
        });
    } catch (const FileError &) {
        // The saved mark stays where it was, which is how close learns of the failure.
        co_return;
    }
    // An earlier save that ends late must not move the mark back.
    m_savedEdits = std::max(m_savedEdits.load(), edits);
    tellChanged();
}

void StudioProTools::edit()
{
    if (session().isEmpty()) return;
    ++m_edits;
    tellChanged();
}

void StudioProTools::play()
{
    // Nothing plays without a session or while one is still opening.
    if (session().isEmpty() || isOpening()) return;
    m_playing = true;
    tellChanged();
}

void StudioProTools::stop()
{
    m_playing = false;
    tellChanged();
}
