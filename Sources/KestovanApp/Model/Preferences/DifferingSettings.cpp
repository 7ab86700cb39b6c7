/*
 * Keeps the set of labels that differed last time, and while the same Comparison is passed in,
 * asks it again only about settings whose stored value has changed since.
 */
#include "KestovanApp/Model/Preferences/DifferingSettings.h"

static bool holdSame(const Profile &a, const Profile &b, const Setting &setting)
{
    if (setting.storage == Storage::File) return holdSame(a.files, b.files, setting.label);
    // A setting may also be stored under its legacy label, so a change to either value has it
    // compared again.
    return holdSame(a.settings, b.settings, setting.label) &&
           (!setting.legacy || holdSame(a.settings, b.settings, setting.legacy->label));
}

const QSet<QString> &DifferingSettings::of(const Profile &profile,
                                           const std::shared_ptr<const Comparison> &by)
{
    const bool again = by == m_by;
    if (again && profile == m_profile) return m_labels;
    // Another Comparison may list other settings; a label it doesn't list would otherwise stay in
    // the set for good.
    if (!again) m_labels.clear();
    for (const Setting &setting : by->listedSettings()) {
        if (again && holdSame(profile, m_profile, setting)) continue;
        if (by->differs(setting, profile))
            m_labels.insert(setting.label);
        else
            m_labels.remove(setting.label);
    }
    m_by = by;
    m_profile = profile;
    return m_labels;
}
