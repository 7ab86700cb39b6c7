/*
 * Takes the pictures of the main window and of the settings window. Those of the first start and
 * of the sidebar's places each get a studio of their own, because they change its files and
 * drives. The rest of the main window's pictures share one window that goes from state to state.
 * After a change, settle() lets background work and events finish, so that the picture shows the
 * result.
 */
#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Model/Profiles/ProfileNames.h"
#include "KestovanApp/Settings/SettingsWindow.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"

// Every kind of row that the sidebar has.
static void placesPicture(Gallery &gallery)
{
    GalleryStudio studio;
    AppModel &app = studio.app;
    StudioFiles &files = studio.studio.files;
    StudioWorkspace &workspace = studio.studio.workspace;
    const auto put = [&](const QString &folder, const QString &name, int day) {
        const Profile profile{.name = name,
                              .created = QDateTime({2025, 3, day}, {18, 20}, Qt::UTC)};
        // Both the time of creation and the file name are in UTC, so the names are the same
        // whatever the time zone of the machine.
        files.put(folder + u'/' + profileFileName(profile, QTimeZone::utc()), encode(profile));
    };
    const QString rig = app.library.rigFolder(), drive = "/Volumes/STAGE A/Profiles",
                  server = "/Volumes/SERVER/Everybody";
    put(rig, "Evening Mix with Strings, Choir and a Name Too Long to Show", 3);
    put(rig, "R&B <b>%1</b>", 4);
    // A lone brace is no complete profile, which gives the sidebar a file that can't be read.
    files.put(rig + "/Old mix room.kestovan", "{");
    for (const char *name : {"STAGE A", "SERVER"})
        workspace.mount(name);
    put(drive, "Anna", 1);
    put(drive, "Chloe", 9);
    put(server, "Guest", 2);
    app.start();
    app.library.addLocation(drive, true);
    app.library.addLocation(server, false);
    studio.settle();
    // Ejected only after settle() has run with the drive mounted, so the app meets it first
    // present and then gone.
    workspace.eject("SERVER");
    app.signedIn.become(QStringLiteral("Anna"));
    app.signedIn.setKey(QStringLiteral("Anna"));
    app.settings.loadRoomAtQuit.set(true);
    MainWindow window(app);
    window.resize(1080, 760);
    studio.settle();
    gallery.take("main-places", window);
}

// Before Pro Tools has ever been opened, and before anybody has a profile.
static void firstPicture(Gallery &gallery)
{
    GalleryStudio studio;
    // Both are removed before start(), so that the app never sees them.
    studio.studio.files.remove(studio.app.library.rigFolder());
    studio.studio.files.remove(studio.app.prefs.path());
    studio.app.start();
    MainWindow window(studio.app);
    window.resize(window.minimumSize());
    studio.settle();
    gallery.take("main-first", window);
}

void mainPictures(Gallery &gallery)
{
    firstPicture(gallery);
    placesPicture(gallery);
    GalleryStudio studio;
    AppModel &app = studio.app;
    MainWindow window(app);
    app.start();
    studio.settle();
    // Selected by name among the profiles of the furnished studio; without that name the selection
    // would stay as it was.
    for (const StoredProfile &profile : app.library.profiles())
        if (profile.profile.name == "Frida - Post") app.library.select(profile.file);
    // The made-up answer must be in place before the check asks for it. Its build number is high
    // enough to count as newer than the program.
    studio.studio.web.pages[UpdateCheck::url] = {200, R"({"version": "9.0", "build": 900000000,
                                                          "notes": "https://kestovan.invalid/notes"})"};
    studio.studio.await(app.updates.checkForUpdate());
    studio.settle();
    gallery.take("main-update", window);
    // Otherwise the update would still be there in the pictures that follow.
    app.updates.dismissUpdate();
    for (const DetailTab tab :
         {DetailTab::Preferences, DetailTab::Live, DetailTab::Finder, DetailTab::Eucon}) {
        app.showing.change([tab](Page &page) { page.tab = tab; });
        studio.settle();
        // The title becomes the file name, in lower case and with hyphens for blanks.
        gallery.take("main-" + detailTabTitles[int(tab)].toLower().replace(' ', '-'), window);
    }
    // The tab is still EuCon here, the last one of the loop; the next change goes back to
    // Preferences.
    app.showing.change([](Page &page) { page.search = "play"; });
    studio.settle();
    gallery.take("main-search", window);
    app.showing.change([](Page &page) {
        page.search.clear();
        page.tab = DetailTab::Preferences;
        page.onlyDifferences = false;
    });
    app.settings.showsProfileInfo.set(false);
    // Takes the larger of each measure: a hint of 820 by 400 would give 820 by 460.
    window.resize(window.minimumSizeHint().expandedTo({700, 460}));
    studio.settle();
    gallery.take("main-small", window);
}

void settingsPictures(Gallery &gallery)
{
    GalleryStudio studio;
    studio.app.start();
    studio.settle();
    SettingsWindow window(studio.app);
    // One window serves all tabs, and each tab gets time to fill before its picture.
    for (const QString &tab : settingsTabs) {
        window.showTab(tab);
        studio.settle();
        gallery.take("settings-" + tab, window);
    }
}
