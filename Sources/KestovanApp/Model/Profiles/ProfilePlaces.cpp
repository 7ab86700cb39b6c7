/*
 * Works out in which folders profiles are looked for and how those folders are called on screen.
 * The rig's folder follows from the settings, added folders and the names last seen in each are
 * kept in the Mac's defaults, and temporary ones live only in memory. `all` merges these into one
 * list. Folders are compared by their canonical form, but listed and opened by their standard
 * path.
 */
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

const QString addedKey = QStringLiteral("profileLocations");
// A dictionary from a folder's canonical form to the list of names in it.
const QString namesKey = QStringLiteral("profileNamesByLocation");

// For comparing and as a key, not for opening files. Remembered names are stored under it, so
// another form would no longer find them.
QString canonical(const QString &folder)
{
    return textKey(standardPath(folder));
}

// All or nothing: a single item that isn't text makes the whole list nothing, which the callers
// here treat as empty.
std::optional<QStringList> texts(const Value &value)
{
    const auto list = value.as<Value::List>();
    if (!list) return {};
    QStringList texts;
    for (const Value &item : *list) {
        const auto text = item.as<QString>();
        if (!text) return {};
        texts << *text;
    }
    return texts;
}

Value list(const QStringList &texts)
{
    return Value::List(texts.begin(), texts.end());
}

// Empty for a folder that isn't on a drive of its own; the callers choose their wording by that.
QString drive(const QString &folder)
{
    return Places::volume(standardPath(folder));
}

} // namespace

QString ProfileLocation::displayName() const
{
    if (kind == Rig) return QStringLiteral("This Rig");
    return kind == Room ? QStringLiteral("This Mac") : folderName();
}

QString ProfileLocation::folderName() const
{
    const QString name = lastComponent(standardPath(folder)), on = drive(folder);
    return on.isEmpty() ? name : name + " (on " + on + ')';
}

QString shortPath(const QString &folder, const QString &home)
{
    const QString path = standardPath(folder);
    if (drive(path).isEmpty()) return abbreviatedPath(path, home);
    // "/Volumes/STAGE A/Studio" loses its first 9 characters and becomes "STAGE A › Studio".
    return path.mid(QStringLiteral("/Volumes/").size()).replace(u'/', QStringLiteral(" › "));
}

QString placeName(const QString &folder, const QString &home)
{
    const QString on = drive(folder);
    return "“" + (on.isEmpty() ? shortPath(folder, home) : on) + "”";
}

// `one` is expected to be among `profiles` and counts itself, so only more than one match means
// that there are copies.
QString nameAmong(const QList<StoredProfile> &profiles, const StoredProfile &one,
                  const QString &home)
{
    const QString &name = one.profile.name;
    const bool copies = std::ranges::count_if(profiles, [&](const StoredProfile &other) {
                            return sameIgnoringCase(other.profile.name, name);
                        }) > 1;
    return copies ? name + " - “" + shortPath(parentFolder(one.file), home) + "”" : name;
}

QString ProfilePlaces::roomFolder(Mac &mac)
{
    return AppName(mac).supportFolder() + u'/' + roomName;
}

bool ProfilePlaces::isRoomFolder(Mac &mac, const QString &folder)
{
    return canonical(folder) == canonical(roomFolder(mac));
}

// The chosen folder is the parent: "/Volumes/STAGE A/Work" gives "/Volumes/STAGE A/Work/Profiles".
// It is worked out at each call, so a changed setting counts at once.
QString ProfilePlaces::rigFolder() const
{
    const auto chosen = m_settings.rigFolder.value();
    return standardPath(chosen.value_or(AppName(m_mac).documentsFolder()) + "/Profiles");
}

QStringList ProfilePlaces::added() const
{
    const auto stored = m_mac.defaults.value(addedKey);
    return stored ? texts(*stored).value_or(QStringList()) : QStringList();
}

// The first to name a folder decides its kind: one that is both added and temporary is listed
// once, as Added.
QList<ProfileLocation> ProfilePlaces::all() const
{
    QList<ProfileLocation> places;
    // The room's folder counts as seen from the start, so it can't come in as another kind. It is
    // put in at the end without `take`, and only if it exists.
    QSet<QString> seen{canonical(roomFolder(m_mac))};
    const auto take = [&](const QString &folder, ProfileLocation::Kind kind) {
        const QString key = canonical(folder);
        if (seen.contains(key)) return;
        seen << key;
        places << ProfileLocation{standardPath(folder), kind};
    };
    take(rigFolder(), ProfileLocation::Rig);
    for (const QString &folder : added())
        take(folder, ProfileLocation::Added);
    for (const QString &folder : m_temporary)
        take(folder, ProfileLocation::Temporary);
    if (m_mac.files.exists(roomFolder(m_mac)))
        places << ProfileLocation{roomFolder(m_mac), ProfileLocation::Room};
    return places;
}

void ProfilePlaces::addTemporary(const QString &folder)
{
    const QString path = standardPath(folder);
    if (!sameText(path, rigFolder()) && !m_temporary.contains(path)) m_temporary << path;
}

// The slash keeps "/Volumes/STAGE" from also taking folders on "/Volumes/STAGE A".
void ProfilePlaces::removeTemporary(const QString &underVolume)
{
    const QString volume = canonical(underVolume);
    m_temporary.removeIf([&](const QString &folder) {
        const QString key = canonical(folder);
        return key == volume || key.startsWith(volume + u'/');
    });
}

// Keeps the stored list free of the rig's folder, the room's and second spellings of a known one.
void ProfilePlaces::add(const QString &folder)
{
    const QString key = canonical(folder);
    if (key == canonical(rigFolder()) || isRoomFolder(m_mac, folder)) return;
    QStringList folders = added();
    for (const QString &known : folders)
        if (canonical(known) == key) return;
    folders << standardPath(folder);
    m_mac.defaults.set(addedKey, list(folders));
}

// Forgets the folder's remembered names as well. A folder on a drive that is also temporary stays
// in `all`, now as Temporary.
void ProfilePlaces::remove(const QString &folder)
{
    const QString key = canonical(folder);
    QStringList folders = added();
    const auto isIt = [&](const QString &one) { return canonical(one) == key; };
    folders.removeIf(isIt);
    if (drive(folder).isEmpty()) m_temporary.removeIf(isIt); // a drive's stay while it's connected
    m_mac.defaults.set(addedKey, list(folders));
    auto names = m_mac.defaults.get<Value::Dictionary>(namesKey).value_or(Value::Dictionary());
    names.remove(key);
    m_mac.defaults.set(namesKey, names);
}

QStringList ProfilePlaces::knownNames(const QString &folder) const
{
    const auto all = m_mac.defaults.get<Value::Dictionary>(namesKey);
    // The empty iterator only fills the other branch; `all` is tested again before it is used.
    const auto names =
        all ? all->constFind(canonical(folder)) : Value::Dictionary::const_iterator();
    return all && names != all->constEnd() ? texts(*names).value_or(QStringList()) : QStringList();
}

// Replaces the folder's whole list, and writes the defaults only if that changed something.
void ProfilePlaces::remember(const QString &folder, const QStringList &names)
{
    auto all = m_mac.defaults.get<Value::Dictionary>(namesKey).value_or(Value::Dictionary());
    const auto before = all;
    all.insert(canonical(folder), list(names));
    if (all != before) m_mac.defaults.set(namesKey, all);
}
