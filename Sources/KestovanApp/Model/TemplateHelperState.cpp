/*
 * Changes the bounce settings in a session or template file, and takes such changes back. All that
 * is shown sits in one value, Now, which is replaced as a whole: opening a file fills it, choices
 * alter its `chosen`, and saving writes the difference. The first save keeps its backup for
 * reverting, and a fingerprint of the file as saved tells later whether something else wrote to
 * it. Another file may be opened during a wait, so the coroutines that write check afterwards that
 * theirs is still the open one.
 */
#include "KestovanApp/Model/TemplateHelperState.h"

#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"

#include <QCryptographicHash>

namespace {

QString nameOf(const QString &file)
{
    return withoutExtension(lastComponent(file));
}

// The order of the buttons matters: openAsking() goes on only with button 1, Discard Changes.
Question discardQuestion(const QString &open, const QString &next)
{
    return {.title = "Changes to “" + nameOf(open) + "” aren't saved",
            .message = "Opening “" + nameOf(next) + "” here discards them.",
            .buttons = {"Cancel", "Discard Changes"},
            .cancel = 0};
}

// Here, as in restoreQuestion(), the button that goes ahead comes first, because confirmed() takes
// button 0 as the yes.
Question changedQuestion(const QString &file)
{
    return {.title = "“" + nameOf(file) + "” has changed since it was saved here",
            .message = "Revert puts it back as it was before. The file as it is now is backed up "
                       "first.",
            .buttons = {"Revert", "Cancel"}};
}

Question restoreQuestion(const QString &file, const QString &title, bool originKnown)
{
    const QString unknown = originKnown ? ""
                                        : "This backup may be of another file of the same name: "
                                          "where it came from isn't recorded. ";
    return {.title = "Restore “" + nameOf(file) + "” from the backup of " + title + "?",
            .message = unknown + "The file as it is now is backed up first, so this can be undone "
                                 "from this menu too.",
            .buttons = {"Restore", "Cancel"}};
}

} // namespace

TemplateHelperState::TemplateHelperState(Common &common)
    : m_common(common), m_editor(common.mac.files, common.writer, common.maps.schema),
      m_templates(common.mac),
      m_houseFormat(
          common.mac.defaults, "templateHelperHouseFormat",
          [](const auto &stored) {
              // A stored value that is missing or isn't text becomes an empty string, which
              // hasHouseFormat() takes for none.
              return stored ? stored->template as<QString>().value_or(QString()) : QString();
          },
          [](const QString &value) { return Value(value); })
{
}

// Depends on `bounce`, not just on `chosen`: after a failed open, `chosen` still holds the choices
// of the file before, and these must not be written to the new one.
std::optional<BounceEdit> TemplateHelperState::pendingEdit() const
{
    const Now now = m_now;
    return now.bounce ? now.chosen.pendingEdit(*now.bounce) : std::nullopt;
}

// Works on a copy and assigns it once, so nobody sees a half-made state, and a throwing `change`
// leaves the old one. A call from inside the lambda would be lost, since the outer assignment
// comes last.
void TemplateHelperState::change(const std::function<void(Now &)> &change)
{
    Now now = m_now;
    change(now);
    m_now = std::move(now);
}

// Alters the choices only; the file stays as it is until save().
void TemplateHelperState::cleanUp()
{
    change([&](Now &now) {
        if (!now.bounce) return;
        now.chosen.destination = BounceMix::Destination::SessionFolder;
        now.chosen.subfolder = BounceMix::defaultSubfolder;
        now.chosen.removeSavedFolder = true;
        now.chosen.applyHouseFormat(m_houseFormat.value(), *now.bounce);
    });
}

void TemplateHelperState::saveHouseFormat()
{
    const Now now = m_now;
    const QString format = now.chosen.houseFormat();
    // Tried out on a copy of the choices, so the check itself changes nothing shown. A format that
    // can't be set on the very file it came from isn't stored.
    if (!now.bounce || !BounceChoices(now.chosen).applyHouseFormat(format, *now.bounce))
        return report("This file's format isn't one that can be set here, so it can't be the house "
                      "format.");
    m_houseFormat.set(format);
    change([](Now &now) { now.message = "House format: " + now.chosen.formatText() + "."; });
}

void TemplateHelperState::dismiss(QString Now::*which)
{
    change([&](Now &now) { (now.*which).clear(); });
}

void TemplateHelperState::clearReports()
{
    change([](Now &now) { now.message = now.problem = QString(); });
}

void TemplateHelperState::report(const QString &problem)
{
    change([&](Now &now) { now.problem = problem; });
}

void TemplateHelperState::show(const BounceMix &mix)
{
    change([&](Now &now) {
        now.bounce = mix;
        now.chosen = BounceChoices(mix);
    });
}

// A file that can't be read still becomes the open one, with its problem and without `bounce`, so
// there is nothing to save.
void TemplateHelperState::open(const QString &file)
{
    clearReports();
    std::optional<BounceMix> mix;
    QString problem;
    try {
        mix = m_editor.bounceMix(file);
    } catch (const Failure &failure) {
        problem = "Couldn't read " + lastComponent(file) + ": " + failure.text();
    }
    change([&](Now &now) {
        now.file = file;
        // The backup belongs to the file before. Without it revert() does nothing, and the next
        // save counts as the first.
        now.backup = {};
        now.bounce = mix;
        if (mix) now.chosen = BounceChoices(*mix);
        now.problem = problem;
    });
}

QCoro::Task<> TemplateHelperState::openAsking(QString file)
{
    const Now now = m_now;
    // `file` can be used unchecked in here: a pending edit needs `bounce`, which is set only for
    // an open file.
    if (pendingEdit() && now.file != file) {
        const Answer answer =
            co_await m_common.messages.ask(m_scope, discardQuestion(*now.file, file));
        if (answer.button != 1) co_return;
    }
    open(file);
}

QCoro::Task<> TemplateHelperState::chooseFile()
{
    const QStringList files = co_await m_common.mac.dialogs.open(
        m_scope, {.message = "Choose a Pro Tools template (.ptxt) or session (.ptx)",
                  .folder = m_templates.folder()});
    if (!files.isEmpty()) co_await openAsking(files.first());
}

void TemplateHelperState::dropped(const QStringList &files)
{
    // Only the first of several files is looked at. The extension is compared in lower case, so
    // Mix.PTX is taken too.
    if (files.isEmpty()) return;
    const QString name = lastComponent(files.first());
    const QString extension = pathExtension(name).toLower();
    if (extension == u"ptx" || extension == u"ptxt") return start(openAsking(files.first()));
    report(name + " isn't a Pro Tools session or template (.ptx / .ptxt).");
}

void TemplateHelperState::start(QCoro::Task<> task)
{
    m_common.messages.start(m_scope, std::move(task), "Template Helper");
}

// False also when another file was opened during the wait; that case isn't reported.
QCoro::Task<bool> TemplateHelperState::mayWrite(QString file)
{
    const auto why = co_await m_common.proTools.blockedByProTools(m_scope, file);
    if (why) report(*why);
    co_return !why && now().file == file;
}

QCoro::Task<bool> TemplateHelperState::confirmed(QString file, Question question)
{
    // Taken before the question, for still() to test after the answer.
    const Run then = m_common.proTools.now();
    const Answer answer = co_await m_common.messages.ask(m_scope, std::move(question));
    if (answer.button != 0 || now().file != file) co_return false;
    // Where Pro Tools' windows can't be seen, the person has just said that the file is closed.
    if (!m_common.proTools.accessibilityOK() && m_common.proTools.still(then)) co_return true;
    co_return co_await mayWrite(file);
}

// Empty when it can't be read.
QByteArray TemplateHelperState::fingerprint(const QString &file) const
{
    try {
        return QCryptographicHash::hash(m_common.mac.files.read(file), QCryptographicHash::Sha256);
    } catch (const FileError &) {
        return {};
    }
}

// In doubt the answer is yes: when nothing was saved here yet, and when the file can't be read
// now, as an empty fingerprint never equals a filled one.
bool TemplateHelperState::othersWrote(const QString &file) const
{
    return m_written.isEmpty() || fingerprint(file) != m_written;
}

// When reading fails, the settings and choices shown stay as they were, and `done` isn't told by
// itself.
void TemplateHelperState::readAgain(const QString &file, const QString &done,
                                    const QString &butUnread)
{
    try {
        show(m_editor.bounceMix(file));
        change([&](Now &now) { now.message = done; });
    } catch (const Failure &failure) {
        report(butUnread + failure.text());
    }
}

QCoro::Task<> TemplateHelperState::save()
{
    const auto file = now().file;
    if (!file) co_return;
    clearReports();
    if (!co_await mayWrite(*file)) co_return;
    // Asked for after the wait, so choices made meanwhile are saved as well.
    const auto edit = pendingEdit();
    if (!edit) co_return;
    try {
        // Work that Pro Tools saved since then stays when this is reverted.
        const bool isFirst = !now().backup || othersWrote(*file);
        // Whether this is a first save had to be settled above: once apply() has written, the
        // fingerprint differs in any case.
        const auto backup = m_editor.apply(*edit, *file);
        // Two saves in a row keep the backup of the first, so Revert goes back past both. If
        // something else wrote to the file between them, the second save's backup takes its place.
        if (backup && isFirst) {
            m_backupKept = m_common.writer.keep(*backup);
            change([&](Now &now) { now.backup = backup; });
        }
    } catch (const Failure &failure) {
        report("Not changed: " + failure.text());
        co_return;
    }
    // Later calls of othersWrote() compare with the file as it is at this point.
    m_written = fingerprint(*file);
    readAgain(*file, "Saved.", "Saved, but it couldn't be read again: ");
}

QCoro::Task<> TemplateHelperState::revert()
{
    const Now then = m_now;
    if (!then.file || !then.backup) co_return;
    clearReports();
    if (!co_await mayWrite(*then.file)) co_return;
    // The question comes up only if the file isn't as it was last saved here; otherwise Revert
    // goes ahead at once.
    if (othersWrote(*then.file) && !co_await confirmed(*then.file, changedQuestion(*then.file)))
        co_return;
    // confirmed() and mayWrite() check the file but not the backup, which a save or restore may
    // have replaced or cleared during the waits.
    if (now().backup != then.backup) co_return;
    putBack(*then.file, *then.backup, "revert", "Reverted to the file as it was.");
}

QCoro::Task<> TemplateHelperState::restore(SafeWriter::Backup backup)
{
    const auto file = now().file;
    if (!file) co_return;
    clearReports();
    const QString title = backupTitle(backup);
    if (!co_await mayWrite(*file)) co_return;
    // Unlike revert() this asks every time, and confirmed() checks again after the answer.
    if (co_await confirmed(*file, restoreQuestion(*file, title, backup.originKnown)))
        putBack(*file, backup.path, "restore", "Restored from the backup of " + title + ".");
}

void TemplateHelperState::putBack(const QString &file, const QString &backup, const QString &verb,
                                  const QString &done)
{
    try {
        SessionEditor::revert(m_common.writer, file, backup);
    } catch (const Failure &failure) {
        return report("Couldn't " + verb + ": " + failure.text());
    }
    // Reached only on success, so after a failure Revert can be tried again. With the backup
    // forgotten, the next save starts a new one.
    change([](Now &now) { now.backup = {}; });
    readAgain(file, done, done + " But it couldn't be read again: ");
}

QList<SafeWriter::Backup> TemplateHelperState::backups() const
{
    const auto file = now().file;
    return file ? m_common.writer.backups(*file) : QList<SafeWriter::Backup>();
}

QString TemplateHelperState::backupTitle(const SafeWriter::Backup &backup) const
{
    // Without a recorded date the backup's file name stands in for it; a reason, if there is one,
    // follows after a dash.
    const QString date =
        backup.date ? dateAndTimeText(*backup.date, m_common.mac) : lastComponent(backup.path);
    const auto reason = SafeWriter::backupReason(backup.path);
    return reason ? date + " - " + *reason : date;
}

void TemplateHelperState::showBackups()
{
    const auto all = backups();
    // With no file open the list is empty as well, so the backup folder opens.
    if (all.isEmpty())
        m_common.mac.workspace.openFolder(m_common.writer.backupFolder());
    else
        m_common.mac.workspace.reveal({all.first().path});
}
