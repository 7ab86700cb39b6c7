#pragma once

#include <QWidget>

// Is shown every window of the programs in its telling states, with the sheet that is open on it.
class Gallery {
public:
    virtual ~Gallery() = default;
    virtual void take(const QString &name, QWidget &window) = 0;
    void visit();
};

void loaderPictures(Gallery &gallery);
void mainPictures(Gallery &gallery);
void sheetPictures(Gallery &gallery);
void settingsPictures(Gallery &gallery);
void profileTabPictures(Gallery &gallery);
void pluginsPictures(Gallery &gallery);
void templateHelperPictures(Gallery &gallery);
void consolePictures(Gallery &gallery);
void studioPictures(Gallery &gallery);
