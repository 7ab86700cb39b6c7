#pragma once

#include "KestovanKit/Profiles/ProfileSync.h"
#include "Mac/Dialogs.h"

// Two copies of one profile that differ, and what is asked about them.
struct CopyQuestion {
    QString name, place; // of the other copy, in quotes
    ProfileSync::Relation relation = ProfileSync::Relation::BothChanged; // not Same
    QDateTime ours, theirs; // when each was changed, in the time zone to show

    enum class Replace { None, Ours, Theirs };
    Question question(const QLocale &locale) const;
    Replace meaning(const Answer &answer) const;
};
