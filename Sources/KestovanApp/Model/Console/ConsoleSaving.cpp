#include "KestovanApp/Model/Console/ConsoleSaving.h"

#include "KestovanApp/Model/Console/ConsoleQuestions.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionEditor.h"

#include <QCryptographicHash>

using S6Editor::Backup;

static QByteArray fingerprint(const FileOps &files, const QString &file)
{
    return QCryptographicHash::hash(files.read(file), QCryptographicHash::Sha256);
}

ConsoleSaving::ConsoleSaving(Common &common, S6EditorModel &document, Underway &underway)
    : m_common(common), m_document(document), m_underway(underway)
{
}

QCoro::Task<bool> ConsoleSaving::mayWrite(QString file, QString label, QString refused)
{
    if (m_waiting.contains(label)) {
        if (m_waiting[label] != file)
            m_document.tellProblem(refused + ": “" +
                                   withoutExtension(lastComponent(m_waiting[label])) +
                                   "” still waits for Pro Tools to stop.");
        co_return false;
    }
    m_waiting.insert(label, file);
    const Subscription over([this, label] { m_waiting.remove(label); });

    const auto why = co_await m_common.proTools.blockedByProTools(m_scope, file);
    if (why && !why->isEmpty()) m_document.tellProblem(*why);
    if (why) co_return false;
    const Run asked = m_common.proTools.now();
    if (co_await m_common.proTools.whenTransportStopped(m_scope, label) != Turn::Go)
        co_return false;
    co_return co_await isFree(file, refused, asked);
}

// The last look before the file is touched: minutes may have passed.
QCoro::Task<bool> ConsoleSaving::isFree(QString file, QString refused, Run asked)
{
    const ProToolsRun &proTools = m_common.proTools;
    // Where Pro Tools' windows can't be seen, the person has said that the file is closed there.
    if (proTools.accessibilityOK() || !proTools.still(asked)) {
        const auto why = co_await m_common.proTools.blockedByProTools(m_scope, file);
        if (why && !why->isEmpty()) m_document.tellProblem(*why);
        if (why) co_return false;
    }
    if (m_document.isOpen(file)) co_return true;
    m_document.tellProblem(refused + ": another session was opened.");
    co_return false;
}

ConsoleSaving::Written ConsoleSaving::changed(Mac &mac, const QString &file, const Change &change)
{
    Written written;
    written.before = fingerprint(mac.files, file);
    written.backup = change();
    try {
        written.after = fingerprint(mac.files, file);
        written.session = S6EditorModel::read(mac, file);
    } catch (const Failure &failure) {
        written.unread = failure.text();
    }
    return written;
}

QCoro::Task<ConsoleSaving::Written> ConsoleSaving::write(QString verb, QString file, Change change)
{
    if (m_writing) throw PrefsError::io("The session is being written.");
    m_writing = true;
    const Subscription over([this] { m_writing = false; });
    const Subscription told =
        m_underway.tell(verb + " “" + withoutExtension(lastComponent(file)) + "”…");
    co_return co_await m_common.mac.background.off(
        m_scope, Background::Queue::General,
        [&mac = m_common.mac, file, change] { return changed(mac, file, change); });
}

// The first backup of a run of savings, which others' work in the file ends.
std::optional<Backup> ConsoleSaving::heldAfter(const Written &written)
{
    std::optional<Backup> held = m_document.document().backup;
    if (written.backup && (!held || held->written != written.before))
        held = Backup{m_document.session()->file, *written.backup, {}};
    if (!held) return {};
    held->written = written.after;
    m_backupKept = m_common.writer.keep(held->path);
    return held;
}

QString ConsoleSaving::assurance() const
{
    return m_document.document().backup ? " The original is backed up; Revert puts it back."
                                        : QString();
}

QCoro::Task<> ConsoleSaving::save()
{
    const auto session = m_document.session();
    if (session && co_await mayWrite(session->path, "saving S6 layouts", "Not saved"))
        co_await saveNow();
}

QCoro::Task<> ConsoleSaving::saveNow()
{
    const auto session = m_document.session();
    const S6::Surface surface = m_document.document().surface;
    const QString saved = "Saved to " + session->name() + ".";
    Written written;
    try {
        written =
            co_await write("Saving", session->path,
                           [&mac = m_common.mac, writer = m_common.writer, session,
                            surface]() mutable { return session->write(mac, writer, surface); });
    } catch (const Failure &failure) {
        m_document.tellProblem("Not saved: " + failure.text());
        co_return;
    }
    if (m_document.session() != session) {
        m_document.say(saved);
    } else if (written.session) {
        m_document.saved(written.session, surface, heldAfter(written));
        m_document.say(saved + assurance());
    } else {
        m_document.tellProblem(saved + " But it couldn't be read again: " + written.unread);
    }
}

QCoro::Task<bool> ConsoleSaving::mayGoBack(QString file, Backup backup)
{
    const Run asked = m_common.proTools.now();
    const QByteArray now = co_await m_common.mac.background.off(
        m_scope, Background::Queue::General,
        [&files = m_common.mac.files, file] { return fingerprint(files, file); });
    if (now == backup.written) co_return true;
    const auto date = SafeWriter::backupDate(backup.path, m_common.mac.clock.zone());
    const Answer answer = co_await m_common.messages.ask(
        m_scope, ConsoleQuestions::changedSince(withoutExtension(lastComponent(file)),
                                                date ? dateAndTimeText(*date, m_common.mac)
                                                     : QStringLiteral("the day of its backup")));
    co_return answer.button == 1 && co_await isFree(file, "Couldn't revert", asked);
}

QCoro::Task<> ConsoleSaving::revert()
{
    const auto session = m_document.session();
    if (!m_document.document().backup) co_return m_document.revertInMemory();
    if (!co_await mayWrite(session->path, "reverting S6 layouts", "Couldn't revert")) co_return;
    const auto backup = m_document.document().backup;
    if (!backup) co_return;
    try {
        if (co_await mayGoBack(session->path, *backup)) co_await revertNow();
    } catch (const Failure &failure) {
        m_document.tellProblem("Couldn't revert: " + failure.text());
    }
}

QCoro::Task<> ConsoleSaving::revertNow()
{
    const auto session = m_document.session();
    const auto backup = m_document.document().backup;
    if (!backup) co_return;
    if (!m_common.mac.files.exists(backup->path)) {
        m_document.forgetBackup();
        throw PrefsError::io("the backup isn't there any more.");
    }
    const Written written = co_await write(
        "Reverting", session->path,
        [writer = m_common.writer, file = session->path, path = backup->path]() mutable {
            SessionEditor::revert(writer, file, path);
            return std::nullopt;
        });
    if (m_document.session() != session) co_return;
    m_document.forgetBackup();
    if (written.session)
        m_document.replaced(written.session, {});
    else
        m_document.cannotOpen(session->path, written.unread);
    m_document.say("Reverted " + session->name() + " to the file as it was.");
}
