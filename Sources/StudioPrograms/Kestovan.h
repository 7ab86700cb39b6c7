#pragma once

#include "KestovanApp/App/MenuBar.h"
#include "KestovanApp/App/Windows.h"
#include "StudioPrograms/OnScreen.h"

// The main application, from its start to its end.
class Kestovan {
public:
    explicit Kestovan(OnScreen &place);
    ~Kestovan();

    AppModel &model() { return m_model; }
    Windows &windows() { return m_windows; }
    MenuBar &menuBar() { return m_menuBar; }

private:
    OnScreen &m_place;
    AppModel m_model;
    Windows m_windows;
    MenuBar m_menuBar;
};

// Why the program can't start: a file of its own is missing or damaged. Nothing has changed yet.
std::optional<QString> damagedInstall(Mac &mac);
