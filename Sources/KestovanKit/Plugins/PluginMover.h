#pragma once

#include "KestovanKit/Plugins/PluginInventory.h"

// Moves plug-in bundles between "Plug-Ins" and "Plug-Ins (Unused)". Nothing is ever deleted or
// overwritten, and what was moved stands in a log that the next undo reads.
class PluginMover {
public:
    struct Move {
        QString file; // as in RigPlugin
        bool toUnused = false;
        Move back() const { return {file, !toUnused}; }
        bool operator==(const Move &) const = default;
    };
    struct Failed {
        QString file;
        QString reason;
        bool operator==(const Failed &) const = default;
    };
    struct Result {
        QList<Move> moved;
        QList<Failed> failed;
        QList<Move> unlogged = {}; // of those moved: undo doesn't know of them
        QString batch = {};        // what the log calls them; a later one compares greater
    };
    struct Batch {
        QString date; // its id: the time and a random part
        QList<Move> moves;
    };

    // What would make this rig match a reference rig.
    struct MatchPlan {
        struct Install {
            RigPlugin plugin;            // the reference's
            std::optional<QString> have; // this rig's older version
            bool operator==(const Install &) const = default;
        };
        QList<RigPlugin> toUnused, notOnReference, toActive;
        QList<Install> toInstall; // for the user to do
        bool isEmpty() const
        {
            return toUnused.isEmpty() && notOnReference.isEmpty() && toActive.isEmpty() &&
                   toInstall.isEmpty();
        }
    };
    static MatchPlan matchPlan(const RigInventory &thisRig, const RigInventory &reference);

    explicit PluginMover(const AnyThread &mac) : m_mac(mac) {}

    // Each move by itself: one that is refused stays where it was and gives its reason. Each is
    // logged right before, so that moves cut short can be taken back.
    Result move(const QList<Move> &moves, const PluginInventory::Paths &paths,
                const std::optional<QString> &log, bool proToolsRunning);
    // Nothing when the log holds no move.
    std::optional<Batch> lastBatch(const QString &log) const;
    // The moves that take the last batch back.
    std::optional<QList<Move>> undoMoves(const QString &log) const;

private:
    struct Ends {
        QString from, to; // folders
    };
    std::optional<QString> refusal(const Move &move, const Ends &ends) const;
    // Moves it; nothing: it's done.
    std::optional<QString> failure(const Move &move, const Ends &ends);
    bool note(const Move &move, const QString &batch, const QString &log);

    const AnyThread m_mac;
};
