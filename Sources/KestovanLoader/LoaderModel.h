#pragma once

#include "KestovanLoader/LoaderScreen.h"
#include "Mac/Mac.h"

#include <QProperty>

// The portable loader without its window: lists the profiles beside it, follows Pro Tools, loads,
// reverts and hands over.
class LoaderModel {
public:
    explicit LoaderModel(Mac &mac);

    // Follows the state; a view reads it and calls the actions in it.
    const QBindable<LoaderScreen> screen() { return &m_screen; }
    const LoaderState &state() const { return m_state; }

    void select(const QString &path);
    // Lists the folder again and looks at everything anew.
    QCoro::Task<> refresh();
    void perform(LoaderCommand command);

private:
    // A failure that nobody caught is told, and leaves nothing busy.
    void run(QCoro::Task<> task);
    QCoro::Task<> readPlugins();
    QCoro::Task<> followPrefs();
    QCoro::Task<> prefsWritten();
    QCoro::Task<> load(bool includeMac);
    QCoro::Task<> poll();
    QCoro::Task<> revert();
    QCoro::Task<> quit();
    void handOff();
    void openProTools();
    void look();
    void plan();
    void show();
    QString planInputs() const;

    Mac &m_mac;
    DiskLoader m_loader;
    std::optional<DiskLoader::Maps> m_maps;
    std::optional<QSet<QString>> m_installed; // ids of this Mac's plug-ins, once they are read
    bool m_prefsWritten = true;               // by a Pro Tools that has quit
    LoaderState m_state;
    QString m_planned; // what the plan was made from
    QProperty<LoaderScreen> m_screen;
    Subscription m_active, m_mounted, m_unmounted, m_ended, m_quit;
    Scope m_listing, m_ending; // only the latest counts
    Scope m_scope;
};
