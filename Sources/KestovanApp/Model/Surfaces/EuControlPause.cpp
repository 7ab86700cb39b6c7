/*
 * Hands out tokens that keep EuControl closed: the last copy to go runs startAgain(). The weak
 * pointer lets later callers join a period without prolonging it.
 */
#include "KestovanApp/Model/Surfaces/EuControlPause.h"

#include "KestovanKit/Surfaces/EuControl.h"

using namespace std::chrono_literals;

static void startAgain(Workspace &workspace)
{
    if (EuControl::isRunning(workspace)) return; // it never quit, or a person was quicker
    if (const auto application = workspace.application(EuControl::bundleId))
        workspace.openBehind(*application);
}

QCoro::Task<std::shared_ptr<void>> EuControlPause::begin(Scope &scope,
                                                         std::function<void()> quitting)
{
    std::shared_ptr<void> period = m_period.lock();
    // It wasn't running, so this token starts nothing when it goes.
    if (!period && !EuControl::isRunning(m_mac.workspace)) co_return std::make_shared<char>();
    if (EuControl::isRunning(m_mac.workspace)) quitting();
    if (!period) {
        period = std::make_shared<Subscription>(
            [&workspace = m_mac.workspace] { startAgain(workspace); });
        // Set before the first wait, so a caller arriving meanwhile joins instead of quitting it
        // again.
        m_period = period;
        for (const RunningApp &app : EuControl::running(m_mac.workspace))
            m_mac.workspace.terminate(app.pid);
    }
    // 240 looks, 500 ms apart, make 120 seconds; one more look follows the last sleep.
    for (int look = 0; look < 240; ++look) {
        if (!EuControl::isRunning(m_mac.workspace)) co_return period;
        co_await m_mac.clock.sleep(scope, 500ms);
    }
    if (EuControl::isRunning(m_mac.workspace)) co_return std::shared_ptr<void>();
    co_return period;
}
