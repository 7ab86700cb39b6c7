/*
 * Takes the pictures of the Finder and EuControl tabs of a profile, without the main window around
 * them. Each tab is built from a state made up here and put in a pane of its own. The two states
 * are filled step by step, from an empty tab to a full one, so a picture keeps what the earlier
 * steps have set.
 */
#include "KestovanApp/Features/Profile/EuConTab.h"
#include "KestovanApp/Features/Profile/FinderTab.h"
#include "KestovanApp/Layout/Pane.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"

static FinderLayout finderLayout()
{
    FinderWindowSpec sessions, bounces, samples;
    sessions.path = "~/Documents/Pro Tools";
    sessions.put(FinderWindowSpec::places[0]);
    sessions.view = "list";
    bounces.path = "~/Documents";
    bounces.tabs = QStringList{"~/Downloads", "/Volumes/TRAVEL/Sessions"};
    bounces.selectedTab = 1;
    bounces.put({"", 0.1, 0.1, 0.6, 0.6});
    bounces.screen = 1;
    bounces.view = "column";
    samples.path = "/Volumes/SAMPLES/Drums/Brushes and Mallets";
    samples.put(FinderWindowSpec::places[5]);
    return {{sessions, bounces, samples}};
}

void profileTabPictures(Gallery &gallery)
{
    GalleryStudio studio;
    AppModel &app = studio.app;
    // Comes before euControl() is asked for below, whose result is taken apart without a check and
    // so must not be empty.
    app.surfaces.readAgain();
    const auto take = [&](const QString &name, const Group &group, int height = 520) {
        // A new pane for each picture, gone when the picture is taken, so nothing remains of the
        // tab before.
        Pane pane;
        pane.set(group);
        pane.resize(880, height);
        gallery.take(name, pane);
    };
    FinderTabState finder{.profile = StoredProfile{"/a", {.name = "Anna"}}, .screens = 2};
    take("tab-finder-empty", finderTab(app, finder));
    finder.profile->profile.finder = finderLayout();
    // The samples window's folder on a drive is listed as missing.
    finder.missing << finderLayout().windows.last().path;
    take("tab-finder", finderTab(app, finder));
    finder.locked = "The Room Default can only be changed in Settings › Profiles.";
    take("tab-finder-locked", finderTab(app, finder));

    EuConTabState eucon{.profile = finder.profile, .now = app.surfaces.euControl()};
    // The profile is a copy that has the Finder layout by now but no EuControl settings yet.
    take("tab-eucontrol-empty", euconTab(app, eucon));
    // Starts as a copy of what the Mac has now, so the tab differs just in what the next four
    // lines change. replace() changes nothing in a text without the word.
    EuControlSettings saved = *eucon.now;
    saved.options["Gen/ShowMeterClip"] = "1";
    saved.options["General/MeterBallistics"] = "VU";
    saved.softKeys["Video.xml"].replace("Online", "Offline");
    saved.knobMaps["Bus Glue.xml"].replace("Ratio", "Slope");
    eucon.profile->profile.eucon = saved;
    take("tab-eucontrol", euconTab(app, eucon), 1000);
}
