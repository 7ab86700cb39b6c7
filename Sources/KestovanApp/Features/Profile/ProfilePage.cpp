#include "KestovanApp/Features/Profile/ProfilePage.h"

#include "KestovanApp/Features/Profile/EuConTab.h"
#include "KestovanApp/Features/Profile/FinderTab.h"
#include "KestovanApp/Features/Profile/LiveTab.h"
#include "KestovanApp/Features/Profile/PreferencesTab.h"

Group profilePage(AppModel &model)
{
    switch (model.showing.page().tab) {
    case DetailTab::Preferences:
        return preferencesTab(model);
    case DetailTab::Finder:
        return finderTab(model, FinderTabState::of(model));
    case DetailTab::Eucon:
        return euconTab(model, EuConTabState::of(model));
    case DetailTab::Live:
        return liveTab(model, LiveTabState::of(model));
    }
    return {};
}

std::optional<Sheet> profileSheet(AppModel &, const PageSheet &)
{
    return {};
}
