#pragma once

#include "KestovanApp/Model/AppModel.h"

#include <QWidget>

// The program's windows: each there once, made when it is first opened.
class Windows {
public:
    explicit Windows(AppModel &model);
    ~Windows();

    void open(Window window, const QString &tab = {});
    QWidget *at(Window window); // made when it isn't there yet
    QWidgetList all() const;    // made so far

private:
    std::unique_ptr<QWidget> make(Window window);
    void addShortcuts(QWidget *window);

    AppModel &m_model;
    std::map<Window, std::unique_ptr<QWidget>> m_windows;
    Subscription m_opened, m_needed;
};
