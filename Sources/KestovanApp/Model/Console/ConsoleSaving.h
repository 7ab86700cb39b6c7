#pragma once

#include "KestovanApp/Model/Base/Common.h"
#include "KestovanApp/Model/Base/Underway.h"
#include "KestovanApp/Model/Console/S6EditorModel.h"
#include "KestovanKit/Surfaces/S6Repair.h"

// Writes the open session: what was edited, its earlier contents, or repaired track names. Pro
// Tools is asked when the person begins, and again right before the file is touched. Outlives the
// window.
class ConsoleSaving {
public:
    ConsoleSaving(Common &common, S6EditorModel &document, Underway &underway);

    // These tell in the document's notes what became of them.
    QCoro::Task<> save(), revert();
    // Looks for the track names that the console lost, in one session or in all that are likely,
    // then asks and repairs.
    QCoro::Task<> repair(std::optional<QString> source = {});
    bool isLooking() const { return m_looking; }

    // The second half of each, once Pro Tools lets the file go.
    QCoro::Task<> saveNow(), revertNow();
    QCoro::Task<> repairNow(std::shared_ptr<const S6Session::Repair> repair);

private:
    struct Written {
        std::optional<QString> backup;
        S6Editor::SessionPointer session; // as read back; nothing: `unread` tells why
        QString unread;
        QByteArray before, after; // hashes of the file
    };
    using Change = std::function<std::optional<QString>()>; // gives the backup made
    static Written changed(Mac &mac, const QString &file, const Change &change);
    QCoro::Task<Written> write(QString verb, QString file, Change change);

    // Whether the file may be written now; else says why not, behind `refused`.
    QCoro::Task<bool> mayWrite(QString file, QString label, QString refused);
    QCoro::Task<bool> isFree(QString file, QString refused, Run asked);
    QCoro::Task<bool> mayGoBack(QString file, S6Editor::Backup backup);
    std::optional<S6Editor::Backup> heldAfter(const Written &written);
    QString assurance() const;
    QCoro::Task<std::shared_ptr<const S6Session::Repair>> look(S6Editor::SessionPointer session,
                                                               std::optional<QString> source);
    QCoro::Task<> chooseSource();

    Common &m_common;
    S6EditorModel &m_document;
    Underway &m_underway;
    QMap<QString, QString> m_waiting; // files, by what waits for Pro Tools
    QProperty<bool> m_looking;
    bool m_writing = false;
    Subscription m_backupKept;
    Scope m_scope;
};
