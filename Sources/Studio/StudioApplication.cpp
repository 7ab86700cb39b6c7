/*
 * Acts as the system around an application: what the program asks for changes public fields and
 * calls optional hooks, and what the system would hand it goes out through events. Handler counts
 * decide the route, so URLs and files that come before there is a handler wait in a queue for the
 * first one. Coming to the front ends the attention requests that stand.
 */
#include "Studio/StudioApplication.h"

#include "Mac/Plist.h"

std::optional<Value> StudioApplication::info(const QString &key) const
{
    try {
        // A file over 1 MiB, a missing one and one that isn't a dictionary all end as no value.
        const auto plist = parsePlist(m_files.read(path + "/Contents/Info.plist", 1 << 20));
        const auto entries = plist ? plist->as<Value::Dictionary>() : std::nullopt;
        if (entries && entries->contains(key)) return entries->value(key, Value(false));
    } catch (const FileError &) {
        // A program without a bundle has no information file.
    }
    return {};
}

void StudioApplication::terminate()
{
    ended = true;
    if (onTerminate) onTerminate();
}

void StudioApplication::activate()
{
    if (onActivate)
        onActivate();
    else
        comeForward();
}

void StudioApplication::comeForward()
{
    ++m_timesInFront;
    if (std::exchange(attention, 0) && onAttention) onAttention(false);
    if (onRaise) onRaise();
    becameActive.notify();
}

Subscription StudioApplication::requestAttention()
{
    if (attention++ == 0 && onAttention) onAttention(true);
    // Coming forward has already set the count to 0, so an older request must not lower it: asked
    // at since 0, then m_timesInFront 1, its end does nothing instead of making -1.
    return Subscription([this, since = m_timesInFront] {
        if (since == m_timesInFront && --attention == 0 && onAttention) onAttention(false);
    });
}

void StudioApplication::copyText(const QString &text)
{
    pasteboard = text;
    if (onCopy) onCopy(text);
}

Subscription StudioApplication::onUrl(std::function<void(QString)> handler)
{
    // Emptied before the handler runs, so nothing is handed over twice.
    for (const QString &url : std::exchange(m_earlyUrls, {}))
        handler(url);
    ++m_urlHandlers;
    auto held = std::make_shared<Subscription>(m_urls.subscribe(std::move(handler)));
    return Subscription([this, held] {
        held->reset();
        --m_urlHandlers;
    });
}

Subscription StudioApplication::onOpenFiles(std::function<void(QStringList)> handler)
{
    for (const QStringList &files : std::exchange(m_earlyFiles, {}))
        handler(files);
    ++m_fileHandlers;
    auto held = std::make_shared<Subscription>(m_opened.subscribe(std::move(handler)));
    return Subscription([this, held] {
        held->reset();
        --m_fileHandlers;
    });
}

void StudioApplication::deliverUrl(const QString &url)
{
    if (m_urlHandlers > 0)
        m_urls.notify(url);
    else
        m_earlyUrls << url;
}

void StudioApplication::deliverFiles(const QStringList &paths)
{
    if (m_fileHandlers > 0)
        m_opened.notify(paths);
    else
        m_earlyFiles << paths;
}

Subscription StudioApplication::onQuit(std::function<void()> handler)
{
    ++m_quitHandlers;
    auto held = std::make_shared<Subscription>(m_quit.subscribe(std::move(handler)));
    return Subscription([this, held] {
        held->reset();
        --m_quitHandlers;
    });
}

void StudioApplication::askToQuit()
{
    // With no handler there is nobody to decide, so it ends at once.
    m_quitHandlers > 0 ? m_quit.notify() : terminate();
}
