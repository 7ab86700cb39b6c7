/*
 * Works out what the status item shows and the menu that opens from it. statusMenu joins the
 * sections in a fixed order: the status line, open questions, the current profile, changes to
 * profiles, tools and the program's own entries. Each section reads the model when it is called
 * and returns a list of actions, so a menu describes that moment while its actions work on the
 * model later. menuBarState boils much the same facts down to one state, from which the symbol and
 * the tone follow. The actions hold the model by reference, so it must outlive the menu.
 */
#include "KestovanApp/App/StatusMenu.h"

#include "KestovanApp/Features/Help/HelpLinks.h"
#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Profiles/ProfilePlaces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

namespace {

// An Action with nothing set, which the menus place between groups of entries.
const Action divider;

Action heading(const QString &text)
{
    return {.title = text, .look = Action::Heading};
}

// False without a name, so having no profile is not the same as being in the room.
bool isRoom(const std::optional<QString> &name)
{
    return name && sameIgnoringCase(*name, ProfilePlaces::roomName);
}

// Empty unless a followed session raises a question. Switching and creating lead to the same call,
// switchToSessionProfile; asked.create changes only the texts here.
QList<Action> switchQuestion(AppModel &model)
{
    const auto followed = model.sessions.now();
    if (!followed || !followed->question) return {};
    const SwitchQuestion asked = *followed->question;
    const auto change = [&model] {
        model.run(model.sessions.switchToSessionProfile(), "Couldn't switch the profile");
    };
    const QString line =
        asked.create ? "New marker " + quoted(asked.marker) + " — switch user and create profile?"
                     : "This session is tagged " + quoted(asked.marker) + " — you're working as " +
                           quoted(asked.current) + ".";
    return {divider,
            heading(line),
            {.title = asked.create ? "Switch & Create " + quoted(asked.marker)
                                   : "Switch to " + asked.marker,
             .run = change},
            {.title = "Stay as " + asked.current,
             .run = [&model] { model.sessions.stayAsCurrentProfile(); }}};
}

// Three cases: a restart with nothing to load has no Cancel, while a load that waits for a restart
// or for Pro Tools to quit can be cancelled.
QList<Action> waitingLoad(AppModel &model, const Waiting &waiting)
{
    if (!waiting.load) return {divider, heading("Restarting Pro Tools…")};
    const QString name = loadLabel(*waiting.load);
    return {divider,
            heading(waiting.restart ? "Restarting Pro Tools to load " + name + "…"
                                    : name + " will be loaded when Pro Tools quits"),
            {.title = "Cancel", .run = [&model] { model.loading.cancelQueuedApply(); }}};
}

QList<Action> prefsQuestions(AppModel &model)
{
    const auto answer = [&model](const QString &title, PrefsAnswer answer) {
        return Action{.title = title, .run = [&model, answer] {
                          model.run(model.current.answer(answer), "Couldn't do that");
                      }};
    };
    const auto watched = model.current.watched();
    // Empty when no profile is watched; the texts that use it belong to OpenPrefs::Choice.
    const QString name = watched ? quoted(watched->profile.name) : QString();
    const Action view = answer("View Changes…", PrefsAnswer::ViewChanges);
    const Action notNow = answer("Not Now", PrefsAnswer::NotNow);
    const auto [open, count] = model.current.openPrefs();
    switch (open) {
    case OpenPrefs::Nothing:
        return {};
    case OpenPrefs::Choice: {
        // The verb follows the count: 1 gives "doesn't match", 2 gives "don't match".
        QList<Action> actions{divider,
                              heading(counted(count, "preference") +
                                      (count == 1 ? " doesn't match " : " don't match ") + name),
                              answer("Revert to " + name, PrefsAnswer::Load)};
        // Updating is offered only if hasKey() says so; reverting is offered either way.
        if (model.current.hasKey())
            actions << answer("Update " + name + " with Pro Tools' Preferences",
                              PrefsAnswer::Update);
        return actions << view << notNow;
    }
    case OpenPrefs::Waiting:
        return waitingLoad(model, model.loading.waiting());
    case OpenPrefs::DoneByHand:
        return {divider, heading("Changes made by hand - checked again when Pro Tools quits"),
                view};
    case OpenPrefs::Changed:
        return {
            divider,
            heading(counted(count, "preference") + (count == 1 ? " has changed" : " have changed")),
            answer("Restart Pro Tools & Load", PrefsAnswer::Restart),
            answer("Load When Pro Tools Quits", PrefsAnswer::AtQuit),
            view,
            notNow};
    }
    // Reached only by a value outside the cases. The switch has no default, so that a compiler can
    // warn when a new OpenPrefs value isn't handled.
    return {};
}

// The pending question comes first, then the session's, then those about preferences. Each part
// brings its own divider in front, so a part with no question adds nothing and leaves no double
// line.
QList<Action> questions(AppModel &model)
{
    QList<Action> actions;
    if (const auto title = model.messages.pendingQuestion())
        actions << divider << heading("Waiting for you: " + *title)
                << Action{.title = "Show the Question",
                          .run = [&model] { model.mac.application.activate(); }};
    return actions + switchQuestion(model) + prefsQuestions(model);
}

// Of each name once, in the order in which people look for them.
QStringList profileNames(const AppModel &model)
{
    QStringList names;
    for (const StoredProfile &stored : model.library.profiles())
        names << stored.profile.name;
    // Sorted before duplicates go, so the first spelling in Finder order stays. The sort is
    // stable: names it takes for equal keep the library's order, which then decides between them.
    std::stable_sort(names.begin(), names.end(), FinderOrder());
    QSet<QString> seen;
    names.removeIf([&](const QString &name) {
        const bool known = seen.contains(nameKey(name));
        seen.insert(nameKey(name));
        return known;
    });
    return names;
}

QList<Action> switchMenu(AppModel &model, const std::optional<QString> &current)
{
    const auto choose = [&model](const std::optional<QString> &name) {
        return [&model, name] {
            model.run(model.sessions.selectCurrentProfile(name), "Couldn't switch the profile");
        };
    };
    QList<Action> entries;
    bool found = false;
    for (const QString &name : profileNames(model)) {
        const bool chosen = current && sameIgnoringCase(name, *current);
        found |= chosen;
        entries << Action{.title = name, .run = choose(name), .checked = chosen};
    }
    // No Profile is checked also when there is a current name but no stored profile bears it, as
    // found stays false then.
    return entries << divider
                   << Action{.title = "No Profile", .run = choose({}), .checked = !found};
}

QList<Action> currentProfile(AppModel &model)
{
    const auto current = model.signedIn.now().current;
    QList<Action> actions{heading(current ? "Profile: " + *current : QString("No Profile"))};
    if (current)
        actions << Action{
            .title = "Load " + quoted(*current) + " into Pro Tools…", .run = [&model] {
                model.run(model.current.applyCurrentProfile(), "Couldn't load the profile");
            }};
    // Switch Profile gets a function instead of a finished submenu, so the list of names is put
    // together when that function is called.
    actions << Action{.title = "Undo Last Load",
                      .run = [&model] { model.undo(); },
                      .enabled = model.canUndo()}
            << Action{.title = "Switch Profile",
                      .menu = [&model, current] { return switchMenu(model, current); }};
    const auto stored = model.library.storedProfile(current);
    // The action captures a copy of the profile, so it arranges the windows as the profile stood
    // when the menu was built.
    if (stored && stored->profile.finder && stored->profile.finder->hasWork())
        actions << Action{
            .title = "Arrange Finder Windows", .run = [&model, profile = stored->profile] {
                model.run(model.arrangeFinder(profile), "Couldn't arrange the Finder windows");
            }};
    if (const auto atQuit = model.capture.atQuit(); current && atQuit)
        actions << heading("Favorites and shortcuts will be added to " +
                           quoted(atQuit->profile.name) + " when Pro Tools quits")
                << Action{.title = "Don't Add Them",
                          .run = [&model] { model.capture.forgetAtQuit(); }};
    // Needs a Room Default to go back to, and is left out when the room is already current. With
    // no profile at all it does appear.
    if (model.library.roomDefault() && !isRoom(current))
        actions << Action{.title = "Sign Out / Reset Room", .run = [&model] {
                              model.run(model.signOut(), "Couldn't reset the room");
                          }};
    return actions;
}

// Why the current profile can't be changed now, or nothing. The first reason that applies wins:
// the room, then passive mode, then a lock.
std::optional<QString> changeNote(const AppModel &model)
{
    const auto current = model.signedIn.now().current;
    if (isRoom(current)) return "The Room Default is changed in Settings › Profiles";
    if (!model.settings.watchSessions.value())
        return "Passive: profiles are only loaded, never changed";
    const auto stored = model.library.storedProfile(current);
    return stored ? model.signedIn.lockedInShort(stored->ref()) : std::nullopt;
}

QList<Action> changeProfiles(AppModel &model)
{
    const Standing standing = model.signedIn.now();
    const bool follows = model.settings.watchSessions.value();
    // The room counts as no profile here, so neither the update nor the loading of a key session
    // below is tied to it.
    const auto current = isRoom(standing.current) ? std::nullopt : standing.current;
    QList<Action> actions{heading("Change Profiles")};
    if (current && follows) {
        const auto stored = model.library.storedProfile(*current);
        // The action below dereferences stored without a check; it relies on being disabled when
        // can is false, which covers a missing profile.
        const bool can = stored && !model.signedIn.locked(stored->ref()) && model.prefs.now()->file;
        actions << Action{.title = "Update " + quoted(*current) + " from Pro Tools…",
                          .run =
                              [&model, stored] {
                                  model.run(model.capture.updateProfile(*stored, {}),
                                            "Couldn't update the profile");
                              },
                          .enabled = can};
    }
    actions << Action{.title = "Import Profile…",
                      .run =
                          [&model] { model.run(model.drives.importProfiles(), "Couldn't import"); }}
            << Action{.title = "New Profile from Pro Tools…",
                      .run =
                          [&model] {
                              model.showing.open(Window::Main);
                              model.showing.setSheet(NewProfileSheet{});
                          },
                      .enabled = bool(model.prefs.now()->file)};
    // A key session that is already there can be locked even in passive mode; loading one is
    // offered only while sessions are followed.
    if (standing.keySession)
        actions << Action{.title = "Lock " + quoted(*standing.keySession),
                          .run = [&model] { model.signedIn.lockKeySession(); }};
    else if (follows)
        actions << Action{.title = "Load Key Session…", .run = [&model, current] {
                              model.run(model.library.loadKeySession(current),
                                        "Couldn't read the session");
                          }};
    if (const auto note = changeNote(model)) actions << heading(*note);
    return actions;
}

Action opening(AppModel &model, const QString &title, Window window)
{
    return {.title = title, .run = [&model, window] { model.showing.open(window); }};
}

} // namespace

// The order ranks the states. Anything that needs an answer beats a waiting load, and missing
// accessibility access counts only while sessions are followed. Changed preferences call for
// attention only then too, so in passive mode they end as Idle.
MenuBarState menuBarState(const AppModel &model)
{
    const auto followed = model.sessions.now();
    const bool follows = model.settings.watchSessions.value();
    const auto open = model.current.openPrefs().what;
    if (model.messages.pendingQuestion() || (followed && followed->question) ||
        open == OpenPrefs::Choice || (follows && !model.proTools.accessibilityOK()))
        return MenuBarState::Attention;
    if (open == OpenPrefs::Waiting) return MenuBarState::Waiting;
    if (follows && open == OpenPrefs::Changed) return MenuBarState::Attention;
    return !follows || isRoom(model.signedIn.now().current) ? MenuBarState::Idle
                                                            : MenuBarState::Normal;
}

QString menuBarTitle(const AppModel &model)
{
    const auto followed = model.sessions.now();
    return model.signedIn.now().current.value_or("No Profile") +
           (followed && followed->guestOf ? " · guest" : "");
}

// Only Attention changes the shape; the other three states share one symbol and differ by
// menuBarTone alone.
QString menuBarSymbol(MenuBarState state)
{
    return state == MenuBarState::Attention ? "exclamationmark.arrow.circlepath"
                                            : "slider.vertical.3";
}

Tone menuBarTone(MenuBarState state)
{
    switch (state) {
    case MenuBarState::Normal:
        return Tone::Normal;
    case MenuBarState::Attention:
        return Tone::Attention;
    case MenuBarState::Waiting:
        return Tone::Waiting;
    case MenuBarState::Idle:
        return Tone::Faint;
    }
    return Tone::Normal;
}

// Each return rules out a case for the lines below: past the second check of follows, Pro Tools
// runs and sessions are followed, and past the one for run.session there is a session to name.
QString statusLine(const AppModel &model)
{
    const Run run = model.proTools.now();
    const bool follows = model.settings.watchSessions.value();
    if (!run.running)
        return follows ? QString("Pro Tools is closed") : QString("Pro Tools is closed · Passive");
    if (!follows) return "Pro Tools is open · Passive";
    if (!run.session) return "Pro Tools is open - no session";
    const QString session = quoted(run.session->name());
    const auto followed = model.sessions.now();
    if (!run.session->opened) return "Opening " + session + "…";
    if (!followed || !followed->decided) return session + " - its marker isn't read yet";
    // Markers can exist without one being chosen: three of them give "markers for 3 profiles",
    // none gives the text about the missing marker.
    if (!followed->marker)
        return session +
               (followed->markers.isEmpty()
                    ? " - no " + SessionFile::markerPrefix + " marker"
                    : " - markers for " + QString::number(followed->markers.size()) + " profiles");
    const QString marker = quoted(*followed->marker);
    // Tested before the mismatch below, since otherwise a guest session whose marker differs from
    // the current profile would show the warning instead.
    if (followed->guestOf)
        return "Guest in " + session + " (marker " + marker + ") - nothing loaded";
    if (!sameIgnoringCase(*followed->marker, model.signedIn.now().current.value_or(QString())))
        return "⚠︎ " + session + " has the marker " + marker;
    return "🔑 " + session + " - marker " + marker;
}

QList<Action> helpMenu(AppModel &model)
{
    // The lambda keeps only the pointer to the name, so callers must pass text that lasts as long
    // as the program, such as a literal.
    const auto page = [&model](const char *name) {
        return [&model, name] { model.showing.open(Window::Help, name); };
    };
    return {{.title = "Quick Start", .run = page("start")},
            {.title = AppName(model.mac).display() + " User Guide", .run = page("guide")},
            divider,
            opening(model, "SoundFlow…", Window::Scripts),
            divider,
            {.title = "Contact Support",
             .run = [&model] { model.mac.workspace.openUrl(HelpLinks::support); }}};
}

QList<Action> statusMenu(AppModel &model)
{
    const QString display = AppName(model.mac).display();
    // Read once, so the action that opens the window selects the profile that was current when the
    // menu was built.
    const auto current = model.signedIn.now().current;
    QList<Action> menu{heading(statusLine(model))};
    if (!model.proTools.accessibilityOK())
        menu << Action{.title = "⚠︎ " + display + " Needs Accessibility Access…",
                       .run = [&model] { model.proTools.requestAccessibility(); }};
    // No divider goes before the questions, as that list brings its own when it isn't empty.
    menu << questions(model) << divider << currentProfile(model) << divider << changeProfiles(model)
         << divider << heading("Tools")
         << opening(model, "Template Helper…", Window::TemplateHelper)
         << opening(model, "S4/S6 Layouts & Locked Faders…", Window::Console)
         << opening(model, "Plug-ins & Rigs…", Window::Plugins)
         << opening(model, "SoundFlow…", Window::Scripts) << divider
         << Action{.title = "Open " + display + " Window", .run = [&model, current] {
                       // Looked up at the click, as the profile may have gone since; the window
                       // opens then too, with the selection left as it was.
                       const auto stored = model.library.storedProfile(current);
                       if (stored) model.library.select(stored->file);
                       model.showing.open(Window::Main);
                   }};
    if (!model.proTools.now().running)
        menu << Action{.title = "Open Pro Tools", .run = [&model] { model.proTools.launch(); }};
    menu << divider;
    if (const auto title = model.updates.updateTitle())
        menu << Action{.title = *title + "…", .run = [&model] { model.updates.openUpdate(); }};
    menu << Action{.title = "Help", .submenu = helpMenu(model)}
         << Action{.title = "Settings…",
                   .run = [&model] { model.showing.open(Window::Settings); },
                   .shortcut = QKeySequence(Qt::CTRL | Qt::Key_Comma)}
         << Action{.title = "Quit " + display,
                   .run = [&model] { model.run(model.quit(), "Couldn't quit"); },
                   .shortcut = QKeySequence(Qt::CTRL | Qt::Key_Q)};
    return menu;
}
