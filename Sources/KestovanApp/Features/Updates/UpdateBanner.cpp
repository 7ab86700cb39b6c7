/*
 * Turns an offered update into a banner whose buttons call back into Updates, and gives nothing
 * when there is no offer.
 */
#include "KestovanApp/Features/Updates/UpdateBanner.h"

#include "KestovanApp/Layout/Pieces.h"

std::optional<Group> updateBanner(Updates &updates)
{
    const auto offer = updates.updateOffer();
    if (!offer) return {};
    // Relies on a title being there whenever an offer is. Notes may be missing, and then What's
    // New is left out.
    Notice notice{*updates.updateTitle(), "arrow.down.circle"};
    if (offer->notes)
        notice.actions << Action{.title = "What's New",
                                 .run = [&updates] { updates.openNotes(); },
                                 .look = Action::Bare};
    notice.actions << Action{.title = "Not Now", .run = [&updates] { updates.dismissUpdate(); }}
                   << Action{.title = "Download…",
                             .run = [&updates] { updates.openUpdate(); },
                             .isDefault = true,
                             .help = "Opens the download page. Install the new version over this "
                                     "one - your profiles, backups and settings stay."};
    return banner(notice);
}
