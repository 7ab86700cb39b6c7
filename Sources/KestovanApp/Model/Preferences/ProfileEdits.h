#pragma once

#include "KestovanApp/Model/Preferences/Comparison.h"
#include "KestovanKit/ProTools/LiveMap.h"

// Values of settings in a profile that is changed by hand. Nothing here writes a file.
namespace ProfileEdits {

// What an editor offers.
bool isEditable(const Setting &setting);
std::optional<QString> editNote(const Setting &setting); // where else it can be changed
QStringList choices(const Setting &setting);
QStringList choices(const LiveSetting &setting);
QString rangeText(const Setting &setting);                       // "0–100 ms"; empty without limits
std::optional<quint32> requiredCategory(const Setting &setting); // of a slot's plug-ins

// What the profile holds.
std::optional<QString> choice(const Comparison &compare, const Setting &setting,
                              const Profile &profile);
std::optional<double> number(const Comparison &compare, const Setting &setting,
                             const Profile &profile);
std::optional<QString> plugin(const Setting &setting, const Profile &profile);

struct FavoriteEntry {
    QString hex; // as it stands in the list's value
    FavoritePlugin plugin;
    bool operator==(const FavoriteEntry &) const = default;
};
// Empty without a list; nothing when there is one that can't be read.
std::optional<QList<FavoriteEntry>> favorites(const Setting &setting, const Profile &profile);
std::optional<QList<FavoriteEntry>> favoritesIn(const QString &hex);

// Each leaves the profile alone when the setting can't hold the value.
void setChoice(Profile &profile, const Comparison &compare, const Setting &setting,
               const QString &name);
void setNumber(Profile &profile, const Comparison &compare, const Setting &setting, double number);
void setPlugin(Profile &profile, const Comparison &compare, const Setting &setting,
               const QString &hex);
void addFavorite(Profile &profile, const Comparison &compare, const Setting &setting,
                 const QString &hex);
void removeFavorite(Profile &profile, const Comparison &compare, const Setting &setting,
                    qsizetype at);
void setLive(Profile &profile, const QString &id, const QString &value);

} // namespace ProfileEdits
