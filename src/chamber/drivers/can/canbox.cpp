/*
 * Exchanges CAN frames with a box on the network as lines of text that end in a carriage return.
 * open() makes sure that the box answers, opens the link and sends the bus speed. After that,
 * send() and takeFrames() translate with textOf() and frameIn(). takeFrames() also notes whether
 * the bus was heard, and keepAlive() uses that to decide when the speed must be sent again.
 */
#include "chamber/drivers/can/canbox.h"

#include "platform/network/hosts.h"
#include "platform/network/socket.h"

namespace chamber {

using namespace std::chrono_literals;

namespace {

constexpr char end = '\r';

struct Speed {
    int kilobaud;
    const char *command;
};
constexpr Speed speeds[] = {{10, "P10"},  {20, "P11"},  {50, "P12"},  {100, "P13"},
                            {125, "P14"}, {250, "P15"}, {800, "P17"}, {1000, "P18"}};
// For a speed that the table doesn't list.
constexpr char usualSpeed[] = "P16";

// The number of hex digits in the identifier; 0 marks a text that is no frame.
int digitsOf(char kind)
{
    return kind == 't' ? 3 : kind == 'e' ? 8 : 0;
}

} // namespace

// Identifier 0x12 with the two bytes AB 01 becomes t0122AB01 and the carriage return: three digits
// of identifier, one of length, then the data.
QByteArray textOf(const CanFrame &frame)
{
    const QByteArrayView data(frame.data.data(), frame.length);
    return 't' + QByteArray::number(frame.id, 16).rightJustified(digitsOf('t'), '0').toUpper()
           + QByteArray::number(frame.length) + data.toByteArray().toHex().toUpper() + end;
}

std::optional<CanFrame> frameIn(QByteArrayView datagram)
{
    constexpr int hex = 16, longestText = 64;
    const QByteArray text = datagram.first(std::min<qsizetype>(datagram.size(), longestText)).toByteArray();
    const qsizetype size = text.indexOf(end);
    const int digits = size > 0 ? digitsOf(text[0]) : 0;
    // Kind, identifier and length digit must all stand before the carriage return, or the accesses
    // below would go past them.
    if (digits == 0 || size < 1 + digits + 1)
        return std::nullopt;
    bool isNumber = false;
    CanFrame frame{.id = text.sliced(1, digits).toUInt(&isNumber, hex), .length = text[1 + digits] - '0'};
    // fromHex() skips what is no hex digit, so damaged data comes out shorter and fails the
    // comparison with the length. A length that is no digit falls outside the range tested there.
    const QByteArray data = QByteArray::fromHex(text.sliced(2 + digits, size - 2 - digits));
    if (!isNumber || frame.length < 0 || frame.length > std::ssize(frame.data) || data.size() < frame.length)
        return std::nullopt;
    std::copy_n(data.begin(), frame.length, frame.data.begin());
    return frame;
}

// Both pings must succeed, and an address that can't be parsed counts as unreachable.
bool CanBox::isReachable() const
{
    constexpr auto wait = 10ms;
    const auto address = platform::parseAddress(m_settings.address);
    // A system that lets us send no ping leaves the question open.
    return address && platform::echo(*address, wait).value_or(true)
           && platform::echo(*address, wait).value_or(true);
}

Result<void> CanBox::open()
{
    if (!isReachable()) {
        return failure("CAN_001 " + m_settings.address
                       + " is offline. Please check CAN connection and IP address.\r\n"
                         "Then, re-start TvkTest32 and TvkEVcontroller.");
    }
    // m_isOpen is set only once the speed has been sent as well.
    return m_link.open(m_settings.address, m_settings.port, m_settings.listeningPort)
        .and_then([&] { return sendSpeed(); })
        .map([&] { m_isOpen = true; });
}

Result<void> CanBox::sendSpeed()
{
    const auto speed = std::ranges::find(speeds, m_settings.kilobaud, &Speed::kilobaud);
    const QByteArray command = speed == std::end(speeds) ? usualSpeed : speed->command;
    return m_link.send(command + end + '\0');
}

void CanBox::close()
{
    m_link.close();
    m_isOpen = false;
}

// True only when the speed was sent again and the sending succeeded.
bool CanBox::keepAlive()
{
    // For a bus that has fallen silent once is enough.
    const bool isHeard = std::exchange(m_isHeard, false), wasHeard = std::exchange(m_wasHeard, isHeard);
    // Heard before the previous call but not since: the speed is due. In the next silent call
    // wasHeard is false, so it isn't sent again. A frame heard meanwhile cancels what was due.
    m_isSpeedDue = !isHeard && (m_isSpeedDue || wasHeard);
    if (!isReachable()) {
        // Remembered until the box answers again, so that it then gets its speed unless the bus is
        // already heard.
        m_isSpeedDue = true;
        return false;
    }
    if (std::exchange(m_isSpeedDue, false))
        return sendSpeed().has_value();
    std::ignore = m_link.send(QByteArrayView(" \0", 2));
    return false;
}

Result<void> CanBox::send(const CanFrame &frame)
{
    return m_link.send(textOf(frame));
}

std::vector<CanFrame> CanBox::takeFrames()
{
    constexpr size_t most = 4096; // of a bus that never rests
    std::vector<CanFrame> frames;
    while (frames.size() < most) {
        const auto datagram = m_link.await(0ms);
        if (!datagram)
            break;
        // Datagrams that hold no valid frame are dropped, without ending the loop.
        if (const auto frame = frameIn(*datagram))
            frames.push_back(*frame);
    }
    // Adds to what earlier calls heard; only keepAlive() clears it.
    m_isHeard |= !frames.empty();
    return frames;
}

} // namespace chamber
