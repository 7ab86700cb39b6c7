#pragma once

#include <QString>
#include <optional>

class Scripts {
public:
    static constexpr int refused = -1743; // the user hasn't allowed it
    struct Result {
        std::optional<QString> text;
        int error = 0;
        QString message;
    };
    virtual ~Scripts() = default;
    // Runs a script for another program, and blocks until it has answered.
    virtual Result run(const QString &source) = 0;
};
