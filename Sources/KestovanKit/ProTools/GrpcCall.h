#pragma once

#include "Mac/Clock.h"

// One gRPC call to a server on this Mac, on a connection of its own. Blocks until the answer is
// there, at most 5 s by the Mac's clock. Throws PrefsError.
QByteArray grpcCall(const Clock &clock, quint16 port, const QByteArray &method,
                    const QByteArray &message);
