#pragma once

#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanApp/Model/Surfaces/EuControlPause.h"
#include "KestovanKit/Base/Unfinished.h"
#include "KestovanKit/Surfaces/EuControlWriter.h"
#include "KestovanKit/Surfaces/KnobMap.h"

// EuControl's settings, S6 layouts and knob maps of profiles.
class Surfaces {
public:
    Surfaces(Common &common, Library &library);

    // EuControl's settings as last read: when its tab or another profile is shown there, when
    // the person comes back to the program, and whenever its files were written.
    std::optional<EuControlSettings> euControl() const { return m_euControl; }
    void readAgain();
    // What a load would change: against its files now, or as last read.
    QList<EuControl::Change> changes(const Profile &profile) const;
    QList<EuControl::Change> changesAsRead(const Profile &profile) const;

    // These tell the person what became of it. `only`: items ticked for a load.
    QCoro::Task<Outcome> loadEuControl(Profile profile, std::optional<QSet<QString>> only = {});
    QCoro::Task<> loadEuControlNow(Profile profile); // all of it, once the transport stopped
    QCoro::Task<Outcome> undoEuControlLoad();
    QCoro::Task<> saveEuControl(StoredProfile profile);

    void putRight(); // at the start: what the program's end cut short

    bool canUndo() const { return !m_undo.value().isEmpty(); }
    void forgetUndo(); // a new load begins

    // To Changes: saved by hand; whose settings were loaded into EuControl.
    Event<StoredProfile> updated;
    Event<QString> loaded;

    // These tell nobody.
    QCoro::Task<Saved> addS6Layouts(StoredProfile profile, QList<PortableLayout> layouts,
                                    bool replacing);
    QCoro::Task<Saved> removeS6Layout(StoredProfile profile, QString name);
    QCoro::Task<Saved> addKnobMaps(StoredProfile profile, QList<KnobMap> maps);
    QCoro::Task<Saved> removeKnobMap(StoredProfile profile, KnobMap map);
    QList<StoredProfile> profilesWithS6Layouts() const;
    QList<StoredProfile> profilesWithKnobMaps() const;
    static QList<KnobMap> knobMaps(const Profile &profile); // its own, then those of EuControl
    QList<KnobMap> euControlKnobMaps() const; // as last read, in the order of their files
    // The outcome is for whoever sends; without a text the person knows already.
    QCoro::Task<Outcome> sendKnobMapsToEuControl(QList<KnobMap> maps);

private:
    std::optional<EuControlSettings> euControlNow() const; // throws Failure
    QCoro::Task<Outcome> writeEuControl(Profile profile, QList<EuControl::Part> parts);

    void write(const QList<EuControl::Change> &changes, const QString &backupLabel,
               const SafeWriter::BackUp &backUp = {});
    QCoro::Task<std::shared_ptr<void>> closeEuControl(QString label);
    void setUndo(const SafeWriter::Receipts &receipts);

    Common &m_common;
    Library &m_library;
    EuControlPause m_pause;
    const Unfinished m_unfinished{m_common.mac, m_common.writer, "EuControl"};
    QProperty<std::optional<EuControlSettings>> m_euControl;
    QProperty<SafeWriter::Receipts> m_undo; // of the last load
    std::vector<Subscription> m_keptBackups;
    Subscription m_ended;
    QObject m_following;
    Scope m_scope;
};
