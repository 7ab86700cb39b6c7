#pragma once

#include "KestovanKit/Preferences/MergeEngine.h"

struct LoadOutcome {
    int written = 0;
    int queued = 0;                   // for Pro Tools' Preferences window
    QStringList leftOut;              // plug-ins' settings: not installed here
    QStringList notReadBack;          // written, and not there afterwards
    QStringList notLoaded;            // this version of Pro Tools takes them no way
    QList<MergeEngine::Skip> skipped; // for other reasons
    std::optional<QString> error;     // nothing else happened
    bool operator==(const LoadOutcome &) const = default;

    QStringList problems() const; // a line each, for what the person may want to look at
};

// What the person is told of a profile's load.
struct LoadReport {
    QString status;
    QString title, body; // of a notification; empty: none
    bool operator==(const LoadReport &) const = default;

    static LoadReport of(const LoadOutcome &outcome, const QString &profile, bool reopening);
};
