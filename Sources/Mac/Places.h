#pragma once

#include <QString>

// Where things are on this Mac, as its user sees them. Any thread.
class Places {
public:
    virtual ~Places() = default;

    virtual QString home() const = 0;
    virtual QString temporary() const = 0;
    // What the startup disk is called, "Macintosh HD" when it can't be read.
    virtual QString startupVolume() const = 0;
    // Pro Tools' scripting server listens here on the loopback address.
    virtual quint16 scriptingPort() const { return 31416; }

    // The drive that a path lies on: "TRAVEL" for "/Volumes/TRAVEL/Anna"; empty: the startup disk.
    static QString volume(const QString &path)
    {
        return path.startsWith("/Volumes/") ? path.section(u'/', 2, 2) : QString();
    }

    QString documents() const { return home() + "/Documents"; }
    QString desktop() const { return home() + "/Desktop"; }
    QString downloads() const { return home() + "/Downloads"; }
    QString library() const { return home() + "/Library"; }
    QString applicationSupport() const { return library() + "/Application Support"; }
    QString preferences() const { return library() + "/Preferences"; }
};
