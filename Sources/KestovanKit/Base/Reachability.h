#pragma once

#include "Mac/Mac.h"

#include <deque>

// A place that may not answer says nothing about what lies there.
class NoAnswer : public Failure {
public:
    explicit NoAnswer(const QString &folder) : Failure("“" + folder + "” doesn't answer.") {}
};

// The one way to places that may not answer: drives and servers, and folders that a service keeps
// in step. What is asked of one volume is done in turn, so it holds one worker, never all, and the
// later of two writes stays. What takes long has a line of its own beside that of short requests.
// Work must own all that it touches. Main thread.
class Reachability {
public:
    explicit Reachability(Mac &mac)
        : Reachability(mac.workspace, mac.clock, mac.background, mac.files)
    {
    }
    Reachability(Workspace &workspace, Clock &clock, Background &background, FileOps &files);

    static constexpr Clock::Duration patience = std::chrono::seconds(20);

    // Looks at something there, in the background. Throws NoAnswer when that isn't over in time.
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> on(Scope &scope, QString folder, Work work, Clock::Duration limit = patience)
    {
        return ask<T>(scope, {Kind::Look, folder, limit}, std::move(work));
    }
    // Changes something there. Only the wait for its turn has a limit: after NoAnswer nothing was
    // done nor will be. What has begun is waited for to its end, so its outcome is true.
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> write(Scope &scope, QString folder, Work work)
    {
        return ask<T>(scope, {Kind::Write, folder, patience}, std::move(work));
    }
    // The same for what takes long, read or written: short requests pass it by. It waits for its
    // turn as long as the place answers.
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> atLength(Scope &scope, QString folder, Work work)
    {
        return ask<T>(scope, {Kind::Long, folder, patience}, std::move(work));
    }
    // Until the folder is there, or surely isn't: a drive that is away may come back.
    QCoro::Task<> mayCome(Scope &scope, QString folder);
    // For who doesn't wait. Without the subscription `done` isn't called, nor is work done that
    // hasn't begun.
    [[nodiscard]] Subscription run(const QString &folder, std::function<void()> work,
                                   std::function<void()> done);

    // Whether a folder can be reached now. Returns at once. One on a drive or server isn't there
    // until it has been seen, and no longer when it hasn't answered within a second.
    bool folderIsThere(const QString &folder);

    // It was made just now: that it wasn't there no longer holds.
    void wasMade(const QString &folder);
    // An answer is on its way.
    bool isLooking(const QString &folder) const;
    // It lies on a drive that isn't there, or on one that keeps somebody waiting just now.
    bool isOutOfReach(const QString &folder) const;
    // What answers or hangs as one: a drive, a server; on this Mac's own disk a folder by itself,
    // as a service may keep that in step.
    static QString volumeOf(const QString &folder);
    // On a drive or server.
    static bool mayTakeLong(const QString &folder);

    // Another answer than before has come, or one that nobody waited for any more: ask again.
    Event<> changed;
    // A drive or server has kept somebody waiting for long, or does so no longer.
    Event<QString /* volume */, bool /* answers */> told;

private:
    enum class Kind { Look, Write, Long };
    struct Asked {
        Kind kind;
        QString folder;
        Clock::Duration limit;
    };
    struct Job {
        std::function<void()> work, done; // no `done`: nobody waits any more
        bool begun = false;
        Subscription limit;
    };
    struct Line {
        std::deque<std::shared_ptr<Job>> jobs; // the first one runs
        Subscription running;
    };
    template <class T, class Work>
    QCoro::Task<T> ask(Scope &scope, Asked asked, Work work)
    {
        struct Answer {
            Handover<T> result;
            bool came = false;
        };
        const auto answer = std::make_shared<Answer>();
        co_await scope.wait([&](std::function<void()> resume) {
            const auto job = inLine(
                lineOf(asked),
                [answer, work = std::move(work)]() mutable { answer->result.take(work); },
                [answer, resume] {
                    answer->came = true;
                    resume();
                });
            limit(job, asked, resume);
            return Subscription([job] {
                job->done = {};
                job->limit.reset();
            });
        });
        if (!answer->came) throw NoAnswer(asked.folder);
        co_return answer->result.give();
    }
    static QString lineOf(const Asked &asked);
    void limit(const std::shared_ptr<Job> &job, const Asked &asked, std::function<void()> giveUp);
    std::shared_ptr<Job> inLine(const QString &name, std::function<void()> work,
                                std::function<void()> done);
    void next(const QString &name);

    struct Known {
        bool there = false;
        std::optional<Clock::Duration> at; // of the steady clock; nothing: never looked at
        Subscription look, patience, silence;
    };
    bool isMounted(const QString &path) const; // the drive that it lies on
    void look(const QString &folder);
    void doubt(const QString &folder); // somebody has waited long
    void tell(const QString &volume, bool answers);
    void learn(const QString &folder, bool there);
    void forget(const QString &volume);

    Workspace &m_workspace;
    Clock &m_clock;
    Background &m_background;
    FileOps &m_files;
    std::map<QString, Known> m_known;
    std::map<QString, Line> m_lines; // by volume; looks and what takes long have their own
    QSet<QString> m_silent;          // volumes of which that was told
    Subscription m_mounted, m_unmounted;
};
