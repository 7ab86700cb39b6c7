#pragma once

#include <QDir>
#include <QWidget>

// Takes pictures of windows as they are now, with the sheet that is open on them.
class Gallery {
public:
    Gallery(QDir folder, QString suffix) : m_folder(std::move(folder)), m_suffix(std::move(suffix))
    {
    }
    void take(const QString &name, QWidget &window) const;

private:
    const QDir m_folder;
    const QString m_suffix;
};

// Each window in its telling states.
void loaderPictures(Gallery &gallery);
void mainPictures(Gallery &gallery);
void settingsPictures(Gallery &gallery);
void profileTabPictures(Gallery &gallery);
void pluginsPictures(Gallery &gallery);
void templateHelperPictures(Gallery &gallery);
void consolePictures(Gallery &gallery);
void studioPictures(Gallery &gallery);
