#pragma once

#include <QList>
#include <QRectF>

struct Screen {
    QRectF frame; // y counts upwards from the bottom of the first screen
    QRectF visible;
    bool operator==(const Screen &) const = default;
};

class Screens {
public:
    virtual ~Screens() = default;
    virtual QList<Screen> all() const = 0; // the one with the menu bar first; may be empty
};
