/*
 * Ties the app's settings to the keys under which Defaults holds them, and keeps the id and name
 * of this rig. The helpers build a Stored from a key, a reader and a writer; the readers turn
 * missing or unfitting values into a default, so users of a setting needn't check them. The rig's
 * id doesn't go through Stored, because it is held twice, once for this host alone, to tell a Mac
 * from a copy of its disk.
 */
#include "KestovanApp/Model/Base/AppSettings.h"

#include "KestovanKit/Base/TextRules.h"

namespace {

const QString rig = QStringLiteral("rigID");

using Held = std::optional<Value>;

// A value of another type is treated like a missing one: both give the default.
template <class T>
Stored<T> plain(Defaults &defaults, const char *key, T absent)
{
    using Kind = std::conditional_t<std::is_same_v<T, int>, qint64, T>;
    return {defaults, key,
            [absent](const Held &held) {
                const auto value = held ? held->template as<Kind>() : std::nullopt;
                return value ? T(*value) : absent;
            },
            [](const T &value) { return Value(value); }};
}

// Here “no text” is a state of its own: it is written as an empty Held, not as an empty text.
Stored<std::optional<QString>> text(Defaults &defaults, const char *key,
                                    const std::optional<QString> &absent = {})
{
    return {defaults, key,
            [absent](const Held &held) {
                const auto text = held ? held->as<QString>() : std::nullopt;
                return text ? text : absent;
            },
            [](const std::optional<QString> &text) { return text ? Held(*text) : Held(); }};
}

// Nothing when any value is no text.
std::optional<QMap<QString, QString>> texts(const Held &held)
{
    // A missing dictionary gives nothing, an empty one an empty map. The callers below treat both
    // alike.
    const auto entries = held ? held->as<Value::Dictionary>() : std::nullopt;
    if (!entries) return {};
    QMap<QString, QString> texts;
    for (const auto &[key, value] : entries->asKeyValueRange()) {
        const auto text = value.as<QString>();
        if (!text) return {};
        texts.insert(key, *text);
    }
    return texts;
}

Value dictionary(const QMap<QString, QString> &texts)
{
    Value::Dictionary entries;
    for (const auto &[key, text] : texts.asKeyValueRange())
        entries.insert(key, text);
    return entries;
}

// Recalls are stored by name, not by number. The place in jsonNames is the enum's number, so its
// order has to match the enumerators.
Stored<QMap<QString, Recall>> recalls(Defaults &defaults)
{
    const auto read = [](const Held &held) {
        QMap<QString, Recall> recalls;
        for (const auto &[label, text] :
             texts(held).value_or(QMap<QString, QString>()).asKeyValueRange()) {
            const auto names = jsonNames(Recall());
            const auto name = std::find(names.begin(), names.end(), text);
            // An entry with an unknown name is left out and the others stay, unlike an entry that
            // isn't text, for which texts gives up the whole dictionary.
            if (name != names.end()) recalls.insert(label, Recall(name - names.begin()));
        }
        return recalls;
    };
    const auto write = [](const QMap<QString, Recall> &recalls) {
        QMap<QString, QString> texts;
        for (const auto &[label, recall] : recalls.asKeyValueRange())
            texts.insert(label, jsonNames(recall)[size_t(recall)]);
        return dictionary(texts);
    };
    return {defaults, "recallDefaults", read, write};
}

Stored<QMap<QString, QString>> names(Defaults &defaults)
{
    return {defaults, "learnedPluginNames",
            [](const Held &held) { return texts(held).value_or(QMap<QString, QString>()); },
            [](const QMap<QString, QString> &names) { return dictionary(names); }};
}

Stored<QStringList> list(Defaults &defaults, const char *key)
{
    const auto read = [](const Held &held) {
        QStringList texts;
        for (const Value &value :
             (held ? held->as<Value::List>() : std::nullopt).value_or(Value::List())) {
            const auto text = value.as<QString>();
            // One entry that isn't text empties the whole list; the texts before it aren't kept.
            if (!text) return QStringList();
            texts << *text;
        }
        return texts;
    };
    return {defaults, key, read, [](const QStringList &texts) {
                return Value(Value::List(texts.begin(), texts.end()));
            }};
}

} // namespace

// The defaults given here apply as long as nothing fitting is stored. For currentProfileName the
// default is itself read from “launchProfileName”, once, when the settings are made; a later
// change of that key isn't noticed.
AppSettings::AppSettings(Defaults &defaults, SystemInfo &system)
    : m_defaults(defaults), m_system(system), watchSessions(plain(defaults, "watchSessions", true)),
      loadRoomAtQuit(plain(defaults, "loadRoomDefaultAtQuit", false)),
      autoApplyLive(plain(defaults, "autoApplyLive", true)),
      autoCreateProfiles(plain(defaults, "autoCreateProfiles", true)),
      profileOverridesSession(plain(defaults, "profileOverridesSession", false)),
      keyOnlyWhileCurrent(plain(defaults, "keyOnlyWhileCurrent", false)),
      showsProfileInfo(plain(defaults, "showProfileInfo", true)),
      backupKeepCount(plain(defaults, "backupKeepCount", 50)), recallDefaults(recalls(defaults)),
      learnedPluginNames(names(defaults)), hiddenRigBanners(list(defaults, "hiddenRigBanners")),
      currentProfileName(
          text(defaults, "currentProfileName", defaults.get<QString>("launchProfileName"))),
      lastLoadedProfile(text(defaults, "lastLoadedProfile")), rigFolder(text(defaults, "rigFolder"))
{
}

// Gives the id kept for this host if there is one. Otherwise it settles on an id and stores it, so
// the next call ends at the first return.
QString AppSettings::rigID()
{
    // A copy of this Mac's disk takes along all but what is kept for this host.
    const auto here = m_defaults.value(rig, Defaults::own, Defaults::Host::This);
    if (const auto id = here ? here->as<QString>() : std::nullopt) return *id;
    const auto known = m_defaults.get<QString>(rig);
    // The flag tells that the shared id was also kept for some host. If this host has none, the
    // shared one came from another Mac: a disk copied from A to B brings A's id and the flag, and
    // B gets a new id. Without the flag, the known id is taken over.
    const bool isAnothers = m_defaults.get<bool>("rigIDKeptByHost").value_or(false);
    const QString id = known && !isAnothers ? *known : m_system.uuid();
    setRigID(id);
    return id;
}

void AppSettings::renewRigID()
{
    setRigID(m_system.uuid());
}

// All three values belong together. Without the one for this host, rigID would take the shared id
// for another Mac's and make a new one.
void AppSettings::setRigID(const QString &id)
{
    m_defaults.set(rig, id, Defaults::own, Defaults::Host::This);
    m_defaults.set(rig, id);
    m_defaults.set("rigIDKeptByHost", true);
}

// A name that was set goes before the computer's own, which is asked for anew at each call and so
// follows a renamed Mac.
QString AppSettings::rigName() const
{
    if (const auto name = m_defaults.get<QString>("rigName")) return *name;
    return m_system.computerName().value_or("This Mac");
}

void AppSettings::setRigName(const QString &name)
{
    m_defaults.set("rigName", name);
}
