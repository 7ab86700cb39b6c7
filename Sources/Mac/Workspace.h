#pragma once

#include "Mac/Subscription.h"

#include <QStringList>
#include <optional>

struct RunningApp {
    qint64 pid = 0;
    QString bundleId; // may be empty
    QString name;
    bool operator==(const RunningApp &) const = default;
};

// Applications, documents and drives. What only answers does so on any thread, the rest belongs
// to the main one.
class Workspace {
public:
    virtual ~Workspace() = default;

    // In the order in which they started.
    virtual QList<RunningApp> running() const = 0;
    QList<RunningApp> running(const QString &bundleId) const
    {
        QList<RunningApp> found;
        for (const RunningApp &app : running())
            if (app.bundleId == bundleId) found << app;
        return found;
    }
    virtual std::optional<RunningApp> frontmost() const = 0;
    // Asks it to quit. True only says that it was asked: it may still stay to ask its user.
    virtual bool terminate(qint64 pid) = 0;
    virtual void activate(qint64 pid) = 0;

    // The application's bundle, nothing when it isn't installed.
    virtual std::optional<QString> application(const QString &bundleId) const = 0;
    // Starts it, or brings it forward, with a document when one is given. False when it can't.
    virtual bool open(const QString &application, const QString &document = {}) = 0;
    // Starts it without bringing it forward.
    virtual bool openBehind(const QString &application) = 0;
    // A web page, a settings pane or another program's URL. False when nobody takes it.
    virtual bool openUrl(const QString &url) = 0;
    virtual void reveal(const QStringList &paths) = 0;
    virtual void openFolder(const QString &folder) = 0;

    // Mounted drives, "/Volumes/NAME", the hidden ones left out.
    virtual QStringList volumes() const = 0;

    Event<RunningApp> launched;
    Event<RunningApp> terminated;
    Event<QString> mounted;
    Event<QString> unmounted;
};
