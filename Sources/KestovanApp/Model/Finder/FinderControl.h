#pragma once

#include "KestovanApp/Model/Finder/FinderPlaces.h"
#include "KestovanApp/Model/Finder/FinderTabs.h"
#include "KestovanKit/Base/Reachability.h"
#include "KestovanKit/ProTools/AppAccess.h"

// Reads and arranges the Finder's windows. One operation at a time: two would put their tabs into
// each other's windows.
class FinderControl {
public:
    FinderControl(Mac &mac, Reachability &reachability)
        : m_mac(mac), m_reachability(reachability), m_access(mac, bundleId, "Finder")
    {
    }

    // A profile comes from anybody, and no desk has so many.
    static constexpr int mostFolders = 100;
    struct Result {
        QStringList arranged, missing;
        int closed = 0;
        int leftOut = 0;              // windows beyond `mostFolders`
        std::optional<QString> error; // what ended it early
    };
    QCoro::Task<Result> apply(Scope &scope, FinderLayout layout) const;

    // The windows open now. Throws Failure.
    QCoro::Task<FinderLayout> capture(Scope &scope) const;

    struct Updated {
        FinderLayout layout;
        int count = 0;
    };
    // The layout's windows where they are now. Throws Failure.
    QCoro::Task<Updated> updatePositions(Scope &scope, FinderLayout layout) const;

private:
    inline static const QString bundleId = QStringLiteral("com.apple.finder");
    // An arrangement under way.
    struct Arranging {
        QList<QRectF> areas;
        QSet<QString> far = {};                  // folders on drives and servers that are there
        QList<FinderTabs::Window> existing = {}; // not used yet
        bool tabsAreKnown = true;                // else each counts as a window
        qsizetype room = mostFolders;
        Result result = {};
        // The window at hand, now the front one.
        QStringList folders = {}; // empty: left out
        bool isNew = false;
        int front = 0; // the id of the tab shown
    };

    // What follows blocks while the Finder answers.
    QString run(const QString &script) const; // throws Failure
    bool attempt(const QString &script) const;
    int number(const QString &script) const; // 0 when there is none
    FinderTabs::Listing listing() const;     // throws Failure
    QList<Element> standardWindows() const;  // throws Failure
    QList<Element> tabButtons(const Element &window) const;
    std::optional<QList<FinderTabs::Titles>> titles() const;
    void showFrontTab(int tab) const;
    FinderLayout captureNow(const QList<QRectF> &areas) const;
    bool samePath(const QString &a, const QString &b) const;
    QStringList presentFolders(const FinderWindowSpec &window, Arranging &now) const;
    std::optional<FinderTabs::Window> take(QList<FinderTabs::Window> &windows,
                                           const QStringList &folders) const;
    std::optional<FinderTabs::Window> takeOpen(Arranging &now) const;
    void arrange(Arranging &now, const FinderWindowSpec &window) const;
    int close(const QList<FinderTabs::Window> &windows) const; // how many were told to

    template <class Work>
    auto off(Scope &scope, Work work) const
    {
        return m_mac.background.off(scope, Background::Queue::General, std::move(work));
    }
    QCoro::Task<QSet<QString>> farFolders(Scope &scope, FinderLayout layout) const;
    QCoro::Task<std::optional<int>> newTab(Scope &scope, int besides) const; // its id
    QCoro::Task<bool> addTabs(Scope &scope, int besides, QStringList folders) const;
    QCoro::Task<> arrangeTabs(Scope &scope, Arranging now, int shown) const;

    Mac &m_mac;
    Reachability &m_reachability;
    AppAccess m_access;
};
