#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QDialog>

class Pane;

// What a sheet says and asks: questions, alerts, and sheets with content of their own.
struct Sheet {
    QString title;
    QString text = {}; // scrolls when it is long
    QList<Part> content = {};
    QList<Action> buttons = {}; // at the trailing edge; the last is the usual default
    QList<Action> leading = {};
    Handler<void()> cancel = {}; // by Escape or closing
    int width = 420;
    bool operator==(const Sheet &) const = default;
};

// A sheet on its window, there for as long as it has something to show.
class SheetView : public QDialog {
public:
    explicit SheetView(QWidget *window);
    void set(const std::optional<Sheet> &sheet);

protected:
    void reject() override;
    void closeEvent(QCloseEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    Sheet m_now;
    Pane *m_pane;
};
