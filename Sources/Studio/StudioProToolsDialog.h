#pragma once

#include "KestovanKit/Preferences/Setting.h"
#include "Studio/StudioScreen.h"

// A window of Pro Tools full of settings: its Preferences, or one tab's own. What is set there
// counts only once it is accepted.
struct StudioProToolsDialog {
    // What Pro Tools lends it for one drawing.
    struct Surroundings {
        QList<Setting> settings; // those that it may show
        std::function<QStringList(const Setting &)> value;
        std::function<bool(const Setting &)> greyedOut, refused;
        // Wraps a change of this dialog for later.
        std::function<StudioControl::Act(std::function<void(StudioProToolsDialog &)>)> change;
        std::function<void(bool accept)> close;
    };

    int number = 0; // each opening has its own
    QString title;
    QStringList tabs;
    QString tab = {};
    QMap<QString, QStringList> values = {}; // set here, by label
    QMap<QString, QString> typed = {};      // into fields, not confirmed yet
    QString menu = {};                      // the label of the pop-up that is open

    StudioControl draw(const Surroundings &around) const;
};
