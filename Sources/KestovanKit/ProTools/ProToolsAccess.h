#pragma once

#include "KestovanKit/ProTools/AppAccess.h"

// The running Pro Tools. Its copies also share the right to work in its windows.
class ProToolsAccess : public AppAccess {
public:
    explicit ProToolsAccess(Mac &mac);

    // Throws PrefsError when Pro Tools stays in the background.
    QCoro::Task<> bringToFront(Scope &scope) const;

    // The right to work in Pro Tools' windows, for as long as it is held. Throws PrefsError while
    // another holds it. Main thread.
    std::shared_ptr<void> claimWindows() const;

private:
    std::shared_ptr<std::weak_ptr<void>> m_claim;
};
