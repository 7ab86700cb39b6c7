/*
 * Adds a layout to a profile's list and keeps names apart, comparing them with `sameText`. A
 * replacement stays at its old place in the list; anything else goes to the end.
 */
#include "KestovanKit/Surfaces/S6Library.h"

#include "KestovanKit/Base/TextRules.h"

namespace S6Library {

static qsizetype find(const QString &name, const QList<PortableLayout> &in)
{
    const auto found = std::find_if(in.begin(), in.end(), [&](const PortableLayout &layout) {
        return sameText(layout.name, name);
    });
    return found == in.end() ? -1 : found - in.begin();
}

QList<PortableLayout> adding(PortableLayout layout, QList<PortableLayout> to, bool replacing)
{
    const qsizetype same = find(layout.name, to);
    if (same >= 0 && replacing) {
        to[same] = std::move(layout);
        return to;
    }
    if (same >= 0) layout.name = uniqueName(layout.name, to);
    to << std::move(layout);
    return to;
}

QString uniqueName(const QString &name, const QList<PortableLayout> &in)
{
    // Ends because the list is finite. With "Mix" and "Mix 2" there, "Mix" becomes "Mix 3".
    for (int number = 2;; ++number)
        if (const QString free = name + ' ' + QString::number(number); find(free, in) < 0)
            return free;
}

} // namespace S6Library
