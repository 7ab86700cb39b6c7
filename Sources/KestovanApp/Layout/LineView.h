#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QHash>
#include <QLabel>

// For a tool tip: plain text that wraps.
QString helpText(const QString &text);

// Words with a symbol before them; never takes its text for markup.
class LineView : public QLabel {
public:
    LineView();
    void set(const Line &line);
    int heightForWidth(int width) const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void tint();
    int symbolSize() const;
    Line m_now;
    mutable QHash<int, int> m_heights; // of the text, by width
};
