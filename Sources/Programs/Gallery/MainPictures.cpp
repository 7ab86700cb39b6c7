#include "KestovanApp/Features/Main/MainWindow.h"
#include "KestovanApp/Settings/SettingsWindow.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"

void mainPictures(Gallery &gallery)
{
    GalleryStudio studio;
    AppModel &app = studio.app;
    MainWindow window(app);
    app.start();
    studio.settle();
    for (const StoredProfile &profile : app.library.profiles())
        if (profile.profile.name == "Frida - Post") app.library.select(profile.file);
    for (const DetailTab tab :
         {DetailTab::Preferences, DetailTab::Live, DetailTab::Finder, DetailTab::Eucon}) {
        app.showing.change([tab](Page &page) { page.tab = tab; });
        studio.settle();
        gallery.take("main-" + detailTabTitles[int(tab)].toLower().replace(' ', '-'), window);
    }
    app.showing.change([](Page &page) { page.search = "play"; });
    studio.settle();
    gallery.take("main-search", window);
    app.showing.change([](Page &page) {
        page.search.clear();
        page.tab = DetailTab::Preferences;
        page.onlyDifferences = false;
    });
    app.settings.showsProfileInfo.set(false);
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
    for (const QString &tab : settingsTabs) {
        window.showTab(tab);
        studio.settle();
        gallery.take("settings-" + tab, window);
    }
}
