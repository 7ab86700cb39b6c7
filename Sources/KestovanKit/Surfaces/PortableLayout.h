#pragma once

#include "KestovanKit/Base/Record.h"

#include <QUuid>

struct PortableStrip {
    int fader = 1;
    QString track;

    template <class Members>
    static void members(Members &m)
    {
        m("fader", &PortableStrip::fader);
        m("track", &PortableStrip::track);
    }
    bool operator==(const PortableStrip &) const = default;
};

// An S6 layout that any session can take in: faders and the names of their tracks.
struct PortableLayout {
    QUuid id = QUuid::createUuid(); // tells rows of a list apart; never written
    QString name;
    QList<PortableStrip> strips;
    std::optional<QString> from; // the session it was taken from

    template <class Members>
    static void members(Members &m)
    {
        m("name", &PortableLayout::name);
        m("strips", &PortableLayout::strips);
        m("from", &PortableLayout::from);
    }
    bool operator==(const PortableLayout &) const = default;
};
