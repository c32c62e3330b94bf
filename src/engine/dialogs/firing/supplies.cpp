/*
 * Speaks to the supplies in text commands over UDP. The public calls just queue steps and return;
 * the commands go out later, in order. InitPowerSupply() has to come first, as it picks the
 * supply, opens the socket and finds out whether anything answers. Steps here queue further steps,
 * and the code relies on those running before the ones that already wait behind.
 */
#include "engine/dialogs/firing/supplies.h"

#include "net/addresses.h"
#include "platform/texts/numbers.h"

#include <QDeadlineTimer>

namespace engine::dialogs::firing {
namespace {

using namespace std::chrono_literals;
using platform::formatFixed;

Q_LOGGING_CATEGORY(lcFiring, "trevik.firing")

constexpr auto shortPause = 100ms, longPause = 1500ms;
constexpr auto longestSilence = 1500ms;
constexpr int agilentTries = 3, mostRepliesAtOnce = 100;
constexpr qsizetype longestReply = 1024;

} // namespace

bool Supplies::StartUDP(const QString &address)
{
    UDP.reset();
    m_address = {net::ResolveHostAddress(address), quint16(m_settings.Port)};
    if (m_address.address == 0)
        return false;
    Result<platform::UdpSocket> socket = platform::UdpSocket::openTowards(m_address);
    if (!socket) {
        qCWarning(lcFiring).noquote() << socket.error();
        return false;
    }
    UDP = std::move(*socket);
    return true;
}

// Empties the socket without waiting and keeps the latest datagram from the supply's address;
// those from other senders are dropped. A failed receive ends the loop like an empty socket, and
// the limit of 100 stops a steady stream from holding up the step.
void Supplies::takeReplies()
{
    std::array<char, longestReply> buffer;
    for (int count = 0; count < mostRepliesAtOnce; ++count) {
        const auto datagram = UDP->receive(buffer, 0us).value_or(std::nullopt);
        if (!datagram)
            return;
        if (datagram->from.address == m_address.address)
            UDPReceiveStr = QByteArray(buffer.data(), datagram->size);
    }
}

void Supplies::InitPowerSupply(const SupplyKind &supply, const std::function<void(bool)> &done)
{
    m_sequence.then([this, &supply, done] {
        // The kind is told by address, not by content, and the pointer is kept for later commands.
        // So supply has to be one of the two constants, not a copy.
        const bool isTdk = &supply == &tdkSupply;
        m_supply = &supply;
        if (!StartUDP(isTdk ? m_settings.TDK_IP : m_settings.AgilentIP))
            done(false);
        else if (isTdk)
            initTdk(done);
        else
            initAgilent(agilentTries, done);
    });
}

// Writes a text to the display and asks for it back; the same text in quotes proves that the
// supply obeys. A round without that answer is repeated with one try fewer, and done gets false
// after the round that began with tries at 1.
void Supplies::initAgilent(int tries, const std::function<void(bool)> &done)
{
    send("SYST:REM\n", longPause);
    send("*RST\n", shortPause);
    send("SYST:BEEP\n", shortPause);
    send("DISP:TEXT 'TREVIK INC'\n", longPause);
    query("DISP:TEXT?\n", longPause);
    send("DISP:TEXT:CLE\n", shortPause);
    m_sequence.then([this, tries, done] {
        const bool answered = UDPReceiveStr.startsWith("\"TREVIK INC\"");
        if (answered || tries == 1)
            done(answered);
        else
            initAgilent(tries - 1, done);
    });
}

// Both answers must contain OK. The first verdict is carried along in isAddressed because the
// second query clears UDPReceiveStr, and the last check is queued after that query so that it sees
// the new reply.
void Supplies::initTdk(const std::function<void(bool)> &done)
{
    query(QString("ADR %1\n\r").arg(m_settings.TDK_Addr), shortPause);
    m_sequence.then([this, done] {
        const bool isAddressed = UDPReceiveStr.contains("OK");
        query("RST\n\r", shortPause);
        m_sequence.then([this, done, isAddressed] { done(isAddressed && UDPReceiveStr.contains("OK")); });
    });
}

void Supplies::SetPowerSupply(SupplyOutput output)
{
    m_sequence.then([this, output] {
        // Set before the first command goes out: if the remaining steps are dropped halfway,
        // withdrawOutput() still knows that there is something to withdraw.
        m_mayBeLive = true;
        const QString volts = formatFixed(output.volts, 3);
        if (m_supply == &tdkSupply) {
            send("PV " + volts + "\n\r", shortPause);
            send("PC " + formatFixed(output.amps, 0) + "\n\r", shortPause);
            return send("OUT ON\n\r");
        }
        for (const char *command : {"SYST:REM\n", "*RST\n", "VOLT:RANG HIGH\n", "CURR:PROT MAX\n"})
            send(command);
        send("APPL " + volts + ", " + formatFixed(output.amps, 3) + u'\n');
        send("OUTP ON\n");
    });
}

void Supplies::withdrawOutput()
{
    if (!m_mayBeLive)
        return;
    SetPowerSupply({});
    // Queued behind the commands for 0 V and 0 A, since SetPowerSupply() raises the flag again in
    // its own step. If these steps are dropped, the flag stays up and the next call tries again.
    m_sequence.then([this] { m_mayBeLive = false; });
}

void Supplies::send(const QString &command, std::chrono::milliseconds pause)
{
    m_sequence.then([this, command] { std::ignore = UDP.value().sendTo(m_address, command.toLatin1()); })
        .pause(pause);
}

// Old replies are drained first so that a late one isn't taken for the answer. The deadline starts
// before the pause, so after a pause of 1500 ms it has already passed at the first check;
// takeReplies() runs ahead of that test so that a reply which came during the pause still counts.
void Supplies::query(const QString &command, std::chrono::milliseconds pause)
{
    m_sequence.then([this, command, pause] {
        takeReplies();
        UDPReceiveStr.clear();
        send(command, pause);
        m_sequence.until([this, deadline = QDeadlineTimer(longestSilence)] {
            takeReplies();
            return !UDPReceiveStr.isEmpty() || deadline.hasExpired();
        });
    });
}

} // namespace engine::dialogs::firing
