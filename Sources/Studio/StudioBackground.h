#pragma once

#include "Mac/Background.h"

#include <QObject>
#include <QThreadPool>
#include <atomic>

class StudioBackground : public Background {
public:
    StudioBackground();
    ~StudioBackground() override { finish(); }

    [[nodiscard]] Subscription run(Queue queue, std::function<void()> work,
                                   std::function<void()> done) override;
    // Work that runs, or whose end hasn't been told yet.
    bool busy() const { return m_pending > 0; }
    int pending() const { return m_pending; }
    void finish(); // waits for it

private:
    QThreadPool m_accessibility, m_general;
    std::atomic<int> m_pending = 0;
    QObject m_mainThread;
};
