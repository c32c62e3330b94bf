#pragma once

#include "records/remote/message.h"

#include <tl/expected.hpp>

namespace netlib {

using records::remote::TUDPData;

// The reply, with zeros behind its end, or the export's result code.
using Reply = tl::expected<TUDPData, qint32>;

// Sends the header and `Len` bytes, and waits on the caller's thread: the host needs no event loop.
Reply PingIt(const TUDPData &request);

// The export's result; `read` sees the reply if there is one.
template<typename Read>
qint32 exchange(const TUDPData &request, Read &&read)
{
    const Reply reply = PingIt(request);
    if (reply)
        read(*reply);
    return reply ? 0 : reply.error();
}

inline qint32 exchange(const TUDPData &request)
{
    return exchange(request, [](const TUDPData &) {});
}

// The name as the tester knows it: without folder and extension, and in the length of its field.
QByteArray procedureName(const char *path);

} // namespace netlib
