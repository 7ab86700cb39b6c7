#pragma once

#include "Mac/Subscription.h"
#include "Mac/Value.h"

#include <QStringList>

// The program itself: its bundle, and what the system tells and does with it. What only answers
// does so on any thread.
class Application {
public:
    virtual ~Application() = default;

    virtual QString bundle() const = 0; // "/Applications/Kestovan.app"
    // Of the bundle's information file.
    virtual std::optional<Value> info(const QString &key) const = 0;

    virtual void activate() = 0;
    virtual void terminate() = 0;
    // In the Dock, until the program comes forward or the subscription ends.
    [[nodiscard]] virtual Subscription requestAttention() = 0;
    virtual void copyText(const QString &text) = 0;

    // URLs and files that the system hands to the program, those from before the first
    // subscription included.
    [[nodiscard]] virtual Subscription onUrl(std::function<void(QString)> handler) = 0;
    [[nodiscard]] virtual Subscription onOpenFiles(std::function<void(QStringList)> handler) = 0;
    // The system asks it to quit, as at logout. Without a handler it ends at once.
    [[nodiscard]] virtual Subscription onQuit(std::function<void()> handler) = 0;
    Event<> becameActive;
};
