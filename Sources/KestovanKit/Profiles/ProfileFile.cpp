/*
 * Reads profiles and writes them back through a SafeWriter. A save stamps the profile with its
 * content hash and integrity, encodes it, decodes those bytes again and only then hands them to
 * the writer, together with the bytes believed to be on disk. Saving with a `before` first merges
 * the caller's changes into the JSON that the file holds now.
 */
#include "KestovanKit/Profiles/ProfileFile.h"

#include "KestovanKit/Base/TextRules.h"

namespace {

Profile stamped(Profile profile)
{
    const QString content = profile.contentHash();
    QStringList versions = profile.versions.value_or(QStringList());
    // Only the newest entry is compared: saving the same content again adds nothing, but going
    // from A to B and back to A gives A, B, A.
    if (versions.isEmpty() || versions.last() != content) versions << content;
    // The oldest go first: 51 entries start at 1, while 50 or fewer start at 0.
    profile.versions =
        versions.mid(std::max<qsizetype>(versions.size() - Profile::versionsKept, 0));
    profile.integrity = profile.computedIntegrity();
    return profile;
}

Profile profileIn(const QByteArray &bytes)
{
    constexpr qsizetype longestName = 255;
    Profile profile = decode<Profile>(bytes);
    // Counts UTF-16 units: 255 still pass, 256 throw.
    if (profile.name.size() > longestName) throw ProfileFile::NameTooLong();
    return profile;
}

// What couldn't be read again isn't written.
Profile readable(const QByteArray &bytes)
{
    if (bytes.size() > ProfileFile::largest)
        throw JsonError("The profile is too large to be saved.");
    return profileIn(bytes);
}

// What a profile may replace: a link can lead to any file of the person's by now.
std::optional<QByteArray> replaceable(const SafeWriter &writer, const QString &path)
{
    const auto bytes = writer.contents(path);
    // Only what a link leads to has to decode as a profile; no file gives nothing.
    if (!bytes || !writer.isLink(path)) return bytes;
    try {
        decode<Profile>(*bytes);
        return bytes;
    } catch (const JsonError &) {
        throw JsonError("“" + lastComponent(path) + "” leads to a file that isn't a profile.");
    }
}

Profile store(const SafeWriter &writer, const QString &path, const std::optional<QByteArray> &disk,
              const Profile &profile)
{
    const QByteArray bytes = encode(stamped(profile));
    // Decoded before the writer is called, so a profile that can't be read again throws while the
    // file is still as it was.
    const Profile stored = readable(bytes);
    // A missing file equals no bytes, so a new profile takes the other branch.
    if (disk == bytes)
        writer.swapInFor(disk, path, bytes); // whoever watches the folder learns of the save
    else
        writer.replace({path, disk, bytes, "before a profile change", {}, true});
    return stored;
}

QJsonObject objectIn(const QByteArray &bytes)
{
    // Text that doesn't parse and JSON that isn't an object both end as an empty object, which
    // callers take as nothing to merge.
    try {
        return parseJson(bytes).toObject();
    } catch (const JsonError &) {
        return {};
    }
}

// A three-way merge: before {a:1, b:1}, after {a:2, b:1} and disk {a:1, b:3} give {a:2, b:3}.
// Where both sides changed a key, the caller's value wins. Keys that only the disk has stay. A key
// in both lists is visited twice with the same outcome, as `there` comes from `disk`, not from
// `result`.
QJsonObject merged(const QJsonObject &disk, const QJsonObject &before, const QJsonObject &after,
                   bool memberwise)
{
    QJsonObject result = disk;
    for (const QString &key : before.keys() + after.keys()) {
        const QJsonValue old = before.value(key), now = after.value(key), there = disk.value(key);
        if (old == now) continue;
        // One level deep only: two people's changes to different settings both survive, but an
        // object inside a setting is taken whole.
        if (memberwise && old.isObject() && now.isObject() && there.isObject())
            result.insert(key, merged(there.toObject(), old.toObject(), now.toObject(), false));
        else if (now.isUndefined())
            result.remove(key);
        else
            result.insert(key, now);
    }
    return result;
}

Profile writeMerged(SafeWriter &writer, const QString &path, const Profile &profile,
                    const Profile &before)
{
    const auto bytes = replaceable(writer, path);
    const QJsonObject disk = bytes ? objectIn(*bytes) : QJsonObject();
    if (disk.isEmpty()) return store(writer, path, bytes, profile);
    const QJsonObject both =
        ProfileFile::merge(disk, toJson(before).toObject(), toJson(profile).toObject());
    // `versions` that the caller left alone come from the disk here; `store` then adds the merged
    // content's hash and renews the integrity.
    return store(writer, path, bytes, fromJson<Profile>(both));
}

} // namespace

QString ProfileFile::nameIn(const QString &path)
{
    // "Live 2024-05-01 10.30.00" gives "Live"; whatever follows the time goes too.
    static const QRegularExpression date(
        QStringLiteral(" [0-9]{4}-[0-9]{2}-[0-9]{2} [0-9]{2}\\.[0-9]{2}\\.[0-9]{2}.*$"));
    return withoutExtension(lastComponent(path)).remove(date);
}

Profile ProfileFile::read(const FileOps &files, const QString &path)
{
    return profileIn(files.read(path, largest));
}

std::optional<Profile> ProfileFile::add(const SafeWriter &writer, const QString &path,
                                        const Profile &profile)
{
    try {
        // No bytes are given as the disk's, so a file that is there shows as a Changed step and
        // becomes nothing below.
        return store(writer, path, {}, profile);
    } catch (const ReplaceError &error) {
        if (error.step != ReplaceError::Step::Changed) throw;
        return {};
    }
}

Profile ProfileFile::write(SafeWriter &writer, const QString &path, const Profile &profile)
{
    return store(writer, path, replaceable(writer, path), profile);
}

Profile ProfileFile::write(SafeWriter &writer, const QString &path, const Profile &profile,
                           const Profile &before)
{
    // Reading, merging and storing sit in one callable, so that each run starts from the file as
    // it is then.
    return SafeWriter::merging([&] { return writeMerged(writer, path, profile, before); });
}

Profile ProfileFile::restore(SafeWriter &writer, const QString &path, Profile earlier)
{
    const auto disk = replaceable(writer, path);
    // Copies elsewhere know the states since then: they must not pass for newer.
    const QJsonValue known = disk ? objectIn(*disk).value("versions") : QJsonValue();
    // With A, B, C on disk, restoring A stores A, B, C, A. A copy still at C then compares as
    // BothChanged; with A alone it would count as newer.
    if (known.isArray()) earlier.versions = fromJson<QStringList>(known);
    const QByteArray bytes = encode(stamped(earlier));
    const Profile stored = readable(bytes);
    writer.replace({path, disk, bytes, "before restoring an earlier version"});
    return stored;
}

QJsonObject ProfileFile::merge(const QJsonObject &disk, const QJsonObject &before,
                               const QJsonObject &after)
{
    return merged(disk, before, after, true);
}
