#pragma once

#include "KestovanApp/Model/Profiles/Library.h"

// True when the profile was saved; else the person is told why it wasn't.
inline bool savedOrTold(Messages &messages, const Saved &saved)
{
    if (saved) return true;
    const QString name = "“" + saved.profile.profile.name + "”";
    messages.showError(saved.how == Saved::Locked ? name + " is locked" : "Couldn't save " + name,
                       saved.why);
    return false;
}
