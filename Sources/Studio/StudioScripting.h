#pragma once

#include "Mac/Clock.h"
#include "Studio/Samples/SessionSample.h"
#include "Studio/StudioGrpcServer.h"

#include <QCoroTask>
#include <QJsonObject>
#include <QMap>
#include <QSet>

class Studio;

// Pro Tools' scripting server: there while Pro Tools runs, on a port of its own. Main thread.
class StudioScripting {
public:
    enum Command {
        SaveSession = 18,
        GetTransportState = 59,
        EditMemoryLocation = 68,
        GetMemoryLocations = 69,
        RegisterConnection = 70,
        CreateMemoryLocation = 71,
    };

    explicit StudioScripting(Studio &studio);

    void setOn(bool on); // as in Pro Tools' preferences

    // Of the open session, each as scripts see it.
    QList<QJsonObject> locations;
    QStringList locationNames() const;
    // As the session's file holds them.
    void takeLocations(const QList<SessionSample::Location> &stored);
    QList<SessionSample::Location> storedLocations() const;

    // On request.
    bool silent = false; // takes calls and never answers, as it also does while Pro Tools hangs
    Clock::Duration delay{0};
    std::optional<int> onlyVersion;  // of the protocol
    bool namesErrors = false;        // gives their types as names
    QMap<Command, QString> refusals; // what it says instead of doing it
    QList<Command> calls;            // all that came

private:
    struct Refusal {
        int type;
        QString name; // of the type
        QString message;
    };
    void follow();
    void receive(const QByteArray &message, const StudioGrpcServer::Answer &answer);
    QCoro::Task<> answerAfter(Clock::Duration wait, QByteArray message,
                              StudioGrpcServer::Answer answer);
    QCoro::Task<QByteArray> reply(QByteArray message);
    QCoro::Task<QJsonObject> run(Command command, QJsonObject request); // throws Refusal
    QJsonObject page(const QJsonObject &request) const;
    QCoro::Task<> save();
    void create(const QJsonObject &location);
    void edit(const QJsonObject &location);

    Studio &m_studio;
    bool m_on = true;
    QSet<QString> m_connections;
    StudioGrpcServer m_server;
    Subscription m_following;
    Scope m_scope;
};
