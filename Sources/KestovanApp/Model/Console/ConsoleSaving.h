#pragma once

#include "KestovanApp/Model/Console/S6EditorModel.h"
#include "KestovanApp/Model/Sessions/SessionSaving.h"
#include "KestovanKit/Surfaces/S6Repair.h"

// Writes the open session: what was edited, its earlier contents, or repaired track names. One of
// them at a time for each file, which tells in the document's notes what became of it. Outlives the
// window.
class ConsoleSaving {
public:
    ConsoleSaving(Common &common, S6EditorModel &document, Underway &underway);

    QCoro::Task<> save(), revert();
    // Looks for the track names that the console lost, in one session or in all that are likely,
    // then asks and repairs.
    QCoro::Task<> repair(std::optional<QString> source = {});
    bool isLooking() const { return m_looking; }
    bool isBusy() const { return m_busy.value().contains(openFile()); }
    bool maySave() const { return !isBusy() && m_document.changed(); }

private:
    using After = SessionSaving::After<S6Editor::SessionPointer>;
    using RepairPointer = std::shared_ptr<const S6Session::Repair>;

    QString openFile() const;
    // Unless another of them is under way for the open session. A failure is told behind `refused`.
    QCoro::Task<> alone(std::function<QCoro::Task<>()> work, QString refused);
    QCoro::Task<> saveNow(), revertNow(), repairNow(RepairPointer repair);
    // The open session, once Pro Tools lets its file go.
    QCoro::Task<S6Editor::SessionPointer> writable(QString label);
    // Asks when there are unsaved changes, which this discards.
    QCoro::Task<bool> mayDiscard(S6Editor::SessionPointer session, QString by);
    std::function<S6Editor::SessionPointer(const QByteArray &)>
    reading(const S6Editor::SessionPointer &session) const;
    void showAnew(const S6Editor::SessionPointer &session, const After &after, const QString &done);
    QString assurance() const;
    QCoro::Task<QStringList> recentSessions();
    QCoro::Task<RepairPointer> look(S6Editor::SessionPointer session,
                                    std::optional<QString> source);
    QCoro::Task<> chooseSource();

    Common &m_common;
    S6EditorModel &m_document;
    QProperty<bool> m_looking;
    QProperty<QStringList> m_busy; // files
    Scope m_scope;

public:
    SessionSaving files; // last: what it ends still tells here that it is over
};
