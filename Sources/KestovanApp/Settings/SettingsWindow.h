#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Layout/SheetView.h"
#include "KestovanApp/Model/AppModel.h"

inline const QStringList settingsTabs{"general", "profiles", "room", "plugins", "advanced"};

// What the pages keep for as long as the window is open.
struct SettingsView {
    int tab = 0;
    bool loginOn = false, notificationsAllowed = true; // as the system says
    bool showsSessionStored = false, showsUnreadable = false, rescanned = false;
    std::optional<TrashRequest> trash; // its sheet
    QStringList trashable;             // what can be ticked there
    bool operator==(const SettingsView &) const = default;
};
using SettingsState = QProperty<SettingsView>;

Group generalSettings(AppModel &model, SettingsState &state);
Group profileSettings(AppModel &model);
Group roomSettings(AppModel &model);
Group pluginSettings(AppModel &model, SettingsState &state);
Group advancedSettings(AppModel &model, SettingsState &state);
Sheet sessionStoredSheet(AppModel &model, SettingsState &state);
Sheet trashSheet(AppModel &model, SettingsState &state);

// Every choice of the program.
class SettingsWindow : public Pane {
public:
    explicit SettingsWindow(AppModel &model);
    void showTab(const QString &tab); // empty: the one that was open

protected:
    void showEvent(QShowEvent *event) override;

private:
    Group describe();
    void fitPage();
    QCoro::Task<> lookAtPermissions();

    AppModel &m_model;
    SettingsState m_state;
    SheetView *m_sheet;
    Scope m_scope;
};
