#pragma once

#include "KestovanApp/Layout/Observing.h"
#include "KestovanLoader/LoaderScreen.h"

#include <QListWidget>
#include <QPointer>
#include <QVBoxLayout>
#include <QWidget>

// Draws the loader's one window from what its screen says.
class LoaderView : public QWidget {
public:
    LoaderView(QBindable<LoaderScreen> screen, std::function<void(QString)> select);

protected:
    void changeEvent(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void draw(const LoaderScreen &screen);
    void drawRows(const LoaderScreen &screen);
    QWidget *detail(const LoaderScreen &screen);

    std::function<void(QString)> m_select;
    LoaderScreen m_shown;
    bool m_drawn = false;
    QVBoxLayout *m_top, *m_detail;
    QListWidget *m_list;
    QPointer<AlertSheet> m_alert;
    std::unique_ptr<Observing> m_following;
};
