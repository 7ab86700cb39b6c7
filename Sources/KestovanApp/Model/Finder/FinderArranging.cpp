/*
 * Brings the Finder's windows into a saved layout. `apply` leads: it checks slow folders first,
 * lists the open windows, then for each wanted window lets `arrange` reuse or open one and
 * `arrangeTabs` add or choose tabs, and at the end may close what wasn't reused. An `Arranging`
 * value carries the state from step to step; it is copied into each background call and handed
 * back, so two threads don't share it. Script failures in `arrange` end the run, while tab
 * problems are tolerated.
 */
#include "KestovanApp/Model/Finder/FinderControl.h"
#include "KestovanApp/Model/Finder/FinderScripts.h"
#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

static bool isFolder(const FileOps &files, const QString &path)
{
    const auto found = files.target(path);
    return found && found->isFolder();
}

// One that doesn't answer is missing: the others don't wait for it.
QCoro::Task<QSet<QString>> FinderControl::farFolders(Scope &scope, FinderLayout layout) const
{
    QSet<QString> there;
    for (const FinderWindowSpec &window : std::as_const(layout.windows)) {
        for (const QString &one : QStringList{window.path} + window.tabs.value_or(QStringList())) {
            const QString path = expandedPath(one, m_mac.places.home());
            // Only paths that may take long are looked at here; `presentFolders` checks the others
            // directly.
            if (!Reachability::mayTakeLong(path) || m_reachability.isOutOfReach(path)) continue;
            try {
                const auto look = [&files = m_mac.files, path] { return isFolder(files, path); };
                if (co_await m_reachability.on(scope, path, look, 5s)) there << path;
            } catch (const NoAnswer &) {
            }
        }
    }
    co_return there;
}

// The window's folder, then those of its tabs; without the first there is no window.
QStringList FinderControl::presentFolders(const FinderWindowSpec &window, Arranging &now) const
{
    // Slow paths are answered from the set gathered beforehand, so this step doesn't wait for a
    // server.
    const auto present = [&](const QString &path) {
        return Reachability::mayTakeLong(path) ? now.far.contains(path)
                                               : isFolder(m_mac.files, path);
    };
    const QString home = m_mac.places.home();
    if (!present(window.expandedPath(home))) {
        // Only the window is reported; its tabs are not looked at, even if their folders exist.
        now.result.missing << window.title();
        return {};
    }
    QStringList folders{window.expandedPath(home)};
    for (const QString &tab : window.tabs.value_or(QStringList())) {
        if (const QString path = expandedPath(tab, home); present(path))
            folders << path;
        else
            now.result.missing << lastComponent(tab);
    }
    return folders;
}

// The one that shows exactly these.
std::optional<FinderTabs::Window> FinderControl::take(QList<FinderTabs::Window> &windows,
                                                      const QStringList &folders) const
{
    // The same folders in the same order and number are needed: a window with A and B doesn't
    // match A alone. A match leaves the list, so one open window can't serve two wanted ones.
    for (qsizetype i = 0; i < windows.size(); ++i) {
        const auto &tabs = windows[i].tabs;
        if (std::equal(tabs.begin(), tabs.end(), folders.begin(), folders.end(),
                       [&](const auto &tab, const auto &path) { return samePath(tab.path, path); }))
            return windows.takeAt(i);
    }
    return {};
}

std::optional<FinderTabs::Window> FinderControl::takeOpen(Arranging &now) const
{
    if (now.tabsAreKnown) return take(now.existing, now.folders);
    // When tabs can't be told from windows, each folder is looked for as an entry of its own. The
    // search works on a copy: if A is found but B isn't, `existing` still holds A and a new window
    // is made.
    QList<FinderTabs::Window> left = now.existing;
    FinderTabs::Window open;
    for (const QString &folder : now.folders) {
        const auto one = take(left, {folder});
        if (!one) return {};
        open.tabs << one->tabs;
    }
    now.existing = left;
    return open;
}

void FinderControl::arrange(Arranging &now, const FinderWindowSpec &window) const
{
    now.folders = presentFolders(window, now);
    // A window that doesn't fit is skipped as a whole, without using up room. With room for 3, one
    // of 4 folders is left out and a later one of 2 still fits.
    if (now.folders.size() > now.room) {
        ++now.result.leftOut;
        now.folders.clear();
    }
    if (now.folders.isEmpty()) return;
    now.room -= now.folders.size();
    const auto open = takeOpen(now);
    now.isNew = !open;
    FinderScripts::WindowScript script{.folder = now.folders.first(),
                                       .bounds = FinderPlaces::bounds(window, now.areas),
                                       .view = window.view};
    // With an id the script works on that open window; without one it needs a new one.
    if (open) script.open = open->shown().id;
    try {
        run(FinderScripts::arrange(script));
    } catch (const Failure &failure) {
        now.result.error = failure.text();
        return;
    }
    // `newTab` needs this id to tell the new tab from the window it was made in.
    now.front = number(FinderScripts::frontWindow());
}

void FinderControl::showFrontTab(int tab) const
{
    try {
        const QList<Element> windows = standardWindows();
        const QList<Element> buttons =
            windows.isEmpty() ? QList<Element>() : tabButtons(windows.first());
        // The saved number may exceed the tabs there are, so it is checked against the buttons
        // found.
        if (tab >= 0 && tab < buttons.size()) m_access.click(buttons[tab]);
    } catch (const Failure &) {
        // Without Accessibility access the Finder's own choice stays.
    }
}

// The Finder makes a tab in its front window and shows it there.
QCoro::Task<std::optional<int>> FinderControl::newTab(Scope &scope, int besides) const
{
    struct Asked {
        qint64 pid = 0;
        int windows = 0;
        bool pressed = false;
    };
    // The lambda holds its own copy of this object because it runs on another thread. A pid of 0
    // in the answer means that the Finder couldn't be prepared, and no key is pressed.
    const Asked asked = co_await off(scope, [finder = *this, besides]() -> Asked {
        try {
            const AppAccess &access = finder.m_access;
            Asked asked{access.appElement().pid};
            finder.attempt(FinderScripts::bringToFront(besides));
            // Counted before the menu is used, because a higher count is how the new tab is
            // recognised below.
            asked.windows = finder.number(FinderScripts::countWindows());
            try {
                access.click(access.find({"File", "New Tab"}));
                asked.pressed = true;
            } catch (const Failure &) {
                // It has another name in other languages; the keys are the same.
            }
            return asked;
        } catch (const Failure &) {
            return {};
        }
    });
    if (!asked.pid) co_return std::nullopt;
    constexpr int t = 17;
    if (!asked.pressed) m_mac.events.pressKey(asked.pid, t, InputEvents::Command);
    // Looks up to 30 times, 100 ms apart, so about three seconds plus the time of the scripts. A
    // front id of 0 means no growth yet or no answer; the old id means the new tab isn't in front
    // yet.
    for (int look = 0; look < 30; ++look) {
        co_await m_mac.clock.sleep(scope, 100ms);
        const int front = co_await off(scope, [finder = *this, asked] {
            const bool grew = finder.number(FinderScripts::countWindows()) > asked.windows;
            return grew ? finder.number(FinderScripts::frontWindow()) : 0;
        });
        if (front && front != besides) co_return front;
    }
    co_return std::nullopt;
}

// True when all became tabs; a folder that didn't has a window of its own.
QCoro::Task<bool> FinderControl::addTabs(Scope &scope, int besides, QStringList folders) const
{
    bool all = true;
    for (const QString &folder : std::as_const(folders)) {
        const auto tab = co_await newTab(scope, besides);
        all = all && tab;
        // The next tab goes beside the newest one. If B becomes tab 12 and C fails, C gets its own
        // window and the result is false.
        besides = tab.value_or(besides);
        const QString script =
            tab ? FinderScripts::setFolder(*tab, folder) : FinderScripts::openWindow(folder);
        co_await off(scope, [finder = *this, script] { finder.attempt(script); });
    }
    co_return all;
}

QCoro::Task<> FinderControl::arrangeTabs(Scope &scope, Arranging now, int shown) const
{
    const int last = int(now.folders.size()) - 1;
    if (last == 0) co_return;
    // Folders may be missing, so a saved 5 with three folders left becomes 2, the last one.
    const int tab = std::min(shown, last);
    // In a new window the tab added last is in front, so even the first has to be chosen. If a
    // folder ended up in its own window, the numbers no longer fit and nothing is chosen.
    const bool choose =
        now.isNew ? co_await addTabs(scope, now.front, now.folders.sliced(1)) : tab != 0;
    if (choose) co_await off(scope, [finder = *this, tab] { finder.showFrontTab(tab); });
}

// All ids go into one script, so the result is the number of windows, not tabs, or 0 if that
// script failed.
int FinderControl::close(const QList<FinderTabs::Window> &windows) const
{
    QList<int> ids;
    for (const FinderTabs::Window &window : windows)
        for (const FinderTabs::Tab &tab : window.tabs)
            ids << tab.id;
    return !ids.isEmpty() && attempt(FinderScripts::close(ids)) ? int(windows.size()) : 0;
}

QCoro::Task<FinderControl::Result> FinderControl::apply(Scope &scope, FinderLayout layout) const
{
    Arranging now{FinderPlaces::usableAreas(m_mac.screens.all())};
    if (now.areas.isEmpty()) co_return Result{.error = "No screen found."};
    now.far = co_await farFolders(scope, layout);
    // Remembered before anything here brings the Finder forward, so that the earlier program can
    // get the front back at the end.
    const auto before = m_mac.workspace.frontmost();
    now = co_await off(scope, [finder = *this, now]() mutable {
        try {
            const auto titles = finder.titles();
            now.tabsAreKnown = titles.has_value();
            now.existing = FinderTabs::group(finder.listing().tabs, titles);
        } catch (const Failure &failure) {
            // This error survives only for an empty layout, where no later step would report it.
            // Otherwise `existing` stays empty and the wanted windows are opened as new ones.
            now.result.error = failure.text();
        }
        return now;
    });
    // Windows can be opened all the same, or tell what is wrong themselves.
    if (!layout.isEmpty()) now.result.error.reset();

    bool cameForward = false;
    for (const FinderWindowSpec &window : std::as_const(layout.windows)) {
        now = co_await off(scope, [finder = *this, now, window]() mutable {
            finder.arrange(now, window);
            return now;
        });
        if (now.result.error) break;
        if (now.folders.isEmpty()) continue;
        // Adding tabs uses the Finder's menu or keys, so it has to be in front. `exchange` makes
        // this happen once per run, and the pause gives the switch time to take effect.
        if (now.isNew && now.folders.size() > 1 && !std::exchange(cameForward, true)) {
            for (const RunningApp &finder : m_mac.workspace.running(bundleId))
                m_mac.workspace.activate(finder.pid);
            co_await m_mac.clock.sleep(scope, 300ms);
        }
        co_await arrangeTabs(scope, now, window.selectedTab.value_or(0));
        now.result.arranged << window.title();
    }
    if (now.result.error) co_return now.result;
    // Windows that were reused have been taken out of `existing`, so only the others are closed.
    if (layout.closeOthers)
        now.result.closed = co_await off(
            scope, [finder = *this, others = now.existing] { return finder.close(others); });
    if (cameForward && before && before->bundleId != bundleId)
        m_mac.workspace.activate(before->pid);
    co_return now.result;
}
