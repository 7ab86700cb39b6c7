/*
 * Declares the receiver of script commands and the result that a command gives back. The receiver
 * owns only its scope; the rest are references to parts that must be built before it and outlive
 * it.
 */
#pragma once

#include "KestovanApp/Model/RoomDefault.h"

#include <QJsonObject>
#include <QUrl>

// Success is the default, so a failure has to set ok to false itself.
struct ScriptResult {
    bool ok = true;
    QString message;
    QJsonObject extra;
};

// Commands that other programs send as URLs.
class Automation {
public:
    Automation(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
               ProToolsPrefs &prefs, LiveSettings &live, FinderWindows &finder, Rigs &rigs,
               Capture &capture, Loading &loading, CurrentProfile &current, RoomDefault &room);

    void startScriptCommands();
    void writeScriptInfo();
    QCoro::Task<> runScriptCommand(QUrl url); // one after the other

private:
    Common &m_common;
    SignedIn &m_signedIn;
    Library &m_library;
    Drives &m_drives;
    ProToolsPrefs &m_prefs;
    LiveSettings &m_live;
    FinderWindows &m_finder;
    Rigs &m_rigs;
    Capture &m_capture;
    Loading &m_loading;
    CurrentProfile &m_current;
    RoomDefault &m_room;
    Scope m_scope;
};
