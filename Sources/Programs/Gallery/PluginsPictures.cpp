/*
 * Takes the pictures of the plug-ins window, from its first reading to plans made while Pro Tools
 * runs. One studio and one window serve them all, so each plan is closed before the next step.
 */
#include "KestovanApp/Features/Plugins/PluginsWindow.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"
#include "Studio/Samples/RigSamples.h"

#include <QPushButton>
#include <QTabBar>

void pluginsPictures(Gallery &gallery)
{
    GalleryStudio studio;
    Rigs &rigs = studio.app.rigs;
    PluginsWindow window(studio.app, rigs);
    // Taken before settle(), while the reading is still unfinished.
    gallery.take("plugins-reading", window);
    studio.settle();

    installRigs(studio.studio);
    rigs.renameRig("Studio A");
    rigs.setReferenceRig("6C0B6E52-3D0B-4C55-9B0E-0F6C1C1B2A01");
    studio.settle();
    gallery.take("plugins-differences", window);

    window.resize(window.minimumSize());
    gallery.take("plugins-smallest", window);
    window.resize(1180, 700);

    rigs.planMatchToReference();
    gallery.take("plugins-match", window);
    rigs.closePlans();
    rigs.planUADMove();
    gallery.take("plugins-uad", window);
    rigs.closePlans();

    window.findChild<QTabBar *>()->setCurrentIndex(int(PluginFilter::UADUnlicensed));
    gallery.take("plugins-unlicensed", window);

    studio.app.proTools.startWatching();
    studio.studio.proTools.start();
    // Waits until the app itself has noticed the launch, since the same plan as before is now made
    // with Pro Tools running.
    studio.studio.runUntil([&] { return studio.app.proTools.now().running; });
    rigs.planMatchToReference();
    gallery.take("plugins-match-later", window);
    rigs.closePlans();
}
