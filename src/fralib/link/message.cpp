#include "fralib/link/message.h"

namespace fralib {

QByteArray MessageToBytes(MessageCode code, QByteArrayView data)
{
    const auto size = quint16(std::min(data.size(), qsizetype(sizeof(TRawData))));
    return platform::bytesOf(code).toByteArray().append(platform::bytesOf(size)).append(data.first(size));
}

std::optional<TBasicMessage> messageOf(QByteArrayView datagram)
{
    if (datagram.size() < qsizetype(offsetof(TBasicMessage, Data)))
        return std::nullopt;
    return platform::valueAt<TBasicMessage>(datagram);
}

} // namespace fralib
