#pragma once

#include "KestovanApp/Model/Base/Common.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionEditor.h"

// The one way that a window reads and writes the session or template open in it: in the background,
// in turn with all else on the volume that takes long. Remembers what Revert puts back: the file as
// it was before it was first written here, and with others' work since.
class SessionSaving {
public:
    // `tell` says why a file isn't written.
    SessionSaving(Common &common, Underway &underway, std::function<void(const QString &)> tell);

    // The backup of another one is forgotten.
    void opened(const QString &file);

    // Whether Pro Tools lets the file go. With a label it also has to stop playing first.
    QCoro::Task<bool> mayWrite(QString file, QString label = {});
    bool isWaiting() const; // for that
    QString waitsFor() const { return m_label; }
    void stopWaiting() { m_transport.cancel(); }
    // Whether the person chose that button, and Pro Tools hasn't taken the file meanwhile.
    QCoro::Task<bool> confirmed(QString file, Question question, int button);

    // What became of a file that was written; nothing in `now`: `unread` tells why.
    template <class T>
    struct After {
        std::optional<T> now;
        QString unread;
    };
    using Write = std::function<SessionEditor::Written()>;

    // `read` makes of the file's new bytes what the window shows.
    template <class Read, class T = std::invoke_result_t<Read, QByteArray>>
    QCoro::Task<After<T>> save(QString file, QString verb, Write write, Read read)
    {
        auto [done, after] = co_await written<T>(file, verb, std::move(write), std::move(read));
        if (file == m_file) remember(done);
        co_return std::move(after);
    }
    // A backup, Revert's or another.
    template <class Read, class T = std::invoke_result_t<Read, QByteArray>>
    QCoro::Task<After<T>> putBack(QString file, QString backup, QString verb, Read read)
    {
        const Write write = [writer = m_common.writer, file, backup] {
            return SessionEditor::revert(writer, file, backup);
        };
        auto [done, after] = co_await written<T>(file, verb, write, std::move(read));
        if (file == m_file) forget();
        co_return std::move(after);
    }

    // The one that is open now, not one whose server keeps it waiting.
    bool isWriting() const { return m_writing.contains(m_file); }

    // What Revert puts back.
    std::optional<QString> backup() const { return m_backup; }
    // Whether it may, also when others have worked in the file since. Throws when it is lost.
    QCoro::Task<bool> mayRevert();
    void forget();

private:
    // Of what was written, never of what lies there afterwards.
    struct Done {
        std::optional<QString> backup;
        QByteArray before, after; // hashes
        explicit Done(const SessionEditor::Written &written);
    };

    template <class T, class Read>
    QCoro::Task<std::pair<Done, After<T>>> written(QString file, QString verb, Write write,
                                                   Read read)
    {
        const QString text = verb + " “" + fileTitle(file) + "”…";
        m_writing << file;
        const Subscription over([this, file] { m_writing.removeOne(file); });
        const Subscription told = m_underway.tell(text), writing = m_common.writing.tell(text);
        co_return co_await m_common.reachability.atLength(
            m_scope, parentFolder(file), [write = std::move(write), read = std::move(read)] {
                const SessionEditor::Written written = write();
                After<T> after;
                try {
                    after.now = read(written.after);
                } catch (const Failure &failure) {
                    after.unread = failure.text();
                }
                return std::pair(Done(written), std::move(after));
            });
    }
    QCoro::Task<bool> letsGo(QString file);
    QCoro::Task<bool> stillLetsGo(QString file, Run asked);
    void remember(const Done &done);

    Common &m_common;
    Underway &m_underway;
    const std::function<void(const QString &)> m_tell;
    QString m_file;
    QProperty<std::optional<QString>> m_backup;
    Subscription m_kept;
    QByteArray m_written; // hash of what was written last
    QString m_label;
    QStringList m_writing; // files
    Scope m_transport, m_scope;
};
