/*
 * Runs grpcCall() against a small local TCP server that speaks prepared HTTP/2 bytes, and compares
 * the answer or the failure's sentence with what the row expects. The rows build their bytes with
 * frame() and Packer; Server sends them to whoever connects and then behaves as its Then says. The
 * call runs on a background queue, because the server lives in the test's own thread and can speak
 * only while that thread handles events. Time is the studio's clock, so a row can let it run out
 * at will.
 */
#include "KestovanKit/ProTools/GrpcCall.h"
#include "Fixtures/TestStudio.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <nghttp2/nghttp2.h>
#include <sys/socket.h>

using namespace std::chrono_literals;

namespace {

// These are HTTP/2's numbers for the frame types. 99 isn't defined there, and a receiver has to
// skip such a frame.
enum Frame {
    Data = 0,
    Headers = 1,
    Reset = 3,
    Settings = 4,
    Ping = 6,
    GoAway = 7,
    Continuation = 9,
    Unknown = 99
};
// Bits that can be combined. With Padded, the payload's first byte tells how many bytes of padding
// stand at its end.
enum Flag { EndStream = 1, EndHeaders = 4, Padded = 8 };

// Puts the nine-byte header before the payload: three bytes of length, one of type, one of flags,
// four of stream. Ten bytes of data on stream 1 begin with 00 00 0A, 00, 00, 00 00 00 01. Stream 0
// is the connection itself, which Settings, Ping and GoAway belong to.
QByteArray frame(Frame type, int flags, const QByteArray &payload, int stream = 1)
{
    // Highest byte first: 10 in three bytes is shifted by 16, 8 and 0 bits, which gives 00 00 0A.
    // The loop has already lowered bytes when the shift uses it.
    const auto big = [](quint32 value, int bytes) {
        QByteArray text;
        while (bytes--)
            text += char(value >> 8 * bytes);
        return text;
    };
    return big(payload.size(), 3) + char(type) + char(flags) + big(stream, 4) + payload;
}

// Packs headers as servers do: Huffman-coded, and by their index when they came before.
class Packer {
public:
    // 4096 bytes is HTTP/2's default size for the table of earlier headers. The table lives as
    // long as the Packer, so later blocks can refer to what the same Packer sent before.
    Packer() { nghttp2_hd_deflate_new(&m_packer, 4096); }
    ~Packer() { nghttp2_hd_deflate_del(m_packer); }
    QByteArray headers(int flags, const QList<std::pair<QByteArray, QByteArray>> &headers)
    {
        // The pairs point into the caller's list without copying it, so they hold only while that
        // list does.
        std::vector<nghttp2_nv> pairs;
        for (const auto &[name, value] : headers)
            pairs.push_back({(uint8_t *)name.data(), (uint8_t *)value.data(), size_t(name.size()),
                             size_t(value.size()), NGHTTP2_NV_FLAG_NONE});
        // The buffer is made large first, then cut to the length that nghttp2 reports. A row's
        // headers must therefore pack into 1000 bytes.
        QByteArray packed(1000, 0);
        packed.resize(nghttp2_hd_deflate_hd(m_packer, (uint8_t *)packed.data(), packed.size(),
                                            pairs.data(), pairs.size()));
        return frame(Headers, EndHeaders | flags, packed);
    }

private:
    nghttp2_hd_deflater *m_packer = nullptr;
};

// What a server does once it has spoken.
enum class Then { Listens, Closes, RepeatsItsLastFrame, LetsTimePass };

// Says the same to everybody, in pieces of a byte.
class Server {
public:
    Server(TestStudio &studio, QByteArray said, Then then, QByteArray last)
        : m_studio(studio), m_said(std::move(said)), m_then(then), m_last(std::move(last))
    {
        // Without a port given, the system picks a free one, so port() means something only from
        // here on.
        m_listener.listen(QHostAddress::LocalHost);
        QObject::connect(&m_listener, &QTcpServer::newConnection, &m_listener,
                         [this] { speak(m_listener.nextPendingConnection()); });
    }
    quint16 port() const { return m_listener.serverPort(); }

private:
    void speak(QTcpSocket *caller)
    {
        // Together with the flush below, this keeps the system from gathering the bytes into
        // larger packets, so the caller has to cope with frames broken at odd places.
        caller->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        for (const char byte : m_said) {
            caller->write(&byte, 1);
            caller->flush();
        }
        const auto repeat = [this, caller] { caller->write(m_last); };
        // Closed whole, the system would drop what the caller hasn't read yet.
        if (m_then == Then::Closes) shutdown(int(caller->socketDescriptor()), SHUT_WR);
        // Five seconds on the studio's clock are enough for the caller to give up, without a real
        // wait.
        if (m_then == Then::LetsTimePass) m_studio.clock.advance(5s);
        if (m_then != Then::RepeatsItsLastFrame) return;
        // Sending again only after the last bytes have gone keeps the endless rows from piling up
        // in memory. The first repeat has to come after this connection, or its signal could be
        // missed.
        QObject::connect(caller, &QTcpSocket::bytesWritten, caller, repeat);
        repeat();
    }

    TestStudio &m_studio;
    const QByteArray m_said;
    const Then m_then;
    const QByteArray m_last;
    // Declared last and so destroyed first, together with the sockets it handed out, while the
    // members that speak() uses still exist.
    QTcpServer m_listener;
};

// Waits for the request to end before it returns, which is why the lambda may refer to the studio,
// the port and the scope's lifetime here.
QByteArray call(TestStudio &studio, quint16 port)
{
    Scope scope;
    return studio.await(studio.background.off(scope, Background::Queue::General, [&] {
        return grpcCall(studio.clock, port, "/own/Method", "a question");
    }));
}

} // namespace

class GrpcCallTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void answers_data();
    void answers();
    void saysWhenNobodyListens();
};

void GrpcCallTest::answers_data()
{
    QTest::addColumn<QByteArray>("said");
    QTest::addColumn<Then>("then");
    QTest::addColumn<QByteArray>("last"); // what it repeats
    QTest::addColumn<QString>("result");  // the answer, or the failure's sentence
    // The last frame matters only to rows that repeat it, so the others leave it out.
    const auto row = [](const char *name, const QByteArray &said, Then then, const char *result,
                        const QByteArray &last = {}) {
        QTest::addRow("%s", name) << said << then << last << QString(result);
    };
    const QByteArray settings = frame(Settings, 0, {}, 0);
    // A complete answer: settings, headers, one data frame, then trailers that carry the status
    // and end the stream. One Packer makes both header blocks, so the repeated "x-own" can be sent
    // as a reference to the first, and the reader must have kept its table.
    const auto answer = [&](const QByteArray &body, const QByteArray &status = "0") {
        Packer packer;
        return settings +
               packer.headers(
                   0, {{":status", "200"}, {"x-own", "one"}, {"grpc-encoding", "identity"}}) +
               frame(Data, 0, body) +
               packer.headers(EndStream, {{"x-own", "one"}, {"grpc-status", status}});
    };
    // A gRPC message starts with a byte that is 0 when it isn't compressed and four bytes of
    // length, here 5. The size is given because the text would otherwise end at its first zero.
    const QByteArray hello("\0\0\0\0\5hello", 10);
    const QByteArray head = Packer().headers(0, {{":status", "200"}});

    row("good", answer(hello), Then::Listens, "hello");
    row("good, and gone", answer(hello), Then::Closes, "hello");
    // The message is split after three of its ten bytes, and the rest comes padded by two. Before
    // it come a frame of unknown type, a ping and an interim 103 response, none of which may be
    // taken for the answer.
    row("in pieces",
        settings + frame(Unknown, 0, "?") + frame(Ping, 0, "12345678", 0) +
            Packer().headers(0, {{":status", "103"}}) + head + frame(Data, 0, hello.first(3)) +
            frame(Data, Padded, "\2" + hello.sliced(3) + "\1\1") + frame(Data, 0, {}) +
            Packer().headers(EndStream, {{"grpc-status", "0"}}),
        Then::Listens, "hello");
    // The first headers also end the stream and carry the status. The message is percent-coded
    // UTF-8, so %C3%AB must come out as ë.
    row("an error without a body",
        settings + Packer().headers(EndStream, {{":status", "200"},
                                                {"grpc-status", "7"},
                                                {"grpc-message", "Not now, Zo%C3%AB"}}),
        Then::Listens, "Pro Tools' scripting server refused the request (Not now, Zoë).");
    // Without a message from the server, the sentence tells the number.
    row("an error after a body", answer(hello, "13"), Then::Listens,
        "Pro Tools' scripting server refused the request (status 13).");

    const char *brokenOff = "Pro Tools' scripting server broke off its answer.";
    row("reset", settings + head + frame(Reset, 0, QByteArray("\0\0\0\2", 4)), Then::Listens,
        brokenOff);
    // The message is whole, but without a status nobody knows whether the call succeeded.
    row("no status", settings + head + frame(Data, EndStream, hello), Then::Listens, brokenOff);
    row("going away", settings + frame(GoAway, 0, QByteArray(8, 0), 0), Then::Listens, brokenOff);
    // The last three bytes belong to the trailers, so the message arrives and its status doesn't.
    row("cut", answer(hello).chopped(3), Then::Closes, brokenOff);
    row("not HTTP/2", "HTTP/1.1 400 Bad Request\r\n\r\n", Then::Listens, brokenOff);

    const char *senseless = "Pro Tools' scripting server gave an answer that makes no sense.";
    // Neither the first frame nor the continuations carry EndHeaders, so the header block would
    // grow for ever. Each repeat adds a header "a" with the value "b".
    row("endless headers", settings + frame(Headers, 0, "\x88"), Then::RepeatsItsLastFrame,
        senseless, frame(Continuation, 0, QByteArray("\0\1a\1b", 5)));
    // The length claims 4,294,967,295 bytes, but five follow.
    row("huge length", answer(QByteArray("\0\xFF\xFF\xFF\xFFhello", 10)), Then::Listens, senseless);
    row("compressed", answer("\1" + hello.sliced(1)), Then::Listens, senseless);
    row("empty", answer({}), Then::Listens, senseless);

    const char *tooMuch = "Pro Tools' scripting server sent more than an answer can hold.";
    // Frames of unknown type are skipped, so what ends this has to be a limit on the amount
    // received. 16,000 bytes stay below HTTP/2's default limit of 16,384 for a frame.
    row("endless frames", settings + head, Then::RepeatsItsLastFrame, tooMuch,
        frame(Unknown, 0, QByteArray(16000, 'x')));
    const char *late = "Pro Tools' scripting server didn't answer in time.";
    row("silent", {}, Then::LetsTimePass, late);
    // The same bytes as in "cut", but the connection stays open, so only the clock can end the
    // wait.
    row("stuck", answer(hello).chopped(3), Then::LetsTimePass, late);
}

void GrpcCallTest::answers()
{
    QFETCH(QByteArray, said);
    QFETCH(Then, then);
    QFETCH(QByteArray, last);
    QFETCH(QString, result);
    TestStudio studio;
    Server server(studio, said, then, last);
    QString got;
    const QString failure = failureOf([&] { got = call(studio, server.port()); });
    // A failed call leaves got empty, so joining the two gives whichever there is.
    QCOMPARE(failure + got, result);
}

void GrpcCallTest::saysWhenNobodyListens()
{
    TestStudio studio;
    // No server can listen on port 0.
    QCOMPARE(failureOf([&] { call(studio, 0); }), "Pro Tools' scripting server can't be reached.");
}

QTEST_GUILESS_MAIN(GrpcCallTest)
#include "GrpcCallTest.moc"
