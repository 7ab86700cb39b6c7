#include "KestovanApp/Model/Rigs.h"

#include "KestovanApp/Model/NotBuilt.h"

Rigs::Rigs(Common &common, Library &library, ProToolsPrefs &prefs)
    : m_common(common), m_library(library), m_prefs(prefs)
{
}

std::optional<RigInventory> Rigs::thisRig() const
{
    return {};
}

void Rigs::startRigTracking()
{
    notBuilt();
}

void Rigs::reloadRigs()
{
    notBuilt();
}

void Rigs::refreshRig(bool)
{
    notBuilt();
}

QCoro::Task<> Rigs::movePlugins(QList<PluginMover::Move>, bool)
{
    notBuilt();
    co_return;
}

QCoro::Task<> Rigs::undoLastPluginMove()
{
    notBuilt();
    co_return;
}

QCoro::Task<> Rigs::chooseRigFolder()
{
    notBuilt();
    co_return;
}

QCoro::Task<> Rigs::removeRig(QString)
{
    notBuilt();
    co_return;
}

void Rigs::setReferenceRig(const std::optional<QString> &)
{
    notBuilt();
}

void Rigs::setUADEnabled(bool)
{
    notBuilt();
}
