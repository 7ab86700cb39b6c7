#pragma once

#include "KestovanKit/Disk/LoaderFiles.h"
#include "Mac/Mac.h"

// Loads profiles from a drive into this Mac while Pro Tools is closed, and puts the Mac back as
// it was before the first of them. All that it remembers lies in its own folder. Main thread,
// where nothing that takes long is done.
class DiskLoader : public LoaderFiles {
public:
    struct Reverted {
        QList<Choice> left;    // Mac settings that couldn't be set back, with the value they had
        bool forgotten = true; // else the loads are still on record, and a revert is still offered
    };

    explicit DiskLoader(Mac &mac) : LoaderFiles(mac), m_mac(mac) {}

    Plan plan(const Entry &entry, const Maps &maps, const QSet<QString> &installed,
              bool includeMac) const;
    // Throws LoaderError.
    QCoro::Task<Report> load(Scope &scope, Entry entry, Maps maps, QSet<QString> installed,
                             bool includeMac);
    // Undoes all loads since the last revert. Throws Failure; it can be tried again then.
    QCoro::Task<Reverted> revert(Scope &scope);

private:
    // What of the Mac's settings a load would change.
    QMap<QString, QString> macChanges(const Entry &entry) const;

    Mac &m_mac;
};
