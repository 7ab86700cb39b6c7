/*
 * Makes one gRPC call over unencrypted HTTP/2 to a port of this computer and returns the bytes of
 * the answering message, blocking its thread meanwhile. `Exchange` holds the nghttp2 session and
 * all protocol state but never touches the socket; `grpcCall` carries bytes between the two. Its
 * loop alternates `toSend` and `take` until `ended`, and only then may `answer` judge what came.
 * Failures are thrown as PrefsError.
 */
#include "KestovanKit/ProTools/GrpcCall.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"

#include <QNetworkProxy>
#include <QTcpSocket>
#include <nghttp2/nghttp2.h>

using namespace std::chrono_literals;

namespace {

constexpr Clock::Duration longestCall = 5s;
constexpr qint64 largestAnswer = 16 << 20; // all that the server sends, headers and all

PrefsError trouble(const QString &what)
{
    return PrefsError::io("Pro Tools' scripting server " + what);
}

PrefsError senseless()
{
    return trouble("gave an answer that makes no sense.");
}

PrefsError brokenOff()
{
    return trouble("broke off its answer.");
}

// The call's side of the connection, without the connection: bytes go in and out.
class Exchange {
public:
    // The session keeps a pointer to this object for its callbacks, so an Exchange has to stay
    // where it was made.
    Exchange(const QByteArray &method, const QByteArray &message);

    QByteArray toSend();
    void take(const QByteArray &bytes);
    // The second case covers a session that is finished without the stream having been closed;
    // `answer` then finds out whether a status came.
    bool ended() const { return m_ended || !nghttp2_session_want_read(m_session.get()); }
    QByteArray answer() const;

private:
    static Exchange &of(void *user) { return *static_cast<Exchange *>(user); }
    void start();
    void request(const QByteArray &method);
    void header(const QByteArray &name, const QByteArray &value);

    // `m_request` has to stay unchanged until sent, as nghttp2 fetches it piece by piece, with
    // `m_sent` as the place reached.
    QByteArray m_request, m_body;
    qsizetype m_sent = 0;
    qint64 m_received = 0;
    QByteArray m_status, m_message; // gRPC's own, sent with the headers or after the body
    bool m_ended = false;
    std::unique_ptr<nghttp2_session, decltype(&nghttp2_session_del)> m_session{nullptr,
                                                                               nghttp2_session_del};
};

// gRPC puts five bytes before a message: a zero flag, then the length in big-endian order. A
// message of 3 bytes goes out as 00 00 00 00 03 and the three, 8 in all.
Exchange::Exchange(const QByteArray &method, const QByteArray &message)
    : m_request('\0' + u32beBytes(message.size()) + message) // not compressed
{
    start();
    request(method);
}

void Exchange::start()
{
    nghttp2_session_callbacks *calls = nullptr;
    nghttp2_session_callbacks_new(&calls);
    nghttp2_session_callbacks_set_on_header_callback(
        calls, [](nghttp2_session *, const nghttp2_frame *, const uint8_t *name, size_t nameLength,
                  const uint8_t *value, size_t valueLength, uint8_t, void *user) {
            // The pointers hold only during the callback, so name and value are copied.
            of(user).header(QByteArray(reinterpret_cast<const char *>(name), nameLength),
                            QByteArray(reinterpret_cast<const char *>(value), valueLength));
            return 0;
        });
    nghttp2_session_callbacks_set_on_data_chunk_recv_callback(
        calls,
        [](nghttp2_session *, uint8_t, int32_t, const uint8_t *data, size_t length, void *user) {
            of(user).m_body.append(reinterpret_cast<const char *>(data), length);
            return 0;
        });
    nghttp2_session_callbacks_set_on_stream_close_callback(
        calls, [](nghttp2_session *, int32_t, uint32_t, void *user) {
            // A stream that was reset ends here too; its error code is not kept, as the missing
            // status shows it.
            of(user).m_ended = true;
            return 0;
        });
    nghttp2_session *session = nullptr;
    nghttp2_session_client_new(&session, calls, this);
    // The session has its own copy of the callbacks by now.
    nghttp2_session_callbacks_del(calls);
    m_session.reset(session);
}

void Exchange::request(const QByteArray &method)
{
    const nghttp2_settings_entry noPush{NGHTTP2_SETTINGS_ENABLE_PUSH, 0};
    // Submitted before the request, as HTTP/2 wants the client's settings first.
    nghttp2_submit_settings(m_session.get(), NGHTTP2_FLAG_NONE, &noPush, 1);

    // Names with a colon have to come before the others. gRPC asks for "te: trailers", as its
    // status comes after the body.
    const std::pair<QByteArray, QByteArray> headers[]{
        {":method", "POST"},         {":scheme", "http"}, {":path", method},
        {":authority", "localhost"}, {"te", "trailers"},  {"content-type", "application/grpc"},
    };
    std::vector<nghttp2_nv> pairs;
    // Without the no-copy flags nghttp2 copies the texts, so these locals may go when the method
    // returns.
    for (const auto &[name, value] : headers)
        pairs.push_back({(uint8_t *)name.data(), (uint8_t *)value.data(), size_t(name.size()),
                         size_t(value.size()), NGHTTP2_NV_FLAG_NONE});
    nghttp2_data_provider body{};
    body.read_callback = [](nghttp2_session *, int32_t, uint8_t *to, size_t room, uint32_t *flags,
                            nghttp2_data_source *, void *user) {
        Exchange &self = of(user);
        // Gives no more than there is room for. A request of 20005 bytes with room for 16384 goes
        // out as 16384 and then 3621, the second marked as the end.
        const auto part =
            QByteArrayView(self.m_request)
                .sliced(self.m_sent)
                .first(std::min<qsizetype>(room, self.m_request.size() - self.m_sent));
        std::copy(part.begin(), part.end(), to);
        self.m_sent += part.size();
        if (self.m_sent == self.m_request.size()) *flags |= NGHTTP2_DATA_FLAG_EOF;
        return ssize_t(part.size());
    };
    nghttp2_submit_request(m_session.get(), nullptr, pairs.data(), pairs.size(), &body, nullptr);
}

void Exchange::header(const QByteArray &name, const QByteArray &value)
{
    // Headers and trailers both arrive here, so the status is found in either place.
    if (name == "grpc-status") m_status = value;
    if (name == "grpc-message") m_message = QByteArray::fromPercentEncoding(value);
}

QByteArray Exchange::toSend()
{
    QByteArray all;
    const uint8_t *part = nullptr;
    // Each piece is valid only until the next call, so it is copied at once.
    for (ssize_t length; (length = nghttp2_session_mem_send(m_session.get(), &part)) > 0;)
        all.append(reinterpret_cast<const char *>(part), length);
    return all;
}

void Exchange::take(const QByteArray &bytes)
{
    m_received += bytes.size();
    // Counted before parsing, so `m_body` can't grow past the limit; exactly 16777216 bytes still
    // pass.
    if (m_received > largestAnswer) throw trouble("sent more than an answer can hold.");
    if (nghttp2_session_mem_recv(m_session.get(), reinterpret_cast<const uint8_t *>(bytes.data()),
                                 bytes.size()) < 0)
        throw senseless();
}

QByteArray Exchange::answer() const
{
    if (m_status.isEmpty()) throw brokenOff();
    if (m_status != "0") {
        const QString why = firstCharacters(trimWhite(QString::fromUtf8(m_message)), 300);
        throw trouble("refused the request (" + (why.isEmpty() ? "status " + m_status : why) +
                      ").");
    }
    const Bytes body(m_body);
    // Exactly one uncompressed message is accepted: a body of 12 bytes has to state a length of 7.
    if (body.u8(0) != 0 || body.u32be(1) != quint64(body.size() - 5)) throw senseless();
    return m_body.sliced(5);
}

} // namespace

QByteArray grpcCall(const Clock &clock, quint16 port, const QByteArray &method,
                    const QByteArray &message)
{
    // Taken before connecting, so that the time for it counts too.
    const Clock::Duration end = clock.steady() + longestCall;
    QTcpSocket socket;
    // Otherwise a proxy set for the whole application would be used even for this computer.
    socket.setProxy(QNetworkProxy::NoProxy);
    socket.connectToHost(QHostAddress::LocalHost, port);
    if (!socket.waitForConnected(int(longestCall.count()))) throw trouble("can't be reached.");

    Exchange exchange(method, message);
    while (!exchange.ended()) {
        // The first round sends settings and request; later ones send what nghttp2 queues in reply
        // to `take`, such as acknowledgements and window updates, without which a long answer
        // would stall.
        socket.write(exchange.toSend());
        // Checked in every round, so a server that sends a few bytes at a time can't prolong the
        // call.
        if (clock.steady() >= end) throw trouble("didn't answer in time.");
        // In short steps, as the Mac's clock needn't go as fast as the real one.
        if (!socket.bytesAvailable()) socket.waitForReadyRead(20);
        // The last bytes may come together with the end of the connection.
        if (!socket.bytesAvailable() && socket.state() != QAbstractSocket::ConnectedState)
            throw brokenOff();
        // Empty when the short wait brought nothing; the loop then just goes round again.
        exchange.take(socket.readAll());
    }
    return exchange.answer();
}
