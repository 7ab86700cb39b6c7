/*
 * Carries out requests from outside that concern profiles: a file handed over for loading, and
 * script commands that load, save, create or arrange Finder windows. Before a file outside the
 * library can be loaded, it is read once as a test, its folder is taken on with useTemporarily,
 * and the library is left to settle; a lookup made earlier would miss it. Refusals and results
 * come back as a ScriptResult, while loadLive and loadFinder each return an Outcome that
 * scriptLoad joins into one. The steps wait at many points, so profiles are kept as copies and
 * looked up again where a wait may have changed them.
 */
#include "KestovanApp/Model/Automation/Automation.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Profiles/ProfileNames.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "KestovanKit/Profiles/ProfileSync.h"

using Part = ScriptCommand::Part;

namespace {

QString finderWindows(const std::optional<FinderLayout> &layout)
{
    return counted(layout ? layout->windows.size() : 0, "Finder window");
}

} // namespace

// The path has to be absolute: “/Users/Shared/x” passes the first test, “x” or “~/x” doesn't,
// whatever the file is called.
bool Automation::isProfilePath(const std::optional<QString> &text)
{
    return text && text->startsWith(u'/') && Profile::isProfileFile(*text);
}

// Nothing means that the file could be read. What was read is dropped; what counts is whether
// ProfileFile::read throws, and the text of its Failure becomes the reason.
QCoro::Task<std::optional<QString>> Automation::whyUnreadable(QString file)
{
    // The path is captured as a copy, the file access by reference, so m_common has to outlive the
    // read.
    const auto read = [&files = m_common.mac.files, file] { ProfileFile::read(files, file); };
    try {
        co_await m_common.reachability.on(m_scope, parentFolder(file), read);
    } catch (const Failure &failure) {
        co_return failure.text();
    }
    co_return std::nullopt;
}

// Pro Tools takes its Options menu along through a restart. False: the person cancelled the wait.
QCoro::Task<bool> Automation::setOptionsNow(StoredProfile profile)
{
    // Without live settings in the profile, or without Pro Tools running, there is nothing to set,
    // and that counts as success, not as a cancelled wait.
    if (!profile.profile.live || !m_common.proTools.now().running) co_return true;
    const Turn turn =
        co_await m_common.proTools.whenTransportStopped(m_scope, "loading the profile");
    if (turn != Turn::Go) co_return false;
    // The latest state of the profile is asked for after the wait, since it may have been edited
    // while the transport was running.
    co_await m_current.loadLive(m_library.latest(profile));
    co_return true;
}

// Nothing of the current profile is touched until the person has accepted and the wait for the
// transport is over. Up to there, each way out can truthfully say that nothing was changed.
QCoro::Task<ScriptResult> Automation::handOver(QString file)
{
    // The same standard form goes to the drives and to the library, otherwise the lookup by path
    // could miss the file just added.
    file = standardPath(file);
    const auto refuse = [&](const QString &why) {
        // The loader has quit: nobody else would tell.
        const QString title = "Couldn't load " + quoted(fileTitle(file));
        m_common.messages.showError(title, why + " Nothing was changed.");
        return ScriptResult{false, title + ": " + why};
    };
    if (const auto why = co_await whyUnreadable(file)) co_return refuse(*why);
    m_drives.useTemporarily(parentFolder(file), file);
    co_await m_library.settled(m_scope);
    auto profile = m_library.at(file);
    if (!profile) co_return refuse("Its drive is gone.");
    // The drive may have it as it was before its person worked here.
    const auto used = m_library.storedProfile(profile->profile.name);
    // A profile of the same name in the library wins if the comparison calls it newer than the one
    // at the path. It is selected too, so the window opened next shows the one that gets loaded.
    if (used && ProfileSync::compare(profile->profile, used->profile) ==
                    ProfileSync::Relation::OtherNewer) {
        profile = used;
        m_library.select(used->file);
    }
    m_common.showing.open(Window::Main);
    const QString name = quoted(profile->profile.name);
    LoadRequest load{.source = profile->ref(), .askFirst = true};
    const Subscription follows = m_loading.follow(load);
    // A reference into the request, not a copy: the lookups below use whatever source the request
    // holds by then. It requires that the source stays a ProfileRef.
    const auto &wanted = std::get<ProfileRef>(load.source);
    const How how = co_await m_loading.accept(load);
    // The question may stay open for long, and the drive can go meanwhile. A refusal by the person
    // is left to the next check, which words it as cancelled.
    if (how != How::No && !m_library.at(wanted.file))
        co_return refuse("Its file can't be reached any more.");
    // The order of the two conditions matters: the Options menu is set just when the load was
    // accepted.
    if (how == How::No || !co_await setOptionsNow(*profile))
        co_return {false, "Load of " + name + " cancelled - nothing was changed"};
    // Taken before make replaces the current profile. The request carries it along, and the
    // comparison below needs the old name to tell whether this profile was current already.
    const Before before = m_current.before();
    load.before = before;
    m_current.clearWatchedProfile();
    m_current.make(wanted);
    // Looked up again, as the waits and make may have left the earlier copy behind; that copy
    // serves if the file is no longer listed.
    const Profile now = m_library.at(wanted.file).value_or(*profile).profile;
    if (before.current == wanted.name && now.finder && now.finder->openOnLoad)
        arrangeFinder(now); // else it came with the new current profile
    co_await m_loading.carryOut(load, how);
    co_return {true, name + " was handed over"};
}

std::optional<StoredProfile> Automation::scriptPicked(const ScriptCommand &command) const
{
    return command.path ? m_library.at(standardPath(*command.path)) : std::nullopt;
}

// A path that the library lists goes before the name. If the path isn't listed, the name decides,
// so a command with both still finds a profile that has moved.
std::optional<StoredProfile> Automation::wanted(const ScriptCommand &command) const
{
    if (const auto picked = scriptPicked(command)) return picked;
    return m_library.storedProfile(command.profile);
}

// Loads the live settings first and then the Finder windows, and joins their notes with “; ”.
// Neither failing stops the other.
QCoro::Task<ScriptResult> Automation::scriptLoad(ScriptCommand command)
{
    // The cheap tests come first, so the file is read just for an unlisted path that looks like a
    // profile. Why it can't be read isn't passed on: the lookup below then ends in “No profile at
    // …”, unless the name finds one.
    if (!scriptPicked(command) && isProfilePath(command.path) &&
        !co_await whyUnreadable(*command.path)) {
        m_drives.useTemporarily(parentFolder(standardPath(*command.path)), {});
        co_await m_library.settled(m_scope);
    }
    const auto found = wanted(command);
    if (!found)
        co_return {false, command.profile ? "No profile named “" + *command.profile + "”"
                                          : "No profile at " + *command.path};
    const Profile profile = found->profile;

    QStringList notes;
    Outcome live, finder;
    if (profile.live && !command.liveParts(*profile.live).isEmpty()) {
        live = co_await loadLive(command, profile);
        notes << live.text;
    }
    // A limit that names Finder arranges the windows even if the profile doesn't open them on
    // load. Without a limit, openOnLoad decides.
    if (command.allows(Part::Finder) && profile.finder && profile.finder->hasWork() &&
        (command.only || profile.finder->openOnLoad)) {
        finder = co_await loadFinder(profile);
        notes << finder.text;
    }
    const QString summary = notes.isEmpty() ? "nothing to load" : notes.join("; ");
    m_common.messages.say("SoundFlow: “" + profile.name + "” - " + summary);
    co_return {live.done && finder.done, "“" + profile.name + "”: " + summary};
}

QCoro::Task<Outcome> Automation::loadLive(ScriptCommand command, Profile profile)
{
    const QStringList keys = command.liveParts(*profile.live).keys();
    const LiveCounts counts = LiveCounts::of(co_await m_live.applyLive(
        profile, LiveSettings::All, QSet<QString>(keys.begin(), keys.end())));
    // Read after applying, so it tells how the Options menu stood once the attempt was over.
    const LiveState now = m_live.now();
    const bool hasOptions = std::ranges::any_of(keys, Profile::isLive);
    const bool hasMac = !std::ranges::all_of(keys, Profile::isLive);
    // Options were asked for but couldn't be reached. With Options keys alone, no session and no
    // error, the note becomes “live settings not loaded (Pro Tools' Options menu needs a session
    // open)”, and the outcome still counts as done.
    const bool leavesOptions = hasOptions && !now.isUsable();
    QString note = "live settings already match";
    if (leavesOptions) note = hasMac ? "Mac settings already match" : "live settings not loaded";
    if (counts.loaded || counts.notSet) note = counted(counts.loaded, "live setting") + " loaded";
    if (counts.notSet) note += " (" + QString::number(counts.notSet) + " couldn't be set)";
    if (leavesOptions && !now.error) note += " (Pro Tools' Options menu needs a session open)";
    // An error with the Options menu matters just when the command wanted something from it; a
    // load limited to Mac settings succeeds regardless.
    if (!now.error || !hasOptions) co_return Outcome{true, note};
    const QString problem = "Pro Tools' Options menu couldn't be read: " + *now.error;
    co_return Outcome{false, counts.loaded ? note + "; " + problem : problem};
}

QCoro::Task<Outcome> Automation::loadFinder(Profile profile)
{
    const auto result = co_await m_finder.arrange(profile, true, false);
    if (!result) co_return Outcome{false, "Finder windows not arranged"};
    if (result->error) co_return Outcome{false, "Finder windows not arranged: " + *result->error};
    // A layout without windows can still have work, namely closing those that are open, so the
    // note counts the closed ones.
    if (profile.finder->isEmpty())
        co_return Outcome{true, counted(result->closed, "Finder window") + " closed"};
    const qsizetype arranged = result->arranged.size();
    QString note = counted(arranged, "Finder window") + " arranged";
    // With 5 windows saved and 3 arranged, 2 are left and the note ends in “(2 weren't opened)”.
    // That is still a success.
    if (const qsizetype left = profile.finder->windows.size() - arranged)
        note += " (" + QString::number(left) + (left == 1 ? " wasn't" : " weren't") + " opened)";
    co_return Outcome{true, note};
}

// Not awaited: it waits for the transport by itself.
void Automation::arrangeFinder(const Profile &profile)
{
    m_common.messages.start(m_scope, m_finder.arrangeFinder(profile, true, false),
                            "Finder Windows");
}

// Without a name, the current profile is meant. The reply goes out while the windows are still
// being arranged, so its ok tells that the work was started, not that it succeeded.
ScriptResult Automation::scriptFinder(const ScriptCommand &command)
{
    const auto name = command.profile ? command.profile : m_signedIn.now().current;
    const auto found = m_library.storedProfile(name);
    if (!found)
        return {false, command.profile ? "No profile named “" + *command.profile + "”"
                                       : QString("No profile loaded")};
    const Profile &profile = found->profile;
    if (!profile.finder || !profile.finder->hasWork())
        return {false, "“" + profile.name + "” has no Finder windows saved"};
    arrangeFinder(profile);
    // The count in the reply is capped at mostFolders, so it doesn't promise more windows than
    // that.
    const auto count =
        std::min<qsizetype>(profile.finder->windows.size(), FinderControl::mostFolders);
    return {true, "Arranging " + counted(count, "Finder window") + " for “" + profile.name + "”"};
}

QCoro::Task<ScriptResult> Automation::scriptSave(ScriptCommand command)
{
    const auto target = wanted(command);
    if (!target && !command.profile) co_return {false, "No listed profile at " + *command.path};
    // Creating needs a name and the create flag, and happens just when nothing was found. An
    // existing profile is saved into instead, even with the flag set.
    if (!target && command.create) co_return co_await scriptCreate(*command.profile);
    if (!target) co_return {false, "No profile named “" + *command.profile + "”"};
    const QString name = quoted(target->profile.name);
    // Checked before anything is read or asked. The lock is checked once more in the result of
    // merge, since it may have been set during the waits.
    if (const auto locked = m_signedIn.locked(target->ref()))
        co_return {false, name + " is locked. " + *locked};

    const auto live = co_await m_live.liveValues(target->profile.live);
    const bool withProTools = m_live.now().isUsable();
    std::optional<FinderLayout> windows;
    QString note;
    try {
        windows = co_await openWindows();
    } catch (const Failure &failure) {
        // Windows that can't be captured don't stop the save: the live settings still go in, and
        // the note tells what was left out.
        note = " (Finder windows not saved: " + failure.text() + ")";
    }
    if (windows) {
        // The capture knows which windows are open, not whether others should be closed. That
        // choice is taken over from the saved layout, or is off if there was none.
        windows->closeOthers = target->profile.finder && target->profile.finder->closeOthers;
        note = ", " + finderWindows(windows);
    }

    if (command.preview &&
        !co_await askScriptSave(target->profile.name, changedKeys(target->profile.live, live),
                                windows ? windows->windows.size() : 0))
        co_return {false, "Save of " + name + " cancelled - nothing was changed"};
    // Starts from the whole stored profile, so what isn't captured here keeps its value. With no
    // windows captured, the saved layout stays as it was.
    Profile changed = target->profile;
    changed.live = live;
    if (windows) changed.finder = windows;
    const Saved saved = co_await m_library.merge(*target, changed);
    if (saved.how == Saved::Locked) co_return {false, name + " is locked. " + saved.why};
    if (!saved) co_return {false, "Couldn't save " + name + ": " + saved.why};
    const QString what = (withProTools ? "live settings" : "Mac settings") + note + " into " + name;
    m_common.messages.say("SoundFlow: saved " + what);
    co_return {true, "Saved " + what};
}

// No open windows gives nothing instead of an empty layout. Otherwise a save with all windows
// closed would replace the saved layout with an empty one.
QCoro::Task<std::optional<FinderLayout>> Automation::openWindows()
{
    const FinderLayout open = co_await m_finder.capture();
    co_return open.isEmpty() ? std::nullopt : std::optional(open);
}

QCoro::Task<bool> Automation::askScriptSave(QString name, QStringList changed, qsizetype windows)
{
    QMap<QString, QString> names;
    for (const LiveSetting &setting : m_common.maps.live.settings)
        names.insert(setting.id, setting.name);
    QStringList options;
    // A key without a known name is shown as it is, so no change goes unmentioned. Mac settings
    // are merely counted: 5 changed keys with 3 from the Options menu leave 2.
    for (const QString &key : changed)
        if (!key.startsWith("mac.")) options << names.value(key, key);
    const qsizetype mac = changed.size() - options.size();
    QStringList lines;
    if (!options.isEmpty()) lines << "Options menu: " + options.join(", ");
    if (mac) lines << counted(mac, "Mac setting");
    if (windows) lines << "Finder windows: the " + counted(windows, "window") + " open now";
    // Replaces the lines collected so far, the one about windows included, since this sentence
    // mentions them itself.
    if (changed.isEmpty())
        lines = {"The Options menu and Mac settings already match “" + name + "”." +
                 (windows ? " The " + counted(windows, "Finder window") + " open now will be saved."
                          : QString())};
    const Answer answer = co_await m_common.messages.ask(
        m_scope, {"Save into “" + name + "”?", lines.join(u'\n'), {"Save", "Cancel"}});
    // Button 0 is “Save”, the first in the list above; reordering the buttons would turn the
    // answer around.
    co_return answer.button == 0;
}

QCoro::Task<ScriptResult> Automation::scriptCreate(QString name)
{
    name = trimBlanks(name);
    if (const auto problem = profileNameProblem(name))
        co_return {false, "Couldn't create “" + name + "”: " + *problem};
    // Loaded afresh, so that the check below judges the Prefs file as it is now.
    m_prefs.reload();
    if (!m_prefs.now()->file) co_return {false, "Pro Tools' Prefs file couldn't be read"};
    std::optional<FinderLayout> windows;
    try {
        windows = co_await openWindows();
    } catch (const Failure &) {
        // The profile is complete without them.
    }
    const Saved saved = co_await m_capture.create(name, windows);
    if (!saved) co_return {false, "Couldn't create “" + name + "”: " + saved.why};
    // Reached just after the profile was written, so a failed create neither reports a new name
    // nor changes the selection.
    m_signedIn.made(name);
    m_library.select(saved.profile.file);
    m_common.messages.say("SoundFlow: created “" + name + "”");
    co_return {true, "Created “" + name + "” from Pro Tools' current settings"};
}
