#pragma once

#include "Mac/FileOps.h"

#include <optional>

// The portable loader that this program brings along, beside the profiles on a drive: a Mac
// without the program can load them, too.
class PortableLoader {
public:
    enum class Place { Always, OnlyRefresh /* where there is one */ };

    // `bundled`: the loader within this program.
    PortableLoader(FileOps &files, QString bundled) : m_files(files), m_bundled(std::move(bundled))
    {
    }

    // Any thread. Does nothing for a folder of this Mac. Throws FileError; a loader that was there
    // stays then.
    void put(const QString &profileFolder, Place place) const;

private:
    bool isCurrent(const QString &copy) const;
    void replace(const QString &target) const;

    FileOps &m_files;
    const QString m_bundled;
};
