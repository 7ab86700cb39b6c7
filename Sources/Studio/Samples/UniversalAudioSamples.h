#pragma once

#include "Studio/Studio.h"

// The files that Universal Audio's software keeps on a Mac.
namespace UniversalAudioSamples {

struct Product {
    QString title;
    QString bundle;        // file name, less its extension
    QString pluginId = {}; // of a native plug-in
    QString vstIds = {};   // "4A2B,4A2C"
    int renderId = 0;
};
QByteArray manifest(const Product &product);
// "UA.xml"
QByteArray pluginList(const QList<Product> &products);
// A manifest for each, and the list.
void putCatalog(const StudioFiles &files, const QList<Product> &products);

struct Command {
    QString pluginId;
    QString word; // "activate"
    QString software;
    QString client = "UAConnect";
};
QByteArray connectLog(const QList<Command> &commands);

// As the control panel saves it; `date` like "14 Mar 2025 9:12:05AM".
QByteArray systemProfile(const QString &date, const QList<QPair<QString, QString>> &authorizations);

} // namespace UniversalAudioSamples

// What belongs to the Universal Audio plug-ins of `installPlugins`: some are authorised, some
// not, and a System Profile lies in Downloads.
void installUniversalAudio(Studio &studio);
