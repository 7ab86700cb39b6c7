/*
 * Turns a bundle's Info.plist and the first bytes of its executable into plain values. The
 * dictionary from `info` feeds `text` and `archs`, and `archs` needs it to learn the executable's
 * name. Whatever can't be read or has the wrong type comes out as an empty value.
 */
#include "KestovanKit/Plugins/PluginBundle.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"
#include "Mac/Plist.h"

namespace {

constexpr qint64 largestInfo = 16 << 20;
constexpr qint64 headLength = 4096;

// A processor that isn't listed, or one that lay beyond the bytes read, adds no name. The result
// can thus be shorter than the file's own count.
void addName(QStringList &names, std::optional<quint32> processor)
{
    if (processor == 0x7u) names << "i386";
    if (processor == 0x1000007u) names << "x86_64";
    if (processor == 0x100000cu) names << "arm64";
}

} // namespace

Value::Dictionary PluginInventory::info(const FileOps &files, const QString &bundle)
{
    const auto bytes = Readable::file(files, bundle + "/Contents/Info.plist", largestInfo);
    const auto value = bytes ? parsePlist(*bytes) : std::nullopt;
    const auto info = value ? value->as<Value::Dictionary>() : std::nullopt;
    return info.value_or(Value::Dictionary());
}

std::optional<QString> PluginInventory::text(const Value::Dictionary &info, const QString &key)
{
    const auto found = info.find(key);
    return found == info.end() ? std::nullopt : found->as<QString>();
}

std::optional<QString> PluginInventory::cleanVersion(const std::optional<QString> &version)
{
    const QString text = trimBlanks(version.value_or(QString()));
    if (text.isEmpty()) return {};
    // Without a space `indexOf` gives -1, and `left(-1)` keeps the whole text. "Version 2" is cut
    // to "Version", which has no leading digit, so the uncut text is returned.
    const QString first = text.left(text.indexOf(u' '));
    return first[0].isNumber() ? first : text;
}

QStringList PluginInventory::archs(const FileOps &files, const QString &bundle,
                                   const Value::Dictionary &info)
{
    const auto executable = text(info, "CFBundleExecutable");
    if (!executable) return {};
    // The processors stand in the header, so the head is enough: 15 entries of 32 bytes after the
    // first 8 end at byte 488.
    const auto head = Readable::head(files, bundle + "/Contents/MacOS/" + *executable, headLength);
    return head ? machOArchs(*head) : QStringList();
}

QStringList PluginInventory::machOArchs(QByteArrayView head)
{
    // A universal file lists its processors in big-endian order, in entries of 20 or 32 bytes: the
    // second is at 28 or at 40. A file for a single processor is read as little-endian and has its
    // processor at byte 4.
    constexpr quint32 universal = 0xcafebabe, universal64 = 0xcafebabf;
    constexpr quint32 single = 0xfeedface, single64 = 0xfeedfacf;
    const Bytes bytes(head);
    QStringList names;
    const auto kind = bytes.u32be(0);
    if (kind == universal || kind == universal64) {
        const quint32 count = bytes.u32be(4).value_or(0);
        const int entry = kind == universal ? 20 : 32;
        // More entries than any Mac file has: another kind of file begins alike.
        for (quint32 i = 0; count < 16 && i < count; ++i)
            addName(names, bytes.u32be(8 + i * entry));
    } else if (const auto little = bytes.u32le(0); little == single || little == single64) {
        addName(names, bytes.u32le(4));
    }
    return names;
}

std::optional<QStringList> PluginInventory::recordIds(QStringList ids)
{
    ids.removeDuplicates();
    // Sorting makes records with the same ids equal, whatever order the ids were found in.
    std::sort(ids.begin(), ids.end(), plainLess);
    return ids.isEmpty() ? std::nullopt : std::optional(ids);
}
