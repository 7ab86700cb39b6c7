#pragma once

#include "KestovanApp/Model/Preferences/Comparison.h"

// Which settings of a profile differ from the preferences, by label. After a change only what it
// touched is compared again.
class DifferingSettings {
public:
    const QSet<QString> &of(const Profile &profile, const std::shared_ptr<const Comparison> &by);

private:
    std::shared_ptr<const Comparison> m_by;
    Profile m_profile;
    QSet<QString> m_labels;
};
