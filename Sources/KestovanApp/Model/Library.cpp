/*
 * Answers each const query with an empty value: no profiles, no locations, nothing selected or
 * found. The other member functions hand over to notBuilt(). The constructor only binds two
 * references, so both objects must outlive the Library.
 */
#include "KestovanApp/Model/Library.h"

#include "KestovanApp/Model/NotBuilt.h"

Library::Library(Common &common, SignedIn &signedIn) : m_common(common), m_signedIn(signedIn) {}

QList<StoredProfile> Library::profiles() const
{
    return {};
}

QList<ProfileLocation> Library::locations() const
{
    return {};
}

std::optional<StoredProfile> Library::storedProfile(const QString &) const
{
    return {};
}

std::optional<StoredProfile> Library::at(const QString &) const
{
    return {};
}

std::optional<StoredProfile> Library::selectedProfile() const
{
    return {};
}

std::optional<QString> Library::selectedFile() const
{
    return {};
}

std::optional<StoredProfile> Library::roomDefault() const
{
    return {};
}

bool Library::isRoom(const QString &) const
{
    // For a bool, {} is false, so every file counts as not being in the room.
    return {};
}

QString Library::roomFolder() const
{
    return {};
}

std::optional<ProfileLocation> Library::unavailableLocation(const QString &) const
{
    return {};
}

void Library::refresh()
{
    notBuilt();
}

void Library::select(const QString &)
{
    notBuilt();
}

Subscription Library::hold(const QString &)
{
    // No return statement follows, so this and the functions like it that return Saved depend on
    // notBuilt() not coming back.
    notBuilt();
}

Saved Library::edit(const StoredProfile &, const std::function<void(Profile &)> &, Allowed)
{
    notBuilt();
}

Saved Library::add(Profile, const QString &)
{
    notBuilt();
}

Saved Library::move(const StoredProfile &, const QString &)
{
    notBuilt();
}

Saved Library::trash(const StoredProfile &)
{
    notBuilt();
}

QCoro::Task<> Library::restoreProfile(StoredProfile, QString)
{
    notBuilt();
    // The co_return makes this a coroutine; without it the function would have to return a Task
    // itself.
    co_return;
}

QCoro::Task<> Library::loadKeySession(std::optional<QString>)
{
    notBuilt();
    co_return;
}

void Library::addLocation(const QString &, bool)
{
    notBuilt();
}

void Library::removeLocation(const QString &)
{
    notBuilt();
}
