#pragma once

#include "Mac/Mac.h"

#include <QProperty>

// Pro Tools' session templates, for the menus that offer them. Main thread.
class SessionTemplates {
public:
    explicit SessionTemplates(Mac &mac);

    QString folder() const;
    // Those anywhere below it, by name; none when it can't be read. Looks at the disk at most
    // every five seconds, and whenever the program has come forward: views follow that.
    QStringList files() const;
    // Those of one name are told apart by their folders.
    QString title(const QString &file) const;

private:
    Mac &m_mac;
    mutable std::optional<Clock::Duration> m_looked;
    mutable QStringList m_files;
    QProperty<int> m_returns; // of the person, who may have made some in Pro Tools
    Subscription m_returning;
};
