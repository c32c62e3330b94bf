#pragma once

#include "engine/remote/requests/dispatch.h"

namespace engine::remote {

// The language of a port. Each function takes the bytes of one arrival.
struct Protocol {
    // An echo for what is none.
    Order (*orderIn)(const QByteArray &bytes);
    // Empty: no reply is sent.
    QByteArray (*answer)(const QByteArray &bytes, const Client &client, Treatment treatment);
    // The log's column "Data" with any further lines, never with a password.
    QByteArray (*logText)(const QByteArray &bytes, bool isReply);
};

// Of the UDP and the TCP port.
const Protocol &binaryProtocol();

} // namespace engine::remote
