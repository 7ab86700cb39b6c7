#pragma once

#include "Fixtures/TestStudio.h"
#include "KestovanKit/Profiles/Profile.h"

// A studio Mac with profiles in its folders.
struct ProfileDesk {
    const QString rig = "/Users/anna/Documents/Kestovan/Profiles";
    const QString room = "/Users/anna/Library/Application Support/Kestovan/Room Default";
    TestStudio studio;

    static Profile named(const QString &name, int day = 1)
    {
        return {.name = name, .created = QDateTime({2026, 3, day}, {14, 5, 9}, Qt::UTC)};
    }
    // As another Mac or the Finder would put it there.
    QString put(const QString &folder, const Profile &profile,
                const QString &extension = "kestovan")
    {
        const QString file = folder + u'/' + profile.name + u'.' + extension;
        studio.put(file, encode(profile));
        return file;
    }
};
