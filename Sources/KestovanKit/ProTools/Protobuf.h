#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <functional>

// As much of the protocol buffers' form as scripting messages need.
namespace Protobuf {

QByteArray number(int field, quint64 value);
QByteArray bytes(int field, const QByteArray &value); // a text or another message

struct Field {
    int id = 0;
    quint64 number = 0;
    QByteArrayView bytes;
};
// Every field of a message in its order; false when it is damaged.
bool read(QByteArrayView message, const std::function<void(const Field &)> &take);

} // namespace Protobuf
