#pragma once

#include "engine/base/neighbours/devices.h"

#include <QByteArray>

// The gateways' form of a frame: "t123201A2\r", or with "e" and eight digits for an extended identifier.
namespace engine::devices {

using neighbours::CanMessage;

// The length must be 8 at most.
QByteArray canFrameText(const CanMessage &frame);
// The frame with which the datagram begins; nothing for one that is cut or is no frame.
std::optional<CanMessage> ParseCANFrame(QByteArrayView datagram);

} // namespace engine::devices
