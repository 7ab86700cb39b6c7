/*
 * Works out which pointing devices are attached and uses that to decide whether a saved setting
 * should be loaded here. The set of devices travels as text among the saved values: encode writes
 * it, decode reads it, and shouldLoad compares it with the devices that are there now.
 */
#include "KestovanKit/Profiles/MacDevices.h"

QSet<QString> MacDevices::present(const Devices &devices)
{
    QSet<QString> present;
    for (const QString &product : devices.multitouchProducts())
        for (const QString &device : {trackpad, mouse})
            if (product.contains(device, Qt::CaseInsensitive)) present.insert(device);
    // Adds a mouse that the multitouch list doesn't name, and also one that is only assumed
    // because the HID list can't be read.
    if (mouseConnected(devices)) present.insert(mouse);
    return present;
}

bool MacDevices::mouseConnected(const Devices &devices)
{
    const auto connected = devices.hidDevices();
    if (!connected) return true;
    return std::any_of(connected->begin(), connected->end(), [](const HidDevice &device) {
        // Usage 2 on page 1 is a mouse in the HID tables. Trackpads can report it too, hence the
        // check by name.
        return device.usagePage == 1 && device.usage == 2 && !device.builtIn &&
               !device.product.contains(trackpad, Qt::CaseInsensitive);
    });
}

std::optional<QString> MacDevices::device(const QString &key)
{
    if (key.startsWith(u"mac.tp.") || key == u"mac.trackpadTrackingSpeed") return trackpad;
    if (key == u"mac.mouseTrackingSpeed" || key == u"mac.mouseScrollingSpeed") return mouse;
    // Has to come before the prefix test below, which would tie these two to a mouse.
    if (key == u"mac.mouse.doubleClick" || key == u"mac.mouse.springLoading") return {};
    return key.startsWith(u"mac.mouse.") ? std::optional(mouse) : std::nullopt;
}

QString MacDevices::encode(const QSet<QString> &devices)
{
    QStringList names = devices.values();
    // A set has no fixed order; sorting gives equal sets equal text.
    names.sort();
    return names.join(',');
}

QSet<QString> MacDevices::decode(const QString &text)
{
    const QStringList names = text.split(',', Qt::SkipEmptyParts);
    return {names.begin(), names.end()};
}

bool MacDevices::shouldLoad(const QString &settingKey, const QMap<QString, QString> &saved,
                            const QSet<QString> &here, bool savedOnThisMac)
{
    const auto needed = device(settingKey);
    if (!needed) return true;
    if (!here.contains(*needed)) return false;
    const auto recorded = saved.constFind(key);
    return recorded == saved.constEnd() ? savedOnThisMac : decode(*recorded).contains(*needed);
}
