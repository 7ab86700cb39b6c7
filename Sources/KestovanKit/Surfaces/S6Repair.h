#pragma once

#include "KestovanKit/Surfaces/S6Session.h"

// What a repair of lost track names found, and what it will do.
struct S6RepairReport {
    struct Source {
        QString name, path;
        int faders = 0; // that it names
        bool operator==(const Source &) const = default;
    };
    struct Cleared {
        QString layout;
        int faders = 0;
        bool operator==(const Cleared &) const = default;
    };

    bool byOrder = false; // the names were there, only the tables had lost their types
    QList<Source> sources;
    QStringList fromTracks; // layouts named by the session's own tracks
    QList<Cleared> cleared;
    int total = 0;

    int clearedCount() const;
    QString summary() const;
};

struct S6Session::Repair {
    S6RepairReport report;
    S6Session session; // with its tables rebuilt, in memory
    S6::Surface surface;
    Edited result; // what will be written, already checked
};
