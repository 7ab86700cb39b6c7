#pragma once

#include "Mac/Scripts.h"
#include "Studio/OnRequest.h"
#include "Studio/StudioInput.h"
#include "Studio/StudioProgram.h"

#include <QRect>

// The studio's Finder: runs from the start. Its windows hold tabs, each a window of its own to a
// script. Any thread, but what a person does.
class StudioFinder : public StudioProgram {
public:
    struct Tab {
        int id = 0;
        QString folder; // empty: "Recents", which is no folder
        QString view = "icon view";
        QString name(const QString &startupVolume) const;
        bool operator==(const Tab &) const = default;
    };
    struct Window {
        QList<Tab> tabs;
        int shown = 0;
        QRect bounds;
        bool operator==(const Window &) const = default;
    };

    explicit StudioFinder(Studio &studio);
    ~StudioFinder() override { m_scope.cancel(); }

    QList<Window> windows() const; // front to back
    // What a person does. A window or tab is told by the id of one of its tabs.
    int open(const QString &folder, const QRect &bounds = {}); // the new window's tab
    int openTab(const QString &folder = {});                   // in the front window
    void show(int tab);                                        // and its window in front
    void close(int tab);
    void place(int tab, const QRect &bounds);
    void setView(int tab, const QString &view);
    void setTarget(int tab, const QString &folder);
    void press(const StudioEvents::Key &key);
    void reveal(const QString &folder); // in the window that shows it, or a new one

    // What a script makes of it; all that the Finder doesn't understand is refused.
    Scripts::Result run(const QString &script);

    // On request.
    std::atomic<int> refusesScripts = 0; // with this error
    std::atomic<bool> opensNoTabs = false;
    OnRequest<QString> newTabTitle{"New Tab"}; // a Mac in another language has another

protected:
    void readFiles() override {}
    void openDocument(const QString &document) override { open(document); }
    QCoro::Task<bool> mayQuit() override { co_return true; }
    QCoro::Task<> writeFiles() override { co_return; }
    void ended() override;

private:
    // Changes the windows, as seen from outside in one step.
    template <class Change>
    auto change(Change change);
    void changeTab(int id, const std::function<void(Tab &)> &with);

    mutable QMutex m_lock;
    QList<Window> m_windows;
    int m_lastId = 70;
    Subscription m_unmounted;
};
