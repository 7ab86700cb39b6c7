#pragma once

#include <QStringList>
#include <chrono>
#include <optional>

// Any thread.
class Processes {
public:
    virtual ~Processes() = default;
    // Runs a tool of the system and waits for its end, its output dropped. Its exit status;
    // nothing when it can't be run or doesn't end in time.
    virtual std::optional<int> run(const QString &path, const QStringList &arguments,
                                   std::chrono::milliseconds limit = std::chrono::seconds(30)) = 0;
};
