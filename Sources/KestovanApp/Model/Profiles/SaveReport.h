#pragma once

#include "KestovanApp/Model/Profiles/Library.h"

// True when the profile was saved; else the person is told why it wasn't.
inline bool savedOrTold(Messages &messages, const Saved &saved, const QString &verb = "save",
                        const QString &where = {})
{
    if (saved) return true;
    const QString name = "“" + saved.profile.profile.name + "”";
    messages.showError(saved.how == Saved::Locked ? name + " is locked"
                                                  : "Couldn't " + verb + u' ' + name + where,
                       saved.why);
    return false;
}

// The same for a window that tells it in a line of its own.
inline QString whyNotSaved(const Saved &saved)
{
    const QString name = "“" + saved.profile.profile.name + "”";
    return (saved.how == Saved::Locked ? name + " is locked. " : "Couldn't save " + name + ". ") +
           saved.why;
}

inline QCoro::Task<> savedOrTold(Messages &messages, QCoro::Task<Saved> saving)
{
    savedOrTold(messages, co_await saving);
}
