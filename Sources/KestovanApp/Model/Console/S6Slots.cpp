/*
 * Converts between a console's faders and the strip slots that run around its locked faders. The
 * constructor collects the locked positions in ascending map order, which the binary searches and
 * the early exit in `fader` need.
 */
#include "KestovanApp/Model/Console/S6Slots.h"

S6Slots::S6Slots(int faders, const S6::Strips &around) : m_faders(faders)
{
    for (auto lock = around.lowerBound(0); lock != around.end() && lock.key() < faders; ++lock)
        m_locked << lock.key();
    m_shown = faders - int(m_locked.size());
}

int S6Slots::slot(int fader) const
{
    return fader -
           int(std::lower_bound(m_locked.begin(), m_locked.end(), fader) - m_locked.begin());
}

// Steps past each locked fader at or before the running position. With 2 and 5 locked, slot 4
// becomes 5, then 6.
std::optional<int> S6Slots::fader(int slot) const
{
    if (slot < 0 || slot >= m_shown) return {};
    int fader = slot;
    for (const int locked : m_locked) {
        if (locked > fader) break;
        ++fader;
    }
    return fader;
}

QList<int> S6Slots::faders(const QList<int> &slots) const
{
    QList<int> result;
    for (const int slot : slots)
        if (const auto found = fader(slot)) result << *found;
    return result;
}

QList<int> S6Slots::slotsOf(const QList<int> &faders) const
{
    QList<int> result;
    for (const int fader : faders)
        if (!std::binary_search(m_locked.begin(), m_locked.end(), fader)) result << slot(fader);
    return result;
}
