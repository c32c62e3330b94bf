#include "engine/devices/can/tcpsetup.h"

#include "platform/network/socket.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "platform/time/ticker.h"

namespace engine::devices {
namespace {

using namespace std::chrono_literals;

constexpr quint16 setupPort = 10000;
constexpr quint64 stepLimitMs = 10'000;

QByteArray IPDigitsText(quint32 address)
{
    QByteArray digits;
    for (const int shift : {24, 16, 8, 0})
        digits += QByteArray::number(quint8(address >> shift)).rightJustified(3, '0');
    return digits;
}

QByteArray busCommand(const CanSettings &settings)
{
    const char identifiers = settings.CAN_Spec == CanSettings::extendedIdentifiers ? '1' : '0';
    return QByteArray("99$P114") + identifiers + settings.bitRateDigit() + "00000000FFFFFFFF00";
}

struct Conversation {
    platform::Socket &socket;
    std::chrono::milliseconds pause;
    const std::stop_token &stop;
    std::array<char, 256> buffer{};

    bool tell(const QByteArray &command)
    {
        if (!platform::sleepUnlessStopped(pause, stop))
            return false;
        std::ignore = socket.receive(buffer); // a greeting, or the rest of the last reply
        return socket.send(command + "\r\n" + '\0', gatewayConnectLimit).has_value();
    }

    std::optional<QString> ask(const QByteArray &command)
    {
        if (!tell(command))
            return std::nullopt;
        for (const quint64 end = platform::tick64() + stepLimitMs; platform::tick64() < end;) {
            const auto received = socket.receive(buffer, 50ms);
            if (stop.stop_requested() || !received || (*received && (*received)->size == 0))
                break;
            if (*received)
                return platform::trim(QString::fromLatin1(buffer.data(), (*received)->size));
        }
        return std::nullopt;
    }

    bool set(const QByteArray &command) { return ask(command).value_or(QString()).toUpper() == u"OK"; }
};

} // namespace

void setUpTcpGateway(const CanSettings &settings, std::chrono::milliseconds pause,
                     const std::stop_token &stop)
{
    auto socket = platform::Socket::open(platform::Socket::Kind::Tcp);
    if (!socket || !socket->connect({settings.address(), setupPort}, gatewayConnectLimit))
        return;
    const quint32 ownAddress = socket->localEndpoint().value_or(platform::Endpoint()).address;

    Conversation gateway{*socket, pause, stop};
    const std::optional<QString> destination = gateway.ask("99#PPIP");
    if (!destination)
        return;
    const bool sendsToUs = NormalizeIPText(*destination) == platform::addressText(ownAddress);
    if ((sendsToUs || gateway.set("99$PPIP" + IPDigitsText(ownAddress))) && gateway.set("99$PPC03111")
        && gateway.set(busCommand(settings)) && gateway.tell("99RA"))
        platform::sleepUnlessStopped(pause, stop);
}

} // namespace engine::devices
