#include "KestovanKit/ProTools/ProToolsAccess.h"

#include "KestovanKit/Preferences/ProTools.h"

using namespace std::chrono_literals;

bool ProToolsAccess::isBusy() const
{
    const QMutexLocker locked(&m_shared->lock);
    return m_shared->busyUntil && m_mac.clock.steady() < *m_shared->busyUntil;
}

Element ProToolsAccess::appElement() const
{
    if (!isTrusted(false))
        throw PrefsError::io("This app needs Accessibility access: System Settings › Privacy & "
                             "Security › Accessibility.");
    const auto running = m_mac.workspace.running(ProTools::bundleId);
    if (running.isEmpty()) throw PrefsError::io("Pro Tools isn't running.");
    return m_mac.accessibility.application(running.first().pid);
}

ProToolsAccess::Reading<Accessibility::Held> ProToolsAccess::readAny(const Element &element,
                                                                     const char *attribute) const
{
    if (isBusy()) return {{}, false};
    const auto start = m_mac.clock.steady();
    auto answer = m_mac.accessibility.attribute(element, QLatin1StringView(attribute));
    if (answer.code == 0) return {std::move(answer.value), true};
    if (answer.code == Accessibility::cannotComplete) {
        const auto now = m_mac.clock.steady();
        const QMutexLocker locked(&m_shared->lock);
        if (now - start > slow) m_shared->busyUntil = now + spare;
        return {{}, false};
    }
    // A control that has gone says nothing of the one that took its place.
    return {{}, answer.code != Accessibility::invalidElement};
}

void ProToolsAccess::enter(const Element &field, const QString &text) const
{
    m_mac.accessibility.set(field, "AXFocused", 1.0);
    m_mac.accessibility.set(field, "AXValue", text);
    click(field, "AXConfirm");
}

std::shared_ptr<void> ProToolsAccess::claimWindows() const
{
    if (!m_shared->claim.expired())
        throw PrefsError::io("Pro Tools' windows are still in use for something else.");
    const auto claim = std::make_shared<bool>();
    m_shared->claim = claim;
    return claim;
}

QCoro::Task<> ProToolsAccess::bringToFront(Scope &scope) const
{
    const Element app = appElement();
    const auto inFront = [access = *this, app] {
        return access.copy<double>(app, "AXFrontmost") == 1;
    };
    if (co_await off(scope, inFront)) co_return;
    m_mac.workspace.activate(app.pid);
    co_await off(scope, [mac = &m_mac, app] { mac->accessibility.set(app, "AXFrontmost", 1.0); });
    for (int look = 0; look < 10; ++look) {
        co_await m_mac.clock.sleep(scope, 200ms);
        if (co_await off(scope, inFront)) co_return;
    }
    throw PrefsError::io(
        "Couldn't bring Pro Tools to the front, so its Preferences weren't changed.");
}
