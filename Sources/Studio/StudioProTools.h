#pragma once

#include "KestovanKit/Preferences/PrefsFile.h"
#include "Studio/StudioProgram.h"

// The studio's Pro Tools. It reads its preferences when it starts and writes them when it quits,
// from its own memory: what anybody wrote into the file meanwhile is lost.
class StudioProTools : public StudioProgram {
public:
    explicit StudioProTools(Studio &studio);
    ~StudioProTools() override { m_scope.cancel(); }

    // The preferences as it holds them now. Any thread; both spans' operations throw PrefsError.
    PrefsFile memory() const;
    QByteArray memoryBytes() const;
    QByteArray held(const SpanRef &span) const;
    void hold(const SpanRef &span, const QByteArray &bytes);
    void setMemory(const QByteArray &bytes);
    // Writes them in steps, as at quit: half the file first, the rest a moment later.
    QCoro::Task<> writePreferences();

    // The open session's file; empty when there is none. Any thread.
    QString session() const;
    // Its windows are up, but it can't be worked in yet. Any thread.
    bool isOpening() const { return m_opening; }
    Clock::Duration openingTime{0}; // for how long, on request
    bool hasUnsavedChanges() const { return m_edits > m_savedEdits; }
    bool isPlaying() const { return m_playing; }

    // Both ask when the open session has changes.
    void openSession(const QString &path) { open(path); }
    void closeSession() { close(); }
    // Writes the session's file again. Where that fails its changes stay unsaved.
    QCoro::Task<> saveSession();
    void edit(); // leaves the session with changes to save
    void play();
    void stop();

protected:
    void readFiles() override;
    void openDocument(const QString &document) override { openSession(document); }
    QCoro::Task<bool> mayQuit() override { return close(); }
    QCoro::Task<> writeFiles() override { return writePreferences(); }
    void ended() override { setSession({}); }

private:
    QCoro::Task<> open(QString path);
    QCoro::Task<bool> close(); // false: the person would rather not
    void setSession(const QString &path);

    mutable QMutex m_lock;
    QByteArray m_memory;
    QString m_session;
    std::atomic<bool> m_playing = false, m_opening = false;
    std::atomic<int> m_edits = 0, m_savedEdits = 0; // of all sessions so far
    QMutex m_saving;
};
