#pragma once

#include "platform/result.h"

#include <chrono>
#include <optional>

// Addresses are those of Endpoint. Any thread may call.
namespace platform {

// A dotted address, or the first IPv4 address of a name, which can take as long as the name service does.
std::optional<quint32> resolveHost(const QString &name);
std::optional<quint16> resolveService(const QString &name); // "http" gives 80

// Whether one ICMP echo request without data is answered within `wait`.
// A failure means that this program may not send one.
Result<bool> echo(quint32 address, std::chrono::milliseconds wait);

} // namespace platform
