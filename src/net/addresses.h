#pragma once

#include "platform/network/socket.h"

namespace net {

inline constexpr QStringView unsetText = u"<unset>";
inline constexpr QStringView unknownText = u"<unknown>";

QString socketErrorText(int number);
QString socketErrorText(platform::SocketError error);

// An address and a port, each with the text that it is shown as. Blank texts and failures change nothing.
struct NamedEndpoint {
    platform::Endpoint endpoint;
    QString address = unknownText.toString();
    QString port = unsetText.toString();

    Result<void> setAddress(const QString &dottedOrHostName);
    Result<void> setPort(const QString &digitsOrServiceName);
};

// 0 for a name that is empty or can't be resolved.
quint32 ResolveHostAddress(const QString &name);

// Whether one echo request is answered within 10 ms. From any thread.
bool PingHost(const QString &name);

} // namespace net
