/*
 * Answers for devices, tools, key presses and scripts from values and functions laid out
 * beforehand, and keeps what was asked in public lists and maps. No real device or process is
 * touched.
 */
#include "Studio/StudioInput.h"

void StudioDevices::pushAcceleration(const QStringList &keys, qint64 fixed16_16)
{
    for (const QString &key : keys)
        acceleration.insert(key, fixed16_16);
}

void StudioDevices::pushLegacyAcceleration(const QStringList &keys, double value)
{
    for (const QString &key : keys)
        legacyAcceleration.insert(key, value);
}

bool StudioDevices::setNaturalScrolling(bool on)
{
    // A refusal leaves the old value to be read back.
    if (refusesNatural) return false;
    natural = on;
    return true;
}

bool StudioDevices::setCursorScale(float value)
{
    if (refusesScale) return false;
    scale = value;
    return true;
}

Processes::Outcome StudioProcesses::run(const QString &path, const QStringList &arguments,
                                        std::chrono::milliseconds limit)
{
    const auto tool = tools.constFind(path);
    // A tool that isn't there leaves no trace in runs.
    if (tool == tools.constEnd()) return {{}, "“" + path + "” couldn't be started."};
    // Held while the tool's function runs, so that function must not call run itself.
    const QMutexLocker locked(&m_lock);
    runs.append({path, arguments});
    // The run is recorded but its function isn't called. Seconds are cut to whole ones: 1500 ms
    // reads as 1.
    if (tooSlow.contains(path))
        return {{},
                "“" + path + "” took longer than " + QString::number(limit.count() / 1000) +
                    " seconds."};
    return {(*tool)(arguments)};
}

bool StudioEvents::pressKey(qint64 pid, int virtualKey, int modifiers)
{
    const Key key{pid, virtualKey, modifiers};
    keys << key;
    // The key is already in the list when the hook looks.
    if (pressed) pressed(key);
    return true;
}

Scripts::Result StudioScripts::run(const QString &source)
{
    if (interpreter) return interpreter(source);
    return {{}, refused, "Not authorised to send Apple events."};
}
