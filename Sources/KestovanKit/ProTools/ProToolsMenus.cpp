#include "KestovanKit/ProTools/ProToolsMenus.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"

static QString shown(const QStringList &path)
{
    return path.join(QStringLiteral(" › "));
}

static const char unreadable[] = "Couldn't read Pro Tools' menu bar.";

// Silence may not stand for an item without a mark, or one that can be chosen.
template <class T>
static std::optional<T> told(const ProToolsAccess &access, const Element &element,
                             const char *attribute)
{
    return access.sure<T>(element, attribute, unreadable);
}

static QList<Element> below(const ProToolsAccess &access, const Element &element)
{
    return told<QList<Element>>(access, element, "AXChildren").value_or(QList<Element>());
}

Element ProToolsMenus::menuBar() const
{
    const auto bar = copy<Element>(appElement(), "AXMenuBar");
    if (!bar) throw PrefsError::io(unreadable);
    return *bar;
}

Element ProToolsMenus::find(const QStringList &path) const
{
    const auto titled = [this](const Element &parent, const QString &title) {
        for (const Element &item : below(*this, parent)) {
            const auto found = told<QString>(*this, item, "AXTitle");
            if (found && sameText(*found, title)) return std::optional(item);
        }
        return std::optional<Element>();
    };
    if (path.isEmpty()) throw PrefsError::io("Empty menu path.");
    auto item = titled(menuBar(), path.first());
    if (!item) throw PrefsError::io("No “" + path.first() + "” menu in Pro Tools.");
    for (qsizetype depth = 1; depth < path.size(); ++depth) {
        const QList<Element> menus = below(*this, *item);
        item = menus.isEmpty() ? std::nullopt : titled(menus.first(), path[depth]);
        if (!item) throw PrefsError::io("Menu item not found: " + shown(path.first(depth + 1)));
    }
    return *item;
}

void ProToolsMenus::press(const QStringList &path) const
{
    const Element item = find(path);
    if (told<double>(*this, item, "AXEnabled") == 0)
        throw PrefsError::io("“" + shown(path) + "” is greyed out right now (is a session open?).");
    if (const int code = click(item))
        throw PrefsError::io("Couldn't click “" + shown(path) + "” (AX error " +
                             QString::number(code) + ").");
}

bool ProToolsMenus::isChecked(const QStringList &path) const
{
    const auto mark = told<QString>(*this, find(path), "AXMenuItemMarkChar");
    return mark && !mark->isEmpty();
}

static std::optional<QString> shortcut(const QString &key, std::optional<double> modifiers)
{
    if (key.isEmpty()) return {};
    const int bits = int(modifiers.value_or(0));
    QString text;
    if (bits & 4) text += u'⌃';
    if (bits & 2) text += u'⌥';
    if (bits & 1) text += u'⇧';
    if (!(bits & 8)) text += u'⌘';
    return text + key;
}

static MenuItemInfo described(const ProToolsAccess &access, const Element &item,
                              const QStringList &menu)
{
    MenuItemInfo info;
    info.path = menu + QStringList(told<QString>(access, item, "AXTitle").value_or(QString()));
    info.enabled = told<double>(access, item, "AXEnabled") != 0;
    info.mark = told<QString>(access, item, "AXMenuItemMarkChar");
    if (info.mark && info.mark->isEmpty()) info.mark.reset();
    info.checked = info.mark.has_value();
    info.hasSubmenu = !below(access, item).isEmpty();
    info.shortcut = shortcut(told<QString>(access, item, "AXMenuItemCmdChar").value_or(QString()),
                             told<double>(access, item, "AXMenuItemCmdModifiers"));
    return info;
}

static void walk(const ProToolsAccess &access, const Element &menu, const QStringList &path,
                 ProToolsMenus::Listing &into)
{
    for (const Element &item : below(access, menu)) {
        try {
            const MenuItemInfo info = described(access, item, path);
            if (info.path.last().isEmpty()) continue;
            into.items << info;
            for (const Element &submenu : below(access, item))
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
    for (const Element &entry : below(*this, menuBar())) {
        try {
            const auto title = told<QString>(*this, entry, "AXTitle");
            if (!title || title->isEmpty() || *title == u"Apple" || !wanted(*title)) continue;
            for (const Element &menu : below(*this, entry))
                walk(*this, menu, {*title}, listing);
        } catch (const PrefsError &) {
            listing.complete = false;
        }
    }
    return listing;
}
