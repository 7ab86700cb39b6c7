#pragma once

#include "KestovanApp/Model/Base/Gate.h"
#include "KestovanApp/Model/Base/OnceMore.h"
#include "KestovanApp/Model/Plugins/RigReading.h"
#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"

struct RigsState {
    QString name;                                // of this rig
    QString folder;                              // where it keeps its profiles and plug-in lists
    std::shared_ptr<const RigInventory> thisRig; // nothing until it was read
    std::shared_ptr<const RigTable> table = std::make_shared<const RigTable>();
    QMap<QString, QString> fromProfiles; // rigs known from a profile alone: rig id, profile
    QList<RigsPackage::Problem> problems;
    std::optional<QString> reference;
    bool reading = false;
    QString status;
    int undoCount = 0;
    QString undoWhat;
    bool uadEnabled = false;
    // Each until its sheet is closed.
    std::shared_ptr<const PluginMover::MatchPlan> matchPlan;
    std::shared_ptr<const QList<RigPlugin>> uadPlan;
    bool operator==(const RigsState &) const = default;
};

// The plug-ins of every studio Mac. The rig folder may lie on a server that is slow or gone: it is
// read and written in the background only.
class Rigs {
public:
    Rigs(Common &common, Library &library, ProToolsPrefs &prefs);

    RigsState now() const { return m_now; }
    std::optional<RigInventory> thisRig() const;
    QString nameOf(const QString &id) const; // the id itself for one that isn't listed

    void startRigTracking();
    void windowShown();
    void reloadRigs();
    void refreshRig(bool force);
    QCoro::Task<Outcome> reloaded(); // once they are read anew
    void renameRig(const QString &name);

    void setReferenceRig(const std::optional<QString> &id);
    QCoro::Task<> removeRig(QString id);
    void planMatchToReference();
    void closePlans();
    QCoro::Task<> movePlugins(QList<PluginMover::Move> moves, bool asked);
    QCoro::Task<> undoLastPluginMove();

    QCoro::Task<> chooseRigFolder();
    void copyRigReport();

    // Universal Audio's licences.
    void setUADEnabled(bool on);
    QCoro::Task<> chooseUADProfile();
    void planUADMove();
    bool uadKept(const QString &file) const;
    void toggleUADKeep(const QString &file);

private:
    void say(const QString &status);
    // What stands in the way now, in place of `known`. Its line goes with it.
    void setProblem(QString &known, const QString &problem);
    QString folder() const;
    RigsPackage package() const { return RigsPackage::in(m_common.mac, folder()); }

    void watchPlugins();
    QCoro::Task<> refresh();
    QCoro::Task<> reload();
    QCoro::Task<> tabulate();
    QCoro::Task<> settingReference(std::optional<QString> id,
                                   std::optional<QString> insteadOf = {});

    bool refusedWhileOpen();
    QCoro::Task<bool> noted(PluginMover::Batch batch);
    void tellMoved(const PluginMover::Result &result, bool isNoted);
    void reloadCatalog();
    QCoro::Task<> changeFolder(QString from, QString to);

    void startUADWatching();
    QCoro::Task<bool> importUADProfile(QString file, bool quiet);
    QCoro::Task<bool> importNewerUADProfile();
    // For a newer UAD profile, which has all read anew; without one only when it is wanted.
    void look(bool again);

    Common &m_common;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    QProperty<RigsState> m_now;
    OnceMore m_refreshing{[this] { return refresh(); }}, m_reloading{[this] { return reload(); }};
    bool m_force = false;                      // the next refresh
    bool m_undoing = false;                    // a move: the log is read before it is asked
    bool m_choosingFolder = false;
    Gate m_writing{m_common.mac.clock};        // into the rig folder, or all of it to another one
    QString m_refreshProblem, m_reloadProblem; // of the last time
    std::optional<bool> m_unwritten; // whether by force, for when the folder answers again
    RigReading::InFolder m_inFolder; // as last read
    const std::unique_ptr<FileWatcher> m_pluginWatcher, m_rigsWatcher, m_uadWatcher;
    const Subscription m_reachable;
    Scope m_scope;
};
