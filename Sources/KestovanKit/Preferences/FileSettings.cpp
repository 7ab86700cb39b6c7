/*
 * Reads the settings that are kept as text files, compares and describes their texts, and turns a
 * text back into file contents. Quick Presets are packed from their slot files into one JSON text
 * on reading and spread out again by contents. The helpers return nothing for a text they can't
 * parse, which callers keep apart from an empty one.
 */
#include "KestovanKit/Preferences/FileSettings.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

#include <QSet>

namespace {

constexpr int slotCount = 5;
// 16 MiB, the limit handed to each read.
constexpr qint64 largest = 16 << 20;

using Slots = QMap<QString, QString>; // by number, the filled ones

// Slot 0 stands for a setting with a single file and leaves the name as it is; slot 3 puts "3" in
// place of "%1".
QString path(const Places &places, const Setting &setting, int slot = 0)
{
    const QString path = ProTools::prefsFolder(places) + u'/' + setting.file.value_or(QString());
    return slot ? QString(path).replace("%1", QString::number(slot)) : path;
}

// Nothing means that the file isn't there. Bytes that aren't UTF-8 throw instead, so that read can
// report the file as unreadable rather than missing.
std::optional<QString> textOf(const FileOps &files, const QString &path)
{
    if (!files.exists(path)) return {};
    const auto text = decodeUtf8(files.read(path, largest));
    if (!text)
        throw FileError(FileError::Kind::Other, "“" + lastComponent(path) + "” isn't plain text.");
    return text;
}

// One bad entry rejects the whole text: a slot "0" or "6", or a slot with empty text. An object
// without slots is valid.
std::optional<Slots> slotsIn(const QString &text)
{
    try {
        const auto held = decode<Slots>(text.toUtf8());
        for (auto slot = held.begin(); slot != held.end(); ++slot) {
            const auto number = parseInt64(slot.key());
            if (!number || *number < 1 || *number > slotCount || slot->isEmpty()) return {};
        }
        return held;
    } catch (const JsonError &) {
        return {};
    }
}

// Missing and empty slot files count alike. When no slot is filled the result is nothing, not an
// empty object.
std::optional<QString> readPresets(const FileOps &files, const Places &places,
                                   const Setting &setting)
{
    Slots held;
    for (int slot = 1; slot <= slotCount; ++slot)
        if (const auto text = textOf(files, path(places, setting, slot)); text && !text->isEmpty())
            held.insert(QString::number(slot), *text);
    if (held.isEmpty()) return {};
    return QString::fromUtf8(encode(held, JsonStyle::Compact));
}

// The lines below the one that names the file; nothing when it is another file.
std::optional<QStringList> linesBelow(const QString &heading, const QString &text)
{
    QStringList lines = splitLines(text);
    if (lines.takeFirst() != heading) return {};
    // Blank lines carry no entry, so a line break at the end makes no difference.
    lines.removeAll(QString());
    return lines;
}

std::optional<QStringList> tagsIn(const QString &text)
{
    return linesBelow("Pro Tools Custom Tags", text);
}

// Turns "Save", a tab and "Cmd+S" into "Save (Cmd+S)". A line without exactly one tab makes the
// whole text unreadable.
std::optional<QStringList> hotkeysIn(const QString &text)
{
    auto lines = linesBelow("Pro Tools Custom Hotkeys", text);
    if (!lines) return {};
    for (QString &line : *lines) {
        const QStringList parts = line.split(u'\t');
        if (parts.size() != 2) return {};
        line = parts[0] + " (" + parts[1] + ")";
    }
    return lines;
}

// No text gives an empty set, but an unreadable text gives nothing. As a set, hotkeys compare
// equal whatever their order.
std::optional<QSet<QString>> hotkeySet(const std::optional<QString> &text)
{
    const auto hotkeys = text ? hotkeysIn(*text) : QStringList();
    return hotkeys ? std::optional(QSet<QString>(hotkeys->begin(), hotkeys->end())) : std::nullopt;
}

// Six tags with a count of 4 give the first four and ", …".
QString firstOf(const QStringList &all, int count)
{
    return all.mid(0, count).join(", ") + (all.size() > count ? ", …" : "");
}

QString describeSlots(const QString &text)
{
    const auto held = slotsIn(text);
    if (!held) return "unreadable";
    if (held->isEmpty()) return "None";
    return (held->size() == 1 ? "Slot " : "Slots ") + held->keys().join(", ");
}

QString describeTags(const std::optional<QString> &text)
{
    const auto tags = text ? tagsIn(*text) : QStringList();
    if (!tags) return "custom (unreadable)";
    if (tags->isEmpty()) return "None";
    return QString::number(tags->size()) + (tags->size() == 1 ? " tag: " : " tags: ") +
           firstOf(*tags, 4);
}

QString describeHotkeys(const std::optional<QString> &text)
{
    const auto hotkeys = text ? hotkeysIn(*text) : QStringList();
    if (!hotkeys) return "custom (unreadable)";
    if (hotkeys->isEmpty()) return "Defaults";
    return QString::number(hotkeys->size()) + " custom: " + firstOf(*hotkeys, 2);
}

} // namespace

FileSettings::Current FileSettings::read(const AnyThread &mac, const SettingsMap &map)
{
    Current current;
    for (const Setting &setting : map.settings) {
        if (setting.storage != Storage::File) continue;
        try {
            const auto text = setting.control == Setting::Control::Presets
                                  ? readPresets(mac.files, mac.places, setting)
                                  : textOf(mac.files, path(mac.places, setting));
            if (text) current.texts.insert(setting.label, *text);
        } catch (const FileError &error) {
            current.unreadable.insert(setting.label, error.text());
        }
    }
    return current;
}

QStringList FileSettings::paths(const Places &places, const Setting &setting)
{
    if (setting.control != Setting::Control::Presets) return {path(places, setting)};
    QStringList paths;
    for (int slot = 1; slot <= slotCount; ++slot)
        paths << path(places, setting, slot);
    return paths;
}

// Check this before calling contents, which throws for the same texts that are refused here.
bool FileSettings::isWritable(const Setting &setting, const QString &text)
{
    return setting.control != Setting::Control::Presets || slotsIn(text);
}

QMap<QString, QByteArray> FileSettings::contents(const Places &places, const Setting &setting,
                                                 const QString &text)
{
    if (setting.control != Setting::Control::Presets)
        return {{path(places, setting), text.toUtf8()}};
    const auto held = slotsIn(text);
    if (!held)
        throw PrefsError::damaged("the profile's Quick Presets for " + setting.title +
                                  " can't be read.");
    QMap<QString, QByteArray> contents;
    // Every slot gets an entry, an unfilled one with no bytes. If only slot 2 is held, the other
    // four are still written, which clears what was in them.
    for (int slot = 1; slot <= slotCount; ++slot)
        contents.insert(path(places, setting, slot), held->value(QString::number(slot)).toUtf8());
    return contents;
}

// No setting is passed, so each format is tried on the texts themselves.
bool FileSettings::same(const std::optional<QString> &a, const std::optional<QString> &b)
{
    if (a == b) return true;
    // Comes before the test for missing texts because no hotkeys file equals one with just its
    // heading. For tags a missing file and a bare heading differ.
    if (const auto keys = hotkeySet(a); keys && keys == hotkeySet(b)) return true;
    if (!a || !b) return false;
    // Compares the decoded slots, so the JSON's spacing and order don't matter.
    if (const auto held = slotsIn(*a); held && held == slotsIn(*b)) return true;
    // Tags are compared as lists: the same tags in another order are a difference.
    const auto tags = tagsIn(*a);
    return tags && tags == tagsIn(*b);
}

QString FileSettings::describe(const Setting &setting, const std::optional<QString> &text)
{
    const QString file = setting.file.value_or(QString());
    if (file.endsWith(u"PTCustomTags.txt")) return describeTags(text);
    if (file.endsWith(u"PTCustomHotkeys.txt")) return describeHotkeys(text);
    if (!text) return "—";
    // Looks up the name whose file text this is; a text without one is shown as it stands.
    return setting.control == Setting::Control::Presets ? describeSlots(*text)
                                                        : setting.fileValues.key(*text, *text);
}
