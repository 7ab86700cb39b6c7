/*
 * Finds, presses and lists Pro Tools' menu items through the accessibility interface. press() and
 * isChecked() look their item up by path on each call, while listing() walks the menus downwards
 * and notes in `complete` whether something couldn't be read.
 */
#include "KestovanKit/ProTools/ProToolsMenus.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"

static QString shown(const QStringList &path)
{
    return path.join(QStringLiteral(" › "));
}

void ProToolsMenus::press(const QStringList &path) const
{
    const Element item = find(path);
    // Only a plain 0 counts as greyed out; an item that doesn't tell is clicked.
    if (sure<double>(item, "AXEnabled") == 0)
        throw PrefsError::io("“" + shown(path) + "” is greyed out right now (is a session open?).");
    if (const int code = click(item))
        throw PrefsError::io("Couldn't click “" + shown(path) + "” (AX error " +
                             QString::number(code) + ").");
}

bool ProToolsMenus::isChecked(const QStringList &path) const
{
    const auto mark = sure<QString>(find(path), "AXMenuItemMarkChar");
    return mark && !mark->isEmpty();
}

static std::optional<QString> shortcut(const QString &key, std::optional<double> modifiers)
{
    if (key.isEmpty()) return {};
    // Bit 8 means that ⌘ is absent, so 0 or no value gives ⌘ alone. With "S", 1 gives "⇧⌘S" and 9
    // gives "⇧S".
    const int bits = int(modifiers.value_or(0));
    QString text;
    if (bits & 4) text += u'⌃';
    if (bits & 2) text += u'⌥';
    if (bits & 1) text += u'⇧';
    if (!(bits & 8)) text += u'⌘';
    return text + key;
}

static MenuItemInfo described(const AppAccess &access, const Element &item, const QStringList &menu)
{
    MenuItemInfo info;
    info.path = menu + QStringList(access.sure<QString>(item, "AXTitle").value_or(QString()));
    info.enabled = access.sure<double>(item, "AXEnabled") != 0;
    info.mark = access.sure<QString>(item, "AXMenuItemMarkChar");
    if (info.mark && info.mark->isEmpty()) info.mark.reset();
    info.checked = info.mark.has_value();
    info.hasSubmenu = !access.sureChildren(item).isEmpty();
    info.shortcut = shortcut(access.sure<QString>(item, "AXMenuItemCmdChar").value_or(QString()),
                             access.sure<double>(item, "AXMenuItemCmdModifiers"));
    return info;
}

static void walk(const AppAccess &access, const Element &menu, const QStringList &path,
                 ProToolsMenus::Listing &into)
{
    for (const Element &item : access.sureChildren(menu)) {
        // Caught item by item, so one that can't be read costs only itself or the rest of its
        // submenu, and its neighbours are still listed.
        try {
            const MenuItemInfo info = described(access, item, path);
            // An item without a title can't be named by a path, so it is left out along with
            // anything below it.
            if (info.path.last().isEmpty()) continue;
            into.items << info;
            for (const Element &submenu : access.sureChildren(item))
                walk(access, submenu, info.path, into);
        } catch (const PrefsError &) {
            into.complete = false;
        }
    }
}

ProToolsMenus::Listing ProToolsMenus::listing(const std::optional<QStringList> &menus) const
{
    const auto wanted = [&](const QString &title) {
        return !menus || std::any_of(menus->begin(), menus->end(), [&](const QString &menu) {
            return sameIgnoringCase(menu, title);
        });
    };
    Listing listing;
    // A failure to read the menu bar itself is thrown to the caller; a failure within one menu
    // only makes the listing incomplete.
    for (const Element &entry : sureChildren(menuBar())) {
        try {
            const auto title = sure<QString>(entry, "AXTitle");
            if (!title || title->isEmpty() || *title == u"Apple" || !wanted(*title)) continue;
            for (const Element &menu : sureChildren(entry))
                walk(*this, menu, {*title}, listing);
        } catch (const PrefsError &) {
            listing.complete = false;
        }
    }
    return listing;
}
