#pragma once

#include "KestovanApp/Model/ProToolsPrefs.h"

// Everything done through Pro Tools' Preferences window.
class PrefsWindow {
public:
    PrefsWindow(Common &common, ProToolsPrefs &prefs);

    bool checking() const;
    std::optional<QString> checkNote() const; // why the last check gave no report

    // The check offered for a new version, then the queue.
    QCoro::Task<> afterProToolsStarted();
    QCoro::Task<> checkAgainstProTools();
    QCoro::Task<> runWindowQueue();
    // A note for the report.
    QCoro::Task<std::optional<QString>> applySessionStoredPrefs(Profile profile);

private:
    Common &m_common;
    ProToolsPrefs &m_prefs;
    Scope m_scope;
};
