/*
 * Answers the const queries with empty values: nothing waits, nothing can be undone, no session
 * counts as undone. The other member functions call notBuilt(). The constructor only stores
 * references, so all seven objects must outlive the Loading.
 */
#include "KestovanApp/Model/Loading.h"

#include "KestovanApp/Model/NotBuilt.h"

Loading::Loading(Common &common, SignedIn &signedIn, Library &library, Drives &drives,
                 ProToolsPrefs &prefs, LiveSettings &live, Surfaces &surfaces)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_drives(drives), m_prefs(prefs),
      m_live(live), m_surfaces(surfaces)
{
}

Waiting Loading::waiting() const
{
    return {};
}

bool Loading::canUndo() const
{
    return {};
}

QCoro::Task<How> Loading::accept(LoadRequest)
{
    notBuilt();
    // An empty How is its first enumerator, No; reordering the enum would change what {} means
    // here.
    co_return {};
}

QCoro::Task<> Loading::carryOut(LoadRequest, How, std::optional<Before>)
{
    notBuilt();
    co_return;
}

QCoro::Task<How> Loading::requestApply(LoadRequest)
{
    notBuilt();
    co_return {};
}

QCoro::Task<LoadOutcome> Loading::run(LoadRequest, bool)
{
    notBuilt();
    co_return {};
}

QCoro::Task<Outcome> Loading::undoLastApply()
{
    notBuilt();
    co_return {};
}

void Loading::cancelQueuedApply()
{
    notBuilt();
}

void Loading::dropLoadOf(const ProfileRef &)
{
    notBuilt();
}

void Loading::dropLoadsBut(const ProfileRef &)
{
    notBuilt();
}

void Loading::queueAfterTrash(LoadRequest)
{
    notBuilt();
}

void Loading::proToolsQuit()
{
    notBuilt();
}

Waiting Loading::take()
{
    // Nothing is returned after this call, so it must not come back: a Waiting is promised to the
    // caller.
    notBuilt();
}

bool Loading::undoneIn(const OpenSession &, const QString &) const
{
    return {};
}

void Loading::renamed(const ProfileRef &, const ProfileRef &)
{
    notBuilt();
}
