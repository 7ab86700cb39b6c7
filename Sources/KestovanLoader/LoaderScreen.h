#pragma once

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Layout/SheetView.h"
#include "KestovanKit/Disk/DiskLoader.h"

// What the loader knows, as plain values.
struct LoaderState {
    QString display; // the program's name
    QString mainApp; // the main application's
    QString folder;  // whose profiles are listed
    bool mainInstalled = false;
    QString loadError;   // why the settings maps are missing; empty when they are there
    bool listed = false; // else they are still being read
    QList<DiskLoader::Entry> entries;
    QString selected; // the entry's path
    bool proToolsOpen = false;
    bool canRevert = false;
    std::optional<DiskLoader::Loaded> loaded; // since the last revert
    QString since;                            // the day of the first of them; empty: today
    std::optional<DiskLoader::Plan> plan;     // for the selected entry
    QString busy;                             // what is under way; empty: nothing
    struct Message {
        QString title, body;
        bool operator==(const Message &) const = default;
    };
    std::optional<Message> message;
    std::optional<QString> lastLoaded; // by this run

    const DiskLoader::Entry *entry() const;
};

enum class LoaderCommand { LoadAll, LoadOnlyProTools, Revert, HandOff, OpenProTools, Dismiss };

// What the window shows.
struct LoaderScreen {
    QString title, subtitle;
    std::optional<Notice> banner;
    QList<Row> rows;
    QString selected;
    std::optional<EmptyState> empty;
    QString heading;
    QList<Line> lines;   // below the heading
    QList<Line> summary; // of what a load would change
    QList<Line> footer;  // just above the buttons
    QList<Action> buttons;
    std::optional<Sheet> alert;
    bool busy = false; // the window stays until that is done
    bool operator==(const LoaderScreen &) const = default;
};

LoaderScreen describe(const LoaderState &state, std::function<void(LoaderCommand)> perform);

// What is said after a load or a revert: made from what happened, never from what was meant to.
LoaderState::Message loadedMessage(const QString &name, const DiskLoader::Report &report);
LoaderState::Message notLoadedMessage(const QString &name, const LoaderError &error);
LoaderState::Message revertedMessage(const QStringList &profiles,
                                     const DiskLoader::Reverted &reverted);
