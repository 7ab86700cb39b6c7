#pragma once

#include "KestovanKit/Surfaces/S6.h"

// Which fader of a console shows which strip of a layout, both counted from 0. They differ only
// where the layout goes around the locked faders.
class S6Slots {
public:
    explicit S6Slots(int faders) : m_faders(faders), m_shown(faders) {}
    S6Slots(int faders, const S6::Strips &around);

    int faders() const { return m_faders; }
    int shown() const { return m_shown; } // slots that have a fader
    // Of a locked fader: that of the next free one.
    int slot(int fader) const;
    // Nothing when no fader shows it.
    std::optional<int> fader(int slot) const;
    QList<int> faders(const QList<int> &slots) const;
    // Without the locked faders, which have none.
    QList<int> slotsOf(const QList<int> &faders) const;

private:
    int m_faders, m_shown;
    QList<int> m_locked; // in order
};
