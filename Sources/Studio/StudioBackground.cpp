#include "Studio/StudioBackground.h"

StudioBackground::StudioBackground()
{
    m_accessibility.setMaxThreadCount(1);
    m_general.setMaxThreadCount(64); // some wait for a disk, and use no processor
}

void StudioBackground::finish()
{
    m_accessibility.waitForDone();
    m_general.waitForDone();
}

Subscription StudioBackground::run(Queue queue, std::function<void()> work,
                                   std::function<void()> done)
{
    ++m_pending;
    const auto wanted = std::make_shared<std::function<void()>>(std::move(done));
    auto &pool = queue == Queue::Accessibility ? m_accessibility : m_general;
    pool.start([this, work = std::move(work), wanted]() mutable {
        work();
        work = {}; // what it owned ends here, not with the pool's own bookkeeping
        QMetaObject::invokeMethod(
            &m_mainThread,
            [this, wanted] {
                --m_pending;
                const auto tell = *wanted;
                if (tell) tell();
            },
            Qt::QueuedConnection);
    });
    return Subscription([wanted] { *wanted = {}; });
}
