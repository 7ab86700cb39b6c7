/*
 * Reads and overwrites single spans of the preferences held in memory: held() and hold() both find
 * the span through memory(), which loads the schema on first use.
 */
#include "Mac/Studio/Studio.h"

PrefsFile StudioProTools::memory() const
{
    const QMutexLocker locked(&m_lock);
    if (!m_schema) m_schema = BlockSchema::bundled(m_studio.mac);
    return PrefsFile(m_memory, m_schema);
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
    // Bytes of equal length leave everything after them in place; any other length has to go
    // through splice().
    if (range.length() == bytes.size())
        changed.replace(range.start, bytes.size(), bytes);
    else
        changed = PrefsFile::splice(changed, range, bytes);
    setMemory(changed);
}
