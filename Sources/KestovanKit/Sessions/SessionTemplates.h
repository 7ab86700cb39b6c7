#pragma once

#include "Mac/Mac.h"

// Pro Tools' session templates, for the menus that offer them. Main thread.
class SessionTemplates {
public:
    explicit SessionTemplates(Mac &mac) : m_mac(mac) {}

    QString folder() const;
    // Those anywhere below it, by name; none when it can't be read. Looks at the disk at most
    // every five seconds.
    QStringList files() const;

private:
    Mac &m_mac;
    mutable std::optional<Clock::Duration> m_looked;
    mutable QStringList m_files;
};
