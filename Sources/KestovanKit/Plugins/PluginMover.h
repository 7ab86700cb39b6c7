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
    struct Batch {
        QString date; // its id: the time and a random part; a later one compares greater
        QList<Move> moves;
    };
    struct Result {
        QList<Move> moved;
        QList<Failed> failed;
        QList<Move> takenBack = {}; // in the log: what was noted and couldn't be made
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

    Batch batch(const QList<Move> &moves) const;
    // Before they are made, so that moves cut short can be taken back. The log may lie on a server.
    // Throws FileError.
    void note(const Batch &batch, const QString &log);
    // Each by itself: one that is refused stays where it was and gives its reason.
    Result move(const QList<Move> &moves, const PluginInventory::Paths &paths);
    // Of the moves that still hold: some may have been cut short, or taken back by hand. Nothing
    // when the log has none.
    std::optional<Batch> lastBatch(const QString &log, const PluginInventory::Paths &paths) const;
    // The moves that take the last batch back.
    std::optional<QList<Move>> undoMoves(const QString &log,
                                         const PluginInventory::Paths &paths) const;

private:
    struct Ends {
        QString from, to; // folders
    };
    std::optional<QString> refusal(const Move &move, const Ends &ends) const;
    // Moves it; nothing: it's done.
    std::optional<QString> failure(const Move &move, const Ends &ends);

    const AnyThread m_mac;
};
