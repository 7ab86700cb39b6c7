#pragma once

#include "KestovanKit/ProTools/LiveMap.h"
#include "Mac/Mac.h"

#include <QSet>

// The Mac's trackpad, mouse and hot-corner settings as System Settings shows them.
namespace MacInput {

// One stored value of the Mac's.
struct Write {
    QString domain;
    QString key;
    Value value;
    Defaults::Host host = Defaults::Host::Any;
};

// Where the Mac keeps a value.
struct Place {
    QString domain;
    QString key;
    Defaults::Host host = Defaults::Host::Any;
    bool operator==(const Place &) const = default;
};

struct Option {
    QString name;
    QList<Write> writes; // the first one is looked at first when reading
};

struct Setting {
    QString id;
    QString name;
    QString note;
    bool toggle = false; // its options are "on" and "off"
    QString unset;       // the option that is in force when nothing is stored
    QList<Option> options;
    QString group = {};
    QString page = {}; // of System Settings
};

const QList<Setting> &all();
const Setting *setting(const QString &id);
QStringList groups();
QList<LiveSetting> settings();

// The option of each setting that is in force, by id.
QMap<QString, QString> read(const Defaults &defaults);
// False when there is no such option, or a value doesn't read back as stored.
bool set(Defaults &defaults, const QString &id, const QString &option);
// All that the options of a setting write to.
QList<Place> places(const Setting &setting);
// Makes the system take up what was set. Waits for its tools.
void finish(Processes &processes, const QStringList &ids);

} // namespace MacInput
