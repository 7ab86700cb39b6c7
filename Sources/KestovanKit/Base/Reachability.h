#pragma once

#include "Mac/Mac.h"

#include <QSemaphore>
#include <deque>

// A place that may not answer says nothing about what lies there.
class NoAnswer : public Failure {
public:
    explicit NoAnswer(const QString &folder) : Failure("“" + folder + "” doesn't answer.") {}
};

// The one way to places that may not answer: drives and servers, and folders that a service keeps
// in step. What is asked of one volume is done in turn, so it holds one worker, never all, and the
// later of two writes stays. Main thread.
class Reachability {
public:
    explicit Reachability(Mac &mac);

    // Does the work in the background, after all that was asked of that volume before. Throws
    // NoAnswer when it takes longer than `patience`: what hadn't begun by then isn't done at all,
    // the rest may still come to its end. It must own all that it touches.
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> on(Scope &scope, QString folder, Work work,
                      std::optional<Clock::Duration> patience = std::chrono::seconds(20))
    {
        struct Wait {
            Handover<T> result;
            bool ended = false; // on the main thread
            Subscription running, limit;
        };
        const auto wait = std::make_shared<Wait>();
        co_await scope.wait([&](std::function<void()> resume) {
            wait->running = run(
                folder, [wait, work = std::move(work)]() mutable { wait->result.take(work); },
                [wait, resume] {
                    wait->ended = true;
                    resume();
                });
            if (patience) wait->limit = m_mac.clock.after(*patience, resume);
            return Subscription([wait] {
                wait->running.reset();
                wait->limit.reset();
            });
        });
        if (!wait->ended) throw NoAnswer(folder);
        co_return wait->result.give();
    }
    // For who needs it before going on: the window stands still, though never for longer than 3 s.
    // Throws NoAnswer then.
    template <class Work, class T = std::invoke_result_t<Work>>
    T atOnce(const QString &folder, Work work)
    {
        if (!mayTakeLong(folder)) return work();
        struct Wait {
            Handover<T> result;
            QSemaphore ended;
        };
        const auto wait = std::make_shared<Wait>();
        const Subscription running = m_mac.background.run(
            Background::Queue::General,
            [wait, work = std::move(work)]() mutable {
                wait->result.take(work);
                wait->ended.release();
            },
            [] {});
        if (!wait->ended.tryAcquire(1, 3000)) throw NoAnswer(folder);
        return wait->result.give();
    }
    // The same as `on` for who doesn't wait. Without the subscription `done` isn't called, nor is
    // work done that hasn't begun.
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

private:
    struct Job {
        std::function<void()> work, done; // no `done`: nobody waits any more
    };
    struct Line {
        std::deque<std::shared_ptr<Job>> jobs; // the first one runs
        Subscription running;
    };
    Subscription inLine(const QString &name, std::function<void()> work,
                        std::function<void()> done);
    void next(const QString &name);

    struct Known {
        bool there = false;
        std::optional<Clock::Duration> at; // of the steady clock; nothing: never looked at
        Subscription look, patience;
    };
    bool isMounted(const QString &path) const; // the drive that it lies on
    void look(const QString &folder);
    void learn(const QString &folder, bool there);
    void forget(const QString &volume);

    Mac &m_mac;
    std::map<QString, Known> m_known;
    std::map<QString, Line> m_lines; // by volume; looks have lines of their own
    Subscription m_mounted, m_unmounted;
};
