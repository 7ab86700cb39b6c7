/*
 * Serves one gRPC method over HTTP/2, with nghttp2 doing the protocol and Qt the sockets. Since
 * nghttp2 is used here without any input or output of its own, receive feeds it what the socket
 * got and send writes out what it has queued. Its callbacks gather each stream's path and message
 * in m_calls; when the question is complete, called passes it to the handler, whose reply comes
 * back through answer and is fed out by body. The server's list owns the connections, and
 * everything that may run later holds them weakly.
 */
#include "Studio/StudioGrpcServer.h"

#include <QTcpSocket>
#include <QtEndian>
#include <map>
#include <nghttp2/nghttp2.h>

// One client's socket with its HTTP/2 session. It has to live in a shared_ptr, as called relies on
// weak_from_this, and it must stay at one address because nghttp2 keeps a pointer to it.
class StudioGrpcServer::Connection : public std::enable_shared_from_this<Connection> {
public:
    Connection(const StudioGrpcServer &server, QTcpSocket *socket);
    ~Connection() { nghttp2_session_del(m_session); }

    void receive();
    QTcpSocket *socket() const { return m_socket.get(); }

private:
    struct Call {
        // Both message and answer are in gRPC framing, with five bytes ahead of the content.
        QByteArray path, message, answer;
        // How much of the answer body has already handed to nghttp2.
        qsizetype sent = 0;
    };
    using Headers = std::vector<std::pair<QByteArray, QByteArray>>;
    static Connection &of(void *user) { return *static_cast<Connection *>(user); }
    // The result points into the headers, which must outlive its use.
    static std::vector<nghttp2_nv> pairs(const Headers &headers);

    void start();
    void called(int stream);
    void answer(int stream, const QByteArray &message);
    void refuse(int stream);
    void send();
    ssize_t body(int stream, uint8_t *to, size_t room, uint32_t *flags);

    const StudioGrpcServer &m_server;
    const std::unique_ptr<QTcpSocket, void (*)(QTcpSocket *)> m_socket;
    std::map<int, Call> m_calls; // by stream
    nghttp2_session *m_session = nullptr;
};

StudioGrpcServer::Connection::Connection(const StudioGrpcServer &server, QTcpSocket *socket)
    : m_server(server), m_socket(socket, [](QTcpSocket *old) {
          // Signals are cut first, so that the abort doesn't call back into the server's list. The
          // socket is deleted later because this can run inside one of its own signals.
          old->disconnect();
          old->abort();
          old->deleteLater();
      })
{
    start();
}

void StudioGrpcServer::Connection::start()
{
    nghttp2_session_callbacks *calls = nullptr;
    nghttp2_session_callbacks_new(&calls);
    nghttp2_session_callbacks_set_on_header_callback(
        calls, [](nghttp2_session *, const nghttp2_frame *frame, const uint8_t *name,
                  size_t nameLength, const uint8_t *value, size_t length, uint8_t, void *user) {
            // Other headers are ignored. This is also where a stream normally gets its entry in
            // m_calls.
            if (QByteArrayView(name, nameLength) == ":path")
                of(user).m_calls[frame->hd.stream_id].path =
                    QByteArrayView(value, length).toByteArray();
            return 0;
        });
    nghttp2_session_callbacks_set_on_data_chunk_recv_callback(
        calls, [](nghttp2_session *, uint8_t, int32_t stream, const uint8_t *data, size_t length,
                  void *user) {
            // A message can arrive in several pieces, so they are joined until the stream's end is
            // flagged.
            of(user).m_calls[stream].message += QByteArrayView(data, length);
            return 0;
        });
    nghttp2_session_callbacks_set_on_frame_recv_callback(
        calls, [](nghttp2_session *, const nghttp2_frame *frame, void *user) {
            // The end of the question is flagged on its last frame, which may be a HEADERS frame
            // when there is no data behind it.
            const bool ofCall = frame->hd.type == NGHTTP2_DATA || frame->hd.type == NGHTTP2_HEADERS;
            if (ofCall && frame->hd.flags & NGHTTP2_FLAG_END_STREAM)
                of(user).called(frame->hd.stream_id);
            return 0;
        });
    nghttp2_session_callbacks_set_on_stream_close_callback(
        calls, [](nghttp2_session *, int32_t stream, uint32_t, void *user) {
            // An answer that comes after this finds no entry and is dropped.
            of(user).m_calls.erase(stream);
            return 0;
        });
    // The session keeps its own copy of the callbacks, so the set can be freed right after. The
    // last argument comes back to them as "user".
    nghttp2_session_server_new(&m_session, calls, this);
    nghttp2_session_callbacks_del(calls);
    // HTTP/2 wants SETTINGS as the first frame from each side; an empty one keeps the defaults. It
    // is merely queued here and leaves with the first send.
    nghttp2_submit_settings(m_session, NGHTTP2_FLAG_NONE, nullptr, 0);
}

void StudioGrpcServer::Connection::receive()
{
    const QByteArray bytes = m_socket->readAll();
    const auto *data = reinterpret_cast<const uint8_t *>(bytes.data());
    // After a protocol error the session can't go on. The abort takes this connection off the
    // server's list, and the caller's shared pointer keeps it alive until this returns.
    if (nghttp2_session_mem_recv(m_session, data, bytes.size()) < 0)
        m_socket->abort();
    else
        send();
}

void StudioGrpcServer::Connection::called(int stream)
{
    const Call &call = m_calls[stream];
    // Submitting from within a callback is enough here: the send at the end of receive carries it
    // out.
    if (call.path != m_server.m_method) return refuse(stream);
    // Later, as the answer can come at once and nghttp2 is still busy with the question.
    QMetaObject::invokeMethod(
        m_socket.get(),
        [self = weak_from_this(), stream, message = call.message.mid(5)] {
            const auto answer = [self, stream](const QByteArray &reply) {
                if (const auto alive = self.lock()) alive->answer(stream, reply);
            };
            // The lock also keeps the connection alive until the handler returns.
            if (const auto alive = self.lock()) alive->m_server.m_handler(message, answer);
        },
        Qt::QueuedConnection);
}

std::vector<nghttp2_nv> StudioGrpcServer::Connection::pairs(const Headers &headers)
{
    // Without the no-copy flags nghttp2 copies names and values when they are submitted, so the
    // headers need to last just until then.
    std::vector<nghttp2_nv> pairs;
    for (const auto &[name, value] : headers)
        pairs.push_back({(uint8_t *)name.data(), (uint8_t *)value.data(), size_t(name.size()),
                         size_t(value.size()), NGHTTP2_NV_FLAG_NONE});
    return pairs;
}

void StudioGrpcServer::Connection::refuse(int stream)
{
    // gRPC reports its own failures under HTTP status 200; 12 is its code for an unimplemented
    // method. With no data provider the headers end the stream.
    const Headers headers{{":status", "200"},
                          {"content-type", "application/grpc"},
                          {"grpc-status", "12"},
                          {"grpc-message", "unknown method"}};
    const auto list = pairs(headers);
    nghttp2_submit_response(m_session, stream, list.data(), list.size(), nullptr);
}

void StudioGrpcServer::Connection::answer(int stream, const QByteArray &message)
{
    const auto call = m_calls.find(stream);
    if (call == m_calls.end()) return;
    // The prefix is a zero for "not compressed" and the length in big-endian order: 300 bytes of
    // message get 00 00 00 01 2C in front and make 305.
    QByteArray length(4, 0);
    qToBigEndian(quint32(message.size()), length.data());
    // Kept in the call, not in a local, because nghttp2 asks for it piece by piece, possibly long
    // after this returns.
    call->second.answer = '\0' + length + message;

    const Headers headers{{":status", "200"}, {"content-type", "application/grpc"}};
    const auto list = pairs(headers);
    nghttp2_data_provider data{};
    data.read_callback = [](nghttp2_session *, int32_t stream, uint8_t *to, size_t room,
                            uint32_t *flags, nghttp2_data_source *,
                            void *user) { return of(user).body(stream, to, room, flags); };
    nghttp2_submit_response(m_session, stream, list.data(), list.size(), &data);
    // The answer comes outside receive, so nobody else would send it now.
    send();
}

ssize_t StudioGrpcServer::Connection::body(int stream, uint8_t *to, size_t room, uint32_t *flags)
{
    Call &call = m_calls[stream];
    // With 40,005 bytes to send and room for 16,384 at a time, the parts are 16,384, 16,384 and
    // 7,237.
    const QByteArray part = call.answer.mid(call.sent, room);
    std::copy(part.begin(), part.end(), to);
    call.sent += part.size();
    if (call.sent == call.answer.size()) {
        *flags |= NGHTTP2_DATA_FLAG_EOF | NGHTTP2_DATA_FLAG_NO_END_STREAM;
        const Headers trailer{{"grpc-status", "0"}};
        const auto list = pairs(trailer);
        nghttp2_submit_trailer(m_session, stream, list.data(), list.size());
    }
    return part.size();
}

void StudioGrpcServer::Connection::send()
{
    const uint8_t *part = nullptr;
    // Each part is valid until the next call, and write copies it into the socket's buffer. Zero
    // means nothing is left; an error ends the loop too.
    for (ssize_t length; (length = nghttp2_session_mem_send(m_session, &part)) > 0;)
        m_socket->write(reinterpret_cast<const char *>(part), length);
}

StudioGrpcServer::StudioGrpcServer(QByteArray method, Handler handler)
    : m_method(std::move(method)), m_handler(std::move(handler))
{
    QObject::connect(&m_listener, &QTcpServer::newConnection, &m_listener, [this] { accept(); });
}

StudioGrpcServer::~StudioGrpcServer()
{
    close();
}

quint16 StudioGrpcServer::open()
{
    // Without a port given, the system picks a free one. Opening again while listening returns the
    // same port.
    if (!m_listener.isListening()) m_listener.listen(QHostAddress::LocalHost);
    return m_listener.serverPort();
}

void StudioGrpcServer::close()
{
    // Listening ends first, so that no new connection joins the list while it is emptied.
    m_listener.close();
    m_connections.clear();
}

void StudioGrpcServer::accept()
{
    // One signal can stand for several waiting connections.
    while (QTcpSocket *socket = m_listener.nextPendingConnection()) {
        // The listener is the socket's parent and would delete it as well; from here the
        // connection owns it.
        socket->setParent(nullptr);
        const auto connection = std::make_shared<Connection>(*this, socket);
        m_connections << connection;
        // Held while it runs: an answer can end Pro Tools, and with it the connection.
        const std::weak_ptr weak = connection;
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [weak] {
            if (const auto alive = weak.lock()) alive->receive();
        });
        QObject::connect(socket, &QTcpSocket::disconnected, socket, [this, weak] {
            // Drops the list's hold; the connection goes when the last shared pointer to it does,
            // which may be the one in this lambda.
            if (const auto alive = weak.lock()) m_connections.removeAll(alive);
        });
        connection->receive(); // what came before anybody listened
    }
}
