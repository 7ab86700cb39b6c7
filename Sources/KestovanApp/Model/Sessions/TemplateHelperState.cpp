/*
 * Keeps the open template or session, its bounce settings as last read and the person's choices
 * together in m_now, and turns choices into file writes. Opening reads the file in the background
 * and replaces the state; saving, reverting and restoring go through m_files and then show what
 * the written file holds. What is unsaved is worked out afresh from the choices and the settings
 * read, so no flag can go stale. Each wait lets the person open another file, so the methods look
 * again at now().file before they show or write anything.
 */
#include "KestovanApp/Model/Sessions/TemplateHelperState.h"

#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

// mayLeave() takes button 1, Discard Changes, as consent, so the order of the buttons matters.
// While a save is under way the text differs, since part of the changes may still reach the file.
Question discardQuestion(const QString &open, const QString &next, bool saving)
{
    const QString name = "“" + fileTitle(open) + "”";
    return {.title = saving ? name + " isn't saved yet" : "Changes to " + name + " aren't saved",
            .message = "Opening “" + fileTitle(next) + "” here discards " +
                       (saving ? "what can't be saved, and what was changed since." : "them."),
            .buttons = {"Cancel", "Discard Changes"},
            .cancel = 0};
}

// Restore is button 0 here, the number that restore() passes to confirmed(). The warning comes
// before the rest of the message.
Question restoreQuestion(const QString &file, const QString &title, bool originKnown)
{
    const QString unknown = originKnown ? ""
                                        : "This backup may be of another file of the same name: "
                                          "where it came from isn't recorded. ";
    return {.title = "Restore “" + fileTitle(file) + "” from the backup of " + title + "?",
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
              // A stored value that isn't text becomes an empty string, which hasHouseFormat()
              // takes as none.
              return stored ? stored->template as<QString>().value_or(QString()) : QString();
          },
          [](const QString &value) { return Value(value); }),
      m_underway(common.mac.clock),
      m_files(common, m_underway, [this](const QString &why) { report(why); })
{
}

// Without settings read there is nothing to compare with, so a file that couldn't be read never
// has an edit pending.
std::optional<BounceEdit> TemplateHelperState::pendingEdit() const
{
    const Now now = m_now;
    return now.bounce ? now.chosen.pendingEdit(*now.bounce) : std::nullopt;
}

// Changes the choices only; the file stays as it is until save().
void TemplateHelperState::cleanUp()
{
    change(m_now, [&](Now &now) {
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
    // Tries the format on a temporary copy, so the choices in the window stay untouched, and
    // stores only a format that can be applied to this file.
    if (!now.bounce || !BounceChoices(now.chosen).applyHouseFormat(format, *now.bounce))
        return report("This file's format isn't one that can be set here, so it can't be the house "
                      "format.");
    m_houseFormat.set(format);
    change(m_now, [](Now &now) { now.message = "House format: " + now.chosen.formatText() + "."; });
}

void TemplateHelperState::dismiss(QString Now::*which)
{
    change(m_now, [&](Now &now) { (now.*which).clear(); });
}

void TemplateHelperState::clearReports()
{
    change(m_now, [](Now &now) { now.message = now.problem = QString(); });
}

void TemplateHelperState::report(const QString &problem)
{
    change(m_now, [&](Now &now) { now.problem = problem; });
}

// Replaces the choices too, so save() has to put back those made while it was writing.
void TemplateHelperState::show(const BounceMix &mix)
{
    change(m_now, [&](Now &now) {
        now.bounce = mix;
        now.chosen = BounceChoices(mix);
    });
}

QCoro::Task<bool> TemplateHelperState::mayLeave(QString file)
{
    const Now now = m_now;
    // A pending edit needs settings that were read, and open() sets those together with the file,
    // so now.file can be dereferenced below.
    if (!pendingEdit() || now.file == file) co_return true;
    const Answer answer =
        co_await m_common.messages.ask(m_scope, discardQuestion(*now.file, file, isSaving()));
    co_return answer.button == 1;
}

// The number tells whether this is still the last file chosen. When A is opened as 1 and B as 2
// before A is read, A's task finds 2 in m_choice and ends, even if B takes longer to read.
QCoro::Task<> TemplateHelperState::open(QString file)
{
    const int choice = ++m_choice;
    std::optional<BounceMix> mix;
    QString problem;
    Subscription told = m_underway.tell("Opening “" + fileTitle(file) + "”…");
    try {
        mix = co_await m_common.reachability.atLength(
            m_scope, parentFolder(file),
            [editor = m_editor, file] { return editor.bounceMix(file); });
    } catch (const Failure &failure) {
        problem = "Couldn't read " + lastComponent(file) + ": " + failure.text();
    }
    // Ends the “Opening” note before the question below, which can stay up for as long as the
    // person likes.
    told.reset();
    if (choice != m_choice) co_return;
    // An unreadable file replaces what is open only when that is another file with nothing
    // unsaved; then it is opened without settings, and the problem says why.
    if (!mix && (now().file == file || pendingEdit())) // what is open is still good
        co_return report(problem);
    // Looks at the number again, because another file may have been chosen while the question was
    // up.
    if (!co_await mayLeave(file) || choice != m_choice) co_return;
    m_files.opened(file);
    // The backup goes even when the same file is opened again: Revert then starts from the file as
    // it is now.
    m_files.forget();
    change(m_now, [&](Now &now) {
        now.file = file;
        now.bounce = mix;
        if (mix) now.chosen = BounceChoices(*mix);
        now.message.clear();
        now.problem = problem;
    });
}

QCoro::Task<> TemplateHelperState::chooseFile()
{
    const QStringList files = co_await m_common.mac.dialogs.open(
        m_scope, {.message = "Choose a Pro Tools template (.ptxt) or session (.ptx)",
                  .folder = m_templates.folder()});
    if (!files.isEmpty()) co_await open(files.first());
}

// Only the first file counts. The extension is compared in lower case, so “Mix.PTX” is taken too.
void TemplateHelperState::dropped(const QStringList &files)
{
    if (files.isEmpty()) return;
    const QString name = lastComponent(files.first());
    const QString extension = pathExtension(name).toLower();
    if (extension == u"ptx" || extension == u"ptxt") return start(open(files.first()));
    report(name + " isn't a Pro Tools session or template (.ptx / .ptxt).");
}

void TemplateHelperState::start(QCoro::Task<> task)
{
    m_common.messages.start(m_scope, std::move(task), "Template Helper");
}

// Old reports are cleared before the wait, so that one made during it stays. The file is compared
// afterwards, as another may have been opened meanwhile.
QCoro::Task<bool> TemplateHelperState::mayWrite(QString file)
{
    clearReports();
    co_return co_await m_files.mayWrite(file) && now().file == file;
}

// Captures a copy of the editor instead of this, because SessionSaving runs it in the background.
std::function<BounceMix(const QByteArray &)> TemplateHelperState::reading() const
{
    return [editor = m_editor](const QByteArray &file) { return editor.bounceMix(file); };
}

// Says nothing when another file is open by now. A file that was written but can't be read again
// keeps the old settings on show, and the report says both.
void TemplateHelperState::showAfter(const QString &file, const After &after, const QString &done)
{
    if (now().file != file) return;
    if (!after.now) return report(done + " But it couldn't be read again: " + after.unread);
    show(*after.now);
    change(m_now, [&](Now &now) { now.message = done; });
}

QCoro::Task<> TemplateHelperState::save()
{
    const auto file = now().file;
    if (!file || !co_await mayWrite(*file)) co_return;
    // Taken after the wait, so choices made while Pro Tools held the file are saved too.
    const auto edit = pendingEdit();
    if (!edit) co_return;
    const BounceChoices saved = now().chosen;
    try {
        const After after = co_await m_files.save(
            *file, "Saving",
            [editor = m_editor, edit = *edit, file = *file] { return editor.apply(edit, file); },
            reading());
        // Has to be read before showAfter(), which resets the choices to what the file holds.
        const BounceChoices chosen = now().chosen;
        showAfter(*file, after, "Saved.");
        // Say the subfolder was changed while a new format was being written: the choices differ
        // from those saved, so they are put back, and the subfolder is pending again.
        if (now().file == file && chosen != saved) // meanwhile
            change(m_now, [&](Now &now) { now.chosen = chosen; });
    } catch (const Failure &failure) {
        report("Not changed: " + causeOf(failure));
    }
}

QCoro::Task<> TemplateHelperState::revert()
{
    const auto file = now().file;
    if (!canRevert() || !co_await mayWrite(*file)) co_return;
    try {
        if (!co_await m_files.mayRevert()) co_return;
    } catch (const Failure &failure) {
        co_return report("Couldn't revert: " + failure.text());
    }
    // Both waits can outlast the file or its backup, so both are checked again right before
    // backup() is dereferenced.
    if (now().file == file && canRevert())
        co_await putBack(*file, *m_files.backup(), "revert", "Reverted to the file as it was.");
}

QCoro::Task<> TemplateHelperState::restore(SafeWriter::Backup backup)
{
    const auto file = now().file;
    if (!file || !co_await mayWrite(*file)) co_return;
    const QString title = backupTitle(backup);
    const Question question = restoreQuestion(*file, title, backup.originKnown);
    if (co_await m_files.confirmed(*file, question, 0) && now().file == file)
        co_await putBack(*file, backup.path, "restore",
                         "Restored from the backup of " + title + ".");
}

// Shared by revert() and restore(). The verb goes into the failure sentence, as in “Couldn't
// revert: …”.
QCoro::Task<> TemplateHelperState::putBack(QString file, QString backup, QString verb, QString done)
{
    try {
        const After after = co_await m_files.putBack(file, backup, "Restoring", reading());
        showAfter(file, after, done);
    } catch (const Failure &failure) {
        report("Couldn't " + verb + ": " + failure.text());
    }
}

QList<SafeWriter::Backup> TemplateHelperState::backups() const
{
    const auto file = now().file;
    return file ? m_common.writer.backups(*file) : QList<SafeWriter::Backup>();
}

// Gives “date - reason”, with the file's name where no date is known and without the dash where
// there is no reason.
QString TemplateHelperState::backupTitle(const SafeWriter::Backup &backup) const
{
    const QString date =
        backup.date ? dateAndTimeText(*backup.date, m_common.mac) : lastComponent(backup.path);
    const auto reason = SafeWriter::backupReason(backup.path);
    return reason ? date + " - " + *reason : date;
}

void TemplateHelperState::showBackups()
{
    const auto all = backups();
    // Also empty when no file is open; the folder of all backups is shown then.
    if (all.isEmpty())
        m_common.mac.workspace.openFolder(m_common.writer.backupFolder());
    else
        m_common.mac.workspace.reveal({all.first().path});
}
