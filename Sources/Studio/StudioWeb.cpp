/*
 * Answers a request from the pages laid out beforehand, after a delay, or with nothing once the
 * request's own limit has run out.
 */
#include "Studio/StudioWeb.h"

QCoro::Task<std::optional<Web::Response>> StudioWeb::get(Scope &scope, Request request)
{
    requests << request;
    const bool answers = pages.contains(request.url) && delay <= request.limit;
    co_await m_clock.sleep(scope, answers ? delay : request.limit);
    // Looked up again, since a page may be taken away during the wait.
    if (!answers || !pages.contains(request.url)) co_return std::nullopt;
    co_return pages.value(request.url);
}
