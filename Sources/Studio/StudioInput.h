/*
 * In-memory versions of the interfaces through which the program reaches input devices, other
 * processes, the keyboard and scripts. Their public fields are both the controls and the record:
 * set them to decide what is answered, read them to see what was asked.
 */
#pragma once

#include "Mac/Devices.h"
#include "Mac/InputEvents.h"
#include "Mac/Processes.h"
#include "Mac/Scripts.h"

#include <QMap>
#include <QMutex>
#include <QSet>
#include <functional>

// Getters hand out the fields as they are, and a successful setter changes the same field, so what
// was set is read back.
class StudioDevices : public Devices {
public:
    QStringList multitouchProducts() const override { return multitouch; }
    std::optional<QList<HidDevice>> hidDevices() const override { return hid; }
    void pushAcceleration(const QStringList &keys, qint64 fixed16_16) override;
    void pushLegacyAcceleration(const QStringList &keys, double value) override;
    std::optional<bool> naturalScrolling() const override { return natural; }
    bool setNaturalScrolling(bool on) override;
    std::optional<float> cursorScale() const override { return scale; }
    bool setCursorScale(float value) override;

    // Plugged in, and what each service answers; nothing: this Mac lacks the service.
    QStringList multitouch{"Apple Internal Keyboard / Trackpad"};
    std::optional<QList<HidDevice>> hid{{{1, 2, true, "Apple Internal Keyboard / Trackpad"}}};
    std::optional<bool> natural = true;
    std::optional<float> scale = 1.0f;
    // While one of these is up its setter returns false, but reading still works.
    bool refusesNatural = false, refusesScale = false;
    // A later push for the same key replaces the earlier value.
    QMap<QString, qint64> acceleration; // in force, by key
    QMap<QString, double> legacyAcceleration;
};

class StudioProcesses : public Processes {
public:
    struct Run {
        QString path;
        QStringList arguments;
        bool operator==(const Run &) const = default;
    };
    Outcome run(const QString &path, const QStringList &arguments,
                std::chrono::milliseconds limit = std::chrono::seconds(30)) override;

    // In the order they were started, including those ended at the limit.
    QList<Run> runs;
    // What each tool does here; one that isn't there can't be run.
    QMap<QString, std::function<int(const QStringList &)>> tools;
    // By path, and it counts only for a path that is also in tools.
    QSet<QString> tooSlow; // these are ended at the limit

private:
    QMutex m_lock; // one tool at a time
};

class StudioEvents : public InputEvents {
public:
    struct Key {
        qint64 pid;
        int key, modifiers;
        bool operator==(const Key &) const = default;
    };
    bool pressKey(qint64 pid, int virtualKey, int modifiers) override;

    QList<Key> keys;
    // Called from within pressKey, before it returns; may be left empty.
    std::function<void(const Key &)> pressed;
};

class StudioScripts : public Scripts {
public:
    Result run(const QString &source) override;

    // Takes the whole source and gives the result. While it is empty, scripts are refused as not
    // authorised.
    std::function<Result(const QString &)> interpreter;
};
