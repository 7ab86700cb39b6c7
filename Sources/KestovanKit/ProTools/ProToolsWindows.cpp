/*
 * Answers questions about Pro Tools' windows, its open session and its Preferences from
 * accessibility attributes and menu items, asking anew at each call. Some methods turn a
 * PrefsError into nothing or false, for callers that only want a hint; the others let it through,
 * so that a missing answer isn't mistaken for a missing window or session. `preferencesAvailable`
 * is the forgiving form of `preferencesItem`.
 */
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/ProTools/ProToolsMenus.h"

static const QList<Element> none;

static bool isDialog(const AppAccess &access, const Element &window)
{
    // A missing AXModal counts as 0. The subrole is then asked for, and a missing one matches
    // neither name.
    if (access.copy<double>(window, "AXModal").value_or(0) != 0) return true;
    const auto subrole = access.copy<QString>(window, "AXSubrole");
    return subrole == u"AXDialog" || subrole == u"AXSystemDialog";
}

// The first static text, the window itself being at depth 0.
static std::optional<QString> firstText(const AppAccess &access, const Element &element, int depth)
{
    if (access.copy<QString>(element, "AXRole") == u"AXStaticText") {
        const auto text = access.copy<QString>(element, "AXValue");
        if (text && !text->isEmpty()) return text;
    }
    // Elements at depth 4 are still looked at themselves, but their children aren't. The search
    // goes depth first, so a text deep in the first child comes before one directly in the second.
    if (depth > 3) return {};
    for (const Element &child : access.children(element))
        if (const auto text = firstText(access, child, depth + 1)) return text;
    return {};
}

std::optional<QString> ProToolsMenus::modalDialog(const std::optional<Element> &butFor) const
{
    try {
        const auto windows = copy<QList<Element>>(appElement(), "AXWindows").value_or(none);
        for (const Element &window : windows) {
            // An empty `butFor` equals no window, so then none is passed over.
            if (window == butFor || !isDialog(*this, window)) continue;
            if (const auto text = firstText(*this, window, 0)) return text;
            const auto title = copy<QString>(window, "AXTitle");
            // The fixed text keeps a dialog with neither text nor title from looking like no
            // dialog at all.
            return title && !title->isEmpty() ? *title : QStringLiteral("a dialog");
        }
    } catch (const PrefsError &) {
        // Without Pro Tools there is no dialog.
    }
    return {};
}

QList<ProToolsMenus::WindowInfo> ProToolsMenus::windows() const
{
    QList<WindowInfo> found;
    const auto windows = copy<QList<Element>>(appElement(), "AXWindows").value_or(none);
    for (const Element &window : windows)
        found << WindowInfo{copy<QString>(window, "AXTitle"), copy<QString>(window, "AXDocument")};
    return found;
}

// Nothing when the escapes aren't whole, or don't make a text.
static std::optional<QString> unescaped(const QString &text)
{
    // Finds a "%" without two hex digits after it: "50% mix" is turned down, "My%20Song" is not.
    static const QRegularExpression broken(QStringLiteral("%(?![0-9A-Fa-f]{2})"));
    if (text.contains(broken)) return {};
    return decodeUtf8(QByteArray::fromPercentEncoding(text.toUtf8()));
}

// Pro Tools gives a file as URL, or as a plain path whose "%" may be its own.
static QString pathOf(const FileOps &files, const QString &document)
{
    static const QRegularExpression url(QStringLiteral("^file://(localhost)?(?=/)"),
                                        QRegularExpression::CaseInsensitiveOption);
    QString path = document;
    path.remove(url);
    // An unchanged text had no URL prefix. If such a file exists, its name is taken literally, so
    // a real "Mix%20.ptx" keeps its "%20". Otherwise the escapes are decoded, or left alone when
    // they are broken.
    if (path == document && files.exists(path)) return path;
    return unescaped(path).value_or(path);
}

std::optional<QString> ProToolsMenus::openSession() const
{
    static const QStringList extensions{"ptx", "ptf", "pts", "ptxt"};
    bool answered = true;
    for (const Element &window : sure<QList<Element>>(appElement(), "AXWindows").value_or(none)) {
        const auto document = read<QString>(window, "AXDocument");
        const QString path = pathOf(m_mac.files, document.value.value_or(QString()));
        if (extensions.contains(pathExtension(path).toLower())) return path;
        // A window that didn't answer matters only if no session turns up in any other. Then "none
        // is open" can't be claimed, and the method throws below.
        answered = answered && document.answered;
    }
    if (!answered) throw PrefsError::io("Pro Tools isn't answering right now.");
    return {};
}

std::optional<bool> ProToolsMenus::isSessionOpen() const
{
    try {
        // The state of the menu item stands for the session: enabled means open. An item without a
        // readable state leaves the question unanswered.
        const auto enabled = copy<double>(find({"File", "Close Session"}), "AXEnabled");
        if (enabled) return *enabled != 0;
    } catch (const PrefsError &) {
        // It can't be told.
    }
    return {};
}

MenuItemInfo ProToolsMenus::preferencesItem() const
{
    const Listing setup = listing(QStringList("Setup"));
    for (const MenuItemInfo &item : setup.items)
        if (item.path.size() == 2 && item.path.last().startsWith(u"Preferences")) return item;
    // Only a complete listing proves that the item is missing.
    throw PrefsError::io(setup.complete ? "Menu item not found: Setup › Preferences"
                                        : "Couldn't read Pro Tools' menu bar.");
}

// A session may have that name, too; its windows show a document.
bool ProToolsMenus::isPreferences(const Element &window) const
{
    // A missing title doesn't match, whereas a missing document counts as none.
    return sure<QString>(window, "AXTitle").value_or(QString()).endsWith(u"Preferences") &&
           sure<QString>(window, "AXDocument").value_or(QString()).isEmpty();
}

bool ProToolsMenus::preferencesAvailable() const
{
    try {
        return preferencesItem().enabled;
    } catch (const PrefsError &) {
        return false;
    }
}
