#include "KestovanApp/Model/Console/ConsoleQuestions.h"
#include "KestovanApp/Model/Console/ConsoleSaving.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

using Repair = S6Session::Repair;

static constexpr int mostCandidates = 300;

static std::shared_ptr<const Repair> planned(Mac &mac, const S6Session &session,
                                             const std::optional<QString> &source)
{
    const QStringList candidates =
        source ? QStringList{*source}
               : S6Session::repairCandidates(mac, session.path, ProTools::defaultPrefs(mac.places),
                                             mostCandidates);
    return std::make_shared<const Repair>(session.planRepair(mac, candidates));
}

QCoro::Task<std::shared_ptr<const Repair>> ConsoleSaving::look(S6Editor::SessionPointer session,
                                                               std::optional<QString> source)
{
    m_looking = true;
    const Subscription over([this] { m_looking = false; });
    QString why;
    try {
        const auto plan = co_await m_common.mac.background.off(
            m_scope, Background::Queue::General,
            [&mac = m_common.mac, session, source] { return planned(mac, *session, source); });
        co_return m_document.session() == session
            ? plan
            : std::shared_ptr<const Repair>(); // it was for that one alone
    } catch (const Failure &failure) {
        why = failure.text();
    }
    if (m_document.session() == session) m_document.tellProblem("Not repaired: " + why);
    co_return std::shared_ptr<const Repair>();
}

QCoro::Task<> ConsoleSaving::repair(std::optional<QString> source)
{
    const auto session = m_document.session();
    if (!session || m_looking) co_return;
    const auto plan = co_await look(session, source);
    if (!plan) co_return;
    const Answer answer =
        co_await m_common.messages.ask(m_scope, ConsoleQuestions::repair(plan->report));
    if (m_document.session() != session || answer.button > 1) co_return;
    if (answer.button == 1) co_return co_await chooseSource();

    if (!co_await mayWrite(session->path, "repairing S6 track names", "Not repaired")) co_return;
    if (m_document.changed()) {
        const Run asked = m_common.proTools.now();
        const Answer discard = co_await m_common.messages.ask(
            m_scope, ConsoleQuestions::discardForRepair(session->name()));
        if (discard.button != 1 || !co_await isFree(session->path, "Not repaired", asked))
            co_return;
    }
    co_await repairNow(plan);
}

QCoro::Task<> ConsoleSaving::chooseSource()
{
    const QStringList files = co_await m_common.mac.dialogs.open(
        m_scope,
        {.message = "Choose a session that had these layouts - an earlier copy, or the one "
                    "open before Import Session Data",
         .folder = parentFolder(m_document.session()->path)});
    if (!files.isEmpty()) co_await repair(files.first());
}

QCoro::Task<> ConsoleSaving::repairNow(std::shared_ptr<const Repair> repair)
{
    const auto session = m_document.session();
    Written written;
    try {
        written = co_await write("Repairing", session->path,
                                 [writer = m_common.writer, repair]() mutable {
                                     return std::optional(S6Session::apply(writer, *repair));
                                 });
    } catch (const Failure &failure) {
        m_document.tellProblem("Not repaired: " + failure.text());
        co_return;
    }
    if (m_document.session() != session) co_return;
    const auto backup = heldAfter(written);
    if (written.session)
        m_document.replaced(written.session, backup);
    else
        m_document.cannotOpen(session->path, written.unread);
    m_document.say("Repaired. " + repair->report.summary() + assurance());
}
