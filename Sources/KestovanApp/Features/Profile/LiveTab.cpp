/*
 * Compares Pro Tools' Options-menu settings and the Mac's own with those in a profile, and offers
 * to load the ticked ones or update the profile. LiveTabState::of gathers a snapshot, and Tab
 * chooses between the full list, the Mac's settings alone and a page that explains what is in the
 * way. The rows come from liveRow. Ticks don't stay in the tab: tickLive writes them to the page
 * state, where the next snapshot reads them back.
 */
#include "KestovanApp/Features/Profile/LiveTab.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"

// The order matters: the shown profile is needed for the differences, and the differences are
// needed for the ticks.
LiveTabState LiveTabState::of(const AppModel &model)
{
    LiveTabState now;
    now.selected = model.library.selectedProfile();
    now.editing = model.draft.editing().has_value();
    // While editing, the draft is compared and shown in place of the stored profile. The lock and
    // the ticks still go by the selected profile.
    now.shown = now.editing    ? model.draft.shownProfile()
                : now.selected ? std::optional(now.selected->profile)
                               : std::nullopt;
    const ProfileRef profile = now.selected ? now.selected->ref() : ProfileRef();
    now.locked = model.signedIn.locked(profile, "updated");
    const Run run = model.proTools.now();
    now.running = run.running;
    now.live = model.live.now();
    now.starting = run.starting || now.live.starting;
    now.accessible = model.proTools.accessibilityOK();
    if (now.shown) now.differing = model.live.liveDifferences(*now.shown);
    const Page page = model.showing.page();
    // Asks with the file and the current differences, the same pair that tickLive stores beside
    // the ticks.
    now.ticked = page.liveIncluded.now(profile.file, {now.differing.begin(), now.differing.end()});
    now.onlyDifferences = page.onlyDifferences;
    return now;
}

namespace {

class Tab {
public:
    Tab(AppModel &model, const LiveTabState &now) : m_model(model), m_now(now) {}
    Group describe() const;

private:
    QList<Part> commands() const;
    Action updateProfile() const;
    Action load() const;
    Line status() const;
    QString statusText() const;
    QList<Part> content() const;
    QList<Part> list(const QStringList &groups, const QString &allMatch) const;
    QList<Part> macList() const;
    QList<Part> liveList() const;
    bool isListed(const LiveSetting &setting) const;
    bool onlyMacTicked() const;
    QString display() const { return AppName(m_model.mac).display(); }
    Action refresh(const QString &title) const
    {
        return {.title = title, .run = Handler<void()>([&model = m_model] {
                                    model.run(model.live.refreshLive(),
                                              "Couldn't read live settings");
                                })};
    }

    AppModel &m_model;
    // A reference to the caller's state, so a Tab lasts only as long as the call that builds the
    // parts. Handlers run later and must copy what they need (`now = m_now`) instead of capturing
    // `this`.
    const LiveTabState &m_now;
};

bool Tab::onlyMacTicked() const
{
    // The test for an empty set is needed because none_of is true for it; without the test, having
    // nothing ticked would count as having only Mac settings ticked.
    return !m_now.ticked.isEmpty() && std::ranges::none_of(m_now.ticked, Profile::isLive);
}

Action Tab::updateProfile() const
{
    const bool may = m_now.selected && !m_now.locked;
    return {.title = "Update Profile…",
            .run = Handler<void()>([&model = m_model, now = m_now] {
                if (now.selected)
                    model.run(model.live.updateProfile(*now.selected, now.ticked),
                              "Couldn't update the profile");
            }),
            .enabled = may,
            .help = may ? "Update Profile: save Pro Tools' current Options-menu settings into this "
                          "profile"
                        : "Update Profile - " + m_now.locked.value_or(QString()),
            .symbol = "square.and.arrow.down"};
}

// Three ticks read "Load 3" if all are the Mac's settings, and "Load 3 into Pro Tools" if at least
// one isn't. The first kind can be loaded with Pro Tools closed; the second needs isReady(). The
// values come from the selected profile, not from a draft.
Action Tab::load() const
{
    const QString title = "Load " + QString::number(m_now.ticked.size());
    return {.title = onlyMacTicked() ? title : title + " into Pro Tools",
            .run = Handler<void()>([&model = m_model, now = m_now] {
                if (now.selected)
                    model.run(model.live.loadTicked(now.selected->profile, now.ticked),
                              "Couldn't load live settings");
            }),
            .enabled =
                m_now.selected && !m_now.ticked.isEmpty() && (m_now.isReady() || onlyMacTicked()),
            .symbol = "arrow.up.document",
            .look = Action::Main};
}

QList<Part> Tab::commands() const
{
    const Action differences{
        .title = "Only differences",
        .run = Handler<void()>([&model = m_model] {
            model.showing.change([](Page &page) { page.onlyDifferences = !page.onlyDifferences; });
        }),
        .look = Action::Switch,
        .checked = m_now.onlyDifferences};
    // refresh() also serves the "Check Again" and "Try Again" buttons, so the symbol and the need
    // for a running Pro Tools are added only here.
    Action again = refresh("Refresh");
    again.enabled = m_now.running;
    again.symbol = "arrow.clockwise";
    return {differences, Part(again), Part(updateProfile()), Part(load(), "load")};
}

// Each test takes the earlier ones as passed: asking for access, for instance, makes sense only
// once Pro Tools is running. A new case belongs at the point where its message is the first thing
// to put right.
QString Tab::statusText() const
{
    if (!m_now.running)
        return "Pro Tools is closed, so only the Mac's settings are shown. Its Options-menu "
               "settings appear once Pro Tools is open with a session.";
    if (!m_now.accessible)
        return display() + " needs Accessibility access to read and set Pro Tools' Options menu.";
    if (m_now.starting) return "Waiting for Pro Tools to finish starting…";
    if (!m_now.live.reading)
        return "Pro Tools' menus couldn't be read, so only the Mac's settings can be compared.";
    if (!m_now.live.isUsable())
        return "No session is open, and Pro Tools' Options menu only works with one - so only the "
               "Mac's settings are shown.";
    return "These load straight away - Pro Tools doesn't need a restart for Options-menu settings.";
}

Line Tab::status() const
{
    const bool ready = m_now.isReady();
    return {.text = statusText(),
            .tone = Tone::Secondary,
            .symbol = ready ? "checkmark.circle" : "exclamationmark.circle",
            .tint = ready ? Tone::Secondary : Tone::Attention};
}

// Editing overrides the "Only differences" switch, so that settings which already match can be
// changed too.
bool Tab::isListed(const LiveSetting &setting) const
{
    return m_now.editing || !m_now.onlyDifferences || m_now.differing.contains(setting.id);
}

// Goes through the groups in the given order and leaves out the header of a group with no listed
// settings. With no rows at all, a text in `allMatch` is shown as a page of its own; an empty one
// leaves an empty list.
QList<Part> Tab::list(const QStringList &groups, const QString &allMatch) const
{
    QList<Row> rows;
    for (const QString &group : groups) {
        QList<Row> settings;
        for (const LiveSetting &setting : m_model.live.settings())
            if (setting.group == group && isListed(setting))
                settings << liveRow(m_model, m_now, setting);
        if (!settings.isEmpty()) rows << section(group) << settings;
    }
    if (rows.isEmpty() && !allMatch.isEmpty())
        return {emptyPage({"Everything matches", "checkmark.circle", allMatch})};
    // The state is copied because the handler outlives the Tab, and tickLive needs its ticks and
    // differences.
    const auto tick = [&model = m_model, now = m_now](const QString &id, bool on) {
        tickLive(model, now, id, on);
    };
    return {List{.name = "Live settings",
                 .rows = rows,
                 .look = List::Lined,
                 .tick = Handler<void(QString, bool)>(tick)}};
}

QList<Part> Tab::macList() const
{
    const QString name =
        m_now.selected ? "“" + m_now.selected->profile.name + "”" : QString("this profile");
    return list(MacSettings::groups(), "The Mac's settings already match " + name + ".");
}

QList<Part> Tab::liveList() const
{
    const bool allMatch = m_now.onlyDifferences && !m_now.editing && m_now.differing.isEmpty();
    // Without a usable menu, the lack of differences says nothing about Pro Tools' settings.
    // macList() then speaks for the Mac's settings alone, instead of claiming that the menu
    // matches as well.
    if (allMatch && !m_now.live.isUsable()) return macList(); // the menu wasn't read yet
    return list(m_model.maps.live.groups() + MacSettings::groups(),
                allMatch ? "Pro Tools' Options menu and the Mac's settings already match this "
                           "profile."
                         : "");
}

QList<Part> Tab::content() const
{
    // Comes before the checks on Pro Tools because editing changes the draft, which works with Pro
    // Tools closed or out of reach.
    if (m_now.editing) return liveList();
    if (!m_now.running) return macList();
    if (!m_now.accessible)
        return {emptyPage(
            {"Accessibility access needed",
             "hand.raised",
             "To read and set Pro Tools' Options menu, turn on " + display() +
                 " in System Settings › Privacy & Security › Accessibility.",
             {{.title = "Open Accessibility Settings…", .run = Handler<void()>([&model = m_model] {
                                                            model.proTools.requestAccessibility();
                                                        })},
              refresh("Check Again")}})};
    if (m_now.starting)
        return {emptyPage({"Waiting for Pro Tools to finish starting…", "hourglass",
                           "Its Options menu is read as soon as it's ready."})};
    if (m_now.live.error)
        return {emptyPage({"Couldn't read the menus",
                           "exclamationmark.triangle",
                           *m_now.live.error,
                           {refresh("Try Again")}})};
    // The menus were read but can't be used, so only the Mac's settings are left to compare. This
    // must stay ahead of the next test, or a profile with saved settings would get the full list
    // here.
    if (m_now.live.reading && !m_now.live.isUsable()) return macList();
    // The full list needs at least one saved live setting. A profile without any gets the page
    // that offers to save the current ones.
    if (m_now.shown && !m_now.shown->live.value_or(QMap<QString, QString>()).isEmpty())
        return liveList();
    return {emptyPage({"No live settings saved yet",
                       "tray",
                       "Set up Pro Tools' Options menu the way you like it, then save it into this "
                       "profile.",
                       {updateProfile()}})};
}

Group Tab::describe() const
{
    // True only when Pro Tools is running, access is given and the menus were read, yet can't be
    // used. The extra button then lets the user read them again once a session is open.
    const bool noSession =
        m_now.running && m_now.accessible && m_now.live.reading && !m_now.live.isUsable();
    return tabPage(commands(), status(), content(),
                   noSession ? QList<Part>{refresh("Check Again")} : QList<Part>());
}

} // namespace

Group liveTab(AppModel &model, const LiveTabState &now)
{
    return Tab(model, now).describe();
}

void tickLive(AppModel &model, const LiveTabState &now, const QString &id, bool on)
{
    // Starts from the ticks in the snapshot and changes one of them, so `now` has to be current:
    // the set stored below replaces the whole earlier one.
    QSet<QString> ticked = now.ticked;
    if (on)
        ticked.insert(id);
    else
        ticked.remove(id);
    model.showing.change([&](Page &page) {
        // The ticks are stored with the profile's file and the differences they were made for,
        // since LiveTabState::of asks for them by those two. Without a profile the file is empty.
        page.liveIncluded = {now.selected ? now.selected->file : QString(),
                             {now.differing.begin(), now.differing.end()},
                             ticked};
    });
}
