#pragma once

#include "Mac/Clock.h"

#include <QCoroTask>

class Web {
public:
    struct Request {
        QString url;
        QString userAgent;
        Clock::Duration limit = std::chrono::seconds(20);
    };
    struct Response {
        int status = 0;
        QByteArray body; // of a megabyte at most; a longer one counts as no answer
    };

    virtual ~Web() = default;
    // One GET past every cache, redirects followed. Nothing when no answer comes in time.
    virtual QCoro::Task<std::optional<Response>> get(Scope &scope, Request request) = 0;
};
