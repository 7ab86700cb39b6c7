#pragma once

#include "Mac/Plist.h"
#include "Studio/Studio.h"

// Plug-ins as their makers install them, and what Pro Tools remembers of them.
namespace PluginSamples {

enum class Processor : quint32 { I386 = 0x7, X86_64 = 0x1000007, Arm64 = 0x100000c };

// A Mach-O file without any code; a universal one for several processors.
QByteArray executable(const QList<Processor> &processors);

struct Bundle {
    QString identifier; // empty: no information file and nothing to run
    QString name;
    QString version;
    QString build;
    QString copyright = {};
    QList<Processor> processors = {Processor::X86_64, Processor::Arm64};
    PlistForm form = PlistForm::Xml;
};
void putBundle(const StudioFiles &files, const QString &path, const Bundle &bundle);

// A plug-in as Pro Tools' cache lists it. Codes are four characters.
struct Cached {
    struct Form {
        QByteArray code;
        bool audioSuite = false;
        quint32 inStem = 1, outStem = 1;
    };
    QString file; // of the bundle
    QString name;
    QString maker;
    QByteArray makerCode, productCode;
    quint32 category = 0;
    QList<Form> forms;
};
QByteArray cacheText(const Cached &plugin);
QByteArray cacheRecords(const Cached &plugin);
void putCached(const StudioFiles &files, const Cached &plugin);

// A collection of `count` plug-ins of a dozen makers, all in use.
void installMany(const StudioFiles &files, int count);

} // namespace PluginSamples

// What a studio has: plug-ins in use and set aside, in folders of their makers, for Intel only,
// damaged, Universal Audio's, and Waves of two versions.
void installPlugins(Studio &studio);
