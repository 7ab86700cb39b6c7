#pragma once

#include "KestovanApp/Layout/Records.h"

// All parts of one kind, with those in groups.
template <class What>
QList<What> all(const Group &group)
{
    QList<What> found;
    for (const Part &part : group.parts) {
        if (const auto *what = std::get_if<What>(&part.what)) found << *what;
        if (const auto *inner = std::get_if<Group>(&part.what)) found << all<What>(*inner);
    }
    return found;
}
