#pragma once

#include <QDateTime>
#include <QLocale>
#include <QString>
#include <optional>

// Any thread.
class SystemInfo {
public:
    virtual ~SystemInfo() = default;
    virtual QString osVersion() const = 0; // "15.3.1"
    virtual QString model() const = 0;     // "Mac14,13"
    virtual QString hostName() const = 0;  // without ".local"
    virtual std::optional<QString> computerName() const = 0;
    virtual QLocale locale() const = 0;
    virtual QString uuid() = 0; // a fresh one, upper case
    virtual std::optional<QDateTime> bootTime() const = 0;
    virtual std::optional<QDateTime> consoleLogin() const = 0; // this user's latest
};
