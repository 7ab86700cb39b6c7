#pragma once

#include "Mac/Accessibility.h"

#include <QMap>
#include <QMutex>
#include <atomic>

// What a stand-in program shows of itself. Its operations are called on any thread.
class AccessibleApp {
public:
    virtual ~AccessibleApp() = default;
    virtual Accessibility::Answer attribute(quint64 element, const QString &name) = 0;
    virtual int set(quint64 element, const QString &name, const Accessibility::Held &value) = 0;
    virtual int perform(quint64 element, const QString &action) = 0;
};

class StudioAccessibility : public Accessibility {
public:
    static constexpr quint64 applicationElement = 0;

    bool trusted(bool prompt) override;
    Element application(qint64 pid) override { return {pid, applicationElement}; }
    Answer attribute(const Element &element, const QString &name) override;
    int set(const Element &element, const QString &name, const Held &value) override;
    int perform(const Element &element, const QString &action) override;
    std::optional<Subscription> observe(qint64 pid, const QString &notification,
                                        std::function<void()> notified) override;

    // For the stand-ins.
    void attach(qint64 pid, std::shared_ptr<AccessibleApp> app);
    void detach(qint64 pid);
    void notify(qint64 pid, const QString &notification); // main thread

    // On request: whether a program lets itself be watched for this just now.
    std::function<bool(qint64 pid, const QString &notification)> offers;

    std::atomic<bool> trust = true;
    std::atomic<int> prompts = 0;

private:
    std::shared_ptr<AccessibleApp> app(qint64 pid);
    QMutex m_lock;
    QMap<qint64, std::shared_ptr<AccessibleApp>> m_apps;
    std::map<std::pair<qint64, QString>, Event<>> m_observers;
};
