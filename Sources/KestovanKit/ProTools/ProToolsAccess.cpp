/*
 * Brings Pro Tools to the front and hands out the sole right to its windows. The claim is a weak
 * pointer that copies of the object share, so dropping the returned pointer frees the windows for
 * all of them.
 */
#include "KestovanKit/ProTools/ProToolsAccess.h"

#include "KestovanKit/Preferences/ProTools.h"

using namespace std::chrono_literals;

ProToolsAccess::ProToolsAccess(Mac &mac)
    : AppAccess(mac, ProTools::bundleId, "Pro Tools"),
      m_claim(std::make_shared<std::weak_ptr<void>>())
{
}

std::shared_ptr<void> ProToolsAccess::claimWindows() const
{
    if (!m_claim->expired())
        throw PrefsError::io("Pro Tools' windows are still in use for something else.");
    // The bool's value means nothing; only its lifetime counts.
    const auto claim = std::make_shared<bool>();
    *m_claim = claim;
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
    // Up to ten looks, 200 ms apart, so it gives up after about two seconds.
    for (int look = 0; look < 10; ++look) {
        co_await m_mac.clock.sleep(scope, 200ms);
        if (co_await off(scope, inFront)) co_return;
    }
    throw PrefsError::io(
        "Couldn't bring Pro Tools to the front, so its Preferences weren't changed.");
}
