#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Model/AppModel.h"

// Stands for the Mac's menu bar along the top of the screen: the program's menus, and its icon with
// the current profile's name.
class MenuBar : public QWidget {
public:
    explicit MenuBar(AppModel &model);
    QSize sizeHint() const override { return {760, 30}; }

protected:
    void closeEvent(QCloseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    AppModel &m_model;
};

// The menus of the program while it is in front.
QList<Action> programMenus(AppModel &model);
