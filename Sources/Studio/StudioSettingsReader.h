#pragma once

#include "Studio/StudioDefaults.h"

// A part of the system that takes up settings only when a tool makes it, as the Dock does. It
// sees what has reached the store, not what a program merely holds.
class StudioSettingsReader {
public:
    StudioSettingsReader(const FileOps &files, const StudioDefaults &defaults)
        : m_files(files), m_defaults(defaults)
    {
    }

    void read();
    // As it was when last read.
    std::optional<Value> value(const QString &key, const QString &domain,
                               Defaults::Host host = Defaults::Host::Any) const;
    int reads = 0;

private:
    const FileOps &m_files;
    const StudioDefaults &m_defaults;
    QMap<QString, Value::Dictionary> m_taken; // by the domain's file
};
