/*
 * Sets its members from the objects passed in. `editing`, `shownProfile` and `draftChanges` answer
 * with empty values, and the other methods call notBuilt().
 */
#include "KestovanApp/Model/Draft.h"

#include "KestovanApp/Model/NotBuilt.h"

Draft::Draft(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
             LiveSettings &live, Loading &loading)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_live(live),
      m_loading(loading)
{
}

std::optional<Editing> Draft::editing() const
{
    return {};
}

std::optional<Profile> Draft::shownProfile() const
{
    return {};
}

void Draft::beginEditing(const StoredProfile &)
{
    notBuilt();
}

void Draft::cancelEditing()
{
    notBuilt();
}

QCoro::Task<bool> Draft::leave()
{
    notBuilt();
    // The co_return makes this a coroutine, as in `saveDraft`; the empty braces stand for false.
    co_return {};
}

void Draft::change(const std::function<void(Profile &)> &)
{
    notBuilt();
}

QStringList Draft::draftChanges() const
{
    return {};
}

QCoro::Task<bool> Draft::saveDraft()
{
    notBuilt();
    co_return {};
}

Saved Draft::setProfileRecall(const StoredProfile &, const Setting &, std::optional<Recall>)
{
    notBuilt();
}
