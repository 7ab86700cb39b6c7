#pragma once

#include "KestovanKit/ProTools/MenuItemInfo.h"
#include "KestovanKit/ProTools/PrefsControl.h"
#include "KestovanKit/ProTools/ProToolsAccess.h"

// Pro Tools' menus, windows and Preferences. Any thread and blocking, but for what returns a task:
// that belongs to the main thread. What throws, throws PrefsError.
class ProToolsMenus : public ProToolsAccess {
public:
    using ProToolsAccess::ProToolsAccess;

    // Returns when the press was accepted; what it does comes later.
    void press(const QStringList &path) const;
    bool isChecked(const QStringList &path) const;

    struct Listing {
        QList<MenuItemInfo> items;
        bool complete = true; // false: Pro Tools stopped answering, and items are missing
    };
    // Every item of these menus, in any letter case; nothing: of all but the Apple menu.
    Listing listing(const std::optional<QStringList> &menus) const;
    QList<MenuItemInfo> list(const std::optional<QStringList> &menus = {}) const
    {
        return listing(menus).items;
    }

    struct WindowInfo {
        std::optional<QString> title;
        std::optional<QString> document; // a session's file, as URL or path

        template <class Members>
        static void members(Members &m)
        {
            m("title", &WindowInfo::title);
            m("document", &WindowInfo::document);
        }
        bool operator==(const WindowInfo &) const = default;
    };
    QList<WindowInfo> windows() const;
    // Its file; nothing: none is open. Throws when Pro Tools doesn't tell.
    std::optional<QString> openSession() const;

    // These never throw: nothing means that nothing was seen, which `isBusy` may explain.
    // Its text, or its title, or "a dialog"; one window may be passed over.
    std::optional<QString> modalDialog(const std::optional<Element> &butFor = {}) const;
    std::optional<bool> isSessionOpen() const;
    // Whether Pro Tools has come up far enough to show its Preferences.
    bool preferencesAvailable() const;
    MenuItemInfo preferencesItem() const;            // throws
    bool isPreferences(const Element &window) const; // throws

    // Makes the changes in Pro Tools' Preferences window and takes them over, all or none: throws
    // ControlsRefused with each that can't be made. What the controls showed before.
    QCoro::Task<QStringList> setPreferences(Scope &scope, QList<PrefsControl> changes) const;
    // What the window shows for each, in the same order; changes nothing.
    QCoro::Task<QList<PrefsShown>> readPreferences(Scope &scope,
                                                   QList<PrefsReading> readings) const;
    inline static const QString greyedOut = QStringLiteral("greyed out in Preferences");
};
