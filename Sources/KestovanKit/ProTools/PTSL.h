#pragma once

#include "KestovanKit/Base/PrefsError.h"
#include "Mac/Mac.h"

#include <QJsonObject>

// Pro Tools' scripting server. The program holds one of these: it remembers which version of the
// protocol this Pro Tools speaks. What is asked ends with the scope that it was asked in. Main
// thread.
class PTSL {
    enum class Command {
        SaveSession = 18,
        GetTransportState = 59,
        EditMemoryLocation = 68,
        GetMemoryLocations = 69,
        RegisterConnection = 70,
        CreateMemoryLocation = 71,
    };

public:
    // What was asked needs an open session.
    class NoSession : public PrefsError {
    public:
        NoSession() : PrefsError(io("There is no open session in Pro Tools.")) {}
    };

    // A registered connection. Each operation throws Failure when Pro Tools can't be asked or
    // refuses.
    class Connection {
    public:
        // Of the open session, as Pro Tools describes them; "name" holds the name.
        QCoro::Task<QList<QJsonObject>> memoryLocations() const;
        // Does nothing when there is one of that name.
        QCoro::Task<> addNamedLocation(QString name, QString comment) const;
        // The first one whose name passes. False when none does.
        QCoro::Task<bool> renameLocation(std::function<bool(const QString &)> where, QString to,
                                         QString comment) const;
        QCoro::Task<> saveSession() const;

    private:
        friend class PTSL;
        Connection(PTSL &server, Scope &scope, QString id)
            : m_server(&server), m_scope(&scope), m_id(std::move(id))
        {
        }
        QCoro::Task<QJsonObject> ask(Command command, QJsonObject body = {}) const;

        PTSL *m_server;
        Scope *m_scope;
        QString m_id;
    };

    explicit PTSL(Mac &mac) : m_mac(mac) {}

    QCoro::Task<Connection> connect(Scope &scope);
    // Whether it plays or records; nothing when it can't tell.
    QCoro::Task<std::optional<bool>> isTransportBusy(Scope &scope);
    QCoro::Task<std::optional<bool>> isSessionOpen(Scope &scope);

private:
    struct Reply;

    QCoro::Task<std::optional<Connection>> reach(Scope &scope);
    QCoro::Task<QJsonObject> ask(Scope &scope, Command command, QString connection,
                                 QJsonObject body);
    QCoro::Task<Reply> send(Scope &scope, Command command, QString connection, QJsonObject body,
                            int version);

    Mac &m_mac;
    int m_version = 0; // which of those known
};
