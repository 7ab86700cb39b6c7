/*
 * Describes the panel's Pro Tools section: which session to open, the transport buttons, markers,
 * the Options menu and the preferences. proTools() is run again for a redraw and reads the state
 * afresh; what it carries over is m_session, the session chosen in the pop-up, which it corrects
 * when that is no longer on offer. The buttons bring Pro Tools to the front before they act. The
 * preferences menu is built apart, from the map of settings, and compares the bytes Pro Tools
 * holds with the values the map knows.
 */
#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "StudioPanel/StudioPanel.h"

#include <QCursor>

// Preferences that are missing or can't be read count as naming no sessions, which sends
// sessionsToOpen() to the folder instead.
static QStringList recentSessions(Studio &studio)
{
    try {
        return SessionFile::recentSessions(studio.files.read(ProTools::defaultPrefs(studio.places)),
                                           studio.places.startupVolume());
    } catch (const Failure &) {
        return {};
    }
}

// Fresh preferences name no sessions, but there still are some.
static QStringList sessionsToOpen(Studio &studio)
{
    QStringList sessions = recentSessions(studio);
    // A session is expected in a folder of its own name: "Song" is found as Pro
    // Tools/Song/Song.ptx. Other files in there are passed over.
    const QString home = studio.places.documents() + "/Pro Tools/";
    if (!sessions.isEmpty() || !studio.files.exists(home)) return sessions;
    for (const QString &name : studio.files.list(home)) {
        const QString session = home + name + u'/' + name + ".ptx";
        if (studio.files.exists(session)) sessions << session;
    }
    return sessions;
}

// Entries whose paths begin alike share a submenu.
static void put(QList<Action> &menu, const QStringList &path, const Action &action)
{
    // The last part of a path is the entry itself, whose title the action already has. The path
    // must have at least one part.
    if (path.size() == 1) {
        menu << action;
        return;
    }
    // Only the last entry is compared, so paths that share a beginning must follow one another;
    // otherwise a second submenu with the same title appears.
    if (menu.isEmpty() || menu.last().title != path[0]) menu << Action{.title = path[0]};
    put(menu.last().submenu, path.mid(1), action);
}

Group StudioPanel::proTools()
{
    StudioProTools &proTools = m_studio.proTools;
    const bool running = proTools.isRunning();
    const QString open = proTools.session();
    QStringList sessions = sessionsToOpen(m_studio), names;
    // The open session is on offer even if neither the preferences nor the folder name it.
    if (!open.isEmpty() && !sessions.contains(open)) sessions.prepend(open);
    // Pro Tools may just be writing the file that names them.
    if (!m_session.isEmpty() && !sessions.contains(m_session) && m_studio.files.exists(m_session))
        sessions.prepend(m_session);
    for (const QString &session : sessions)
        names << fileTitle(session);
    // A choice that is gone falls back to the first session, or to an empty string when there are
    // none, which also disables Open.
    if (!sessions.contains(m_session)) m_session = sessions.value(0);

    // Whoever works in it has it in front.
    const auto use = [this, &proTools](const QString &title, std::function<void()> run,
                                       bool enabled = true) {
        // The pid is asked for at the click, not when the button is drawn, as Pro Tools may have
        // been started anew in between.
        const auto inFront = [this, &proTools, run = std::move(run)] {
            m_studio.workspace.activate(proTools.pid());
            run();
        };
        return act(title, inFront, enabled);
    };
    // The choice is held as an index into the list as it was drawn, so the list is copied along
    // with it.
    Action choose =
        popUp("Session", names, int(sessions.indexOf(m_session)), [this, sessions](int chosen) {
            m_session = sessions.value(chosen);
            drawSoon();
        });
    choose.enabled = !sessions.isEmpty();
    // The button closes only if the chosen session is the open one. With another chosen it reads
    // Open, even while a session is open.
    const bool isOpen = !open.isEmpty() && m_session == open;
    const Action openOrClose =
        isOpen ? use("Close", [&proTools] { proTools.closeSession(); })
               : use(
                     "Open", [this, &proTools] { proTools.openSession(m_session); },
                     running && !m_session.isEmpty());

    QList<Action> options;
    // The menu is asked for only while Pro Tools runs; otherwise the pop-up is empty and disabled.
    if (running)
        for (const StudioMenuItem &item : m_studio.proToolsScreen->optionsMenu()) {
            // A path of three parts becomes an entry in a submenu: the first part is dropped for
            // the pop-up's own title, the second names the submenu and the third the entry.
            Action entry = use(item.path.last(), item.pressed, item.enabled);
            entry.checked = item.checked;
            put(options, item.path.mid(1), entry);
        }
    const Action optionsMenu{
        .title = "Options", .enabled = running, .look = Action::PopUp, .submenu = options};

    const bool session = running && !open.isEmpty();
    const QStringList markers = m_studio.scripting.locationNames();
    // Put together from up to three pieces, as in "Song plays, not saved".
    const QString state = open.isEmpty()
                              ? "No session is open"
                              : fileTitle(open) + (proTools.isPlaying() ? " plays" : " is open") +
                                    (proTools.hasUnsavedChanges() ? ", not saved" : "");
    Field marker{.label = "New marker",
                 .done = [this](const QString &name) { addMarker(name); },
                 .hint = "kestovan: Anna",
                 .width = 150,
                 .enabled = session};
    Group group{
        .parts = {Line{.text = "Pro Tools", .size = Theme::Text::Strong},
                  Line{state, Tone::Secondary},
                  row({choose, openOrClose, Space{}, optionsMenu,
                       act(
                           "Preferences…", [this] { openPreferences(); }, running)}),
                  Part(row({use(
                                "Edit", [&proTools] { proTools.edit(); }, session),
                            use(
                                "Save", [&proTools] { proTools.saveSession(); }, session),
                            use(
                                proTools.isPlaying() ? "Stop" : "Play",
                                [&proTools] {
                                    // Asked again at the click, since playing may have begun or
                                    // ended after the button was drawn.
                                    proTools.isPlaying() ? proTools.stop() : proTools.play();
                                },
                                session),
                            Space{}, Part(marker, "marker " + QString::number(markers.size()))}),
                       "transport")},
        .margins = {12, 12, 12, 12},
        .ground = Group::Panel};
    if (!markers.isEmpty())
        group.parts << Part(Line{"Markers: " + markers.join(", "), Tone::Secondary}, "markers");
    return group;
}

// A blank name or no open session adds nothing. The name is stored without the white space around
// it.
void StudioPanel::addMarker(const QString &name)
{
    auto &locations = m_studio.scripting.locations;
    if (trimWhite(name).isEmpty() || m_studio.proTools.session().isEmpty()) return;
    // One more than the highest number in use, so gaps stay: after 1, 2 and 5 comes 6, and the
    // first marker gets 1.
    int number = 1;
    for (const QJsonObject &location : locations)
        number = std::max(number, location["number"].toInt() + 1);
    locations << QJsonObject{
        {"number", number}, {"name", trimWhite(name)}, {"start_time", "0"}, {"comments", ""}};
    // A new marker is a change to the session, like a press on the Edit button.
    m_studio.proTools.edit();
}

// Made only when somebody looks: there are hundreds.
void StudioPanel::openPreferences()
{
    openMenu(this, QCursor::pos(), preferences());
}

// Makes one submenu for each tab, in it one for each setting, and in that one entry for each known
// value. Tabs come in the order of their names, as the map sorts them; settings within a tab keep
// the order of the list.
QList<Action> StudioPanel::preferences()
{
    StudioProTools &proTools = m_studio.proTools;
    QList<Action> menu;
    QMap<QString, QList<Action>> tabs;
    for (const Setting &setting : m_map.settings) {
        if (!setting.isMergeable() || setting.values.isEmpty()) continue;
        // One hex text for each span, in the order of the spans, so that the list can be compared
        // with a value's list as a whole.
        QStringList held;
        for (const SpanRef &span : setting.spans)
            held << hexText(proTools.held(span));
        // The first part of the label is left out, and repeated parts are named once: "A / B / B"
        // becomes "B". A setting with a name of its own needs at least two parts in its label,
        // because that name replaces the last one left.
        QStringList title = setting.label.split(" / ").mid(1);
        if (setting.name) title.last() = *setting.name; // as Kestovan calls it
        title.removeDuplicates();
        Action choice{.title = title.join(" / ")};
        for (auto value = setting.values.begin(); value != setting.values.end(); ++value) {
            // The spans and the value are copied, because the entry is run after the loop has
            // moved on.
            Action entry = act(value.key(), [&proTools, spans = setting.spans, hex = *value] {
                // Value and span belong together by position, so a value must not have more parts
                // than the setting has spans.
                for (qsizetype i = 0; i < hex.size(); ++i)
                    proTools.hold(spans[i], bytesFromHex(hex[i]).value_or(QByteArray()));
                proTools.writePreferences(); // as its own window does
            });
            // Checked only if all spans match. Bytes that fit no known value leave the setting
            // without a check mark.
            entry.checked = *value == held;
            choice.submenu << entry;
        }
        tabs[setting.tab] << choice;
    }
    for (auto tab = tabs.begin(); tab != tabs.end(); ++tab)
        menu << Action{.title = tab.key(), .submenu = *tab};
    return menu;
}
