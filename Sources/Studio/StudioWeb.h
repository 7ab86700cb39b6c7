#pragma once

#include "Mac/Web.h"

#include <QMap>

// The web as the studio reaches it: what isn't laid out here doesn't answer.
class StudioWeb : public Web {
public:
    explicit StudioWeb(Clock &clock) : m_clock(clock) {}
    QCoro::Task<std::optional<Response>> get(Scope &scope, Request request) override;

    QMap<QString, Response> pages; // by address
    Clock::Duration delay{50};
    QList<Request> requests;

private:
    Clock &m_clock;
};
