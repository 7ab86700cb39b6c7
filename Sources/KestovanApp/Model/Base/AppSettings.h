#pragma once

#include "KestovanKit/Preferences/Recall.h"
#include "Mac/Defaults.h"
#include "Mac/SystemInfo.h"

#include <QMap>
#include <QProperty>
#include <QStringList>

// One stored setting. Views read it; a new value is stored at once. A stored one of another kind
// counts as absent.
template <class T>
class Stored {
public:
    using Read = std::function<T(const std::optional<Value> &)>;
    using Write = std::function<std::optional<Value>(const T &)>;

    Stored(Defaults &defaults, QString key, Read read, Write write)
        : m_defaults(defaults), m_key(std::move(key)), m_write(std::move(write)),
          m_value(read(defaults.value(m_key)))
    {
    }
    T value() const { return m_value.value(); }
    void set(T value)
    {
        m_defaults.set(m_key, m_write(value));
        m_value = std::move(value);
    }

private:
    Defaults &m_defaults;
    const QString m_key;
    const Write m_write;
    QProperty<T> m_value;
};

// The choices that last from one run to the next.
class AppSettings {
    Defaults &m_defaults;
    SystemInfo &m_system;

public:
    AppSettings(Defaults &defaults, SystemInfo &system);

    Stored<bool> watchSessions; // false: Passive, Pro Tools isn't followed
    Stored<bool> loadRoomAtQuit, autoApplyLive, autoCreateProfiles;
    Stored<bool> profileOverridesSession, keyOnlyWhileCurrent;
    Stored<bool> showsProfileInfo; // the column beside a profile's page
    Stored<int> backupKeepCount;   // below 1: every backup
    Stored<QMap<QString, Recall>> recallDefaults;
    Stored<QMap<QString, QString>> learnedPluginNames; // by plug-in id
    Stored<QStringList> hiddenRigBanners;
    Stored<std::optional<QString>> currentProfileName; // set by SignedIn only
    Stored<std::optional<QString>> lastLoadedProfile, rigFolder;

    // Of this Mac among the studio's; made at the first call. A Mac whose disk was copied from
    // another's gets one of its own.
    QString rigID();
    void renewRigID(); // another Mac has it, too
    QString rigName() const;
    void setRigName(const QString &name);

private:
    void setRigID(const QString &id);
};
