/*
 * Takes one helper window through its empty, opened, cleaned and problem states, with one template
 * after another in the same window.
 */
#include "KestovanApp/Features/TemplateHelper/TemplateHelperWindow.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"

void templateHelperPictures(Gallery &gallery)
{
    GalleryStudio studio;
    TemplateHelperState &helper = studio.app.templateHelper;
    TemplateHelperWindow window(helper);
    gallery.take("template-helper-empty", window);

    const QStringList templates = helper.templates();
    const auto open = [&](const char *name) {
        // The answer is set before each open, as the template before may have been changed by
        // then.
        studio.studio.dialogs.answers = {{1}}; // what was changed is given up
        // The first path that contains the name is taken; value(0) gives an empty string when none
        // does.
        studio.studio.await(helper.open(templates.filter(name).value(0)));
    };
    open("Band Tracking");
    gallery.take("template-helper-opened", window);
    helper.cleanUp();
    helper.saveHouseFormat();
    gallery.take("template-helper-cleaned", window);
    open("Dialogue Edit");
    gallery.take("template-helper-directory", window);
    open("Piano Sketch");
    gallery.take("template-helper-older", window);
    helper.dropped({"/Users/anna/Desktop/Room Tone, take 3 (the long one).wav"});
    studio.settle();
    gallery.take("template-helper-problem", window);
}
