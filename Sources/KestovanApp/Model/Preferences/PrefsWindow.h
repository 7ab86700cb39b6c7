#pragma once

#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"
#include "KestovanKit/ProTools/PrefsControl.h"

// Everything done through Pro Tools' Preferences window.
class PrefsWindow {
public:
    PrefsWindow(Common &common, ProToolsPrefs &prefs);

    bool checking() const { return m_checking; }
    std::optional<QString> checkNote() const { return m_note; } // why the last check gave no report

    // Until no check and no queue is under way. False: one was.
    QCoro::Task<bool> settled(Scope &scope);

    // The check offered for a new version, then the queue.
    QCoro::Task<> afterProToolsStarted();
    QCoro::Task<> checkAgainstProTools();
    QCoro::Task<> runWindowQueue();
    // A note for the report.
    QCoro::Task<std::optional<QString>> applySessionStoredPrefs(Profile profile);

private:
    // One that the window can be given, and what for.
    struct Entry {
        Setting setting;
        QStringList hex;
        PrefsControl control;
    };
    struct Offer {
        QList<Entry> entries;
        bool othersWait = false; // for the session to close
    };
    // What the window took, and what it showed for that before.
    struct Taken {
        QList<Entry> entries;
        QStringList before;
        QStringList refused; // why others weren't set
    };
    // What the window shows for an entry.
    struct Shown {
        std::optional<QString> text; // nothing: it doesn't tell
        bool isWanted = false;
    };

    QCoro::Task<bool> sessionIsOpen();
    QCoro::Task<> offerCheck();
    QCoro::Task<> reportOfferedCheck();
    QCoro::Task<> check();
    Offer offer(const WindowQueue &queue, bool sessionOpen);
    QCoro::Task<> offerQueue(WindowQueue queue);
    QCoro::Task<> setNow(QList<Entry> entries, QString profile);
    QCoro::Task<QList<Shown>> look(QList<Entry> entries);
    QCoro::Task<Taken> set(QList<Entry> entries); // throws Failure when it took none
    QList<Entry> keptInSessions(const Profile &profile) const;
    QCoro::Task<std::optional<QByteArray>> changedFile(std::optional<QByteArray> before);
    void learn(const QList<Entry> &entries, const QByteArray &before, const QByteArray &after);
    void forget(const QList<Entry> &entries, const QString &profile);
    QCoro::Task<std::optional<QByteArray>> fileBytes();
    QList<SpanRef> knownPlaces() const;
    QString lineOf(const Entry &entry) const;

    Common &m_common;
    ProToolsPrefs &m_prefs;
    QProperty<bool> m_checking;
    QProperty<std::optional<QString>> m_note;
    bool m_runsQueue = false;
    Scope m_scope;
};
