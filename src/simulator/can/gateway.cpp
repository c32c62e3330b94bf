/*
 * Plays a CAN gateway: receive() sorts arriving text into frames for the bus and commands, and
 * tick() sends the bus frames in turn to m_destination once a command has configured it. Commands
 * on the setup port go to setUp(), those on other ports can only set the destination with P1. Both
 * what is heard and what is written is kept for later inspection.
 */
#include "simulator/can/gateway.h"

namespace simulator {
namespace {

constexpr quint16 setupPort = 10000, framePort = 10003;
constexpr qsizetype remembered = 1000;

int identifierDigits(bool isExtended)
{
    return isExtended ? 8 : 3;
}

QByteArray textOf(const CanGateway::Frame &frame)
{
    // Identifier 0x12 with the bytes AB CD becomes "t0122abcd" and a carriage return: type, three
    // digits, length, data.
    return (frame.isExtended ? 'e' : 't')
           + QByteArray::number(frame.identifier, 16).rightJustified(identifierDigits(frame.isExtended), '0')
           + QByteArray::number(frame.data.size()) + frame.data.toHex() + '\r';
}

template<typename List>
void remember(List &list, const typename List::value_type &item)
{
    // Drops the oldest entry first, so a list never grows past the limit by this.
    if (std::ssize(list) >= remembered)
        list.erase(list.begin());
    list.push_back(item);
}

} // namespace

CanGateway::CanGateway(quint32 address, Type type, quint16 port)
    : Peer(address, {{port}, type == Type::Tcp ? std::vector{setupPort, framePort} : std::vector<quint16>()}),
      m_destination{.port = quint16(port + 1)}
{}

QByteArray CanGateway::receive(quint16 port, QByteArrayView bytes, platform::Endpoint from)
{
    QByteArray reply;
    // One arrival may hold several texts, separated by zero bytes.
    for (const QByteArray &piece : bytes.toByteArray().split('\0')) {
        const QByteArray text = piece.trimmed();
        if (text.startsWith('t') || text.startsWith('e')) {
            write(text);
        } else if (!piece.isEmpty()) {
            remember(commands, text); // a keep-alive is an empty one
            if (port == setupPort) {
                reply += setUp(text);
            } else if (text.startsWith("P1") && acceptsSettings) {
                // Only the address follows the sender; the port stays the one after the gateway's
                // own.
                m_destination.address = from.address;
                m_isConfigured = true;
                reply = "OK";
            }
        }
    }
    return reply;
}

QByteArray CanGateway::setUp(const QByteArray &command)
{
    if (command == "99#PPIP")
        return platform::addressText(m_destination.address).toLatin1() + "\r\n";
    if (command == "99RA") {
        powerCycle();
        // Set after the power cycle, because restart() clears m_isConfigured. The next tick sends
        // the acknowledgement.
        m_isConfigured = m_owesAcknowledgement = true;
        return {};
    }
    if (!acceptsSettings)
        return "ERROR\r\n";
    // The address comes as groups of three decimal digits: 192168127020 is 192.168.127.20. Four
    // groups shift the old address out completely.
    if (const QByteArray prefix = "99$PPIP"; command.startsWith(prefix)) {
        for (qsizetype at = prefix.size(); at < command.size(); at += 3)
            m_destination.address = m_destination.address << 8 | command.mid(at, 3).toUInt();
    }
    return "OK\r\n";
}

void CanGateway::write(const QByteArray &text)
{
    const bool isExtended = text.startsWith('e');
    const int digits = identifierDigits(isExtended);
    // Skips the type, the identifier and the length digit, which isn't compared with the data:
    // "t0122abcd" gives 0x12 and AB CD.
    remember(written, {text.mid(1, digits).toUInt(nullptr, 16), QByteArray::fromHex(text.mid(digits + 2)),
                       isExtended});
    if (onWrite)
        onWrite(written.back());
}

void CanGateway::tick()
{
    const Clock::time_point now = Clock::now();
    // Taken even if nothing is sent, so idle time doesn't turn into a burst of frames later.
    const std::chrono::duration<double> passed = now - std::exchange(m_lastTick, now);
    if (refreshBus)
        refreshBus();
    if (std::exchange(m_owesAcknowledgement, false))
        forward("OK");
    if (!m_isConfigured || bus.empty())
        return;
    // The fraction carries over: at 50 frames a second, 0.03 s makes 1.5 due, so one goes out and
    // 0.5 remains.
    for (m_framesDue += passed.count() * framesPerSecond; m_framesDue >= 1; --m_framesDue)
        forward(textOf(bus[std::size_t(framesSent++) % bus.size()]));
}

Peer::Clock::duration CanGateway::timeToTick() const
{
    const bool sends = m_isConfigured && !bus.empty() && framesPerSecond > 0;
    // At 50 frames a second this is 20 ms. The check for a positive rate also prevents a division
    // by zero.
    return sends ? Clock::duration(std::chrono::seconds(1)) / framesPerSecond : longestRest;
}

void CanGateway::restart()
{
    m_isConfigured = false;
    ++restarts;
}

} // namespace simulator
