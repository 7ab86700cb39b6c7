/*
 * Draws a hairline and, while its rule has a move handler, keeps a wider grip over it that turns
 * drags into widths for what stands before it in the layout.
 */
#include "KestovanApp/Layout/RuleView.h"

#include <QLayout>
#include <QMouseEvent>
#include <QPainter>

class RuleView::Grip : public QWidget {
public:
    explicit Grip(RuleView &rule) : QWidget(rule.parentWidget()), m_rule(rule)
    {
        setCursor(Qt::SplitHCursor);
        show();
    }

protected:
    void mousePressEvent(QMouseEvent *event) override
    {
        // Keeps the pointer's distance from that width: a press at 500 with 200 before it holds
        // 300, so a drag to 520 asks for 220.
        m_from = int(event->globalPosition().x()) - m_rule.widthBefore();
    }
    void mouseMoveEvent(QMouseEvent *event) override
    {
        move(int(event->globalPosition().x()) - m_from);
    }

private:
    void move(int width)
    {
        const Rule &rule = m_rule.m_now;
        const auto move = rule.move; // the rule may go with what it does
        // The inner max keeps clamp's bounds in order; where most is below least, least wins.
        if (move) move(std::clamp(width, rule.least, std::max(rule.least, rule.most)));
    }

    RuleView &m_rule;
    int m_from = 0;
};

void RuleView::set(const Rule &rule)
{
    m_now = rule;
    placeGrip();
}

void RuleView::placeGrip()
{
    if (!m_now.move || !parentWidget()) return delete m_grip;
    if (!m_grip) m_grip = new Grip(*this);
    // A sibling of the hairline, so both share the parent's coordinates.
    m_grip->setGeometry(geometry().adjusted(-3, 0, 3, 0));
    m_grip->raise();
}

int RuleView::widthBefore() const
{
    const QLayout *around = parentWidget()->layout();
    const QLayoutItem *before = around->itemAt(around->indexOf(this) - 1);
    return before ? before->geometry().width() : 0;
}

void RuleView::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), Theme::of().line);
}
