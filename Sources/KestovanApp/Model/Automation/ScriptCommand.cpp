/*
 * Turns a URL into a ScriptCommand and tells which settings that command may touch. parse matches
 * scheme and host, then reads the query through Items, while idFrom and partsIn narrow the id and
 * the limit further. A load or save without a target, or a limit without any known part, gives
 * nothing instead of a command. liveParts later applies the limit to a profile's settings, and
 * changedKeys compares two sets of them.
 */
#include "KestovanApp/Model/Automation/ScriptCommand.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/MacDevices.h"

#include <QTextBoundaryFinder>

namespace {

// The first item of a name decides; one without a value, or with one that isn't text, is absent.
// Qt's own query would take "%2520" apart twice and a plus for a blank.
class Items {
public:
    // Split while still encoded, so that a “%26” inside a value isn't taken for the “&” between
    // two items.
    explicit Items(const QUrl &url) : m_items(url.query(QUrl::FullyEncoded).toUtf8().split('&')) {}
    std::optional<QString> operator[](const char *name) const
    {
        for (const QByteArray &item : m_items) {
            const qsizetype equals = item.indexOf('=');
            if (QByteArray::fromPercentEncoding(item.left(equals)) != name) continue;
            const auto value =
                equals < 0 ? std::nullopt
                           : decodeUtf8(QByteArray::fromPercentEncoding(item.mid(equals + 1)));
            // Empty texts and those with a null character count as absent too, so callers needn't
            // test for them.
            return value && !value->isEmpty() && !value->contains(QChar(0)) ? value : std::nullopt;
        }
        return {};
    }

private:
    const QList<QByteArray> m_items;
};

// The first code point decides for the whole character, so a letter keeps the accents combined
// with it.
bool isForId(const QString &character)
{
    const char32_t first = character.toUcs4().value(0);
    return QChar::isLetterOrNumber(first) || first == U'-' || first == U'_';
}

// Drops what isn't fit for an id instead of refusing it: “../a b:7” becomes “ab7”. With neither
// slashes nor dots left, the id can't lead out of the reply folder.
QString idFrom(const QString &text)
{
    QString id;
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, text);
    for (qsizetype from = 0, to; (to = characters.toNextBoundary()) > 0; from = to)
        if (const QString character = text.sliced(from, to - from); isForId(character))
            id += character;
    return fittingUtf8(firstCharacters(id, 64), 200); // of the 255 bytes of a file's name
}

std::optional<QSet<ScriptCommand::Part>> partsIn(const QString &only)
{
    QSet<ScriptCommand::Part> parts;
    for (const QString &piece : only.toLower().split(u',', Qt::SkipEmptyParts)) {
        // The place in this list is the number of the Part, so both must keep the same order.
        // “Mac, finder” gives 1 and 2; unknown words are passed over.
        const qsizetype part = QStringList{"options", "mac", "finder"}.indexOf(trimBlanks(piece));
        if (part >= 0) parts << ScriptCommand::Part(part);
    }
    return parts.isEmpty() ? std::nullopt : std::optional(parts);
}

} // namespace

std::optional<ScriptCommand> ScriptCommand::parse(const QUrl &url, const QString &scheme,
                                                  const QString &freshId)
{
    const auto word = std::find(words.begin(), words.end(), url.host().toLower());
    if (url.scheme().toLower() != scheme.toLower() || word == words.end()) return {};
    const Items items(url);
    const auto isOn = [&](const char *name) { return items[name] == u"1"; };

    // The place of the word gives the kind: “save” is at 1, which is Kind::Save. A new command has
    // to go to the same place in both lists.
    ScriptCommand command{.kind = Kind(word - words.begin()),
                          .profile = items["profile"],
                          .path = items["path"],
                          .id = idFrom(items["id"].value_or(freshId)),
                          .create = isOn("create"),
                          .open = isOn("open"),
                          .preview = isOn("preview"),
                          .page = items["page"],
                          .section = items["section"]};
    const bool needsProfile = command.kind == Kind::Load || command.kind == Kind::Save;
    if (needsProfile && !command.profile && !command.path) return {};
    if (const auto only = items["only"]) {
        command.only = partsIn(*only);
        // A limit that names nothing known is refused; taken as no limit, it would load
        // everything.
        if (!command.only) return {};
    }
    return command;
}

QString ScriptCommand::name() const
{
    return profile ? *profile : fileTitle(path.value_or(QString()));
}

QMap<QString, QString> ScriptCommand::liveParts(const QMap<QString, QString> &live) const
{
    QMap<QString, QString> allowed;
    for (const auto &[key, value] : live.asKeyValueRange())
        if (allows(key.startsWith("mac.") ? Part::Mac : Part::Options)) allowed.insert(key, value);
    return allowed;
}

// Keys that are missing from the new values aren't reported. Without earlier values, all new ones
// count as changed, apart from the list of devices.
QStringList changedKeys(const std::optional<QMap<QString, QString>> &before,
                        const QMap<QString, QString> &now)
{
    QStringList changed;
    for (const auto &[key, value] : now.asKeyValueRange())
        if (key != MacDevices::key &&
            (!before || !before->contains(key) || before->value(key) != value))
            changed << key;
    return changed;
}
