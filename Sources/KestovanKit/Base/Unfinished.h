#pragma once

#include "KestovanKit/Base/SafeWriter.h"

// Files that are written together, or put back, stand on record until that is done: when the
// program ends in the middle, the next start puts them right. A cheap value. Any thread.
class Unfinished {
public:
    // `name` tells the records of one program apart.
    Unfinished(const AnyThread &mac, SafeWriter writer, const QString &name);

    void begin(const SafeWriter::Receipts &replaced) const; // throws FileError
    // The same for putting them back, whatever has been saved there since they were replaced.
    void beginUndo(SafeWriter::Receipts replaced) const;
    void end() const;
    bool exists() const { return m_mac.files.exists(m_path); }

    struct Found {
        SafeWriter::Receipts replaced;
        bool isPutBack = false; // else some are new and some as before: these undo it
    };
    // All are put back as they were, unless others have saved one since, or the program that they
    // belong to runs. Nothing when none was cut short, or all had been written. Throws
    // Failure when the record can't be read.
    std::optional<Found> putRight(bool mayWrite) const;

private:
    const AnyThread m_mac;
    const SafeWriter m_writer;
    const QString m_path;
};
