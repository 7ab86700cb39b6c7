#include "Studio/StudioScripting.h"

#include "Studio/Studio.h"

#include <QJsonArray>
#include <QJsonDocument>

using namespace std::chrono_literals;

namespace {

// The longest that anybody waits for an answer.
constexpr Clock::Duration patience = 5s;

quint64 takeNumber(QByteArray &from)
{
    quint64 value = 0;
    for (int shift = 0; !from.isEmpty() && shift < 64; shift += 7) {
        const quint8 byte = from.front();
        from.remove(0, 1);
        value |= quint64(byte & 0x7F) << shift;
        if (byte < 0x80) break;
    }
    return value;
}

// A message's fields by their number; numbers as decimal text.
QMap<int, QByteArray> fields(QByteArray message)
{
    QMap<int, QByteArray> fields;
    while (!message.isEmpty()) {
        const quint64 tag = takeNumber(message), value = takeNumber(message);
        fields[tag >> 3] = tag & 2 ? message.first(std::min<qint64>(value, message.size()))
                                   : QByteArray::number(value);
        if (tag & 2) message.remove(0, value);
    }
    return fields;
}

QByteArray field(int number, const QByteArray &text)
{
    QByteArray length;
    quint64 rest = text.size();
    for (; rest > 0x7F; rest >>= 7)
        length += char(rest | 0x80);
    return char(number << 3 | 2) + length + char(rest) + text;
}

QByteArray field(int number, int small)
{
    return QByteArray(1, char(number << 3)) + char(small);
}

QByteArray json(const QJsonObject &object)
{
    return QJsonDocument(object).toJson(QJsonDocument::Compact);
}

} // namespace

StudioScripting::StudioScripting(Studio &studio)
    : m_studio(studio),
      m_server("/ptsl.PTSL/SendGrpcRequest",
               [this](const QByteArray &message, const auto &answer) { receive(message, answer); }),
      m_following(studio.proTools.changed.subscribe([this] { follow(); }))
{
}

void StudioScripting::setOn(bool on)
{
    m_on = on;
    follow();
}

QStringList StudioScripting::locationNames() const
{
    QStringList names;
    for (const QJsonObject &location : locations)
        names << location["name"].toString();
    return names;
}

void StudioScripting::follow()
{
    if (m_on && m_studio.proTools.isRunning()) {
        m_studio.places.port = m_server.open();
    } else {
        m_studio.places.port = 0;
        m_server.close();
        m_connections.clear();
    }
    if (m_studio.proTools.session().isEmpty()) locations.clear();
}

void StudioScripting::takeLocations(const QList<SessionSample::Location> &stored)
{
    locations.clear();
    for (const auto &location : stored)
        locations << QJsonObject{{"number", location.number},
                                 {"name", location.name},
                                 {"start_time", QString::number(location.start)},
                                 {"comments", location.comment}};
}

QList<SessionSample::Location> StudioScripting::storedLocations() const
{
    QList<SessionSample::Location> stored;
    for (const QJsonObject &location : locations)
        stored << SessionSample::Location{location["number"].toInt(), location["name"].toString(),
                                          location["start_time"].toString().toLongLong(),
                                          location["comments"].toString()};
    return stored;
}

void StudioScripting::receive(const QByteArray &message, const StudioGrpcServer::Answer &answer)
{
    const bool never = silent || m_studio.proTools.hangs;
    if (!never) answerAfter(delay, message, answer);
    // Time moved by hand stands still while anybody waits for a real answer: it passes here.
    if (m_studio.clock.byHand()) m_studio.clock.advance(never ? patience : delay);
}

QCoro::Task<> StudioScripting::answerAfter(Clock::Duration wait, QByteArray message,
                                           StudioGrpcServer::Answer answer)
{
    if (wait > 0ms) co_await m_studio.clock.sleep(m_scope, wait);
    answer(co_await reply(message));
}

QCoro::Task<QByteArray> StudioScripting::reply(QByteArray message)
{
    const auto request = fields(message), header = fields(request[1]);
    const auto command = Command(header[2].toInt());
    const auto answer = [&](int status, const QByteArray &rest) {
        return field(1, field(2, command) + field(3, status)) + rest;
    };
    calls << command;
    try {
        if (onlyVersion && header[3].toInt() != *onlyVersion)
            throw Refusal{401, "PT_VersionMismatch", "Version mismatch."};
        if (command != RegisterConnection && !m_connections.contains(header[4]))
            throw Refusal{1, "PT_Unknown", "This connection isn't registered."};
        if (refusals.contains(command)) throw Refusal{1, "PT_Unknown", refusals[command]};
        const QJsonObject result =
            co_await run(command, QJsonDocument::fromJson(request[2]).object());
        co_return answer(3, result.isEmpty() ? QByteArray() : field(2, json(result)));
    } catch (const Refusal &refusal) {
        const QJsonObject error{
            {"command_error_type", namesErrors ? QJsonValue(refusal.name) : refusal.type},
            {"command_error_message", refusal.message},
            {"is_warning", false}};
        co_return answer(4, field(3, json({{"errors", QJsonArray{error}}})));
    }
}

QCoro::Task<QJsonObject> StudioScripting::run(Command command, QJsonObject request)
{
    const StudioProTools &proTools = m_studio.proTools;
    if (command == RegisterConnection) {
        if (request["company_name"].toString().isEmpty() ||
            request["application_name"].toString().isEmpty())
            throw Refusal{1, "PT_Unknown",
                          "A connection needs the names of a company and an application."};
        const QString id = m_studio.system.uuid();
        m_connections << id.toLatin1();
        co_return QJsonObject{{"session_id", id}};
    }
    if (proTools.session().isEmpty() || proTools.isOpening())
        throw Refusal{106, "PT_NoOpenSession", "There is no open session."};
    switch (command) {
    case GetTransportState:
        co_return QJsonObject{{"current_setting", proTools.isPlaying() ? "TS_TransportPlaying"
                                                                       : "TS_TransportStopped"}};
    case GetMemoryLocations:
        co_return page(request["pagination_request"].toObject());
    case CreateMemoryLocation:
        create(request);
        co_return QJsonObject();
    case EditMemoryLocation:
        edit(request);
        co_return QJsonObject();
    case SaveSession:
        co_await save();
        co_return QJsonObject();
    default:
        throw Refusal{1, "PT_Unknown", "Unknown command."};
    }
}

QCoro::Task<> StudioScripting::save()
{
    co_await m_studio.proTools.saveSession();
    if (m_studio.proTools.hasUnsavedChanges())
        throw Refusal{1, "PT_Unknown", "The session couldn't be saved."};
}

QJsonObject StudioScripting::page(const QJsonObject &request) const
{
    QJsonArray page;
    for (const QJsonObject &location :
         locations.mid(request["offset"].toInt(), request["limit"].toInt()))
        page << location;
    return {{"memory_locations", page}};
}

void StudioScripting::create(const QJsonObject &location)
{
    for (const QJsonObject &other : locations)
        if (other["number"] == location["number"])
            throw Refusal{1, "PT_Unknown", "There is a memory location of that number."};
    locations << location;
    m_studio.proTools.edit();
}

void StudioScripting::edit(const QJsonObject &location)
{
    for (QJsonObject &old : locations) {
        if (old["number"] != location["number"]) continue;
        old = location;
        return m_studio.proTools.edit();
    }
    throw Refusal{1, "PT_Unknown", "There is no memory location of that number."};
}
