/*
 * Talks to the Finder in two ways: scripts for listing and changing windows, and Accessibility for
 * tab titles and buttons. `run` turns script errors into a Failure; `attempt` and `number` wrap it
 * for callers that can go on without an answer. `captureNow` joins both sources into a layout, and
 * `updatePositions` uses such a capture to refresh a saved one. `capture` and `updatePositions`
 * read the screens first and do the rest in the background on a copy of this object.
 */
#include "KestovanApp/Model/Finder/FinderControl.h"

#include "KestovanApp/Model/Finder/FinderScripts.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

QString FinderControl::run(const QString &script) const
{
    constexpr int unanswered = -1744; // the user hasn't been asked yet
    const Scripts::Result result = m_mac.scripts.run(script);
    if (result.error == 0) return result.text.value_or(QString());
    // Both cases need the same step by the user, so they share one message; other errors show the
    // Finder's text or, without one, the number, as in "Finder: error -50".
    if (result.error == Scripts::refused || result.error == unanswered) {
        const QString name = AppName(m_mac).display();
        throw Failure(name +
                      " isn't allowed to control Finder. Turn it on in System Settings › Privacy & "
                      "Security › Automation › " +
                      name + " › Finder.");
    }
    throw Failure("Finder: " + (result.message.isEmpty() ? "error " + QString::number(result.error)
                                                         : result.message));
}

bool FinderControl::attempt(const QString &script) const
{
    try {
        run(script);
        return true;
    } catch (const Failure &) {
        return false;
    }
}

// Gives 0 for a failed script as well as for text that isn't a number; `newTab` reads 0 as no
// window.
int FinderControl::number(const QString &script) const
{
    try {
        return int(parseInt64(trimWhite(run(script))).value_or(0));
    } catch (const Failure &) {
        return 0;
    }
}

FinderTabs::Listing FinderControl::listing() const
{
    return FinderTabs::parse(run(FinderScripts::listWindows()));
}

QList<Element> FinderControl::standardWindows() const
{
    QList<Element> windows = m_access.copy<QList<Element>>(m_access.appElement(), "AXWindows")
                                 .value_or(QList<Element>());
    windows.removeIf([&](const Element &window) {
        // A window that doesn't tell its subrole is dropped too, since an empty optional differs
        // from any text.
        return m_access.copy<QString>(window, "AXSubrole") != "AXStandardWindow";
    });
    return windows;
}

// Looks only at the first tab group. An empty list means that the window shows no tab bar, and
// `titles` then uses the window's own title.
QList<Element> FinderControl::tabButtons(const Element &window) const
{
    const auto role = [&](const Element &element) {
        return m_access.copy<QString>(element, "AXRole").value_or(QString());
    };
    for (const Element &child : m_access.children(window)) {
        if (role(child) != u"AXTabGroup") continue;
        QList<Element> buttons = m_access.children(child);
        buttons.removeIf([&](const Element &tab) { return role(tab) != u"AXRadioButton"; });
        return buttons;
    }
    return {};
}

std::optional<QList<FinderTabs::Titles>> FinderControl::titles() const
{
    const auto title = [&](const Element &element) {
        return m_access.copy<QString>(element, "AXTitle").value_or(QString());
    };
    try {
        QList<FinderTabs::Titles> all;
        for (const Element &window : standardWindows()) {
            FinderTabs::Titles titles;
            const QList<Element> buttons = tabButtons(window);
            for (const Element &button : buttons)
                titles.tabs << title(button);
            // Runs backwards so that the lowest button marked as on wins; if none is, `selected`
            // keeps its default.
            for (int i = int(buttons.size()) - 1; i >= 0; --i)
                if (m_access.copy<double>(buttons[i], "AXValue") == 1) titles.selected = i;
            if (buttons.isEmpty()) titles.tabs << title(window);
            all << titles;
        }
        return all;
    } catch (const Failure &) {
        return {}; // without Accessibility access
    }
}

FinderLayout FinderControl::captureNow(const QList<QRectF> &areas) const
{
    const FinderTabs::Listing found = listing();
    // Failures for some windows are passed over as long as others were read. Only when nothing was
    // read is it an error, so that an empty layout can't pass for a Finder without windows.
    if (found.tabs.isEmpty() && !found.failures.isEmpty())
        throw Failure("Finder couldn't say where its windows are: " + found.failures.first());
    const auto stored = [&](QString path) {
        // "/Volumes/Audio/" loses its last slash, but the root "/" has to stay.
        if (path.size() > 1 && path.endsWith(u'/')) path.chop(1);
        return abbreviatedPath(path, m_mac.places.home());
    };
    FinderLayout layout;
    for (const FinderTabs::Window &window : FinderTabs::group(found.tabs, titles())) {
        FinderWindowSpec spec;
        QStringList paths;
        for (const FinderTabs::Tab &tab : window.tabs)
            paths << stored(tab.path);
        // The first tab becomes the window's folder and the rest its tabs: A, B, C are stored as A
        // with B and C. `selectedTab` still counts from A, as `arrangeTabs` expects.
        spec.path = paths.takeFirst();
        spec.view = window.shown().view;
        if (!paths.isEmpty()) {
            spec.tabs = paths;
            spec.selectedTab = window.selected;
        }
        FinderPlaces::take(spec, window.shown().bounds, areas);
        layout.windows.prepend(spec); // the front one is opened last
    }
    return layout;
}

QCoro::Task<FinderLayout> FinderControl::capture(Scope &scope) const
{
    const auto areas = FinderPlaces::usableAreas(m_mac.screens.all());
    co_return co_await off(scope, [finder = *this, areas] { return finder.captureNow(areas); });
}

// Expands both paths, resolves those that can be reached quickly, and compares them without
// trailing slashes and regardless of case. Paths that may take long are compared as written, so no
// server is asked.
bool FinderControl::samePath(const QString &a, const QString &b) const
{
    const auto normal = [&](const QString &path) {
        QString full = expandedPath(path, m_mac.places.home());
        try { // a server may not answer
            if (!Reachability::mayTakeLong(full)) full = m_mac.files.resolved(full);
        } catch (const FileError &) {
            // What isn't there is compared as it is written.
        }
        full = standardPath(full);
        while (full.size() > 1 && full.endsWith(u'/'))
            full.chop(1);
        return full;
    };
    return sameIgnoringCase(normal(a), normal(b));
}

QCoro::Task<FinderControl::Updated> FinderControl::updatePositions(Scope &scope,
                                                                   FinderLayout layout) const
{
    const auto areas = FinderPlaces::usableAreas(m_mac.screens.all());
    co_return co_await off(scope, [finder = *this, areas, layout] {
        Updated updated{layout};
        QList<FinderWindowSpec> open = finder.captureNow(areas).windows;
        for (FinderWindowSpec &window : updated.layout.windows) {
            // Only the window's first folder decides, not its tabs. Saved windows without an open
            // counterpart keep their places and aren't counted.
            const auto now = std::find_if(open.begin(), open.end(), [&](const auto &one) {
                return finder.samePath(one.path, window.path);
            });
            if (now == open.end()) continue;
            window.screen = now->screen;
            window.put({"", now->x, now->y, now->width, now->height});
            // A view that couldn't be read doesn't wipe out the saved one.
            if (now->view) window.view = now->view;
            ++updated.count;
            open.erase(now); // another window may show the same folder
        }
        return updated;
    });
}
