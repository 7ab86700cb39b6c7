#pragma once

#include "KestovanApp/Model/ProToolsPrefs.h"
#include "KestovanKit/Plugins/PluginMover.h"

// The plug-ins of every studio Mac.
class Rigs {
public:
    Rigs(Common &common, Library &library, ProToolsPrefs &prefs);

    std::optional<RigInventory> thisRig() const;
    void startRigTracking();
    void reloadRigs();
    void refreshRig(bool force); // asked while one runs: one more follows
    QCoro::Task<> movePlugins(QList<PluginMover::Move> moves, bool asked);
    QCoro::Task<> undoLastPluginMove();
    QCoro::Task<> chooseRigFolder();
    QCoro::Task<> removeRig(QString id);
    void setReferenceRig(const std::optional<QString> &id);
    void setUADEnabled(bool on);

private:
    Common &m_common;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    Scope m_scope;
};
