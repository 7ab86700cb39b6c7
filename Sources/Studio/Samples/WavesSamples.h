#pragma once

#include "Studio/StudioFiles.h"

// Waves' plug-ins: bundles in a folder for each version, which Pro Tools loads through a shell.
namespace WavesSamples {

struct Entry {              // of a page table
    QByteArray code;        // four characters; the last tells the width
    QByteArray description; // as XML
};
// Entries of one maker and product, as "PageTable/3950.xml" holds them.
QByteArray pageTable(const QByteArray &product, const QList<Entry> &entries);

struct Bundle {
    QString name;
    QString version;
    QByteArray product;
    QByteArray category; // "Dynamics"
    QList<Entry> entries;
    QList<QByteArray> hidden = {}; // codes that aren't offered by themselves
};
// `version` names the folder: "V15".
void put(const StudioFiles &files, const QString &version, const Bundle &bundle);

void install(const StudioFiles &files);

} // namespace WavesSamples
