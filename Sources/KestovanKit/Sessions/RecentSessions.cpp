/*
 * Digs the paths of recent sessions and templates out of the raw bytes of Pro Tools' preferences.
 * Each ".ptx" found leads to the text around it, taken by its stored length or else as a run of
 * printable ASCII, and that text is turned from a colon path into a slash path. The search goes on
 * behind the text, so one text gives at most one path.
 */
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "KestovanKit/Sessions/SessionText.h"

namespace {

// What reads as text around a place when no length tells.
SessionText::Found plainText(const QByteArray &bytes, qsizetype at)
{
    const auto isText = [&](qsizetype i) { return bytes[i] >= 0x20 && bytes[i] < 0x7F; };
    qsizetype start = at, end = at;
    while (start > 0 && isText(start - 1))
        --start;
    while (end < bytes.size() && isText(end))
        ++end;
    return {QString::fromLatin1(bytes.sliced(start, end - start)), end};
}

// "Macintosh HD:Users:anna:Song.ptx", with whatever follows it, as a path of today.
std::optional<QString> sessionPath(const QString &text, const QString &startupVolume)
{
    const qsizetype extension = text.lastIndexOf(".ptx");
    const qsizetype volumeEnd = text.indexOf(u':');
    if (volumeEnd < 1 || volumeEnd > extension) return {};
    const bool isTemplate = text.mid(extension).startsWith(".ptxt");
    QString path = text.mid(volumeEnd, extension + (isTemplate ? 5 : 4) - volumeEnd);
    // Colons and slashes trade places, as a slash within a name of the old form is a colon in the
    // new one. "Macintosh HD:Users:a/b.ptx" gives "/Users/a:b.ptx", with "/Volumes/Macintosh HD"
    // before it when that isn't the startup volume.
    for (QChar &c : path)
        c = c == u':' ? u'/' : c == u'/' ? u':' : c.unicode();
    const QString volume = text.first(volumeEnd);
    return sameText(volume, startupVolume) ? path : "/Volumes/" + volume + path;
}

} // namespace

QStringList SessionFile::recentSessions(const QByteArray &prefs, const QString &startupVolume)
{
    QStringList paths;
    SessionText::Found known;
    for (qsizetype at = 0; (at = prefs.indexOf(".ptx", at)) >= 0;) {
        // Up to its end the last answer still holds, which spares another scan.
        if (at >= known.end) known = SessionText::around(prefs, at);
        const SessionText::Found found = known.text ? known : plainText(prefs, at);
        const auto path = sessionPath(*found.text, startupVolume);
        if (path && !paths.contains(*path)) paths << *path;
        at = found.end;
    }
    return paths;
}
