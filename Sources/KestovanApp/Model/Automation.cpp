/*
 * Stores references to the parts that script commands work with; its three entry points call
 * notBuilt(). The constructor only binds the references, so those parts must outlive the object.
 */
#include "KestovanApp/Model/Automation.h"

#include "KestovanApp/Model/NotBuilt.h"

Automation::Automation(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                       ProToolsPrefs &prefs, LiveSettings &live, FinderWindows &finder, Rigs &rigs,
                       Capture &capture, Loading &loading, CurrentProfile &current,
                       RoomDefault &room)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_live(live), m_finder(finder), m_rigs(rigs), m_capture(capture), m_loading(loading),
      m_current(current), m_room(room)
{
}

void Automation::startScriptCommands()
{
    notBuilt();
}

void Automation::writeScriptInfo()
{
    notBuilt();
}

QCoro::Task<> Automation::runScriptCommand(QUrl)
{
    notBuilt();
    // This makes the function a coroutine, so an exception thrown in it reaches whoever awaits the
    // task.
    co_return;
}
