#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QWidget>

class Pane;

// Stands on the control that it belongs to, with an arrow. Return or one of its buttons ends what
// is typed there; a click elsewhere gives it up.
class Popover : public QWidget {
public:
    explicit Popover(QWidget *anchor);
    void set(const QList<Part> &parts);
    void open();
    void finish();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void place();

    QWidget *const m_anchor;
    QList<Part> m_parts;
    Pane *m_pane = nullptr; // made when it opens first
    bool m_above = false;
};
