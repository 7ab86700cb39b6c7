#pragma once

#include "KestovanApp/Model/Base/AppSettings.h"
#include "KestovanApp/Model/Profiles/ProfileFolder.h"
#include "KestovanKit/Base/TextRules.h"
#include "Mac/Mac.h"

// One folder in which profiles lie.
struct ProfileLocation {
    enum Kind { Rig, Added, Temporary, Room };
    using Unreadable = ProfileFolder::Unreadable;
    QString folder;
    Kind kind = Added;
    bool reachable = true, isRead = true;
    QStringList knownNames = {}; // as last seen, while it can't be reached or isn't read yet
    QList<Unreadable> unreadable = {};
    bool operator==(const ProfileLocation &) const = default;

    QString displayName() const;
    QString folderName() const; // "Profiles (on STAGE A)": what is to be connected
};

// Where profiles are looked for: this rig's folder, those that the person added, those that come
// and go with a drive, and the Room Default's. Touches none of them, but for the last.
class ProfilePlaces {
public:
    ProfilePlaces(Mac &mac, AppSettings &settings) : m_mac(mac), m_settings(settings) {}

    inline static const QString roomName = QStringLiteral("Room Default"); // its profile, too
    static QString roomFolder(Mac &mac);
    static bool isRoomFolder(Mac &mac, const QString &folder);
    static bool isRoom(Mac &mac, const QString &file)
    {
        return isRoomFolder(mac, parentFolder(standardPath(file)));
    }

    QList<ProfileLocation> all() const; // each folder once
    QString rigFolder() const;
    void addTemporary(const QString &folder);
    void removeTemporary(const QString &underVolume);
    void add(const QString &folder);
    void remove(const QString &folder);

    // Of the profiles in a folder, as last seen.
    QStringList knownNames(const QString &folder) const;
    void remember(const QString &folder, const QStringList &names);

private:
    QStringList added() const;

    Mac &m_mac;
    AppSettings &m_settings;
    QStringList m_temporary;
};

// For people: "STAGE A › Studio › Profiles", "~/Shared/Profiles".
QString shortPath(const QString &folder, const QString &home);
// In quotes: the drive's name, or the short path.
QString placeName(const QString &folder, const QString &home);
// Copies of one profile are told apart by their places.
QString nameAmong(const QList<StoredProfile> &profiles, const StoredProfile &one,
                  const QString &home);
