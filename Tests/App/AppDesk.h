#pragma once

#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/AppModel.h"

// The whole state of the program on a studio Mac.
struct AppDesk {
    const QString rig = "/Users/anna/Documents/Kestovan/Profiles";
    const QString room = "/Users/anna/Library/Application Support/Kestovan/Room Default";

    TestStudio studio;
    AppModel model{studio.mac, Maps()};

    static Profile named(const QString &name, int day = 1)
    {
        return {.name = name, .created = QDateTime({2026, 3, day}, {14, 5, 9}, Qt::UTC)};
    }
    // As another Mac or the Finder would put it there.
    QString put(const QString &folder, const Profile &profile)
    {
        const QString file = folder + u'/' + profile.name + ".kestovan";
        studio.put(file, encode(profile));
        return file;
    }
    // Until the drives have answered, too.
    void settle()
    {
        Scope scope;
        studio.await(model.library.settled(scope));
    }
};
