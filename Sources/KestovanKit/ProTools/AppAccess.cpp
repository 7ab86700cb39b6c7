/*
 * Reads and works the controls of another running program through Accessibility. Every attribute
 * read passes through `readAny`, which tells "has none" from "didn't answer"; `copy` and `sure` in
 * the header then treat silence as absence or as an error. Copies share `m_busy`, so one slow
 * failure quiets them all for a while.
 */
#include "KestovanKit/ProTools/AppAccess.h"

#include "KestovanKit/Base/TextRules.h"

bool AppAccess::isBusy() const
{
    // Other copies may write `until` from their own threads.
    const QMutexLocker locked(&m_busy->lock);
    return m_busy->until && m_mac.clock.steady() < *m_busy->until;
}

Element AppAccess::appElement() const
{
    if (!isTrusted(false))
        throw PrefsError::io("This app needs Accessibility access: System Settings › Privacy & "
                             "Security › Accessibility.");
    const auto running = m_mac.workspace.running(m_bundleId);
    if (running.isEmpty()) throw PrefsError::io(m_name + " isn't running.");
    return m_mac.accessibility.application(running.first().pid);
}

bool AppAccess::runs(const Element &element) const
{
    // Compares process ids, so an element of an earlier run doesn't count once the program was
    // started anew.
    const auto running = m_mac.workspace.running(m_bundleId);
    return std::any_of(running.begin(), running.end(),
                       [&](const RunningApp &app) { return app.pid == element.pid; });
}

AppAccess::Reading<Accessibility::Held> AppAccess::readAny(const Element &element,
                                                           const char *attribute) const
{
    const auto start = m_mac.clock.steady();
    // Returns unanswered without asking, so that a hanging program or a passed deadline costs no
    // further wait.
    if (isBusy() || (m_end && start >= *m_end)) return {{}, false};
    auto answer = m_mac.accessibility.attribute(element, QLatin1StringView(attribute));
    if (answer.code == 0) return {std::move(answer.value), true};
    if (answer.code == Accessibility::cannotComplete) {
        const auto now = m_mac.clock.steady();
        const QMutexLocker locked(&m_busy->lock);
        // Only a slow failure marks the program as busy. With `slow` at 800 and `spare` at 2000,
        // one after 900 stops all reads for the next 2000, while one after 300 is just a single
        // missing answer.
        if (now - start > slow) m_busy->until = now + spare;
        return {{}, false};
    }
    // A control that has gone says nothing of the one that took its place.
    return {{}, answer.code != Accessibility::invalidElement};
}

void AppAccess::enter(const Element &field, const QString &text) const
{
    // The results of the three steps are not looked at, so a caller has to read the field again to
    // know whether the text was taken.
    m_mac.accessibility.set(field, "AXFocused", 1.0);
    m_mac.accessibility.set(field, "AXValue", text);
    click(field, "AXConfirm");
}

Element AppAccess::menuBar() const
{
    const auto bar = copy<Element>(appElement(), "AXMenuBar");
    if (!bar)
        throw PrefsError::io("Couldn't read " + m_name + (m_name.endsWith(u's') ? "'" : "'s") +
                             " menu bar.");
    return *bar;
}

Element AppAccess::find(const QStringList &path) const
{
    const auto titled = [this](const Element &parent, const QString &title) {
        for (const Element &item : sureChildren(parent)) {
            const auto found = sure<QString>(item, "AXTitle");
            if (found && sameText(*found, title)) return std::optional(item);
        }
        return std::optional<Element>();
    };
    if (path.isEmpty()) throw PrefsError::io("Empty menu path.");
    auto item = titled(menuBar(), path.first());
    if (!item) throw PrefsError::io("No “" + path.first() + "” menu in " + m_name + ".");
    for (qsizetype depth = 1; depth < path.size(); ++depth) {
        // An item's entries lie one level deeper, in the menu that is its first child. For a path
        // of two titles, the loop runs once: from the menu bar's item to its menu, then to the
        // entry in it.
        const QList<Element> menus = sureChildren(*item);
        item = menus.isEmpty() ? std::nullopt : titled(menus.first(), path[depth]);
        if (!item)
            throw PrefsError::io("Menu item not found: " +
                                 path.first(depth + 1).join(QStringLiteral(" › ")));
    }
    return *item;
}
