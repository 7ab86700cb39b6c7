#pragma once

#include "KestovanApp/Model/Automation/ScriptCommand.h"
#include "Mac/Mac.h"

#include <QJsonObject>

struct ScriptResult {
    bool ok = true;
    QString message;
    QJsonObject extra = {};
};

// The folder in which other programs find replies to their commands, and where things are.
class ScriptReplies {
public:
    explicit ScriptReplies(Mac &mac) : m_mac(mac) {}

    QString folder() const;
    // What can't be written is left out: nobody waits here for that.
    void write(const ScriptCommand &command, const ScriptResult &result) const;
    // Replies older than a day go then.
    void writeInfo(QJsonObject info) const;
    // Of the program: name and version.
    QJsonObject program() const;

private:
    void put(const QString &name, const QJsonObject &object) const;
    void prune() const;
    Mac &m_mac;
};
