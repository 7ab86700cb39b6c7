#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Layout/Sheets.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "Studio/Studio.h"
#include "StudioPanel/FinderDesk.h"

// What a person does on the studio Mac beside the programs: starts and quits them, works in Pro
// Tools, plugs things in and out. Part of the stand-in.
class StudioPanel : public Pane {
public:
    explicit StudioPanel(Studio &studio);
    // The main application: here as a mere bundle, which other programs find.
    std::function<void()> install;

protected:
    bool eventFilter(QObject *target, QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void drawSoon();
    Group describe();

    QList<Part> questions();
    Group programs();
    Part program(const QString &name, StudioProgram &program);
    Part program(StudioSeat &seat);
    Part closed(const QString &bundle, const QString &where, QList<Action> actions = {});
    QList<Part> mainApp();
    QStringList onDrives() const;

    Group proTools();
    void addMarker(const QString &name);
    void openPreferences();
    QList<Action> preferences();

    Group finder();
    List finderTabs();
    QList<Action> finderMenu(int tab);
    QCoro::Task<> openFolder(bool asTab);

    Action newerVersion();
    Action secondScreen();
    Group thisMac();
    Part drive(const QString &name);

    Group shown();
    QCoro::Task<> openFile();

    // That makes the change, and then shows it.
    Action act(const QString &title, std::function<void()> run, bool enabled = true);
    Action toggle(const QString &title, bool on, std::function<void(bool)> set);

    Studio &m_studio;
    const SettingsMap m_map;
    FinderDesk *const m_desk;
    QString m_session; // chosen, not yet opened
    bool m_drawing = false;
    std::vector<Subscription> m_following;
    Subscription m_closing; // while it is only out of the way
    Sheets m_sheets{m_studio.files, m_studio.places, m_studio.workspace, m_studio.background,
                    m_studio.clock};
    Scope m_scope;
};
