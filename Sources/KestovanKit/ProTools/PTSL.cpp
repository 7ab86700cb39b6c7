/*
 * Talks to Pro Tools' scripting server: a command and its JSON body are wrapped in a Protobuf
 * message, sent as one gRPC call, and the reply becomes a JSON object or an exception. connect()
 * comes first, since the id it gets goes with the later requests of that Connection. Those pass
 * through PTSL::ask(), which settles the protocol version, and send(), which does one exchange.
 * The version that worked is shared by all connections of the PTSL.
 */
#include "KestovanKit/ProTools/PTSL.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/Record.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/ProTools/GrpcCall.h"
#include "KestovanKit/ProTools/Protobuf.h"

#include <QJsonDocument>

namespace {

// m_version is an index into this, and ask() finds the other entry as 1 - version, so there must
// be exactly two.
constexpr std::array versions{1, 2};
// Both the limit asked for and the sign of a last page, which is one of any other length.
constexpr int pageLength = 1000;
constexpr int mostLocations = 50'000; // more than any session holds

enum Status { Completed = 3, Failed = 4, WaitingForUser = 5, FailedWithBadReply = 7 };

// One of the reasons that Pro Tools gives, its type by name or by number.
struct Refusal {
    QJsonValue type;
    QString message;

    // A number arrives as text too, so 401 matches "401". In a name, underscores and case don't
    // count: "X_VERSION_MISMATCH" becomes "XVERSIONMISMATCH", which contains "VersionMismatch".
    // The name passed in must therefore have no underscores.
    bool is(int number, const QString &name) const
    {
        const QString text = type.toVariant().toString();
        return text == QString::number(number) ||
               QString(text).remove(u'_').contains(name, Qt::CaseInsensitive);
    }
    bool isVersionMismatch() const { return is(401, "VersionMismatch"); }
    bool isNoSession() const { return is(106, "NoOpen"); }

    QString sentence() const
    {
        const QString why = firstCharacters(trimWhite(message), 300);
        return why.isEmpty() ? "Pro Tools refused the request." : why;
    }
};

Refusal refusal(const QByteArray &json)
{
    // Text that isn't JSON gives an empty list here, not an exception. The empty Refusal that
    // follows matches neither test and yields the general sentence.
    const auto errors = QJsonDocument::fromJson(json)["errors"].toArray();
    for (const QJsonValue &error : errors)
        if (!error["is_warning"].toBool())
            return {error["command_error_type"], error["command_error_message"].toString()};
    return {};
}

} // namespace

struct PTSL::Reply {
    // Stays 0 when the header names no status; result() then throws, as 0 is none of the statuses
    // it knows.
    int status = 0;
    QByteArray body, errors;

    static Reply read(const QByteArray &message);
    bool isVersionMismatch() const
    {
        return status != Completed && refusal(errors).isVersionMismatch();
    }
    QJsonObject result() const;
};

PTSL::Reply PTSL::Reply::read(const QByteArray &message)
{
    Reply reply;
    // A view into the message, so it is read before this function returns; body and errors are
    // copied because the Reply outlives the message.
    QByteArrayView header;
    const bool whole = Protobuf::read(message, [&](const Protobuf::Field &field) {
        if (field.id == 1) header = field.bytes;
        if (field.id == 2) reply.body = field.bytes.toByteArray();
        if (field.id == 3) reply.errors = field.bytes.toByteArray();
    });
    const auto takeStatus = [&](const Protobuf::Field &field) {
        if (field.id == 3) reply.status = int(field.number);
    };
    if (!whole || !Protobuf::read(header, takeStatus))
        throw PrefsError::io("Pro Tools gave an answer that makes no sense.");
    return reply;
}

QJsonObject PTSL::Reply::result() const
{
    if (status == Completed) return body.isEmpty() ? QJsonObject() : parseJson(body).toObject();
    if (status == Failed || status == FailedWithBadReply) {
        const Refusal why = refusal(errors);
        // A type of its own, so that isTransportBusy() can tell a missing session from other
        // refusals.
        if (why.isNoSession()) throw NoSession();
        throw PrefsError::io(why.sentence());
    }
    if (status == WaitingForUser) throw PrefsError::io("Pro Tools is waiting for an answer.");
    throw PrefsError::io("Pro Tools didn't say that it has finished.");
}

QCoro::Task<PTSL::Reply> PTSL::send(Scope &scope, Command command, QString connection,
                                    QJsonObject body, int version)
{
    using namespace Protobuf;
    QByteArray header = number(2, int(command)) + number(3, versions[version]);
    // Registering is the one request without an id, since its reply is what brings the id.
    if (!connection.isEmpty()) header += bytes(4, connection.toUtf8());
    QByteArray message = bytes(1, header);
    if (!body.isEmpty()) message += bytes(2, writeJson(body, JsonStyle::Compact));

    // grpcCall() blocks, so it runs in the background. The message is captured as a copy, and the
    // port is read before the work is handed over.
    const QByteArray answer = co_await m_mac.background.off(
        scope, Background::Queue::General,
        [&clock = m_mac.clock, port = m_mac.places.scriptingPort(), message] {
            return grpcCall(clock, port, "/ptsl.PTSL/SendGrpcRequest", message);
        });
    co_return Reply::read(answer);
}

QCoro::Task<QJsonObject> PTSL::ask(Scope &scope, Command command, QString connection,
                                   QJsonObject body)
{
    // Kept in a local, as another request may change m_version while this one waits.
    const int version = m_version, other = 1 - version;
    Reply reply = co_await send(scope, command, connection, body, version);
    if (reply.isVersionMismatch()) {
        reply = co_await send(scope, command, connection, body, other);
        // Starting at index 0, a mismatch leads to a second try with index 1, which is remembered
        // unless it is a mismatch too. Any other refusal still proves that the version is
        // understood. If both mismatch, m_version stays and result() throws.
        if (!reply.isVersionMismatch()) m_version = other;
    }
    co_return reply.result();
}

QCoro::Task<PTSL::Connection> PTSL::connect(Scope &scope)
{
    const QJsonObject reply = co_await ask(
        scope, Command::RegisterConnection, {},
        {{"company_name", AppName::folder}, {"application_name", AppName(m_mac).display()}});
    const QString id = reply["session_id"].toString();
    if (id.isEmpty()) throw PrefsError::io("Pro Tools didn't accept the scripting connection.");
    co_return Connection(*this, scope, id);
}

QCoro::Task<std::optional<PTSL::Connection>> PTSL::reach(Scope &scope)
{
    try {
        co_return co_await connect(scope);
    } catch (const Cancelled &) {
        // Passed on, so that a cancelled request isn't taken for a Pro Tools that can't be
        // reached.
        throw;
    } catch (const Failure &) {
        co_return std::nullopt;
    }
}

QCoro::Task<std::optional<bool>> PTSL::isTransportBusy(Scope &scope)
{
    const auto connection = co_await reach(scope);
    if (!connection) co_return std::nullopt;
    try {
        const QJsonObject reply = co_await connection->ask(Command::GetTransportState);
        // A reply without a state counts as stopped, so the answer is false, not nothing.
        const QString state = reply["current_setting"].toString("TS_TransportStopped");
        co_return !state.contains("Stopped") && !state.contains("Unknown");
    } catch (const Cancelled &) {
        throw;
    } catch (const NoSession &) {
        // Without a session nothing can play or record, so this is a sure answer, unlike the
        // failure below.
        co_return false;
    } catch (const Failure &) {
        co_return std::nullopt;
    }
}

QCoro::Task<std::optional<bool>> PTSL::isSessionOpen(Scope &scope)
{
    const auto connection = co_await reach(scope);
    if (!connection) co_return std::nullopt;
    try {
        // The list itself isn't used: that it can be had is the sign of an open session. A failure
        // here means false, while a failure to connect gave nothing above.
        co_await connection->memoryLocations();
        co_return true;
    } catch (const Cancelled &) {
        throw;
    } catch (const Failure &) {
        co_return false;
    }
}

// The connection holds plain pointers, so the PTSL and the scope given to connect() must outlive
// it.
QCoro::Task<QJsonObject> PTSL::Connection::ask(Command command, QJsonObject body) const
{
    return m_server->ask(*m_scope, command, m_id, std::move(body));
}

QCoro::Task<QList<QJsonObject>> PTSL::Connection::memoryLocations() const
{
    QList<QJsonObject> all, page;
    do {
        // The offset is the count so far. With 2300 locations the offsets are 0, 1000 and 2000,
        // and the page of 300 ends the loop; with exactly 2000, a third and empty page does.
        const QJsonObject part{{"limit", pageLength}, {"offset", all.size()}};
        const QJsonObject reply =
            co_await ask(Command::GetMemoryLocations, {{"pagination_request", part}});
        page = fromJson<QList<QJsonObject>>(reply["memory_locations"].toArray());
        // A server that ignores the offset sends the first page again. Its first entry is known by
        // then, so the repeat is dropped and the loop ends.
        if (!page.isEmpty() && all.contains(page.first())) break; // it doesn't turn pages
        all += page;
        if (all.size() > mostLocations)
            throw PrefsError::io("Pro Tools' list of memory locations doesn't end.");
    } while (page.size() == pageLength);
    co_return all;
}

QCoro::Task<> PTSL::Connection::addNamedLocation(QString name, QString comment) const
{
    qint64 highest = 0;
    const QList<QJsonObject> locations = co_await memoryLocations();
    for (const QJsonObject &location : locations) {
        if (sameIgnoringCase(location["name"].toString(), name)) co_return;
        // Every location is looked at before one is made, for the duplicate name and for a free
        // number: 1 and 4 give 5, and an empty list gives 1. toVariant() takes the number as a
        // JSON number or as text.
        highest = std::max(highest, location["number"].toVariant().toLongLong());
    }
    co_await ask(Command::CreateMemoryLocation, {{"number", highest + 1},
                                                 {"name", name},
                                                 {"start_time", "0"},
                                                 {"end_time", "0"},
                                                 {"time_properties", "TP_None"},
                                                 {"reference", "MLR_Absolute"},
                                                 {"general_properties", QJsonObject()},
                                                 {"comments", comment},
                                                 {"location", "MLC_MainRuler"}});
}

QCoro::Task<bool> PTSL::Connection::renameLocation(std::function<bool(const QString &)> where,
                                                   QString to, QString comment) const
{
    const QList<QJsonObject> locations = co_await memoryLocations();
    // A copy of the whole object, so that the fields not changed here go back just as Pro Tools
    // sent them.
    for (QJsonObject location : locations) {
        if (!where(location["name"].toString())) continue;
        location["name"] = to;
        location["comments"] = comment;
        co_await ask(Command::EditMemoryLocation, location);
        co_return true;
    }
    co_return false;
}

QCoro::Task<> PTSL::Connection::saveSession() const
{
    co_await ask(Command::SaveSession);
}
