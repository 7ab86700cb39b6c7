/*
 * Builds profiles from saved preferences and sums them up as SHA-256 hashes of their compact JSON.
 * One hash covers the settings and files alone and is held against the stored `integrity`. The
 * other covers the whole record but its bookkeeping, and tells states apart.
 */
#include "KestovanKit/Profiles/Profile.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

#include <QCryptographicHash>

namespace {

template <class T>
QString hashOf(const T &record)
{
    const QByteArray bytes = encode(record, JsonStyle::Compact);
    const QByteArray digest = QCryptographicHash::hash(bytes, QCryptographicHash::Sha256);
    return "sha256:" + QString::fromLatin1(digest.toHex());
}

struct Captured {
    QMap<QString, CapturedSetting> settings;
    QMap<QString, QString> files;

    template <class Members>
    static void members(Members &m)
    {
        m("settings", &Captured::settings);
        m("files", &Captured::files);
    }
};

} // namespace

Profile Profile::of(SavedPreferences preferences, const QString &name, const QDateTime &created)
{
    Profile profile{std::move(preferences)};
    profile.name = name;
    profile.created = wholeSeconds(created);
    return profile;
}

bool Profile::isWrittenAs(const Profile &other) const
{
    return *this == other || encode(*this) == encode(other);
}

QString Profile::computedIntegrity() const
{
    return hashOf(Captured{settings, files});
}

Profile::Integrity Profile::integrityState() const
{
    // Without a stored hash there is nothing to compare, which is not the same as a mismatch.
    if (!integrity) return Integrity::Unchecked;
    return *integrity == computedIntegrity() ? Integrity::Ok : Integrity::Changed;
}

QString Profile::contentHash() const
{
    Profile content = *this;
    // Both are renewed from this hash or beside it on a save; left in, saving alone would pass for
    // a new state.
    content.integrity.reset();
    content.versions.reset();
    return hashOf(content);
}

QStringList Profile::readableExtensions()
{
    return QStringList(AppName::profileExtension) + AppName::previousProfileExtensions;
}

bool Profile::isProfileFile(const QString &path)
{
    // Only the path's extension is lowered, so the listed ones match only when they are lower
    // case.
    return readableExtensions().contains(pathExtension(path).toLower());
}
