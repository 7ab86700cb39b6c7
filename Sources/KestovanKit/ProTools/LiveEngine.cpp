/*
 * Reads the marks in Pro Tools' menus as setting values, works out which items to press to reach
 * the saved values, and presses them. A Reading from read() goes into plan(), whose changes go to
 * applyAndVerify(). That one runs apply() in passes, reads the menus again after a pass and plans
 * anew for what still differs. A Reading shows one moment only, so each press looks at its item
 * again first.
 */
#include "KestovanKit/ProTools/LiveEngine.h"

#include "KestovanKit/Preferences/ProTools.h"

using namespace std::chrono_literals;

// The menu items that carry a mark for a setting, with the value that it stands for.
static QList<LiveOption> marks(const LiveSetting &setting)
{
    // The item's path stands under the name "on"; "off" has no mark of its own, so read() fills it
    // in. A choice without options has no marks and ends up as unavailable.
    if (setting.kind == LiveSetting::Kind::Toggle) return {{"on", setting.path}};
    return setting.options.value_or(QList<LiveOption>());
}

static std::optional<QStringList> pathOf(const LiveSetting &setting, const QString &value)
{
    // A toggle has one item for both of its values.
    for (const LiveOption &mark : marks(setting))
        if (setting.kind == LiveSetting::Kind::Toggle || mark.name == value) return mark.path;
    return {};
}

static bool isValue(const LiveSetting &setting, const QString &value)
{
    if (setting.kind == LiveSetting::Kind::Toggle) return value == u"on" || value == u"off";
    return pathOf(setting, value).has_value();
}

LiveEngine::Reading LiveEngine::read() const
{
    static const QStringList closeSession{"File", "Close Session"};
    // File is listed even if no setting lies there, because its Close Session item tells whether a
    // session is open.
    QStringList menus{"File"};
    for (const LiveSetting &setting : map.settings)
        for (const LiveOption &mark : marks(setting))
            if (mark.path && !menus.contains(mark.path->first())) menus << mark.path->first();
    const auto listing = m_menus.listing(menus);
    // A setting lost in a partial listing would pass for one that this Pro Tools doesn't have.
    if (!listing.complete) throw PrefsError::io("Couldn't read Pro Tools' menu bar.");

    Reading reading;
    QSet<QStringList> checked;
    for (const MenuItemInfo &item : listing.items) {
        reading.presentPaths << item.path;
        if (!item.enabled) reading.disabledPaths << item.path;
        if (item.checked) checked << item.path;
        if (item.path == closeSession) reading.sessionOpen = item.enabled;
    }
    for (const LiveSetting &setting : map.settings) {
        bool present = false;
        for (const LiveOption &mark : marks(setting)) {
            if (!mark.path || !reading.presentPaths.contains(*mark.path)) continue;
            present = true;
            if (checked.contains(*mark.path)) reading.values.insert(setting.id, mark.name);
        }
        // Three cases are kept apart: no item at all; a toggle whose item has no mark, which is
        // "off"; and a choice whose items are there but unmarked, which gets a reason and no
        // value.
        if (!present)
            reading.unavailable.insert(setting.id, "not in this Pro Tools version's menus");
        else if (setting.kind == LiveSetting::Kind::Toggle && !reading.values.contains(setting.id))
            reading.values.insert(setting.id, "off");
        else if (!reading.values.contains(setting.id))
            reading.unavailable.insert(setting.id, "none of its options is marked");
    }
    return reading;
}

LiveEngine::Plan LiveEngine::plan(const Values &saved, const Reading &current,
                                  const std::optional<QSet<QString>> &selection) const
{
    Plan plan;
    for (const LiveSetting &setting : map.settings) {
        if (!saved.contains(setting.id) || (selection && !selection->contains(setting.id)))
            continue;
        const QString to = saved[setting.id], from = current.values.value(setting.id);
        const auto skip = [&](const QString &reason) { plan.skipped << Skip{setting.id, reason}; };
        const auto path = pathOf(setting, to);
        // sessionOpen is unset when there is no Close Session item. Only a plain false skips here,
        // before the values are even compared.
        if (current.sessionOpen == false)
            skip("no session open in Pro Tools");
        else if (from == to)
            continue;
        else if (!isValue(setting, to))
            skip("'" + to + "' isn't one of its options");
        else if (!path || !current.presentPaths.contains(*path))
            skip(current.unavailable.value(setting.id, "not in this Pro Tools version's menus"));
        else if (current.disabledPaths.contains(*path))
            skip("greyed out in Pro Tools right now");
        else
            plan.changes << Change{setting, from, to};
    }
    return plan;
}

// Looks before it presses: a press on an item that is right already would switch it off. The
// reason of a failure, else nothing.
static QString make(const ProToolsMenus &menus, const LiveEngine::Change &change)
{
    // Whether the item should end up with a mark. For "off", a marked item is pressed (true !=
    // false) and an unmarked one is left alone; a choice's option is pressed only while unmarked.
    const bool marked = change.setting.kind == LiveSetting::Kind::Choice || change.to == u"on";
    try {
        const QStringList path = pathOf(change.setting, change.to).value_or(QStringList());
        if (menus.isChecked(path) != marked) menus.press(path);
    } catch (const PrefsError &error) {
        return error.text();
    }
    return {};
}

QCoro::Task<LiveEngine::Outcome> LiveEngine::apply(Scope &scope, QList<Change> changes) const
{
    const auto dialogUp = [menus = m_menus] { return menus.modalDialog(); };
    for (const RunningApp &app : m_mac.workspace.running(ProTools::bundleId).mid(0, 1))
        m_mac.workspace.activate(app.pid);
    co_await m_mac.clock.sleep(scope, 300ms);

    Outcome outcome;
    auto dialog = co_await m_menus.off(scope, dialogUp);
    for (const Change &change : changes) {
        QString failure;
        if (!dialog) {
            failure =
                co_await m_menus.off(scope, [=, menus = m_menus] { return make(menus, change); });
            co_await m_mac.clock.sleep(scope, 150ms);
            dialog = co_await m_menus.off(scope, dialogUp);
        }
        // A dialog also fails the change whose press came just before it. With three changes and a
        // dialog after the second, the first is applied, the second fails, and the third fails
        // without a press.
        if (dialog) failure = "Pro Tools shows a dialog: “" + *dialog + "”";
        if (failure.isEmpty())
            outcome.applied << change.setting.id;
        else
            outcome.failed << Skip{change.setting.id, failure};
    }
    outcome.dialog = dialog.has_value();
    co_return outcome;
}

// What was pressed but couldn't be looked at afterwards doesn't count as set.
static void doubt(LiveEngine::Outcome &outcome, const QStringList &ids, const QString &error)
{
    for (const QString &id : ids) {
        outcome.applied.removeOne(id);
        outcome.failed << LiveEngine::Skip{id, "couldn't be checked afterwards: " + error};
    }
}

QCoro::Task<LiveEngine::Outcome> LiveEngine::applyAndVerify(Scope &scope, QList<Change> changes,
                                                            Values saved, int passes) const
{
    // The ids first asked for are all compared after each pass, so a setting that a later press
    // upsets is noticed though it had taken before.
    QStringList compared;
    for (const Change &change : changes)
        compared << change.setting.id;
    Outcome all;
    for (; passes > 0 && !changes.isEmpty(); --passes) {
        const Outcome pass = co_await apply(scope, changes);
        for (const QString &id : pass.applied)
            if (!all.applied.contains(id)) all.applied << id;
        // Only the latest pass's failures count, as what failed once may take on the next try.
        all.failed = pass.failed;
        all.dialog = pass.dialog;
        if (all.dialog) break;

        co_await m_mac.clock.sleep(scope, 400ms);
        Reading now;
        try {
            now = co_await m_menus.patiently(scope, [engine = *this] { return engine.read(); });
        } catch (const PrefsError &error) {
            doubt(all, pass.applied, error.text());
            break;
        }
        Values wrong;
        all.stillDifferent.clear();
        for (const QString &id : compared) {
            if (now.values.value(id) == saved.value(id)) continue;
            all.stillDifferent << id;
            wrong.insert(id, saved.value(id));
        }
        // With A right and B wrong, the next pass presses B alone. What plan() skips stays in
        // stillDifferent, and when nothing is left to press the loop ends early.
        changes = plan(wrong, now).changes;
    }
    co_return all;
}
