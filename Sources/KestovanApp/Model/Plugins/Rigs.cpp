/*
 * Keeps the state that windows show of the rigs in step with this Mac's plug-ins, the rig folder
 * and the library's profiles. refresh() reads this Mac, shows the result and then writes it to the
 * folder; reload() reads the folder. Both go through tabulate(), which joins what was last read of
 * each in the background. Watchers, returning servers and the user's changes start these runs.
 * refresh() and settingReference() take turns at writing through m_writing, and a rig's file that
 * couldn't be written is noted in m_unwritten until the next try.
 */
#include "KestovanApp/Model/Plugins/Rigs.h"

#include "KestovanApp/Model/Plugins/RigTexts.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Large.h"
#include "KestovanKit/Base/TextRules.h"

using std::chrono::seconds;

Rigs::Rigs(Common &common, Library &library, ProToolsPrefs &prefs)
    : m_common(common), m_library(library), m_prefs(prefs),
      m_pluginWatcher(common.mac.files.watcher(seconds(3),
                                               [this] {
                                                   watchPlugins();
                                                   refreshRig(false);
                                                   reloadCatalog();
                                               })),
      m_rigsWatcher(common.mac.files.watcher(seconds(1), [this] { reloadRigs(); })),
      m_uadWatcher(common.mac.files.watcher(seconds(2), [this] { look(true); })),
      m_reachable(common.reachability.changed.subscribe([this] {
          // Tests whether a write is still due, not whether it was forced: a held `false` counts
          // as well. The note is taken out here, and refresh() puts it back if the write fails
          // again.
          if (const auto force = std::exchange(m_unwritten, {}))
              refreshRig(*force);
          else
              reloadRigs();
      }))
{
    change(m_now, [&](RigsState &now) {
        now.name = common.settings.rigName();
        now.folder = folder();
        now.uadEnabled = UADSaved::isEnabled(common.mac);
    });
}

void Rigs::say(const QString &status)
{
    change(m_now, [&](RigsState &now) { now.status = status; });
}

void Rigs::setProblem(QString &known, const QString &problem)
{
    // A problem that is gone clears the status only if the status still shows it. If "Report
    // copied" has taken its place meanwhile, that stays.
    const QString before = std::exchange(known, problem);
    if (!problem.isEmpty() || (!before.isEmpty() && now().status == before)) say(problem);
}

QString Rigs::folder() const
{
    return m_common.settings.rigFolder.value().value_or(AppName(m_common.mac).documentsFolder());
}

std::optional<RigInventory> Rigs::thisRig() const
{
    const auto rig = now().thisRig;
    return rig ? std::optional(*rig) : std::nullopt;
}

QString Rigs::nameOf(const QString &id) const
{
    // Holds the table for as long as `rig` points into it.
    const auto table = now().table;
    const RigInventory *rig = table->rig(id);
    return rig ? rig->name : id;
}

void Rigs::startRigTracking()
{
    watchPlugins();
    startUADWatching();
    look(true);
}

void Rigs::windowShown()
{
    reloadRigs();
    look(!now().thisRig);
}

// New folders of makers are watched, too, once they are there.
void Rigs::watchPlugins()
{
    m_pluginWatcher->watch(PluginInventory::Paths::standard().watched(m_common.mac.files));
}

void Rigs::reloadCatalog()
{
    m_common.messages.start(m_scope, m_prefs.reloadPluginCatalog(),
                            "Couldn't read the plug-ins that Pro Tools knows");
}

void Rigs::refreshRig(bool force)
{
    // Only ever switched on here, so a forced request stays forced when an unforced one follows
    // before the run starts.
    m_force |= force;
    m_common.messages.start(m_scope, m_refreshing.run(), "Couldn't read this Mac's plug-ins");
}

QCoro::Task<> Rigs::refresh()
{
    // Taken at the start, so that what is asked for during this run counts for the next.
    bool force = std::exchange(m_force, false);
    Mac &mac = m_common.mac;
    const RigReading::ThisRig about{m_common.settings.rigID(), m_common.settings.rigName(),
                                    now().uadEnabled, UADSaved::read(mac)};
    change(m_now, [](RigsState &now) { now.reading = true; });
    std::shared_ptr<const RigInventory> rig;
    QString problem;
    try {
        const auto read = co_await mac.background.off(
            m_scope, Background::Queue::General,
            [mac = AnyThread(mac), about] { return RigReading::read(mac, about); });
        rig = std::make_shared<const RigInventory>(read.rig);
        if (!read.closed.isEmpty())
            problem = "Left out, as this account may not open it: " + read.closed.join(", ");
    } catch (const Failure &failure) {
        problem = "Couldn't read this Mac's plug-ins: " + failure.text();
    }
    // After a failed reading, thisRig keeps what was read before.
    change(m_now, [&](RigsState &now) {
        now.reading = false;
        if (rig) now.thisRig = rig;
    });
    // Declared out here so that the turn covers the write below and can be given back before the
    // reload.
    Subscription turn;
    if (rig) {
        co_await tabulate(); // the server may take long
        turn = co_await m_writing.enter(m_scope);
    }
    // One that was asked for meanwhile knows better what to write.
    if (rig && !m_refreshing.isWanted()) {
        // Takes over the force of an earlier write that failed: if that was forced and this run
        // isn't, the file is written with force.
        force |= std::exchange(m_unwritten, {}).value_or(false);
        try {
            co_await m_common.reachability.on(
                m_scope, folder(),
                [package = package(), rig, force]() mutable { package.write(*rig, force); });
        } catch (const RigsPackage::Taken &) {
            // `rig` was read under the old ID and can't be written as it is. A new, forced run
            // reads this Mac again under the new one.
            m_common.settings.renewRigID();
            refreshRig(true);
        } catch (const Failure &failure) {
            problem = "Couldn't write this rig's file: " + failure.text();
            m_unwritten = force;
        }
    } else if (rig && m_refreshing.isWanted()) {
        // The next run writes in place of this one and must not lose its force.
        m_force |= force;
    }
    turn.reset();
    setProblem(m_refreshProblem, problem);
    reloadRigs();
}

void Rigs::reloadRigs()
{
    m_common.messages.start(m_scope, m_reloading.run(), "Couldn't read the rigs");
}

QCoro::Task<Outcome> Rigs::reloaded()
{
    reloadRigs();
    // Runs may follow one another, so this waits until none is left. The outcome is that of the
    // last one, which needn't be the one started above.
    while (m_reloading.isRunning())
        co_await m_common.mac.clock.sleep(m_scope, std::chrono::milliseconds(100));
    co_return Outcome{m_reloadProblem.isEmpty(), m_reloadProblem};
}

QCoro::Task<> Rigs::reload()
{
    Mac &mac = m_common.mac;
    const QString read = folder(), rig = m_common.settings.rigID();
    try {
        const auto inFolder =
            co_await m_common.reachability.on(m_scope, read, [mac = AnyThread(mac), read, rig] {
                return RigReading::readFolder(mac, read, rig);
            });
        if (read != folder()) co_return; // the new one is read next
        makeLarge<RigReading::InFolder>(std::exchange(m_inFolder, inFolder));
        setProblem(m_reloadProblem, {});
        // Set after each good reading, as the folder may be another one by now.
        m_rigsWatcher->watch({package().rigsFolder(), package().path()});
    } catch (const Failure &failure) { // what was read of it still holds
        // Not through setProblem(), which would say it in any case and so cover the message about
        // a write that is still due. It is recorded all the same, for reloaded() and for the next
        // good reading to clear.
        m_reloadProblem = "Couldn't read the rig folder: " + failure.text();
        if (!m_unwritten) say(m_reloadProblem); // else that was told
    }
    // Also after a failure: profiles or this Mac's plug-ins may have changed while the folder
    // couldn't be read.
    co_await tabulate();
}

// From what was last read of the folder and of this Mac, which may be at different times.
QCoro::Task<> Rigs::tabulate()
{
    Mac &mac = m_common.mac;
    RigReading::Around around{.thisRig = m_common.settings.rigID(),
                              .own = now().thisRig,
                              .settings = m_common.maps.settings.settings,
                              .pluginNames = m_prefs.pluginCatalog()->names,
                              .before = now().table};
    for (const StoredProfile &stored : m_library.profiles())
        around.profiles << stored.profile;
    // Folder and surroundings are captured by value, since the main thread may change its own
    // while this runs.
    const auto all = co_await mac.background.off(
        m_scope, Background::Queue::General,
        [folder = m_inFolder, around] { return RigReading::together(folder, around); });
    const auto unlogged = mac.defaults.get<QString>("pluginMovesNotLogged");
    const auto &lastMoves = m_inFolder.lastMoves;
    // Without that default, any last batch can be undone; with it, only one whose date isn't
    // earlier. Otherwise the count becomes 0.
    const bool canUndo = lastMoves && (!unlogged || lastMoves->date >= *unlogged);
    change(m_now, [&](RigsState &now) {
        now.folder = folder();
        now.table = all.table;
        now.fromProfiles = all.fromProfiles;
        now.problems = m_inFolder.contents.problems;
        now.reference = m_inFolder.reference;
        now.undoCount = canUndo ? int(lastMoves->moves.size()) : 0;
        now.undoWhat = all.undoWhat;
    });
}

void Rigs::renameRig(const QString &typed)
{
    const QString name = trimBlanks(typed);
    // Blanks alone or the present name change nothing and start no writing.
    if (name.isEmpty() || name == m_common.settings.rigName()) return;
    // Must come before refreshRig(), as refresh() takes the name for the rig's file from the
    // settings.
    m_common.settings.setRigName(name);
    change(m_now, [&](RigsState &now) { now.name = name; });
    refreshRig(true);
}

void Rigs::setReferenceRig(const std::optional<QString> &id)
{
    m_common.messages.start(m_scope, settingReference(id), "Couldn't set the reference rig");
}

QCoro::Task<> Rigs::settingReference(std::optional<QString> id, std::optional<QString> insteadOf)
{
    // Held to the end of the coroutine, so that refresh() can't write its file in between.
    const Subscription turn = co_await m_writing.enter(m_scope);
    co_await m_common.reachability.write(
        m_scope, folder(),
        [package = package(), writer = m_common.writer, id, insteadOf]() mutable {
            package.setReference(writer, id, insteadOf);
        });
    // A plain choice is shown at once, and only after the write has succeeded. With `insteadOf`
    // the state is left to the reload, which brings what the package really holds.
    if (!insteadOf) change(m_now, [&](RigsState &now) { now.reference = id; });
    reloadRigs();
}

QCoro::Task<> Rigs::removeRig(QString id)
{
    // Looked up before anything is awaited, as the rig may be gone from the table by the time an
    // error has to name it.
    const QString name = nameOf(id);
    const Answer answer = co_await m_common.messages.ask(
        m_scope, RigTexts::askRemove(name, AppName(m_common.mac).display()));
    if (answer.button != 0) co_return;
    try {
        co_await m_common.reachability.write(
            m_scope, folder(), [package = package(), id]() mutable { package.remove(id); });
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't remove “" + name + "”", failure.text());
        co_return;
    }
    // Comes only after a successful removal, and its reload also takes the rig out of the table.
    // If this step fails, the rig stays removed.
    m_common.messages.start(m_scope, settingReference({}, id), "Couldn't set the reference rig");
}

void Rigs::copyRigReport()
{
    Mac &mac = m_common.mac;
    // Reports the table as last made, rigs known only from profiles included; nothing is read
    // anew.
    mac.application.copyText(now().table->comparison.report(mac.clock, mac.system.locale()));
    say("Report copied");
}
