#pragma once

#include "KestovanApp/Model/Preferences/Comparison.h"

// One difference that a person can remove in Pro Tools by hand.
struct ChecklistItem {
    QString id; // the setting's label
    QString title, location, current, wanted;
    bool operator==(const ChecklistItem &) const = default;
};
QList<ChecklistItem> checklist(const Comparison &compare, const Profile &profile);

// "Setup › Preferences › Display › Basics"
QString locationOf(const Setting &setting);
