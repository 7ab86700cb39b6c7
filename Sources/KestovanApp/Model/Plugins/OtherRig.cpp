/*
 * Tells how the rig that a profile was saved on differs from this one, as lines of text for a
 * message or the clipboard. OtherRig::of makes the value when there is something to compare, lines
 * writes it out, and showOtherRigList shows it shortened but copies it whole. Whether a banner is
 * hidden is kept in the settings under a key made from the profile's name, its rig and the time of
 * saving.
 */
#include "KestovanApp/Model/Plugins/OtherRig.h"

#include "KestovanKit/Base/TextRules.h"

namespace {

// 40 lines are shown whole; 41 become 38 and a note of 3 more, so the note never stands for a
// single line.
constexpr qsizetype linesWhole = 40, linesShown = 38;

// Another one for each time that the profile is saved.
QString bannerKey(const Profile &profile)
{
    // Seconds are counted from the start of 2001 in UTC: a rig saved one minute later gives "60.0"
    // at the end of the key. The profile must have a rig here.
    static const qint64 reference = QDateTime({2001, 1, 1}, {0, 0}, Qt::UTC).toSecsSinceEpoch();
    return profile.name + u'|' + profile.rig->id + u'|' +
           QString::number(profile.rig->saved.toSecsSinceEpoch() - reference) + ".0";
}

QString shortened(const QStringList &lines)
{
    if (lines.size() <= linesWhole) return lines.join('\n');
    return lines.mid(0, linesShown).join('\n') + "\n  …and " +
           QString::number(lines.size() - linesShown) + " more (Copy List has them all)";
}

} // namespace

std::optional<OtherRig> OtherRig::of(const Profile &profile, const QString &thisRigID,
                                     const std::optional<RigInventory> &thisRig)
{
    if (!profile.rig || profile.rig->id == thisRigID || !thisRig) return {};
    return OtherRig{*profile.rig, RigComparison::difference(*profile.rig, *thisRig)};
}

QStringList OtherRig::lines() const
{
    QStringList lines;
    // A copy, because this method is const and the sort changes the order.
    auto missing = difference.missing;
    const FinderOrder order;
    std::stable_sort(missing.begin(), missing.end(),
                     [&](const auto &a, const auto &b) { return order(a.name, b.name); });
    if (!missing.isEmpty()) lines << "Not on this rig:";
    for (const RigSnapshot::Plugin &plugin : missing)
        lines << "  " + plugin.name + (plugin.manufacturer ? " - " + *plugin.manufacturer : "") +
                     (plugin.version ? ' ' + *plugin.version : "");
    if (difference.older.isEmpty()) return lines;
    // The empty line separates the two parts, so it is left out when nothing is missing.
    if (!lines.isEmpty()) lines << QString();
    lines << "Older on this rig:";
    for (const auto &[plugin, have] : difference.older)
        lines << "  " + plugin.name + ": " + have + " here, " + plugin.version.value_or("?") +
                     " on " + rig.name;
    return lines;
}

void OtherRig::hideBanner(AppSettings &settings, const Profile &profile)
{
    QStringList hidden = settings.hiddenRigBanners.value();
    // Drops the keys from earlier saves, so that the list doesn't grow with each one. The
    // separator keeps "Mix" from matching "Mix 2".
    hidden.removeIf([&](const QString &key) { return key.startsWith(profile.name + u'|'); });
    settings.hiddenRigBanners.set(hidden << bannerKey(profile));
}

bool OtherRig::isBannerHidden(const AppSettings &settings, const Profile &profile)
{
    // The rig is tested first, as bannerKey uses it unchecked.
    return profile.rig && settings.hiddenRigBanners.value().contains(bannerKey(profile));
}

QCoro::Task<> showOtherRigList(Common &common, Scope &scope, OtherRig other)
{
    const QStringList lines = other.lines();
    const Answer answer = co_await common.messages.ask(
        scope, {other.rig.name + " vs this rig", shortened(lines), {"OK", "Copy List"}, 0});
    // 1 is the place of Copy List among the buttons, counted from 0.
    if (answer.button == 1)
        common.mac.application.copyText(other.rig.name + " vs " + common.settings.rigName() + '\n' +
                                        lines.join('\n'));
}
