/*
 * Keeps track of whose profile is current and which names are unlocked, and derives from that
 * whether a profile may be changed. The state is in `m_now`: the current name, a key, a key
 * session and the names of profiles made here. `lock` turns it into one reason, which `locked` and
 * `lockedInShort` put into words. Names are compared without regard to case, so an unlocked name
 * covers its copies in other folders, but not a file in the room's folder.
 */
#include "KestovanApp/Model/Profiles/SignedIn.h"

#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

namespace {

// No name matches nothing, not even an empty one.
bool same(const std::optional<QString> &a, const QString &b)
{
    return a && sameIgnoringCase(*a, b);
}

} // namespace

// Only the current name is taken from the settings; no key is restored here.
SignedIn::SignedIn(Common &common) : m_common(common)
{
    change(m_now, [&](Standing &now) { now.current = common.settings.currentProfileName.value(); });
}

bool SignedIn::hasKey(const QString &name) const
{
    return same(now().key, name);
}

// A key counts even when sessions aren't followed; made names and the key session don't. With the
// key session "Anna" and the current profile "Ben", Anna is unlocked only if `keyOnlyWhileCurrent`
// is off.
bool SignedIn::unlockedByName(const QString &name) const
{
    const Standing now = m_now;
    if (hasKey(name)) return true;
    if (!m_common.settings.watchSessions.value()) return false;
    if (now.made.contains(nameKey(name))) return true;
    if (!same(now.keySession, name)) return false;
    return !m_common.settings.keyOnlyWhileCurrent.value() || same(now.current, name);
}

// A file in the room's folder stays locked here, whatever name it has.
bool SignedIn::isUnlocked(const ProfileRef &profile) const
{
    return unlockedByName(profile.name) && !ProfilePlaces::isRoom(m_common.mac, profile.file);
}

bool SignedIn::unlockedOrTold(const ProfileRef &profile)
{
    const auto why = locked(profile);
    if (why) m_common.messages.showError("“" + profile.name + "” is locked", *why);
    return !why;
}

// The order matters, as each answer relies on the earlier ones being ruled out. Once the key
// session is known to have this name, only `keyOnlyWhileCurrent` can still be what locks it, hence
// NotLoaded.
SignedIn::Lock SignedIn::lock(const ProfileRef &profile) const
{
    if (isUnlocked(profile)) return Lock::None;
    if (ProfilePlaces::isRoom(m_common.mac, profile.file) ||
        sameIgnoringCase(profile.name, ProfilePlaces::roomName))
        return Lock::Room;
    if (!m_common.settings.watchSessions.value()) return Lock::Passive;
    if (same(now().keySession, profile.name)) return Lock::NotLoaded;
    return same(openSession(), profile.name) ? Lock::OthersWork : Lock::NoSession;
}

// `verb` follows "can only be", so it has to be a participle such as "changed". The switch has no
// default, so that a compiler can warn when a new Lock has no text.
std::optional<QString> SignedIn::locked(const ProfileRef &profile, const QString &verb) const
{
    switch (lock(profile)) {
    case Lock::None:
        break;
    case Lock::Room:
        return "The Room Default can only be " + verb + " in Settings › Profiles.";
    case Lock::Passive:
        return "Profiles can't be " + verb +
               " in Passive mode. To change that, choose “Follow session markers” in Settings › "
               "General.";
    case Lock::NotLoaded:
        return "It's unlocked, but can only be " + verb +
               " while it's the current profile. Load it first - or turn off “Unlock only while "
               "that profile is loaded” in Settings › General.";
    case Lock::OthersWork:
        return "Its session is open, but the profile can only be " + verb + " while you work as “" +
               profile.name + "”. To do that, choose “Switch Profile › " + profile.name +
               "” in the menu bar.";
    case Lock::NoSession:
        return "The profile can only be " + verb + " while a session with the marker “" +
               SessionFile::marker(profile.name) +
               "” is open in Pro Tools - or, without Pro Tools, choose Load Key Session… and pick "
               "a session with that marker.";
    }
    return {};
}

std::optional<QString> SignedIn::lockedInShort(const ProfileRef &profile) const
{
    switch (lock(profile)) {
    case Lock::None:
        break;
    case Lock::Room:
        return "🔒 Changed in Settings › Profiles";
    case Lock::Passive:
        return "Passive: profiles are only loaded, never changed";
    case Lock::NotLoaded:
        return "🔒 Locked – load it first";
    case Lock::OthersWork:
        return "🔒 Locked – work as “" + profile.name + "” to change it";
    case Lock::NoSession:
        return "🔒 Locked – open its session or Load Key Session";
    }
    return {};
}

// A key for another name ends with the switch, also when there is no new name. The key session
// ends only if `keyOnlyWhileCurrent` is off. If it is on, a key session for "Anna" is kept while
// "Ben" is current, and unlocks Anna again once she is back.
void SignedIn::become(std::optional<QString> name)
{
    m_common.settings.currentProfileName.set(name);
    const bool ends = !m_common.settings.keyOnlyWhileCurrent.value();
    change(m_now, [&](Standing &now) {
        if (ends && now.keySession && !same(name, *now.keySession)) now.keySession = {};
        if (now.key && !same(name, *now.key)) now.key = {};
        now.current = name;
    });
}

void SignedIn::setKey(std::optional<QString> name)
{
    if (same(name, ProfilePlaces::roomName)) name = {}; // no session opens the studio's own
    const auto before = now().key;
    change(m_now, [&](Standing &now) { now.key = name; });
    // Told after the change, so that listeners find the new state. Clearing the key or setting the
    // same one again tells nothing.
    if (name && name != before) unlocked.notify(*name);
}

void SignedIn::setKeySession(std::optional<QString> name)
{
    const auto before = now().keySession;
    change(m_now, [&](Standing &now) { now.keySession = name; });
    if (name && name != before) unlocked.notify(*name);
}

void SignedIn::lockKeySession()
{
    // Taken before the key session is cleared, as the message still needs it.
    const auto name = now().keySession;
    if (!name) return;
    setKeySession({});
    m_common.messages.say("“" + *name + "” is locked again");
}

// Stored as a name key, the form in which `unlockedByName` looks it up.
void SignedIn::made(const QString &name)
{
    change(m_now, [&](Standing &now) { now.made << nameKey(name); });
}

// Carries whatever was held under the old name over to the new one, so a rename doesn't lock the
// profile. The setting is written afterwards, from the state already changed.
void SignedIn::renamed(const QString &from, const QString &to)
{
    change(m_now, [&](Standing &now) {
        for (auto *held : {&now.current, &now.key, &now.keySession})
            if (same(*held, from)) *held = to;
        if (now.made.remove(nameKey(from))) now.made << nameKey(to);
    });
    m_common.settings.currentProfileName.set(now().current);
}

// Without this, a later profile of the same name would be unlocked from the start. The current
// name and the key are left as they are.
void SignedIn::gone(const QString &name)
{
    change(m_now, [&](Standing &now) {
        if (same(now.keySession, name)) now.keySession = {};
        now.made.remove(nameKey(name));
    });
}
