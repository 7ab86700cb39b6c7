#pragma once

#include "Mac/Mac.h"

#include <QCoroTask>

// EuControl kept closed while others write its files. All who want that at once share one period:
// EuControl quits once and, when it ran before, starts again behind the others after the last.
class EuControlPause {
public:
    explicit EuControlPause(Mac &mac) : m_mac(mac) {}

    // `quitting` is called when EuControl has to quit first. Nothing: it didn't, within two
    // minutes.
    QCoro::Task<std::shared_ptr<void>> begin(Scope &scope, std::function<void()> quitting);

private:
    Mac &m_mac;
    std::weak_ptr<void> m_period;
};
