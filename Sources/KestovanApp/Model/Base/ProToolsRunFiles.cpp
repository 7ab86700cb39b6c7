/*
 * Finds out whether a file is the session that Pro Tools has open, and turns the outcome into a
 * reason to hold back a change or leave to go on. blockedByProTools asks openInProTools, which
 * compares paths only after resolved has followed their links, so a link and its target count as
 * the same file. The session already known is tried before the menus, which need Accessibility
 * access. Holding keeps "can't see" and "no answer" apart from a plain no.
 */
#include "KestovanApp/Model/Base/ProToolsRun.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"

// Where a link leads. Throws NoAnswer.
QCoro::Task<QString> ProToolsRun::resolved(Scope &scope, QString path)
{
    return m_reachability.on(scope, parentFolder(path), [&files = m_mac.files, path] {
        try {
            return files.resolved(path);
        } catch (const FileError &) {
            return standardPath(path); // it is gone, and is itself then
        }
    });
}

QCoro::Task<ProToolsRun::Holding> ProToolsRun::openInProTools(Scope &scope, QString file)
{
    if (!ProTools::isRunning(m_mac.workspace)) co_return Holding::No;
    const QString real = co_await resolved(scope, file);
    // A copy, because the state of the run may change during the awaits that follow.
    const auto session = now().session;
    // A match settles it without the menus; a mismatch isn't a no yet, and the menus are still
    // asked.
    if (session && sameText(co_await resolved(scope, session->file), real)) co_return Holding::Yes;
    if (!m_menus.isTrusted(false)) co_return Holding::Unseen;

    std::optional<QString> open;
    try {
        open = co_await m_menus.patiently(scope, [menus = m_menus] { return menus.openSession(); });
    } catch (const Failure &) {
        co_return Holding::Unanswered;
    }
    const bool same = open && sameText(co_await resolved(scope, *open), real);
    co_return same ? Holding::Yes : Holding::No;
}

QCoro::Task<std::optional<QString>> ProToolsRun::blockedByProTools(Scope &scope, QString file)
{
    const QString name = fileTitle(file);
    switch (co_await openInProTools(scope, file)) {
    case Holding::No:
        co_return {};
    case Holding::Yes:
        co_return name + " is open in Pro Tools. Close it there first.";
    case Holding::Unanswered:
        co_return "Pro Tools isn't answering right now.";
    case Holding::Unseen:
        break;
    }
    const QString message = "Pro Tools is running and " + AppName(m_mac).display() +
                            " can't see which session it has open (it has no Accessibility "
                            "access). If this file is open there, Pro Tools will save over the "
                            "change.";
    const Answer answer = co_await m_messages.ask(
        scope,
        {"Is “" + name + "” closed in Pro Tools?", message, {"Cancel", "It's Closed - Save"}, 0});
    // "It's Closed - Save" gives nullopt, as a plain no does. Cancel gives an empty string, which
    // still counts as blocked: callers must test whether there is a value, not whether the text is
    // empty.
    co_return answer.button == 1 ? std::nullopt : std::optional(QString());
}
