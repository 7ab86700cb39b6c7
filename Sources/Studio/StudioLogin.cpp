/*
 * Keeps the times of boot and login and the list of login items in the defaults, and mirrors the
 * times in the studio's system. The constructor reads them back, begin makes them up the first
 * time, and again plays a new login by ending the running programs and opening the items.
 */
#include "Studio/StudioLogin.h"

#include "Studio/Studio.h"

#include <algorithm>

using namespace std::chrono_literals;

static const QString domain = QStringLiteral("com.apple.loginwindow");

StudioLogin::StudioLogin(Studio &studio) : m_studio(studio)
{
    const auto kept = [&](const QString &key) {
        // A missing value or one of another type counts as none, which for the login lets begin
        // start afresh.
        const auto value = studio.defaults.value(key, domain);
        return value ? value->as<QDateTime>() : std::nullopt;
    };
    studio.system.boot = kept("booted");
    studio.system.login = kept("loggedIn");
}

void StudioLogin::keep(const QString &key, const QDateTime &time)
{
    m_studio.defaults.set(key, time, domain);
}

void StudioLogin::begin()
{
    if (m_studio.system.login) return;
    const QDateTime now = m_studio.clock.now();
    // The boot is put 40 seconds ahead of the login.
    m_studio.system.boot = now.addSecs(-40);
    m_studio.system.login = now;
    keep("booted", *m_studio.system.boot);
    keep("loggedIn", now);
}

QCoro::Task<> StudioLogin::again()
{
    // Noted first: a program may take the whole studio with it when it quits.
    const QDateTime now = m_studio.clock.now(), before = m_studio.system.login.value_or(now);
    keep("loggedIn", now);
    StudioWorkspace &workspace = m_studio.workspace;
    QList<RunningApp> leaving = workspace.running();
    // The Finder isn't asked to quit and isn't waited for.
    leaving.removeIf([&](const RunningApp &app) { return app.pid == m_studio.finder.pid(); });
    for (const RunningApp &app : leaving)
        workspace.terminate(app.pid);
    const auto stays = [&](const RunningApp &app) { return workspace.running().contains(app); };
    while (std::any_of(leaving.begin(), leaving.end(), stays)) {
        if (m_studio.clock.now() > now.addSecs(60)) { // somebody doesn't want to quit
            // Puts the stored time back; the one in system wasn't touched yet. Programs that did
            // quit stay closed, and no login items open.
            keep("loggedIn", before);
            co_return;
        }
        // Waits in this object's scope, which the destructor cancels.
        co_await m_studio.clock.sleep(m_scope, 200ms);
    }
    m_studio.system.login = now;
    for (const QString &bundle : items())
        workspace.openBehind(bundle);
}

QStringList StudioLogin::items() const
{
    QStringList bundles;
    const auto stored = m_studio.defaults.value("items", domain);
    for (const Value &item :
         stored ? stored->as<Value::List>().value_or(Value::List()) : Value::List())
        bundles << item.as<QString>().value_or(QString());
    return bundles;
}

void StudioLogin::setOpens(const QString &bundle, bool opens)
{
    Value::List items;
    // The bundle is taken out first and then added at the end, so setting it twice leaves one
    // entry.
    for (const QString &item : this->items())
        if (item != bundle) items << item;
    if (opens) items << bundle;
    m_studio.defaults.set("items", items, domain);
}
