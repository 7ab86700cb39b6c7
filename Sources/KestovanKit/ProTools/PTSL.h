#pragma once

#include "Mac/Mac.h"

#include <QJsonObject>

// Pro Tools' scripting server. The program holds one of these: it remembers which version of the
// protocol this Pro Tools speaks. Main thread.
class PTSL {
public:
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
        Connection(PTSL &server, QString id) : m_server(&server), m_id(std::move(id)) {}
        PTSL *m_server;
        QString m_id;
    };

    explicit PTSL(Mac &mac) : m_mac(mac) {}

    QCoro::Task<Connection> connect();
    // Whether it plays or records; nothing when it can't tell.
    QCoro::Task<std::optional<bool>> isTransportBusy();
    QCoro::Task<std::optional<bool>> isSessionOpen();

private:
    enum class Command {
        SaveSession = 18,
        GetTransportState = 59,
        EditMemoryLocation = 68,
        GetMemoryLocations = 69,
        RegisterConnection = 70,
        CreateMemoryLocation = 71,
    };
    struct Reply;

    QCoro::Task<std::optional<Connection>> reach();
    QCoro::Task<QJsonObject> ask(Command command, QString connection = {}, QJsonObject body = {});
    QCoro::Task<Reply> send(Command command, QString connection, QJsonObject body, int version);

    Mac &m_mac;
    int m_version = 0; // which of those known
    Scope m_scope;
};
