#include "KestovanApp/Features/Profile/ProfilePage.h"

#include "KestovanApp/Layout/Pieces.h"

Group profilePage(AppModel &model)
{
    const DetailTab tab = model.showing.page().tab;
    return emptyPage({detailTabTitles[int(tab)], "hammer", "This tab isn't there yet."});
}

std::optional<Sheet> profileSheet(AppModel &, const PageSheet &)
{
    return {};
}
