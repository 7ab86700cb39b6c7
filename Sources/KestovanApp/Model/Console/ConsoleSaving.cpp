/*
 * Writes the open session's S6 layouts to its file, or puts the backed up file back. Both run
 * inside alone(), which refuses work while busy and tells failures, and both get their session
 * from writable(). `files` does the writing and reads the result again through reading(). The user
 * may open something else meanwhile, so the document takes the result only if the same file is
 * still open.
 */
#include "KestovanApp/Model/Console/ConsoleSaving.h"

#include "KestovanApp/Model/Console/ConsoleQuestions.h"

using S6Editor::SessionPointer;

ConsoleSaving::ConsoleSaving(Common &common, S6EditorModel &document, Underway &underway)
    : m_common(common), m_document(document),
      files(common, underway, [&document](const QString &why) { document.tellProblem(why); })
{
}

QString ConsoleSaving::openFile() const
{
    return m_document.session() ? m_document.session()->file : QString();
}

QCoro::Task<> ConsoleSaving::alone(std::function<QCoro::Task<>()> work, QString refused)
{
    // Noted at the start, because another file may be open when the work ends, and it is this one
    // that must come off the busy list.
    const QString file = openFile();
    if (isBusy()) co_return m_document.tellProblem(refused + ": it is being written just now.");
    change(m_busy, [&](QStringList &busy) { busy << file; });
    // Held until the coroutine ends, so the file comes off the list after a failure as well.
    const Subscription over(
        [this, file] { change(m_busy, [&](QStringList &busy) { busy.removeOne(file); }); });
    try {
        co_await work();
    } catch (const Failure &failure) {
        m_document.tellProblem(refused + ": " + failure.text());
    }
}

QCoro::Task<SessionPointer> ConsoleSaving::writable(QString label)
{
    const auto session = m_document.session();
    const bool may = session && co_await files.mayWrite(session->path, label);
    // Asked for afresh after the wait, as the same file may have been opened again. Null when
    // nothing is open, writing was declined or another file took its place.
    co_return may &&m_document.isOpen(session->file) ? m_document.session() : SessionPointer();
}

QCoro::Task<bool> ConsoleSaving::mayDiscard(SessionPointer session, QString by)
{
    if (!m_document.changed()) co_return true;
    co_return co_await files.confirmed(session->path,
                                       ConsoleQuestions::discardUnsaved(session->name(), by), 1);
}

// The session once it was written.
std::function<SessionPointer(const QByteArray &)>
ConsoleSaving::reading(const SessionPointer &session) const
{
    // Holds the session by its pointer, so it is still there when the data is read, whatever the
    // document shows by then.
    return [&mac = m_common.mac, session](const QByteArray &data) {
        return S6EditorModel::read(mac, *session, data);
    };
}

QString ConsoleSaving::assurance() const
{
    return files.backup() ? " The original is backed up; Revert puts it back." : QString();
}

QCoro::Task<> ConsoleSaving::save()
{
    return alone([this] { return saveNow(); }, "Not saved");
}

QCoro::Task<> ConsoleSaving::saveNow()
{
    const auto session = co_await writable("saving S6 layouts");
    if (!session) co_return;
    // A copy, so edits made during the write don't get into it. saved() is later given this same
    // surface, as what the file now holds.
    const S6::Surface surface = m_document.document().surface;
    const After after = co_await files.save(
        session->file, "Saving",
        [&mac = m_common.mac, writer = m_common.writer, session, surface] {
            return session->write(mac, writer, surface);
        },
        reading(session));
    const QString saved = "Saved to " + session->name() + ".";
    if (!m_document.isOpen(session->file)) {
        m_document.say(saved);
    } else if (!after.now) {
        // The write itself worked, so this tells both: that it is saved, and that the new file
        // couldn't be read.
        m_document.tellProblem(saved + " But it couldn't be read again: " + after.unread);
    } else {
        if (m_document.session() == session)
            m_document.saved(*after.now, surface);
        else
            m_document.open(*after.now); // it was opened again meanwhile, as it was before
        m_document.say(saved + assurance());
    }
}

void ConsoleSaving::showAnew(const SessionPointer &session, const After &after, const QString &done)
{
    if (!m_document.isOpen(session->file)) return;
    if (!after.now) {
        m_document.cannotOpen(session->path, after.unread);
        return m_document.tellProblem(done + " But it couldn't be read again: " + after.unread);
    }
    m_document.show(*after.now);
    m_document.say(done);
}

QCoro::Task<> ConsoleSaving::revert()
{
    // Without a backup there is no earlier file to put back, and just the changes in memory are
    // undone.
    if (files.backup())
        co_await alone([this] { return revertNow(); }, "Couldn't revert");
    else
        m_document.revertInMemory();
}

QCoro::Task<> ConsoleSaving::revertNow()
{
    const auto session = co_await writable("reverting S6 layouts");
    // Asks in turn and stops at the first refusal. The last check compares the session itself, not
    // its file: if it was opened again during the questions, the answers were about a state that
    // is gone.
    if (!session ||
        !co_await mayDiscard(session, "Reverting to the file as it was before you saved") ||
        !co_await files.mayRevert() || m_document.session() != session)
        co_return;
    const After after =
        co_await files.putBack(session->file, *files.backup(), "Reverting", reading(session));
    showAnew(session, after, "Reverted " + session->name() + " to the file as it was.");
}
