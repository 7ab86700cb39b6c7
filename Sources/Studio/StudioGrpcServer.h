#pragma once

#include <QTcpServer>
#include <functional>
#include <memory>

// Answers gRPC calls on a free port of the loopback address. Main thread.
class StudioGrpcServer {
public:
    // Does nothing once the caller is gone.
    using Answer = std::function<void(const QByteArray &message)>;
    using Handler = std::function<void(const QByteArray &message, Answer answer)>;

    StudioGrpcServer(QByteArray method, Handler handler);
    ~StudioGrpcServer();

    quint16 open(); // the port; 0 when there is none
    void close();   // breaks off every call

private:
    class Connection;
    void accept();

    const QByteArray m_method;
    const Handler m_handler;
    QTcpServer m_listener;
    QList<std::shared_ptr<Connection>> m_connections;
};
