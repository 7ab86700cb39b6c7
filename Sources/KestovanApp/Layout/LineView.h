#pragma once

#include "KestovanApp/Layout/Records.h"

#include <QHash>
#include <QLabel>

// For a tool tip: plain text that wraps.
QString helpText(const QString &text);
// Where one is asked for. A widget's own property would be read out, with its markup.
bool showHelp(QEvent *event, QWidget *widget, const QString &help);

// Words with a symbol before them; never takes its text for markup.
class LineView : public QLabel {
public:
    LineView();
    void set(const Line &line);
    int heightForWidth(int width) const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent *event) override;
    void changeEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void tint();
    void write();
    QString fitting() const;
    int symbolSize() const;
    Line m_now;
    mutable QHash<int, int> m_heights; // of the text, by width
};
