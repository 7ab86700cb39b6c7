/*
 * Reads Pro Tools' Options menu and the Mac's settings into one LiveState, compares profiles with
 * it, and carries values either way: from a profile to Pro Tools and the Mac, or from these into a
 * stored profile. The latest state is in m_now, which refreshLive alone replaces; comparisons take
 * it as it stands, while setting the Options menu and saving first await a new reading. A load
 * takes its turn at m_menu, sets the Options menu before the Mac's settings, and reads everything
 * again at the end.
 */
#include "KestovanApp/Model/Preferences/LiveSettings.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/LiveNote.h"
#include "KestovanApp/Model/Preferences/ProfileBuilder.h"
#include "KestovanKit/Base/Follow.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/MacDevices.h"

using Values = QMap<QString, QString>;
using One = std::pair<const QString &, QString &>; // of them

// Doesn't ask whether the reading is usable, as values() does, so liveDifferences and saveLive
// check isUsable for live ids themselves.
std::optional<QString> LiveState::current(const QString &id) const
{
    const Values values = !Profile::isLive(id) ? mac : reading ? reading->values : Values();
    const auto value = values.constFind(id);
    return value == values.constEnd() ? std::nullopt : std::optional(*value);
}

Values LiveState::values() const
{
    Values values = mac;
    if (isUsable()) values.insert(reading->values);
    return values;
}

LiveSettings::LiveSettings(Common &common, Library &library)
    : m_common(common), m_library(library), m_engine(common.mac, common.menus, common.maps.live),
      m_settings(common.maps.live.settings + MacSettings::settings())
{
    const auto shown = [&common, &library] {
        const Page page = common.showing.page();
        // The tab is part of the pair, so going to another tab makes a different one even when the
        // same file stays selected. Without a file, nothing is read.
        return std::pair(page.tab, page.showsLive() ? library.selectedFile() : std::nullopt);
    };
    follow(&m_following, shown, [this](const auto &now) {
        if (now.second)
            m_common.messages.start(m_scope, refreshLive(), "Couldn't read live settings");
    });
}

const LiveSetting *LiveSettings::setting(const QString &id) const
{
    const auto found = std::ranges::find(m_settings, id, &LiveSetting::id);
    return found == m_settings.end() ? nullptr : &*found;
}

QString LiveSettings::nameOf(const QString &id) const
{
    const LiveSetting *found = setting(id);
    return found ? found->name : id;
}

bool LiveSettings::savedHere(const Profile &profile) const
{
    // A profile that names no rig counts as saved here.
    return !profile.rig || profile.rig->id == m_common.settings.rigID();
}

bool LiveSettings::loadsHere(const QString &id, const Profile &profile) const
{
    const LiveState now = m_now;
    const auto devices = now.mac.constFind(MacDevices::key);
    // Uses the devices of the last reading if it holds them, and otherwise asks the Mac now, as
    // before the first reading.
    const QSet<QString> here = devices == now.mac.constEnd()
                                   ? MacDevices::present(m_common.mac.devices)
                                   : MacDevices::decode(*devices);
    return Profile::isLive(id) ||
           MacDevices::shouldLoad(id, profile.live.value_or(Values()), here, savedHere(profile));
}

bool LiveSettings::differs(const LiveSetting &setting, const Profile &profile,
                           const std::optional<QString> &now) const
{
    // Only two known values can differ: one that can't be read now, or that the profile doesn't
    // hold, is no difference.
    if (!now || !profile.live) return false;
    const auto saved = profile.live->constFind(setting.id);
    return saved != profile.live->constEnd() && *saved != *now && loadsHere(setting.id, profile);
}

QStringList LiveSettings::liveDifferences(const Profile &profile) const
{
    const LiveState now = m_now;
    QStringList ids;
    for (const LiveSetting &setting : m_settings)
        if ((now.isUsable() || !Profile::isLive(setting.id)) &&
            differs(setting, profile, now.current(setting.id)))
            ids << setting.id;
    return ids;
}

Values LiveSettings::differing(Values values, const Profile &profile) const
{
    values.removeIf([&](const One &one) {
        const LiveSetting *known = setting(one.first);
        // Ids without a known setting and values that belong to the session are dropped, just like
        // those that match.
        return !known || known->scope == u"session" || !differs(*known, profile, one.second);
    });
    return values;
}

QCoro::Task<> LiveSettings::refreshLive()
{
    // Readings can overlap, since each may wait for the menu. If reading 2 ends before reading 1,
    // m_read is 2 and reading 1 is dropped below, so an older state never replaces a newer one.
    const int number = ++m_asked;
    LiveState now = m_now;
    now.mac = MacSettings(m_common.mac).read();
    now.reading.reset();
    now.error.reset();
    now.starting = false;
    const bool isTrusted = m_common.proTools.checkAccessibility();
    if (ProTools::isRunning(m_common.mac.workspace)) {
        try {
            now.reading = co_await m_common.menus.patiently(
                m_scope, [engine = m_engine] { return engine.read(); });
        } catch (const Failure &failure) {
            now.error = failure.text();
        }
        // Only with the accessibility permission is an error looked into as a sign that Pro Tools
        // is still starting.
        if (now.error && isTrusted)
            now.starting = !co_await m_common.menus.off(
                m_scope, [menus = m_common.menus] { return menus.preferencesAvailable(); });
        // Pro Tools may have quit during the waits above; its values, or an error from reading it,
        // no longer apply then.
        if (!ProTools::isRunning(m_common.mac.workspace)) {
            now.reading.reset();
            now.error.reset();
            now.starting = false;
        }
    }
    if (number < m_read) co_return; // a later one was quicker
    m_read = number;
    m_now = now;
    // This and readWhenReady call each other. The flag keeps them to one wait, however many
    // readings find Pro Tools starting.
    if (now.starting && !m_waitsForStart)
        m_common.messages.start(m_scope, readWhenReady(), "Couldn't read live settings");
}

QCoro::Task<> LiveSettings::readWhenReady()
{
    m_waitsForStart = true;
    const Turn turn = co_await m_common.proTools.whenProToolsReady(
        m_scope, QStringLiteral("reading the Options menu"));
    // Cleared before the new reading, so that it can begin another wait if Pro Tools still isn't
    // ready.
    m_waitsForStart = false;
    if (turn == Turn::Go) co_await refreshLive();
}

QCoro::Task<LiveOutcome> LiveSettings::applyOptions(Values wanted,
                                                    std::optional<QSet<QString>> only)
{
    co_await refreshLive();
    const LiveState now = m_now;
    // Each wanted option within the ticked ones is reported as failed with the reading's error, so
    // the person learns why nothing was set.
    if (now.error && m_common.proTools.accessibilityOK()) {
        LiveOutcome unread;
        for (const LiveSetting &setting : m_engine.map.settings)
            if (wanted.contains(setting.id) && (!only || only->contains(setting.id)))
                unread.failed << LiveEngine::Skip{setting.id, *now.error};
        co_return unread;
    }
    // Nothing is tried and the outcome stays empty, which looks like success; loadTicked adds a
    // line of its own for this case.
    if (!now.isUsable()) co_return LiveOutcome{};
    const LiveEngine::Plan plan = m_engine.plan(wanted, *now.reading, only);
    const LiveEngine::Outcome outcome =
        co_await m_engine.applyAndVerify(m_scope, plan.changes, wanted, 3);
    co_return LiveOutcome{outcome.applied, outcome.stillDifferent, outcome.failed, plan.skipped};
}

QCoro::Task<LiveOutcome> LiveSettings::applyLive(Profile profile, Which which,
                                                 std::optional<QSet<QString>> only)
{
    if (!profile.live) co_return LiveOutcome{};
    Values wanted = *profile.live;
    // As a session opens, what it keeps stays as it is unless the preference lets the profile win.
    // Only the copy in wanted loses these values.
    if (which == AsSessionOpens && !m_common.settings.profileOverridesSession.value())
        for (const LiveSetting &setting : m_settings)
            if (setting.scope == u"session") wanted.remove(setting.id);

    // This and the message below are held until the coroutine ends, so they also cover the last
    // reading.
    const Subscription turn = co_await m_menu.enter(m_scope);
    const Subscription told = m_common.writing.tell("Loading live settings…");
    LiveOutcome outcome;
    if (which != OnlyMac) outcome = co_await applyOptions(wanted, only);
    const MacSettings::Applied mac =
        co_await MacSettings(m_common.mac).apply(m_scope, wanted, only, savedHere(profile));
    outcome.applied << mac.applied;
    for (const QString &id : mac.failed)
        outcome.failed << LiveEngine::Skip{id, "macOS didn't accept it"};
    co_await refreshLive();
    co_return outcome;
}

Values LiveState::toSave(const std::optional<Values> &saved) const
{
    Values live = ProfileBuilder::liveValues(
        saved, isUsable() ? std::optional(reading->values) : std::nullopt, mac);
    // Keeps a saved Mac value that the current reading lacks. Live ids and devices are left as
    // liveValues decided.
    for (const auto &[id, value] : saved.value_or(Values()).asKeyValueRange())
        if (!Profile::isLive(id) && !MacDevices::device(id) && !live.contains(id))
            live.insert(id, value); // this Mac may not tell it
    return live;
}

QCoro::Task<Values> LiveSettings::liveValues(std::optional<Values> saved)
{
    co_await refreshLive();
    co_return m_now.value().toSave(saved);
}

QCoro::Task<Saved> LiveSettings::saveLive(StoredProfile profile, std::optional<QSet<QString>> only)
{
    co_await refreshLive();
    const LiveState now = m_now;
    // The change is made to the profile that edit hands over, with the state read just before.
    const Saved saved = co_await m_library.edit(profile, [&](Profile &changed) {
        if (!only) {
            changed.live = now.toSave(changed.live);
            return;
        }
        Values live = changed.live.value_or(Values());
        // Other saved values stay. Of ticked A and B, where B can't be read now, A is replaced and
        // B keeps its saved value, if there is one.
        for (const QString &id : *only)
            if (const auto value = now.current(id);
                value && (now.isUsable() || !Profile::isLive(id)))
                live.insert(id, *value);
        changed.live = live;
    });
    if (saved) updated.notify(saved.profile);
    co_return saved;
}

// Applied ids get no line, so an empty list means that nothing was skipped, failed or left
// different; loadTicked relies on that.
QStringList LiveSettings::report(const LiveOutcome &outcome) const
{
    QStringList lines;
    for (const LiveEngine::Skip &skip : outcome.skipped)
        lines << "Skipped " + nameOf(skip.id) + ": " + skip.reason;
    for (const LiveEngine::Skip &failure : outcome.failed)
        lines << "Failed " + nameOf(failure.id) + ": " + failure.reason;
    for (const QString &id : outcome.stillDifferent) {
        const LiveSetting *found = setting(id);
        lines << "Still different: " + nameOf(id) +
                     (found && found->note ? " - " + *found->note : QString());
    }
    return lines;
}

QCoro::Task<> LiveSettings::loadTicked(Profile profile, QSet<QString> ids)
{
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, QStringLiteral("setting the Options menu"));
    if (turn != Turn::Go) co_return;
    // With All, ticked settings that the session keeps are set too, whatever the preference about
    // sessions says.
    const LiveOutcome outcome = co_await applyLive(profile, All, ids);
    const QString loaded = "Loaded " + counted(LiveCounts::of(outcome).loaded, "live setting");
    QStringList lines = report(outcome);
    // Its session may have been closed while this waited.
    if (lines.isEmpty() && !m_now.value().isUsable() && std::ranges::any_of(ids, Profile::isLive))
        lines << "Pro Tools' Options menu needs a session open.";
    if (lines.isEmpty())
        m_common.messages.say(loaded + " - checked");
    else
        m_common.messages.show({loaded, lines.join('\n')});
}

static Question updateQuestion(const QString &name, qsizetype ticked)
{
    QStringList buttons{"Update All", "Cancel"};
    // Buttons are told apart by position: with ticks, 1 is this one and Cancel is 2; without,
    // Cancel is 1.
    if (ticked) buttons.insert(1, "Update Ticked Only (" + QString::number(ticked) + ")");
    return {"Update " + quoted(name) + " from Pro Tools?",
            "The profile's live settings are replaced with Pro Tools' Options menu and the Mac's "
            "settings as they are now. Preferences are updated on the Preferences tab.",
            buttons};
}

QCoro::Task<> LiveSettings::updateProfile(StoredProfile profile, QSet<QString> ticked)
{
    const Answer answer = co_await m_common.messages.ask(
        m_scope, updateQuestion(profile.profile.name, ticked.size()));
    if (answer.button == 0)
        tellSaved(co_await saveLive(profile));
    else if (answer.button == 1 && !ticked.isEmpty())
        tellSaved(co_await saveLive(profile, ticked));
}

void LiveSettings::tellSaved(const Saved &saved)
{
    Messages &messages = m_common.messages;
    if (!savedOrTold(messages, saved)) return;
    const QString name = quoted(saved.profile.profile.name);
    // saveLive has just read the state anew, so m_now tells whether the Options menu could be part
    // of what was saved.
    messages.show({"Live settings saved",
                   name + (m_now.value().isUsable()
                               ? " now has Pro Tools' current Options-menu settings and the Mac's "
                                 "settings."
                               : " now has the Mac's current settings. Open a session to save Pro "
                                 "Tools' Options menu too.")});
}
