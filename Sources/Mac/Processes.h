#pragma once

#include <QStringList>
#include <chrono>
#include <optional>

// Any thread.
class Processes {
public:
    struct Outcome {
        std::optional<int> status; // its exit status, when it ended by itself
        QString problem = {};      // else why there is none, as a finished sentence
        bool operator==(const Outcome &) const = default;
    };

    virtual ~Processes() = default;
    // Runs a tool of the system and waits for its end, its output dropped. One that takes longer
    // than the limit is ended.
    virtual Outcome run(const QString &path, const QStringList &arguments,
                        std::chrono::milliseconds limit = std::chrono::seconds(30)) = 0;
};
