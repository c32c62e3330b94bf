/*
 * Simulates the two kinds of power supply, which take text commands over UDP and share one parser.
 * receive() records each datagram in `heard`, carries it out and answers in the manner of its
 * kind.
 */
#include "simulator/firing/firingsupply.h"

namespace simulator {
namespace {

constexpr quint32 firstAddress = 0xC0A87FFB;
constexpr quint16 supplyPort = 6767;

} // namespace

// The kind is added to the address, so both can run side by side on the same port.
FiringSupply::FiringSupply(Kind kind) : Peer(firstAddress + kind, {.udp = {supplyPort}}), m_kind(kind) {}

QByteArray FiringSupply::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    const QByteArray command = heard.emplace_back(bytes.toByteArray()).trimmed();
    // A blank has to follow the comma: "APPL 12, 5" gives 12 and 5. Missing numbers count as 0.
    const QByteArrayList words = QByteArray(command).replace(',', "").split(' ');
    if (command.endsWith("RST"))
        restart();
    else if (words[0] == "APPL")
        m_set = {words.value(1).toDouble(), words.value(2).toDouble()};
    else if (words[0] == "PV" || words[0] == "PC")
        (words[0] == "PV" ? m_set.volts : m_set.amps) = words.value(1).toDouble();
    else if (command == (m_kind == Tdk ? "OUT ON" : "OUTP ON"))
        m_isOn = true;
    else if (words[0] == "DISP:TEXT")
        m_display = command.split('\'').value(1);

    // This kind confirms every command, even an unknown one; the other answers only the query for
    // its display.
    if (m_kind == Tdk)
        return answersWrongly ? "C01\r" : "OK\r";
    if (command == "DISP:TEXT?")
        return '"' + (answersWrongly ? QByteArray() : m_display) + "\"\r\n";
    return {};
}

// Serves both the RST command and a power cycle; the display text stays.
void FiringSupply::restart()
{
    m_set = {};
    m_isOn = false;
}

} // namespace simulator
