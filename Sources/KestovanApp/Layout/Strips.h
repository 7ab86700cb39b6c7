#pragma once

#include "KestovanApp/Layout/Theme.h"

#include <QWidget>

// One fader position as a console's picture shows it.
struct Strip {
    int number = 0;
    QString name = {}, kind = {}, note = {}; // note: what it covers, or that its track is missing
    QColor colour = {};                      // of its track
    bool locked = false, dimmed = false, selected = false, landing = false;
    bool washed = false; // a lock in Locked Faders mode
    bool preview = false;
    bool focused = false;      // the keyboard is there
    QString placeholder = "—"; // without a name
    bool operator==(const Strip &) const = default;
};

void drawStrip(QPainter *painter, const QRect &where, const Strip &strip, const Theme &theme);

// Eight strips under their title.
class ConsoleModule : public QWidget {
public:
    void show(const QString &title, const QList<Strip> &strips, bool preview = false);
    QRect placeOf(int strip) const;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QRect around(int strip) const;
    QString m_title;
    QList<Strip> m_strips;
    bool m_preview = false;
};
