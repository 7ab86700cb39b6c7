#pragma once

#include "KestovanKit/ProTools/LiveMap.h"
#include "KestovanKit/Profiles/MacInput.h"
#include "Mac/Mac.h"

#include <QSet>

// The Mac's own settings that a profile carries, under keys that begin with "mac.". Main thread.
class MacSettings {
public:
    using Values = QMap<QString, QString>;
    struct Applied {
        QStringList applied, failed; // keys
    };

    explicit MacSettings(Mac &mac) : m_mac(mac) {}

    static const QList<LiveSetting> &settings();
    static QStringList groups();

    // As they are now, with the devices that are there; without what those don't have.
    Values read() const;
    // Keys of the saved values that would change something here.
    QStringList differences(const Values &saved, bool savedOnThisMac) const;
    // Sets those, and lets the system take them up.
    QCoro::Task<Applied> apply(Scope &scope, Values saved, std::optional<QSet<QString>> only,
                               bool savedOnThisMac);
    // Whether the value was taken; input settings take effect with `MacInput::finish`.
    bool set(const QString &key, const QString &value);

    // What the Mac itself keeps for these settings, to the letter, by the place where it lies: also
    // what none of the options stands for.
    using Held = QMap<QString, QString>;
    Held held(const QStringList &keys) const;
    // Gives it back, and lets the system take it up. Keys of the settings that aren't so again.
    QCoro::Task<QStringList> putBack(Scope &scope, Held held);

    // The URL of the place in System Settings, nothing when there is none now.
    std::optional<QString> settingsPage(const QString &key) const;

private:
    std::optional<Value> valueAt(const MacInput::Place &place) const;
    void setAt(const MacInput::Place &place, const std::optional<Value> &value);
    QCoro::Task<> finish(Scope &scope, QStringList keys);

    Mac &m_mac;
};
