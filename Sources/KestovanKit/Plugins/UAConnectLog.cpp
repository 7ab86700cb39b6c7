/*
 * Replays the log from its start into one shared `Events`, so that what is left at the end is what
 * still holds. `read` fetches the file piece by piece, `takeAll` looks for the marker in the raw
 * bytes, and `take` applies the command found there. The order of the file must be kept, as a
 * later deactivation undoes an earlier activation.
 */
#include "KestovanKit/Plugins/UAConnectLog.h"

#include "KestovanKit/Base/TextRules.h"

static constexpr QByteArrayView marker = "execute command: uaudio_";

static void take(const QString &line, UAConnectLog::Events &events)
{
    static const QRegularExpression command =
        unicodePattern("execute command: (uaudio_[A-Za-z0-9_\\-]+)/([A-Za-z_]+), "
                       "software: ([^,]+), client: (\\w+)");
    const auto match = command.match(line);
    if (!match.hasMatch()) return;
    const QString id = match.captured(1), word = match.captured(2).toLower();
    const QString software = trimBlanks(match.captured(3));
    // Comes first, so that a word with both in it counts as a removal.
    if (word.contains(u"deactivate"))
        events.activated.remove(id);
    else if (word.startsWith(u"activate"))
        events.activated.insert(id, software);
    else if (word == u"download" && match.captured(4) == u"CloudUserPlugins")
        events.ownedDownloads.insert(id, software);
}

// Most of the log is about other things: only lines with the marker are decoded.
static void takeAll(QByteArrayView lines, UAConnectLog::Events &events)
{
    for (qsizetype at = 0; (at = lines.indexOf(marker, at)) >= 0;) {
        const qsizetype feed = lines.indexOf('\n', at), end = feed < 0 ? lines.size() : feed;
        for (const QString &line : splitLines(QString::fromUtf8(lines.sliced(at, end - at))))
            take(line, events);
        at = end;
    }
}

UAConnectLog::Events UAConnectLog::read(const FileOps &files, const QString &path)
{
    constexpr qint64 piece = 1 << 20;
    Events events;
    try {
        for (qint64 at = 0;;) {
            const QByteArray bytes = files.readPart(path, at, piece);
            events.logFound = true;
            const qsizetype lines = bytes.lastIndexOf('\n') + 1;
            // The last line, and one longer than a whole piece, is taken as far as it goes.
            const qsizetype taken = bytes.size() < piece || lines == 0 ? bytes.size() : lines;
            takeAll(QByteArrayView(bytes).first(taken), events);
            if (bytes.size() < piece) return events;
            // Goes on after the last whole line, so that a cut one is read again in full: with the
            // last line feed at byte 999999 of a piece, the next piece starts 1000000 further on.
            at += taken;
        }
    } catch (const FileError &) {
        // What was taken before the failure stays; `logFound` is false only if the very first
        // piece failed.
        return events;
    }
}
