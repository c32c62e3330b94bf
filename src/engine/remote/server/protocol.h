#pragma once

#include "engine/remote/requests/dispatch.h"

namespace engine::remote {

// The language of a port. All but the first function take the bytes of one request.
struct Protocol {
    // Parts what a client has sent at one go. `rest` is the beginning of a request whose end has yet to come.
    QByteArrayList (*requestsIn)(const QByteArray &arrival, QByteArray &rest);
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
