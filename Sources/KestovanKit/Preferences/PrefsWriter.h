#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Preferences/MergeEngine.h"

// What undoes a load: where the earlier contents of each file lie.
struct UndoInfo {
    QString prefs;
    QMap<QString, std::optional<QString>> files; // nothing: the load made the file
    bool operator==(const UndoInfo &) const = default;
};

// Writes plans into one preferences file, and the plain-text files beside it. Every failure
// leaves the files as they were or says what couldn't be put back.
class PrefsWriter {
public:
    using Adjust = std::function<QByteArray(const QByteArray &)>;

    PrefsWriter(const AnyThread &mac, SafeWriter writer, const MergeEngine &engine,
                std::shared_ptr<const BlockSchema> schema, QString prefs,
                SafeWriter::BackUp backUp = {});

    // `target` is the file that the plan was made against. `beforeReplacing` is told what will
    // undo the write once all backups are made: a load is remembered before it happens.
    UndoInfo write(const MergeEngine::Plan &plan, const PrefsFile &target,
                   const QString &backupLabel, const Adjust &adjust = {},
                   const std::function<void(const UndoInfo &)> &beforeReplacing = {});
    QStringList notAsWritten(const MergeEngine::Plan &plan, const PrefsFile &file) const;
    // All throw while Pro Tools runs, which would write its own over it.
    // What is replaced is backed up first ("before undo"); files that the load made go to the
    // Trash.
    void undo(const UndoInfo &info);
    void restore(const QString &backup, const QString &backupLabel);

private:
    void refuseWhileRunning() const;
    QByteArray planned(const MergeEngine::Plan &plan, const PrefsFile &target,
                       const Adjust &adjust) const;
    UndoInfo replace(QList<SafeWriter::Request> requests,
                     const std::function<void(const UndoInfo &)> &beforeReplacing);
    QByteArray healthyBackup(const QString &path) const;

    const AnyThread m_mac;
    SafeWriter m_writer;
    MergeEngine m_engine;
    std::shared_ptr<const BlockSchema> m_schema;
    QString m_prefs;
    SafeWriter::BackUp m_backUp;
};
