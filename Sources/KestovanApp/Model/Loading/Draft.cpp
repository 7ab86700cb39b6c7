/*
 * Holds the one profile that is being edited and saves what was changed in it. An Editing has a
 * base, the profile as last found or saved, and a draft; their difference is what there is to
 * save, and no Editing means that nobody edits. Saving merges that difference into the file and,
 * for the current profile, goes on to load it into Pro Tools and the Mac. Since saving waits, the
 * draft can change, be left or be replaced meanwhile, which m_number and isSaving are there to
 * tell.
 */
#include "KestovanApp/Model/Loading/Draft.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"

#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Preferences/DraftChanges.h"
#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

Draft::Draft(Common &common, SignedIn &signedIn, Library &library, ProToolsPrefs &prefs,
             LiveSettings &live, Loading &loading)
    : m_common(common), m_signedIn(signedIn), m_library(library), m_prefs(prefs), m_live(live),
      m_loading(loading)
{
}

std::optional<Profile> Draft::shownProfile() const
{
    if (const auto editing = m_editing.value()) return editing->draft;
    const auto selected = m_library.selectedProfile();
    return selected ? std::optional(selected->profile) : std::nullopt;
}

void Draft::beginEditing(const StoredProfile &profile)
{
    // A second call while something is edited does nothing, so it can't replace a draft with
    // unsaved changes.
    if (m_editing.value() || !m_signedIn.unlockedOrTold(profile.ref())) return;
    // Lets a save that is still under way see that another editing has begun, even of the same
    // file.
    ++m_number;
    m_hold = m_library.hold(profile.file);
    m_editing = Editing{profile, profile.profile};
}

void Draft::cancelEditing()
{
    // The number stays as it is: saveDraft() also looks whether there is an Editing at all.
    m_editing = std::nullopt;
    m_hold = {};
}

void Draft::trashed(const QString &file)
{
    if (const auto editing = m_editing.value(); editing && editing->base.file == file)
        cancelEditing();
}

void Draft::renamed(const ProfileRef &from, const ProfileRef &to)
{
    auto editing = m_editing.value();
    if (!editing || editing->base.file != from.file) return;
    editing->base.file = to.file;
    // The draft follows unless its name was edited. If A becomes B, a draft still called A becomes
    // B too, while one called C stays C and still counts as a change.
    if (editing->draft.name == from.name) editing->draft.name = to.name;
    editing->base.profile.name = to.name;
    m_editing = editing;
}

// True: the draft is gone and one may go on. A save that was refused or failed gives false, as
// does any answer but the first two.
QCoro::Task<bool> Draft::leave()
{
    const QStringList changes = draftChanges();
    if (changes.isEmpty()) {
        cancelEditing();
        co_return true;
    }
    const Answer answer = co_await m_common.messages.ask(
        m_scope, {"Save " + counted(changes.size(), "change") + " to " +
                      quoted(m_editing.value()->base.profile.name) + "?",
                  Questions::shortList(changes, 15),
                  {"Save Changes", "Discard", "Keep Editing"}});
    if (answer.button == 0) co_return co_await saveDraft();
    if (answer.button != 1) co_return false;
    cancelEditing();
    co_return true;
}

void Draft::change(const std::function<void(Profile &)> &change)
{
    ::change(m_editing, [&](auto &editing) { change(editing.draft); });
}

QStringList Draft::draftChanges() const
{
    const auto editing = m_editing.value();
    if (!editing) return {};
    return changesBetween(editing->base.profile, editing->draft, *m_prefs.compare(),
                          m_common.maps.live.settings + MacSettings::settings());
}

// What else differs was changed in Pro Tools or on the Mac, and is asked about.
static QSet<QString> editedLive(const Profile &before, const Profile &now)
{
    // Finds what was added or has another value: from a=1, b=2 to a=1, b=3, c=4 gives b and c. An
    // id that is missing now isn't listed.
    const QMap<QString, QString> none, was = before.live.value_or(none);
    QSet<QString> ids;
    for (const auto &[id, value] : now.live.value_or(none).asKeyValueRange())
        if (was.value(id) != value) ids << id;
    return ids;
}

// Merged with what others changed in the file since editing began. Refused or failed: the draft
// stays.
QCoro::Task<bool> Draft::saveDraft()
{
    // Who leaves it while it is being saved waits for that.
    for (auto patience = Reachability::patience; m_editing.value() && m_editing.value()->isSaving;
         patience -= 200ms) {
        // Each round takes 200 ms off, so a patience of one second would allow five waits before
        // this throws.
        if (patience <= 0ms) throw NoAnswer(parentFolder(m_editing.value()->base.file));
        co_await m_common.mac.clock.sleep(m_scope, 200ms);
    }
    // Read only after the waiting: the other save may have finished the editing, and then there is
    // nothing left to do.
    const auto editing = m_editing.value();
    if (!editing) co_return true;
    if (!m_signedIn.unlockedOrTold(editing->base.ref())) co_return false;
    // Counted before the merge, because base moves on after it and the difference shrinks.
    const qsizetype count = draftChanges().size();
    if (!count) {
        cancelEditing();
        co_return true;
    }
    const int number = m_number;
    ::change(m_editing, [](Editing &now) { now.isSaving = true; });
    const Saved saved = co_await m_library.merge(editing->base, editing->draft);
    if (number == m_number && m_editing.value()) { // else it was left, or another is edited by now
        ::change(m_editing, [&](Editing &now) {
            // Also after a failure, or the next save would wait for one that has ended.
            now.isSaving = false;
            // The base becomes the draft that was sent, not the merged result: what differs then
            // is just what was edited during the save, without what others had changed in the
            // file.
            if (saved) now.base = {saved.profile.file, editing->draft};
        });
        if (draftChanges().isEmpty()) cancelEditing(); // else more was changed meanwhile
        if (saved) m_library.select(saved.profile.file);
    }
    const QString name = quoted(editing->draft.name);
    if (!savedOrTold(m_common.messages, saved)) co_return false;
    const QString status = "Saved " + counted(count, "change") + " to " + name;
    const auto current = m_signedIn.now().current;
    if (current && nameKey(*current) == nameKey(editing->base.profile.name))
        co_await useNow(saved.profile, editedLive(editing->base.profile, editing->draft), status);
    else
        m_common.messages.say(status + " - make it the current profile to use it");
    co_return true;
}

QCoro::Task<QString> Draft::useLive(StoredProfile saved, QSet<QString> edited)
{
    const LiveOutcome outcome = co_await m_live.applyLive(saved.profile, LiveSettings::All, edited);
    const qsizetype applied = outcome.applied.size(), failed = outcome.failed.size();
    // Nothing was tried, so the status gets no addition. With 3 applied and 1 failed it tells of 3
    // loaded and 1 that couldn't be set.
    if (!applied && !failed) co_return QString();
    co_return " - loaded " + counted(applied, "live setting") +
        (failed ? " (" + QString::number(failed) + " couldn't be set)" : QString());
}

// The profile that one works as: what was changed holds at once, as far as Pro Tools lets it.
QCoro::Task<> Draft::useNow(StoredProfile saved, QSet<QString> live, QString status)
{
    // Said at once, as loading can take a while; the same status comes again with the result.
    m_common.messages.say(status);
    m_prefs.reload();
    if (m_common.settings.autoApplyLive.value() || !m_common.proTools.now().running)
        m_common.messages.say(status + co_await useLive(saved, live));
    else
        co_await m_live.refreshLive();
    // Told after the load or refresh, so that listeners find the live values as they are now.
    m_live.updated.notify(saved); // to go back from what was edited is a change, too
    const auto compare = m_prefs.compare();
    int count = int(compare->changedByLoad(saved.profile).size());
    // While Pro Tools runs these aren't counted: 2 preferences and 1 for new sessions make 3 when
    // it is closed, and 2 when it is open.
    if (!m_common.proTools.now().running) count += compare->forNewSessions(saved.profile);
    if (count) co_await m_loading.requestApply({.source = saved.ref(), .count = count});
}

QCoro::Task<Saved> Draft::setProfileRecall(StoredProfile profile, Setting setting,
                                           std::optional<Recall> choice)
{
    // A choice equal to the app's own setting isn't stored, so the profile goes along when that
    // setting changes later. No choice at all removes the entry as well.
    const bool own = choice && *choice != m_prefs.compare()->appRecall(setting);
    co_return co_await m_library.edit(profile, [&](Profile &changed) {
        QMap<QString, Recall> recall = changed.recall.value_or(QMap<QString, Recall>());
        if (own)
            recall.insert(setting.label, *choice);
        else
            recall.remove(setting.label);
        // With the last entry gone the map goes too, so the profile is as if none had been chosen.
        changed.recall = recall.isEmpty() ? std::nullopt : std::optional(recall);
    });
}
