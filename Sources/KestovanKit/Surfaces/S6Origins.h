#pragma once

#include "KestovanKit/Surfaces/S6.h"

namespace S6 {

// Which one of `before` each of `now` was, by its place there; nothing for a new one. Numbers,
// names and ids can occur twice: those that are most alike find each other first. `likeness` goes
// from 0, not the same, to 4.
using Origins = QList<std::optional<qsizetype>>;
template <class T, class Likeness>
Origins originsOf(const QList<T> &now, const QList<T> &before, Likeness likeness)
{
    Origins origins(now.size());
    for (int wanted = 4; wanted > 0; --wanted)
        for (qsizetype i = 0; i < now.size(); ++i)
            for (qsizetype old = 0; !origins[i] && old < before.size(); ++old)
                if (likeness(now[i], before[old]) == wanted && !origins.contains(old))
                    origins[i] = old;
    return origins;
}

// Of layouts that come from the same reading of a session.
inline int likeness(const Layout &one, const Layout &other)
{
    if (!one.from || one.from != other.from) return 0;
    return 1 + 2 * (one.name == other.name) + (one.strips == other.strips);
}

} // namespace S6
