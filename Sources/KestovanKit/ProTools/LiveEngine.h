#pragma once

#include "KestovanKit/ProTools/LiveMap.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"
#include "Mac/Mac.h"

#include <QSet>

// Reads and sets the settings of Pro Tools' Options menu while it runs. A cheap value. A toggle's
// values are "on" and "off", a choice's the names of its options.
class LiveEngine {
public:
    using Values = QMap<QString, QString>; // by setting id

    struct Reading {
        Values values;
        QMap<QString, QString> unavailable;            // id: why it has no value
        QSet<QStringList> disabledPaths, presentPaths; // of menu items
        std::optional<bool> sessionOpen;
        bool operator==(const Reading &) const = default;
    };
    struct Change {
        LiveSetting setting;
        QString from, to;
        bool operator==(const Change &) const = default;
    };
    struct Skip {
        QString id;
        QString reason; // follows the setting's name and ": "
        bool operator==(const Skip &) const = default;
    };
    struct Plan {
        QList<Change> changes;
        QList<Skip> skipped;
        bool operator==(const Plan &) const = default;
    };
    struct Outcome {
        QStringList applied;
        QList<Skip> failed;
        QStringList stillDifferent;
        bool dialog = false; // Pro Tools showed one, which ended it
        bool operator==(const Outcome &) const = default;
    };

    LiveEngine(Mac &mac, ProToolsMenus menus, LiveMap map)
        : map(std::move(map)), m_mac(mac), m_menus(std::move(menus))
    {
    }

    const LiveMap map;

    // Blocks; any thread. Throws PrefsError when the menus can't be read whole.
    Reading read() const;
    // What brings Pro Tools to the saved values; without a selection all of them.
    Plan plan(const Values &saved, const Reading &current,
              const std::optional<QSet<QString>> &selection = {}) const;

    // Presses the menu items, looks again and presses once more what didn't take, up to `passes`
    // times. A dialog that Pro Tools opens ends it. Main thread.
    QCoro::Task<Outcome> applyAndVerify(Scope &scope, QList<Change> changes, Values saved,
                                        int passes) const;

private:
    QCoro::Task<Outcome> apply(Scope &scope, QList<Change> changes) const;

    Mac &m_mac;
    ProToolsMenus m_menus;
};
