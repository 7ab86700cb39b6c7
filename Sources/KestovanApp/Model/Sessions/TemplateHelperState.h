#pragma once

#include "KestovanApp/Model/Sessions/BounceChoices.h"
#include "KestovanApp/Model/Sessions/SessionSaving.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Sessions/SessionTemplates.h"

// The session or template whose bounce settings are changed without Pro Tools. It outlives the
// window that shows it.
class TemplateHelperState {
public:
    explicit TemplateHelperState(Common &common);

    struct Now {
        std::optional<QString> file;
        std::optional<BounceMix> bounce; // as last read; nothing when it couldn't be
        BounceChoices chosen;
        QString message, problem; // shown until dismissed
        bool operator==(const Now &) const = default;
    };
    Now now() const { return m_now; }
    // What Save writes; nothing when all is saved.
    std::optional<BounceEdit> pendingEdit() const;

    template <class T>
    void choose(T BounceChoices::*member, T value)
    {
        change(m_now, [&](Now &now) { now.chosen.*member = std::move(value); });
    }
    void cleanUp();
    void saveHouseFormat();
    bool hasHouseFormat() const { return !m_houseFormat.value().isEmpty(); }
    void dismiss(QString Now::*which); // message or problem
    void clearReports();               // both

    std::optional<QString> underway() const { return m_underway.now(); }
    bool isSaving() const { return m_files.isWriting(); }
    bool canRevert() const { return m_files.backup().has_value(); }

    // These tell what became of them in `message` and `problem`. Another file is opened once the
    // person gives up what isn't saved.
    QCoro::Task<> open(QString file), chooseFile(), save(), revert();
    QCoro::Task<> restore(SafeWriter::Backup backup);
    void dropped(const QStringList &files);
    // Begins one of those.
    void start(QCoro::Task<> task);

    QString programName() const { return AppName(m_common.mac).display(); }
    QStringList templates() const { return m_templates.files(); }
    QString templateTitle(const QString &file) const { return m_templates.title(file); }
    QList<SafeWriter::Backup> backups() const;
    QString backupTitle(const SafeWriter::Backup &backup) const;
    void showBackups();

private:
    using After = SessionSaving::After<BounceMix>;

    void report(const QString &problem);
    void show(const BounceMix &mix);
    QCoro::Task<bool> mayLeave(QString file);
    QCoro::Task<bool> mayWrite(QString file);
    std::function<BounceMix(const QByteArray &)> reading() const;
    // The block anew, after the file was changed.
    void showAfter(const QString &file, const After &after, const QString &done);
    QCoro::Task<> putBack(QString file, QString backup, QString verb, QString done);

    Common &m_common;
    SessionEditor m_editor;
    SessionTemplates m_templates;
    Stored<QString> m_houseFormat;
    QProperty<Now> m_now;
    int m_choice = 0; // of a file: the last one counts
    Underway m_underway;
    SessionSaving m_files;
    Scope m_scope;
};
