#pragma once

#include "Mac/Subscription.h"

#include <QCoroTask>
#include <QString>

class Notifications {
public:
    enum class Permission { NotAsked, Denied, Provisional, Granted };
    virtual ~Notifications() = default;
    virtual QCoro::Task<Permission> permission() = 0;
    virtual QCoro::Task<Permission> request() = 0;
    // False when it can't be shown: the caller then tells it another way.
    virtual bool post(const QString &title, const QString &body, const QString &category = {}) = 0;
    Event<> clicked;
};
