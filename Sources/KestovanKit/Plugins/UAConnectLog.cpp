#include "KestovanKit/Plugins/UAConnectLog.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"

static constexpr qint64 largestLog = 64 << 20;

UAConnectLog::Events UAConnectLog::read(const FileOps &files, const QString &path)
{
    const auto bytes = Readable::file(files, path, largestLog);
    return bytes ? read(QString::fromUtf8(*bytes)) : Events();
}

UAConnectLog::Events UAConnectLog::read(const QString &text)
{
    static const QRegularExpression command =
        unicodePattern("execute command: (uaudio_[A-Za-z0-9_\\-]+)/([A-Za-z_]+), "
                       "software: ([^,]+), client: (\\w+)");
    Events events{.logFound = true};
    for (const QString &line : splitLines(text)) {
        if (!line.contains(u"execute command: uaudio_")) continue;
        const auto match = command.match(line);
        if (!match.hasMatch()) continue;
        const QString id = match.captured(1), word = match.captured(2).toLower();
        const QString software = trimBlanks(match.captured(3));
        if (word.contains(u"deactivate"))
            events.activated.remove(id);
        else if (word.startsWith(u"activate"))
            events.activated.insert(id, software);
        else if (word == u"download" && match.captured(4) == u"CloudUserPlugins")
            events.ownedDownloads.insert(id, software);
    }
    return events;
}
