/*
 * Keeps the windows and tabs of a simulated Finder in one list, front window first, behind a
 * single lock. Edits go through change(), which holds the lock for the whole step and tells of it
 * afterwards; readers work on the copy that windows() hands out. Callers name a tab by its id, and
 * find() turns that into indexes that hold only while the lock does. Reactions to unmounted
 * volumes, keys and scripts build on these same calls.
 */
#include "Studio/StudioFinder.h"

#include "KestovanKit/Base/TextRules.h"
#include "Studio/Studio.h"
#include "Studio/StudioFinderScreen.h"
#include "Studio/StudioFinderScript.h"

using namespace std::chrono_literals;

StudioFinder::StudioFinder(Studio &studio)
    : StudioProgram(studio, "com.apple.finder", "Finder", 0s),
      m_unmounted(studio.workspace.unmounted.subscribe([this](const QString &volume) {
          // Goes over a copy, so close() may change the list and take the lock meanwhile. The
          // slash on both sides lets the volume's own root match, but keeps /Volumes/A from
          // closing a tab in /Volumes/AB.
          for (const Window &window : windows())
              for (const Tab &tab : window.tabs)
                  if ((tab.folder + u'/').startsWith(volume + u'/')) close(tab.id);
      }))
{
    screen = std::make_shared<StudioFinderScreen>(studio, *this);
    startAtOnce();
}

QString StudioFinder::Tab::name(const QString &startupVolume) const
{
    if (folder.isEmpty()) return "Recents";
    return folder == u"/" ? startupVolume : lastComponent(folder);
}

template <class Change>
auto StudioFinder::change(Change change)
{
    // Declared before the locker and so destroyed after it: the lock is free again when others are
    // told, and they can call windows(). They are told even if nothing changed, as for an unknown
    // id.
    const auto telling = qScopeGuard([this] { tellChanged(); });
    const QMutexLocker locked(&m_lock);
    return change(m_windows);
}

QList<StudioFinder::Window> StudioFinder::windows() const
{
    const QMutexLocker locked(&m_lock);
    return m_windows;
}

void StudioFinder::ended()
{
    change([](auto &windows) { windows.clear(); });
}

int StudioFinder::open(const QString &folder, const QRect &bounds)
{
    return change([&](auto &windows) {
        // Each window that is open shifts the next by 20, starting over after ten: with three open
        // it lands at 260, 180, with ten at 200, 120 again.
        const int step = 20 * int(windows.size() % 10);
        const QRect usual(200 + step, 120 + step, 920, 464);
        windows.prepend({{{++m_lastId, folder}}, 0, bounds.isNull() ? usual : bounds});
        return m_lastId;
    });
}

int StudioFinder::openTab(const QString &folder)
{
    if (opensNoTabs) return 0;
    // Stays outside change(), as open() takes the same lock, which isn't recursive.
    if (windows().isEmpty()) return open(folder);
    return change([&](auto &windows) {
        Window &front = windows.first();
        // The size before appending is the index that the new tab gets.
        front.shown = int(front.tabs.size());
        front.tabs.append({++m_lastId, folder});
        return m_lastId;
    });
}

static std::pair<int, int> find(const QList<StudioFinder::Window> &windows, int id)
{
    for (int window = 0; window < windows.size(); ++window)
        for (int tab = 0; tab < windows[window].tabs.size(); ++tab)
            if (windows[window].tabs[tab].id == id) return {window, tab};
    return {-1, -1};
}

void StudioFinder::show(int id)
{
    change([&](auto &windows) {
        const auto [window, tab] = find(windows, id);
        if (window < 0) return;
        windows[window].shown = tab;
        windows.move(window, 0);
    });
}

void StudioFinder::close(int id)
{
    change([&](auto &windows) {
        const auto [window, tab] = find(windows, id);
        if (window < 0) return;
        Window &held = windows[window];
        held.tabs.removeAt(tab);
        // Keeps the same tab shown when one to its left goes: with 2 shown, closing 0 makes it 1.
        // If the shown one goes, its left neighbour follows, or for the first tab the next one.
        if (held.shown > 0 && held.shown >= tab) --held.shown;
        // No window stays without tabs, which drawing relies on when it looks up the shown one.
        if (held.tabs.isEmpty()) windows.removeAt(window);
    });
}

void StudioFinder::place(int id, const QRect &bounds)
{
    change([&](auto &windows) {
        if (const int window = find(windows, id).first; window >= 0)
            windows[window].bounds = bounds;
    });
}

// Calls `with` under the lock, so it must not call back into methods that take it. An unknown id
// is ignored.
void StudioFinder::changeTab(int id, const std::function<void(Tab &)> &with)
{
    change([&](auto &windows) {
        const auto [window, tab] = find(windows, id);
        if (window >= 0) with(windows[window].tabs[tab]);
    });
}

void StudioFinder::setView(int id, const QString &view)
{
    changeTab(id, [&](Tab &tab) { tab.view = view; });
}

void StudioFinder::setTarget(int id, const QString &folder)
{
    changeTab(id, [&](Tab &tab) { tab.folder = folder; });
}

void StudioFinder::press(const StudioEvents::Key &key)
{
    constexpr int t = 17;
    if (key == StudioEvents::Key{pid(), t, InputEvents::Command}) openTab();
}

void StudioFinder::reveal(const QString &folder)
{
    m_studio.workspace.activate(pid());
    // The frontmost window with exactly this folder wins, even if the tab is hidden behind
    // another; show() then brings up both.
    for (const Window &window : windows())
        for (const Tab &tab : window.tabs)
            if (tab.folder == folder) return show(tab.id);
    open(folder);
}

Scripts::Result StudioFinder::run(const QString &script)
{
    // Comes first, so a refusal is reported even while the Finder isn't running.
    if (refusesScripts) return {{}, refusesScripts, "Not authorized to send Apple events."};
    if (!isRunning()) return {{}, -600, "Application isn't running."};
    return StudioFinderScript(m_studio, *this).run(script);
}
