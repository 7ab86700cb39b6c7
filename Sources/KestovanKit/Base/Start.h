#pragma once

#include "Mac/Scope.h"

#include <QCoroTask>
#include <QDebug>

// Runs what a person, a watcher or a timer began: start(m_scope, load(), tell). A failure that
// nobody caught is told, as long as the owner of the scope is there to hear it; to have been
// cancelled is none.
template <class T>
QCoro::Task<> start(Scope &scope, QCoro::Task<T> task,
                    std::function<void(const QString &)> onFailure)
{
    const std::weak_ptr<void> owner = scope.alive();
    QString text;
    try {
        co_await task;
        co_return;
    } catch (const Cancelled &) {
        co_return;
    } catch (const Failure &failure) {
        text = failure.text();
    } catch (const std::exception &error) {
        text = QStringLiteral("Something unexpected went wrong: %1.").arg(error.what());
    }
    if (owner.expired())
        qWarning().noquote() << "After its owner had gone:" << text;
    else
        onFailure(text);
}
