#pragma once

#include "KestovanApp/Model/Base/Messages.h"
#include "KestovanApp/Model/Preferences/Comparison.h"
#include "KestovanApp/Model/Preferences/ProToolsPrefs.h"

// What the text in the exported logs tells of the program and its surroundings.
struct LogFacts {
    QLocale locale;
    QTimeZone zone;
    QDateTime now;

    QString display;                       // the program's name
    std::optional<QString> version, build; // its own
    int mapVersion = 0;
    QStringList checkedVersions;
    std::optional<QString> proTools; // its version; nothing: not installed
    bool running = false;
    QString macOS;
    bool accessibility = false, following = true;

    PrefsSnapshot prefs;
    std::optional<QString> currentProfile, lastLoaded;
    qsizetype profiles = 0;
    std::optional<PrefsCheck::Report> check;
    QMap<QString, QString> titles; // of the settings in it, by label
    std::optional<WindowQueue> queue;
    QMap<QString, QMap<QString, QList<SpanRef>>> learned; // by version and label
    QList<Messages::Said> messages;                       // newest first, as are the next
    QStringList backups;                                  // their labels
};

QString logSummary(const LogFacts &facts);
