/*
 * Has the pictures of all groups of windows taken one after another by the same gallery.
 */
#include "Programs/Gallery/Gallery.h"

void Gallery::visit()
{
    loaderPictures(*this);
    mainPictures(*this);
    sheetPictures(*this);
    settingsPictures(*this);
    profileTabPictures(*this);
    pluginsPictures(*this);
    templateHelperPictures(*this);
    consolePictures(*this);
    studioPictures(*this);
}
