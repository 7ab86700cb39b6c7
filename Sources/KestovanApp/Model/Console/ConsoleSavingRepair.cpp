/*
 * Plans a repair of the open session's track names, asks the user, and then writes it or searches
 * again in one chosen file. The search works on the session that was open when it began. The user
 * can open another while it runs or while the question waits, so both results are compared with
 * the document's session and dropped when it has changed. Only the write goes through `alone`; the
 * search is kept single by `m_looking`.
 */
#include "KestovanApp/Model/Console/ConsoleQuestions.h"
#include "KestovanApp/Model/Console/ConsoleSaving.h"
#include "KestovanKit/Base/Large.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Sessions/SessionFile.h"

using Repair = S6Session::Repair;

// Limits only the search without a chosen source, where `repairCandidates` gathers the files
// itself.
static constexpr int mostCandidates = 300;

// The sessions that Pro Tools opened last, but for those on drives and servers that don't answer.
QCoro::Task<QStringList> ConsoleSaving::recentSessions()
{
    Mac &mac = m_common.mac;
    const QString prefs = ProTools::defaultPrefs(mac.places), startup = mac.places.startupVolume();
    QStringList found;
    // This wait stands outside the `try` below, so preferences that don't answer end the whole
    // list, while a single silent session costs only itself.
    const auto recent = co_await m_common.reachability.on(
        m_scope, parentFolder(prefs), [&files = mac.files, prefs, startup] {
            // Preferences that can't be read count as empty bytes rather than as a failure.
            const auto bytes = Readable::file(files, prefs, FileOps::anySize);
            return SessionFile::recentSessions(bytes.value_or(QByteArray()), startup);
        });
    for (const QString &file : recent) {
        // Skipped without asking, as it would only cost the wait below.
        if (m_common.reachability.isOutOfReach(file)) continue;
        try {
            // The files are asked one after another, so the limit is for each of them: three
            // silent ones can take fifteen seconds together.
            const bool isThere = co_await m_common.reachability.on(
                m_scope, parentFolder(file),
                [&files = mac.files, file] { return files.exists(file); }, std::chrono::seconds(5));
            if (isThere) found << file;
        } catch (const NoAnswer &) {
            // The others may know the names, too.
        }
    }
    co_return found;
}

QCoro::Task<std::shared_ptr<const Repair>> ConsoleSaving::look(S6Editor::SessionPointer session,
                                                               std::optional<QString> source)
{
    m_looking = true;
    // Resets the flag on every way out, exceptions included. Without that, `repair` would return
    // at once from then on.
    const Subscription over([this] { m_looking = false; });
    QString why;
    try {
        // A chosen source is the only one searched, so the recent sessions aren't even looked up.
        const QStringList recent = source ? QStringList() : co_await recentSessions();
        const auto plan = co_await m_common.reachability.atLength(
            m_scope, parentFolder(source.value_or(session->path)),
            [mac = AnyThread(m_common.mac), session, source, recent] {
                const QStringList from =
                    source
                        ? QStringList{*source}
                        : S6Session::repairCandidates(mac, session->path, recent, mostCandidates);
                return std::shared_ptr<const Repair>(
                    makeLarge<Repair>(session->planRepair(mac, from)));
            });
        co_return m_document.session() == session ? plan
                                                  : RepairPointer(); // it was for that one alone
    } catch (const Failure &failure) {
        why = failure.text();
    }
    // A failure is told only while its session is still open; otherwise it would appear in another
    // one's notes. The empty result makes `repair` stop without a question.
    if (m_document.session() == session) m_document.tellProblem("Not repaired: " + why);
    co_return RepairPointer();
}

QCoro::Task<> ConsoleSaving::repair(std::optional<QString> source)
{
    const auto session = m_document.session();
    if (!session || m_looking) co_return;
    const auto plan = co_await look(session, source);
    if (!plan) co_return;
    // `m_looking` is already false here, which lets `chooseSource` call `repair` again.
    const Answer answer =
        co_await m_common.messages.ask(m_scope, ConsoleQuestions::repair(plan->report));
    if (m_document.session() != session) co_return;
    // Button 0 repairs and button 1 picks a source; with another answer nothing happens.
    if (answer.button == 0)
        co_await alone([this, plan] { return repairNow(plan); }, "Not repaired");
    if (answer.button == 1) co_await chooseSource();
}

QCoro::Task<> ConsoleSaving::chooseSource()
{
    // Needs an open session for the folder. `repair` has just checked that, with no wait in
    // between.
    const QStringList files = co_await m_common.mac.dialogs.open(
        m_scope,
        {.message = "Choose a session that had these layouts - an earlier copy, or the one "
                    "open before Import Session Data",
         .folder = parentFolder(m_document.session()->path)});
    if (!files.isEmpty()) co_await repair(files.first());
}

QCoro::Task<> ConsoleSaving::repairNow(std::shared_ptr<const Repair> repair)
{
    // The unsaved changes are asked about before anything is written, since the session is shown
    // anew afterwards.
    const auto session = co_await writable("repairing S6 track names");
    if (!session || !co_await mayDiscard(session, "Repairing the track names")) co_return;
    const After after = co_await files.save(
        session->file, "Repairing",
        [writer = m_common.writer, repair] { return S6Session::apply(writer, *repair); },
        reading(session));
    showAnew(session, after, "Repaired. " + repair->report.summary() + assurance());
}
