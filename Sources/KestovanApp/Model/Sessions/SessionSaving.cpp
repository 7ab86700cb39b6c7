#include "KestovanApp/Model/Sessions/SessionSaving.h"

#include "KestovanKit/Base/DateText.h"

#include <QCryptographicHash>

static QByteArray hashOf(const QByteArray &bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256);
}

static Question changedSince(const QString &session, const QString &date)
{
    return {.title = "“" + session + "” has changed since it was saved here",
            .message = "Revert puts it back as it was on " + date +
                       ", without what was saved in it since then. The file as it is now is backed "
                       "up first.",
            .buttons = {"Cancel", "Revert Anyway"},
            .cancel = 0};
}

SessionSaving::Done::Done(const SessionEditor::Written &written)
    : backup(written.backup), before(hashOf(written.before)), after(hashOf(written.after))
{
}

SessionSaving::SessionSaving(Common &common, Underway &underway,
                             std::function<void(const QString &)> tell)
    : m_common(common), m_underway(underway), m_tell(std::move(tell))
{
}

QCoro::Task<bool> SessionSaving::letsGo(QString file)
{
    std::optional<QString> why;
    try {
        why = co_await m_common.proTools.blockedByProTools(m_scope, file);
    } catch (const Failure &failure) {
        why = failure.text();
    }
    if (why && !why->isEmpty()) m_tell(*why);
    co_return !why;
}

// The last look before the file is touched: minutes may have passed.
QCoro::Task<bool> SessionSaving::stillLetsGo(QString file, Run asked)
{
    const ProToolsRun &proTools = m_common.proTools;
    // Where Pro Tools' windows can't be seen, the person has said that the file is closed there.
    if (!proTools.accessibilityOK() && proTools.still(asked)) co_return true;
    co_return co_await letsGo(file);
}

QCoro::Task<bool> SessionSaving::mayWrite(QString file, QString label)
{
    if (!co_await letsGo(file)) co_return false;
    if (label.isEmpty()) co_return true;
    const Run asked = m_common.proTools.now();
    m_label = label;
    const Turn turn = co_await m_common.proTools.whenTransportStopped(m_transport, label);
    co_return turn == Turn::Go &&co_await stillLetsGo(file, asked);
}

bool SessionSaving::isWaiting() const
{
    return m_common.proTools.transportWaits().contains(m_label);
}

QCoro::Task<bool> SessionSaving::confirmed(QString file, Question question, int button)
{
    const Run asked = m_common.proTools.now();
    const Answer answer = co_await m_common.messages.ask(m_scope, std::move(question));
    co_return answer.button == button &&co_await stillLetsGo(file, asked);
}

void SessionSaving::opened(const QString &file)
{
    if (std::exchange(m_file, file) != file) forget();
}

// Work of others in the file ends a run of savings: it stays when this is reverted.
void SessionSaving::remember(const Done &done)
{
    if (!done.backup) return;
    if (!backup() || m_written != done.before) {
        m_kept = m_common.writer.keep(*done.backup);
        m_backup = done.backup;
    }
    m_written = done.after;
}

void SessionSaving::forget()
{
    m_backup = std::nullopt;
    m_kept.reset();
}

QCoro::Task<bool> SessionSaving::mayRevert()
{
    const auto held = backup();
    if (!held) co_return false;
    if (!m_common.mac.files.exists(*held)) {
        forget();
        throw PrefsError::io("the backup isn't there any more.");
    }
    const QString file = m_file;
    const QByteArray now = co_await m_common.reachability.atLength(
        m_scope, parentFolder(file),
        [&files = m_common.mac.files, file] { return hashOf(files.read(file)); });
    if (now == m_written) co_return true;
    const auto date = SafeWriter::backupDate(*held, m_common.mac.clock.zone());
    const QString day =
        date ? dateAndTimeText(*date, m_common.mac) : QStringLiteral("the day of its backup");
    co_return co_await confirmed(file, changedSince(fileTitle(file), day), 1);
}
