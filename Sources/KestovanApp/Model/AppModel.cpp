#include "KestovanApp/Model/AppModel.h"

AppModel::AppModel(Mac &mac, Maps asShipped)
    : mac(mac), maps(std::move(asShipped)), writer(mac), menus(mac), ptsl(mac),
      settings(mac.defaults, mac.system), messages(mac),
      proTools(mac, menus, ptsl, settings, messages), common{mac,      maps,    writer,
                                                             menus,    ptsl,    settings,
                                                             messages, showing, proTools},
      signedIn(common), library(common, signedIn), drives(common, signedIn, library),
      prefs(common, library), window(common, prefs), live(common, library),
      surfaces(common, library), finder(common, library), rigs(common, library, prefs),
      capture(common, signedIn, library, prefs, live, rigs),
      loading(common, signedIn, library, drives, prefs, live, surfaces),
      current(common, signedIn, library, drives, prefs, live, surfaces, finder, capture, loading),
      draft(common, signedIn, library, prefs, live, loading),
      sessions(common, signedIn, library, drives, prefs, window, live, surfaces, capture, loading,
               current),
      room(common, signedIn, library, live, capture, loading, current, sessions),
      runFollower(common, signedIn, library, prefs, window, live, surfaces, rigs, capture, loading,
                  current, sessions, room),
      automation(common, signedIn, library, drives, prefs, live, finder, rigs, capture, loading,
                 current, room),
      updates(common), diagnostics(common, library, prefs), templateHelper(common)
{
}
