#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Preferences/MergeEngine.h"

// Writes plans into one preferences file, and the plain-text files beside it. Every failure
// leaves the files as they were or says what couldn't be put back.
class PrefsWriter {
public:
    using Adjust = std::function<QByteArray(const QByteArray &)>;

    PrefsWriter(const AnyThread &mac, SafeWriter writer, const MergeEngine &engine,
                std::shared_ptr<const BlockSchema> schema, QString prefs,
                SafeWriter::BackUp backUp = {});

    // `target` is the file that the plan was made against; its receipt comes first. A load is
    // remembered before it happens.
    SafeWriter::Receipts write(const MergeEngine::Plan &plan, const PrefsFile &target,
                               const QString &backupLabel, const Adjust &adjust = {},
                               const SafeWriter::Ready &beforeReplacing = {});
    QStringList notAsWritten(const MergeEngine::Plan &plan, const PrefsFile &file) const;
    // All throw while Pro Tools runs, which would write its own over it.
    // What is replaced is backed up first ("before undo"); files that the load made go to the
    // Trash.
    void undo(const SafeWriter::Receipts &replaced);
    void restore(const QString &backup, const QString &backupLabel);

private:
    void refuseWhileRunning() const;
    QByteArray planned(const MergeEngine::Plan &plan, const PrefsFile &target,
                       const Adjust &adjust) const;
    SafeWriter::Receipts replace(QList<SafeWriter::Request> requests,
                                 const SafeWriter::Ready &beforeReplacing = {});
    QByteArray healthyBackup(const QString &path) const;

    const AnyThread m_mac;
    SafeWriter m_writer;
    MergeEngine m_engine;
    std::shared_ptr<const BlockSchema> m_schema;
    QString m_prefs;
    SafeWriter::BackUp m_backUp;
};
