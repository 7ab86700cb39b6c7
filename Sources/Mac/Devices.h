#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <optional>

struct HidDevice {
    int usagePage = 0;
    int usage = 0;
    bool builtIn = false;
    QString product;
    bool operator==(const HidDevice &) const = default;
};

// Pointing devices and the pointer's own settings. Each service may be missing on a Mac: then
// only the setting that needs it can't be read or set.
class Devices {
public:
    virtual ~Devices() = default;

    virtual QStringList multitouchProducts() const = 0;
    // Nothing when the system doesn't tell, which differs from an empty list.
    virtual std::optional<QList<HidDevice>> hidDevices() const = 0;
    // Takes effect at once, for as long as the Mac runs. Best effort.
    virtual void pushAcceleration(const QStringList &keys, qint64 fixed16_16) = 0;
    virtual void pushLegacyAcceleration(const QStringList &keys, double value) = 0;

    virtual std::optional<bool> naturalScrolling() const = 0;
    virtual bool setNaturalScrolling(bool on) = 0;
    virtual std::optional<float> cursorScale() const = 0;
    virtual bool setCursorScale(float scale) = 0;
};
