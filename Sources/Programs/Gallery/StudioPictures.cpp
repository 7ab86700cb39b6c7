/*
 * Leads one studio and its app through a fixed series of states and hands a widget to the gallery
 * at each. Every picture shows what the steps before it left behind, so moving a step changes
 * those after it. The windows come first, then the status messages and the menus, and at the end
 * the panel with proTools started.
 */
#include "KestovanApp/App/MenuBar.h"
#include "KestovanApp/App/StatusMenu.h"
#include "KestovanApp/App/Windows.h"
#include "KestovanApp/Layout/Menus.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"
#include "StudioPanel/StudioPanel.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMenu>

void studioPictures(Gallery &gallery)
{
    GalleryStudio studio;
    AppModel &app = studio.app;
    app.start();
    studio.settle();
    Windows windows(app);
    for (const auto &[window, name] :
         {std::pair(Window::Scripts, "scripts"), std::pair(Window::Help, "help"),
          std::pair(Window::Main, "")}) {
        windows.open(window, window == Window::Help ? "guide" : "");
        // The main window has an empty name and is passed over here; its first picture waits for
        // the long message and the new size.
        if (*name) gallery.take(name, *windows.at(window));
    }
    app.messages.say(
        "Loaded “Frida - Post”: 14 preferences, 3 live settings, the Finder windows and "
        "EuControl's soft keys; 2 settings couldn't be loaded because this version of "
        "Pro Tools doesn't know them");
    windows.at(Window::Main)->resize(1080, 560);
    studio.settle();
    gallery.take("main-long-status", *windows.at(Window::Main));
    app.messages.say("Switched to “Frida - Post”");
    studio.settle();
    // The button is found by how its text begins, so this has to match the message above. If the
    // click opens no popup, that picture is left out.
    for (auto *button : windows.at(Window::Main)->findChildren<QAbstractButton *>())
        if (button->text().startsWith("Switched to")) button->click();
    if (QWidget *recent = QApplication::activePopupWidget()) {
        gallery.take("main-recent-messages", *recent);
        recent->close();
    }

    MenuBar bar(app);
    gallery.take("menu-bar", bar);
    QMenu menu;
    setMenu(&menu, statusMenu(app));
    gallery.take("menu-status", menu);
    menu.close();

    studio.studio.proTools.start();
    studio.settle();
    StudioPanel panel(studio.studio);
    panel.resize(520, 900);
    gallery.take("studio-panel", panel);
}
