#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QPointer>
#include <QWidget>

// A hairline. One that can be moved has a wider grip, which lies over the parts beside it.
class RuleView : public QWidget {
public:
    ~RuleView() override { delete m_grip; }
    void set(const Rule &rule);

protected:
    void paintEvent(QPaintEvent *event) override;
    void moveEvent(QMoveEvent *) override { placeGrip(); }
    void resizeEvent(QResizeEvent *) override { placeGrip(); }

private:
    class Grip;
    void placeGrip();
    int widthBefore() const;

    Rule m_now;
    QPointer<QWidget> m_grip;
};
