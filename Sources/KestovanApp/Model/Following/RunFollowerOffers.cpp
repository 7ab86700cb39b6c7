/*
 * Turns what was changed in Pro Tools during a run into questions about saving it, one for each
 * profile concerned. offers() builds the list when Pro Tools has quit, and offerAll() thins it out
 * and starts one ask() per offer. Each ask() runs on its own, repeating question and save until
 * the save works or the answer is something else. While a question is up, its entry in m_open
 * points at the Offer inside that coroutine. askAnew(), settled() and profilesChanged() go through
 * m_open to withdraw questions that later events have overtaken, and start smaller ones for what
 * is left.
 */
#include "KestovanApp/Model/Following/RunFollower.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"
#include "KestovanApp/Model/Surfaces/EuControlText.h"
#include "KestovanKit/Base/TextRules.h"

// Everybody who worked is asked about what their profile lacks, and the person who is still there
// about all of it.
QList<RunFollower::Offer> RunFollower::offers(const Waiting &waiting)
{
    QList<Offer> offers;
    if (waiting.restart && !waiting.load) return offers; // it goes on as it was
    const auto watched = m_current.watched();
    // Who came to load their own may have gone on, since Pro Tools wasn't restarted for it.
    const auto *loads = waiting.load ? std::get_if<ProfileRef>(&waiting.load->source) : nullptr;
    if (loads && !waiting.restart && m_signedIn.hasKey(loads->name)) m_changes.works(loads->name);
    std::optional<Unkept> ofWatched;
    for (const StoredProfile &profile : m_changes.worked()) {
        if (!m_common.settings.watchSessions.value()) continue;
        const bool isAsked = !waiting.load && m_current.isWatched(profile.ref());
        // The watched profile is handled apart, by offerTo() below, unless a load waits. watched
        // is dereferenced only when isAsked holds, so isWatched() must not be true while watched()
        // is empty.
        const Unkept changed = m_changes.unkept(profile, !isAsked || !watched->askAtQuit);
        // Older questions are narrowed first, before an offer with the newer changes is added, so
        // the same change isn't asked about twice.
        askAnew(changed);
        if (isAsked)
            ofWatched = changed;
        else if (!changed.isEmpty())
            offers << Offer{changed};
    }
    // The watched profile comes last and gets its turn even if it wasn't among those who worked;
    // ofWatched is empty then, and offerTo() looks the profile up itself.
    if (watched && !waiting.load && m_common.settings.watchSessions.value())
        if (const auto offer = offerTo(*watched, ofWatched)) offers << *offer;
    // Called after the last unkept(), the one offerTo() may make included.
    m_changes.asked();
    return offers;
}

// "3 changed preferences and 1 EuControl option"
static QString changesText(const Unkept &changed)
{
    QStringList what;
    // Kinds with a count of zero are left out: 3 preferences, no EuControl options and 1 live
    // setting give "3 changed preferences and 1 changed live setting".
    const auto add = [&](qsizetype count, const QString &name) {
        if (count) what << counted(count, "changed " + name);
    };
    add(changed.prefs.size(), "preference");
    if (!changed.eucon.isEmpty()) what << euconSummary(changed.eucon);
    add(changed.live.size(), "live setting");
    return what.join(" and ");
}

void RunFollower::tellDiffering(const QString &name, qsizetype prefs, qsizetype live)
{
    QStringList what;
    if (prefs) what << counted(prefs, "preference");
    if (live) what << counted(live, "live setting");
    // The verb goes by the sum: 1 preference and 0 live settings give "differs", 1 and 1 give
    // "differ". With 0 and 0 it isn't used.
    const QString verb = prefs + live == 1 ? " differs from " : " differ from ";
    m_common.messages.say(what.isEmpty() ? "Pro Tools matches " + quoted(name)
                                         : what.join(" and ") + verb + quoted(name));
}

std::optional<RunFollower::Offer> RunFollower::offerTo(const Watched &watched,
                                                       const std::optional<Unkept> &ofWorker)
{
    // What offers() has already worked out is taken over; otherwise the profile is looked up by
    // its file, which finds it under a new name, too.
    const auto profile =
        ofWorker ? std::optional(ofWorker->profile) : m_library.at(watched.profile.file);
    // Ends before anything is said or m_current is touched, so the profile goes on being watched.
    if (!profile || !m_prefs.now()->file) return {};
    const QString name = profile->profile.name;
    const Unkept changed = ofWorker ? *ofWorker : m_changes.unkept(*profile, !watched.askAtQuit);
    // isAgreed makes ask() save at once without a question. The offer is made even if nothing was
    // changed, so that the new profile is still reported as ready.
    if (watched.created) return Offer{changed, {}, true}; // it goes on as it began
    // All that differs, also what nobody changed now: going back to the profile loads it.
    auto values = m_live.now().mac;
    // Where both hold the same key, the value from the preferences replaces the live one.
    values.insert(m_prefs.now()->options);
    const int differing =
        int(m_prefs.compare()->changedByLoad(profile->profile).size() + changed.eucon.size());
    // Preferences that can be read only in part would give a wrong count, so nothing is said about
    // them.
    if (m_prefs.now()->isWhole())
        tellDiffering(name, differing, m_live.differing(values, profile->profile).size());
    // Something may still differ from the profile here, but no one changed it in this run, so the
    // watch ends without a question.
    if (changed.isEmpty()) {
        m_current.clearWatchedProfile();
        return {};
    }
    // The count is of all that a load would change, not of what was changed now: with 2 changed
    // preferences, 5 that differ and no EuControl changes, 5 is expected. With only live settings
    // changed it is 0.
    m_current.expect(changed.prefs.size() + changed.eucon.size() ? differing : 0);
    // Without a worker no question is started, but the watch and its expected count stay.
    if (!ofWorker) return {};
    // m_skipRoomOnce is set after preferences were trashed with nothing to load; the question then
    // doesn't mention the Room Default.
    const bool resets = m_common.settings.loadRoomAtQuit.value() && !m_skipRoomOnce;
    const auto room = resets ? m_library.roomDefault() : std::nullopt;
    return Offer{changed, Questions::QuitFacts{.profile = name,
                                               .room = room ? std::optional(room->profile.name)
                                                            : std::nullopt,
                                               .manualChangesDone = watched.manualChangesDone,
                                               .others = changed.others}};
}

// That profile was updated for a new version: what this has left, and the banner hasn't saved
// meanwhile, is still to be asked.
void RunFollower::leaveRest(QList<Offer> &offers, const QString &name, Run quit)
{
    // Read again after the update, since the offers still carry the profile as it was before.
    const auto now = m_library.storedProfile(name);
    bool isSettled = !m_current.openPrefs().count; // the banner's choice
    for (Offer &offer : offers) {
        if (!sameIgnoringCase(name, offer.changed.profile.profile.name)) continue;
        offer.changed = offer.changed.afterUpdate();
        // A label goes if the stored profile now has the same value for it as the copy the offer
        // holds: of 3 labels with 2 of them saved by the update, 1 is still asked about.
        offer.changed.prefs.removeIf([&](const QString &label) {
            return now && holdSame(now->profile, offer.changed.held.profile, label);
        });
        // For the offer to the person who is still there, its own remaining preferences decide
        // instead of the banner's count.
        if (offer.facts) isSettled = offer.changed.prefs.isEmpty();
    }
    offers.removeIf([](const Offer &offer) { return offer.changed.isEmpty(); });
    // If Pro Tools has started again since, the watch belongs to the new run and must not be
    // cleared here.
    if (isSettled && m_common.proTools.still(quit)) m_current.clearWatchedProfile();
}

// While a load waits, or after several people's changes, the preferences are somebody else's, too:
// no profile is made to match them.
QCoro::Task<> RunFollower::offerAll(QList<Offer> offers, Run quit, bool loadWaits)
{
    const auto own = m_library.storedProfile(m_signedIn.now().current).value_or(StoredProfile());
    const bool areMixed =
        std::ranges::any_of(offers, [](const Offer &offer) { return offer.changed.others; });
    // The order matters: with a load waiting or mixed changes the update isn't even offered, as &&
    // stops before the co_await.
    const bool isUpdated = !loadWaits && !areMixed &&
                           co_await m_capture.offerUpdateForNewVersion(m_changes.held(own.profile));
    // Without facts the offer becomes the plain question for somebody who leaves.
    for (Offer &offer : offers) // the room may be back by now, or somebody else be there
        if (offer.facts && !m_current.isWatched(offer.changed.profile.ref())) offer.facts.reset();
    if (isUpdated) leaveRest(offers, own.profile.name, quit);
    for (const Offer &offer : std::as_const(offers)) // one's profile may not answer for long
        start(offer, quit);
}

// What a question to somebody who leaves is about: "Preferences", and each by its name.
std::pair<QString, QStringList> RunFollower::told(const Unkept &changed) const
{
    QStringList titles;
    for (const QString &label : changed.prefs)
        titles << m_prefs.compare()->titleOf(label);
    for (const QString &id : changed.live.keys())
        titles << m_live.nameOf(id);
    // One EuControl change is enough for the general heading, whatever else is in the list.
    if (!changed.eucon.isEmpty()) return {"Preferences", titles << euconSummary(changed.eucon)};
    const QSet<QString> labels(changed.prefs.begin(), changed.prefs.end());
    if (labels.isEmpty()) return {"Live settings", titles};
    // The narrower heading needs each label to be among the quit-only ones and no live setting
    // beside them; one other label makes it "Preferences".
    const bool atQuit = changed.live.isEmpty() && quitOnlyLabels().contains(labels);
    return {atQuit ? "Favorites and shortcuts" : "Preferences", titles};
}

// Only offers that wait in answerTo() are listed, so those agreed on beforehand don't show up. A
// name can come twice, with questions from two quits.
QStringList RunFollower::open() const
{
    QStringList names;
    for (const Open &open : m_open)
        names << open.offer->changed.profile.profile.name;
    return names;
}

// facts has a copy of the name of its own, which must be brought up to date with the profile's, or
// the question would show the old one.
void RunFollower::Offer::renamed(const ProfileRef &from, const ProfileRef &to)
{
    changed.profile.renamed(from, to);
    if (facts) facts->profile = changed.profile.profile.name;
}

// What somebody has changed again since an open question came up isn't asked about there any more.
void RunFollower::askAnew(const Unkept &now)
{
    for (auto open = m_open.begin(); open != m_open.end();) {
        // withdraw() removes this entry, so the next one is taken first. Other std::list iterators
        // stay valid through that, and through start() adding an entry at the end.
        const auto next = std::next(open);
        // earlier refers into the waiting coroutine and is gone after withdraw(); rest is a copy
        // and may be used beyond it.
        const Unkept &earlier = open->offer->changed, rest = earlier.notSince(now);
        // Equal counts mean nothing was changed again, and the question stays up untouched.
        if (rest.count() != earlier.count()) {
            const Run then{open->quit}; // the last one's choice isn't about this
            withdraw(open);
            if (!rest.isEmpty()) start({rest}, then);
        }
        open = next;
    }
}

// Whoever waits for its answer ends, and has no place in the list any more by then.
void RunFollower::withdraw(std::list<Open>::iterator open)
{
    // The entry leaves m_open first; its Scope is destroyed only when this local list goes, at the
    // end of the function. The Offer it points to ends with it, so callers copy what they need
    // beforehand.
    std::list<Open> withdrawn;
    withdrawn.splice(withdrawn.end(), m_open, open);
}

// The offer moves into the coroutine, which owns it from then on. m_scope is the last member and
// so is destroyed first, while m_open is still there.
void RunFollower::start(Offer offer, Run quit)
{
    m_common.messages.start(m_scope, ask(std::move(offer), quit), "Couldn't save what was changed");
}

void RunFollower::settled(const ProfileRef &profile, PrefsAnswer answer)
{
    const Run last = m_common.proTools.now();
    // Only the question from the latest run that carries facts matches; questions from earlier
    // quits, and those to people who leave, stay up.
    const auto open = std::ranges::find_if(m_open, [&](const Open &open) {
        return open.quit == last.number && open.offer->facts &&
               sameIgnoringCase(open.offer->changed.profile.profile.name, profile.name);
    });
    if (open == m_open.end()) return;
    // The answer given elsewhere covers the preferences, not the live settings. After Update with
    // 2 preferences and 1 live setting changed, a new question about the 1 comes up; other answers
    // drop it.
    const Unkept rest = open->offer->changed.only(false, true);
    withdraw(open);
    if (answer == PrefsAnswer::Update && !rest.isEmpty()) start({rest}, last);
}

void RunFollower::profilesChanged()
{
    for (auto open = m_open.begin(); open != m_open.end();) {
        const auto next = std::next(open);
        const auto now = m_library.storedProfile(open->offer->changed.profile.profile.name);
        // Only a profile that holds all of the changes ends the question; if it has some of them,
        // the question stays as it was.
        if (now && open->offer->changed.isHeldBy(now->profile)) withdraw(open);
        open = next;
    }
}

QCoro::Task<Questions::AtQuitAnswer> RunFollower::answerTo(Offer &offer, Run quit)
{
    // From here the other methods can find the offer by its pointer, so the caller's Offer must
    // stay where it is until the entry is gone.
    const auto open = m_open.insert(m_open.end(), Open{&offer, quit.number});
    Unkept &changed = offer.changed;
    // A profile without a file is waited for. The wait hangs on the same Scope as the question, so
    // a withdrawal ends either.
    if (changed.profile.file.isEmpty())
        changed = co_await m_changes.onceThere(*open->asking, changed);
    Questions::AtQuitAnswer answer;
    if (!changed.isEmpty()) {
        const auto [what, titles] = told(changed);
        if (offer.facts) {
            // Filled in just before asking, since the changes may have been replaced by the wait
            // above. EuControl's count as preferences: 3 and 1 give 4.
            offer.facts->prefs = int(changed.prefs.size() + changed.eucon.size());
            offer.facts->live = int(changed.live.size());
            offer.facts->what = changesText(changed);
        }
        Question question = offer.facts ? Questions::quitChanges(*offer.facts)
                                        : Questions::saveChanged(what, changed.profile.profile.name,
                                                                 titles, changed.others);
        question.aside = true;
        const Answer given = co_await m_common.messages.ask(*open->asking, question);
        if (offer.facts)
            answer = Questions::quitChangesAnswer(given, *offer.facts);
        else if (Questions::yes(given))
            answer.what = Questions::AtQuitAnswer::Update;
    }
    // Reached only with the entry still in m_open: a withdrawn question ends at its co_await and
    // never erases twice.
    m_open.erase(open);
    co_return answer;
}

// Nothing waits for the answer, and what can't be saved is asked about again.
QCoro::Task<> RunFollower::ask(Offer offer, Run quit)
{
    // Keeps the offer's names right for as long as the coroutine waits, which may be past several
    // renames.
    const Subscription follows = m_library.renamed.subscribe(
        [&](const ProfileRef &from, const ProfileRef &to) { offer.renamed(from, to); });
    const Unkept &changed = offer.changed;
    Questions::AtQuitAnswer answer{Questions::AtQuitAnswer::Update};
    // An agreed offer goes straight to the save with the preset Update. If that fails, isAgreed is
    // cleared, so the next round asks before it tries again.
    for (;; offer.isAgreed = false) {
        if (!offer.isAgreed) answer = co_await answerTo(offer, quit);
        if (answer.what != Questions::AtQuitAnswer::Update) break;
        const Saved saved = co_await m_changes.keep(changed, answer.prefs, answer.live);
        if (savedOrTold(m_common.messages, saved, "update")) break;
    }
    const bool isWatched = m_current.isWatched(changed.profile.ref());
    if (answer.what == Questions::AtQuitAnswer::Revert) {
        // Going back means loading the profile's preferences; with only live settings changed
        // there is nothing to load.
        if (changed.prefs.isEmpty() && changed.eucon.isEmpty()) co_return;
        co_await m_current.answer(PrefsAnswer::Load, changed.profile.ref());
        co_return;
    }
    // Update can also mean live settings alone. The preferences weren't saved then, and leave() is
    // called as for a refusal.
    const bool isSaved = answer.what == Questions::AtQuitAnswer::Update && answer.prefs;
    if (!isSaved) m_changes.leave(changed);
    if (answer.what == Questions::AtQuitAnswer::Update) tellKept(offer, answer);
    // The watch is only this question's to end while the same profile is watched and Pro Tools
    // hasn't started again.
    if (!isWatched || !m_common.proTools.still(quit)) co_return;
    if (answer.what == Questions::AtQuitAnswer::Ignore)
        m_current.keepWatching();
    else
        m_current.clearWatchedProfile();
}

void RunFollower::tellKept(const Offer &offer, const Questions::AtQuitAnswer &answer)
{
    const Unkept kept = offer.changed.only(answer.prefs, answer.live);
    // An agreed offer is reported even when nothing was changed, as its news is that the profile
    // is ready.
    if (kept.isEmpty() && !offer.isAgreed) return;
    const QString name = quoted(kept.profile.profile.name);
    const bool prefs = kept.prefs.size() || kept.eucon.size() || offer.isAgreed;
    m_common.messages.say((prefs ? "Saved Pro Tools' preferences to " : "Saved live settings to ") +
                          name);
    // Somebody who leaves gets the saved items by name; the person still there gets the count
    // further down.
    if (!offer.facts && !offer.isAgreed) {
        const auto [what, titles] = told(kept);
        m_common.messages.notify("Saved " + what.left(1).toLower() + what.mid(1) + " to " + name,
                                 "Changed: " + titles.join(", ") + ".");
        return;
    }
    // Another's may be there by now, and a profile may hold more than was asked about.
    const auto now = m_library.at(kept.profile.file);
    // "Current" is claimed only if preferences were saved, the profile still exists, all
    // preferences could be read and the comparison finds no difference.
    const bool isCurrent = prefs && now && m_prefs.now()->unreadable.isEmpty() &&
                           m_prefs.compare()->isLoaded(now->profile);
    const QString what = prefs ? changesText(kept) : counted(kept.live.size(), "live setting");
    m_common.messages.notify(offer.isAgreed ? "Profile " + name + " is ready" : "Updated " + name,
                             isCurrent        ? "It now has Pro Tools' current settings."
                             : kept.isEmpty() ? QString()
                                              : "Saved " + what + ".");
}
