#pragma once

#include "KestovanApp/Model/Base/Common.h"
#include "KestovanApp/Model/BounceChoices.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Sessions/SessionEditor.h"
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
        std::optional<QString> backup; // what Revert puts back
        QString message, problem;      // shown until dismissed
        bool operator==(const Now &) const = default;
    };
    Now now() const { return m_now; }
    // What Save writes; nothing when all is saved.
    std::optional<BounceEdit> pendingEdit() const;

    template <class T>
    void choose(T BounceChoices::*member, T value)
    {
        change([&](Now &now) { now.chosen.*member = std::move(value); });
    }
    void cleanUp();
    void saveHouseFormat();
    bool hasHouseFormat() const { return !m_houseFormat.value().isEmpty(); }
    void dismiss(QString Now::*which); // message or problem

    // These tell what became of them in `message` and `problem`.
    void open(const QString &file);
    QCoro::Task<> openAsking(QString file), chooseFile(), save(), revert();
    QCoro::Task<> restore(SafeWriter::Backup backup);
    void dropped(const QStringList &files);
    // Begins one of those.
    void start(QCoro::Task<> task);

    QString programName() const { return AppName(m_common.mac).display(); }
    QStringList templates() const { return m_templates.files(); }
    QList<SafeWriter::Backup> backups() const;
    QString backupTitle(const SafeWriter::Backup &backup) const;
    void showBackups();

private:
    void change(const std::function<void(Now &)> &change);
    void report(const QString &problem);
    void clearReports();
    void show(const BounceMix &mix);
    // The block anew, after the file was changed; `done` is told, or `butUnread` with the reason.
    void readAgain(const QString &file, const QString &done, const QString &butUnread);
    void putBack(const QString &file, const QString &backup, const QString &verb,
                 const QString &done);
    // Whether Pro Tools lets the file go; tells why not.
    QCoro::Task<bool> mayWrite(QString file);
    // The first button, and Pro Tools hasn't taken the file while the question was up.
    QCoro::Task<bool> confirmed(QString file, Question question);
    QByteArray fingerprint(const QString &file) const;
    // Since this did.
    bool othersWrote(const QString &file) const;

    Common &m_common;
    SessionEditor m_editor;
    SessionTemplates m_templates;
    Stored<QString> m_houseFormat;
    QProperty<Now> m_now;
    Subscription m_backupKept;
    QByteArray m_written; // fingerprint of what was saved here last
    Scope m_scope;
};
