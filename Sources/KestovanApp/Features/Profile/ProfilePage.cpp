/*
 * Chooses what fills the profile page: search results while the filter has text, otherwise the tab
 * that the page names. The filter wins over the tab, so getting back to a tab takes clearing the
 * search.
 */
#include "KestovanApp/Features/Profile/ProfilePage.h"

#include "KestovanApp/Features/Profile/EuConTab.h"
#include "KestovanApp/Features/Profile/FinderTab.h"
#include "KestovanApp/Features/Profile/LiveTab.h"
#include "KestovanApp/Features/Profile/PreferencesTab.h"
#include "KestovanApp/Features/Profile/SearchResults.h"
#include "KestovanKit/Base/TextRules.h"

static Group tabOf(AppModel &model, DetailTab tab)
{
    switch (tab) {
    case DetailTab::Preferences:
        return preferencesTab(model);
    case DetailTab::Live:
        return liveTab(model, LiveTabState::of(model));
    case DetailTab::Finder:
        return finderTab(model, FinderTabState::of(model));
    case DetailTab::Eucon:
        return euconTab(model, EuConTabState::of(model));
    }
    return {};
}

Group profilePage(AppModel &model)
{
    const Page page = model.showing.page();
    // A filter of blanks alone is trimmed to nothing and counts as no search.
    if (const QString query = trimBlanks(page.search); !query.isEmpty())
        return searchResults(model, query);
    return tabOf(model, page.tab);
}
