#pragma once

#include "Mac/Scope.h"

#include <QCoroTask>
#include <QStringList>

class Studio;

// When this Mac was started and its user logged in, and what opens then. It lasts from one run of
// the studio to the next.
class StudioLogin {
public:
    explicit StudioLogin(Studio &studio);
    ~StudioLogin() { m_scope.cancel(); }

    void begin(); // the first ever; does nothing once there was one
    // Everybody is asked to quit; when the last has gone, what opens at login starts.
    QCoro::Task<> again();

    bool opens(const QString &bundle) const { return items().contains(bundle); }
    void setOpens(const QString &bundle, bool opens);

private:
    QStringList items() const;
    void keep(const QString &key, const QDateTime &time);

    Studio &m_studio;
    Scope m_scope;
};
