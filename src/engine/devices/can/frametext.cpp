/*
 * Turns CAN frames into the gateways' text and back. A frame is a mark for the kind of identifier,
 * the identifier in 3 or 8 hexadecimal digits, one digit for the length, two digits per byte and a
 * carriage return.
 */
#include "engine/devices/can/frametext.h"

#include <charconv>

namespace engine::devices {
namespace {

constexpr char standardMark = 't', extendedMark = 'e', frameEnd = '\r';
constexpr quint32 lastStandardIdentifier = 0x7FF;

int identifierDigits(bool isExtended)
{
    return isExtended ? 8 : 3;
}

// Of the leading hexadecimal digits.
quint32 ParseHexPrefix(QByteArrayView text)
{
    // Stays 0 if the text doesn't start with a hexadecimal digit.
    quint32 value = 0;
    std::from_chars(text.begin(), text.end(), value, 16);
    return value;
}

} // namespace

QByteArray canFrameText(const CanMessage &frame)
{
    // Cut to 11 bits it would be another unit's.
    const bool isExtended = frame.isExtended || frame.identifier > lastStandardIdentifier;
    const int digits = identifierDigits(isExtended);
    const QByteArray identifier =
        QByteArray::number(frame.identifier, 16).rightJustified(digits, '0').right(digits);
    const QByteArray data = QByteArrayView(frame.data.data(), frame.length).toByteArray().toHex();
    // Identifier 0x1A2 with the bytes 01 FF gives "t1A2201FF" and the end mark; the mark in front
    // stays lower case.
    return (isExtended ? extendedMark : standardMark)
           + (identifier + QByteArray::number(frame.length) + data).toUpper() + frameEnd;
}

std::optional<CanMessage> ParseCANFrame(QByteArrayView datagram)
{
    const qsizetype end = datagram.indexOf(frameEnd);
    // Also covers a missing end, which is -1, and an empty frame, so datagram[0] exists.
    if (end < 1 || (datagram[0] != standardMark && datagram[0] != extendedMark))
        return std::nullopt;

    CanMessage frame{.isExtended = datagram[0] == extendedMark};
    const int digits = identifierDigits(frame.isExtended);
    const qsizetype lengthAt = 1 + digits, dataAt = lengthAt + 1;
    if (end < dataAt)
        return std::nullopt;
    // A character below '0' wraps to a large number, which the next check refuses.
    frame.length = quint8(datagram[lengthAt] - '0');
    if (frame.length > frame.data.size() || end < dataAt + 2 * frame.length)
        return std::nullopt;

    frame.identifier = ParseHexPrefix(datagram.sliced(1, digits));
    for (quint8 byte = 0; byte < frame.length; ++byte)
        frame.data[byte] = quint8(ParseHexPrefix(datagram.sliced(dataAt + 2 * byte, 2)));
    return frame;
}

} // namespace engine::devices
