/*
 * Answers each lock query with nothing, whatever profile is asked about, and hands the calls that
 * would change who is signed in to notBuilt(), with their arguments left unread.
 */
#include "KestovanApp/Model/SignedIn.h"

#include "KestovanApp/Model/NotBuilt.h"

SignedIn::SignedIn(Common &common) : m_common(common) {}

std::optional<QString> SignedIn::locked(const ProfileRef &, const QString &) const
{
    return {};
}

void SignedIn::become(std::optional<QString>)
{
    notBuilt();
}

void SignedIn::setKey(std::optional<QString>)
{
    notBuilt();
}

void SignedIn::setKeySession(std::optional<QString>)
{
    notBuilt();
}

void SignedIn::made(const QString &)
{
    notBuilt();
}

void SignedIn::renamed(const QString &, const QString &)
{
    notBuilt();
}

void SignedIn::forgetRun()
{
    notBuilt();
}
