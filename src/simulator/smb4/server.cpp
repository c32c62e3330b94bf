#include "simulator/smb4/server.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using platform::bytesOf;
using platform::valueAt;
using Position = Smb4Server::Position;

constexpr quint32 firstAddress = 0xC0A87E01;
constexpr quint16 linkPort = 57520, bootLoaderPort = 6234;
constexpr quint16 server = 256, inBootLoader = 0x8100;
constexpr int batteryAddress = 0x16;

enum Type : quint16 {
    Scan = 2,
    ReadReply,
    WriteReply,
    Receipt,
    ResendRead = 246,
    StartScan,
    StopScan,
    ScanList,
    Read,
    Write,
    ControlData,
    HardReset,
    SoftReset,
    Ping
};

constexpr int headSize = 6, clientInfoSize = 16, controlDataSize = 92;
constexpr int entriesAt = 27, entrySize = 11;
constexpr int registerAt = 2, fieldSizeAt = 4;    // of an entry; a transfer has its register there too
constexpr int transferSizeAt = 6, writtenAt = 14; // of a transfer
constexpr char done = 100, noAcknowledge = 105;

QByteArray message(quint16 origin, Type type, QByteArrayView data = {})
{
    return bytesOf(std::array<quint16, 3>{origin, type, quint16(data.size())}).toByteArray().append(data);
}

// Of the register that a scan-list entry or a transfer names.
const QByteArray *registerOf(const Position &position, QByteArrayView addresses)
{
    const auto found = position.registers.find(valueAt<quint16>(addresses, registerAt));
    const bool answers = position.isConnected && valueAt<quint16>(addresses) == batteryAddress;
    return answers && found != position.registers.end() ? &found->second : nullptr;
}

QByteArray scanOf(const Position &position)
{
    constexpr char withoutList = 1, scanning = 2, stopped = 4, failed = char(0x80);
    QByteArray scan(clientInfoSize, '\0');
    scan[0] = position.scanList.isEmpty() ? withoutList : position.isScanning ? scanning : stopped;
    for (qsizetype at = 0; scan[0] == scanning && at < position.scanList.size(); at += entrySize) {
        const QByteArrayView entry = QByteArrayView(position.scanList).sliced(at);
        const int size = valueAt<quint16>(entry, fieldSizeAt);
        const QByteArray *value = registerOf(position, entry);
        scan.append(entry[0]).append(valueAt<char>(entry, registerAt)).append(value ? char(size) : failed);
        scan.append((value ? *value : QByteArray()).leftJustified(size, '\0', true));
    }
    return scan;
}

QByteArray read(const Position &position, QByteArrayView transfer)
{
    const QByteArray *value = registerOf(position, transfer);
    const int size = valueAt<quint16>(transfer, transferSizeAt);
    if (!value)
        return QByteArray(1, noAcknowledge);
    const QByteArray bytes = value->leftJustified(std::max(size, 2), '\0', true);
    return QByteArray(1, done).append(size > 2, char(size)).append(bytes);
}

char write(Position &position, QByteArrayView transfer)
{
    if (!position.isConnected || valueAt<quint16>(transfer) != batteryAddress)
        return noAcknowledge;
    ++position.writes;
    if (position.keepsWrites)
        position.registers[valueAt<quint16>(transfer, registerAt)] = transfer.toByteArray().mid(writtenAt);
    return done;
}

} // namespace

// A half-charged pack of four cells at rest.
Position::Position()
{
    constexpr int lastRegister = 0x3F;
    constexpr std::pair<int, quint16> words[] = {
        {0x08, 2982}, {0x09, 14800}, {0x0D, 50},   {0x0E, 48},   {0x0F, 2000},  {0x10, 4000},
        {0x14, 2000}, {0x15, 16800}, {0x17, 12},   {0x18, 4200}, {0x19, 14400}, {0x1B, 0x5A21},
        {0x1C, 1001}, {0x3C, 3700},  {0x3D, 3700}, {0x3E, 3700}, {0x3F, 3700}};
    for (int reg = 0; reg <= lastRegister; ++reg)
        setWord(reg, 0);
    for (const auto &[reg, value] : words)
        setWord(reg, value);
    registers[0x20] = "Simulant";
    registers[0x21] = "4S2P";
    registers[0x22] = "LION";
}

void Position::setWord(int reg, quint16 value)
{
    registers[reg] = bytesOf(value).toByteArray();
}

Smb4Server::Smb4Server(int number) : Peer(firstAddress + quint32(number), {.udp = {linkPort, bootLoaderPort}})
{}

QByteArray Smb4Server::receive(quint16 port, QByteArrayView bytes, platform::Endpoint from)
{
    if (port == bootLoaderPort)
        return bootLoader.receive(bytes);
    if (bytes.size() < headSize)
        return {};
    const auto [addressee, type, size] = valueAt<std::array<quint16, 3>>(bytes);
    m_tester = from;
    ++m_heard[type];
    if (bootLoader.isRunning)
        return message(inBootLoader, Ping);
    if (addressee < positions.size() && size == bytes.size() - headSize)
        return servePosition(addressee, type, bytes.sliced(headSize));
    if (type == HardReset || type == SoftReset)
        restart();
    if (type != ControlData)
        return {};
    const std::array<quint16, 2> minorAndMajor = {2, 1};
    return message(server, ControlData,
                   bytesOf(minorAndMajor).toByteArray().leftJustified(controlDataSize, '\0'));
}

QByteArray Smb4Server::servePosition(quint16 number, int type, QByteArrayView data)
{
    Position &position = positions[number];
    switch (type) {
    case StartScan:
    case StopScan:
        position.isScanning = type == StartScan;
        return message(number, Receipt);
    case ScanList:
        position.scanList = data.toByteArray().mid(entriesAt);
        position.isScanning = true;
        return message(number, Receipt);
    case Read:
        position.lastRead = read(position, data);
        [[fallthrough]];
    case ResendRead:
        return message(number, ReadReply, position.lastRead);
    case Write:
        return message(number, WriteReply, QByteArray(1, write(position, data)));
    default:
        return {};
    }
}

void Smb4Server::tick()
{
    constexpr std::chrono::milliseconds longestBacklog(20);
    const Clock::time_point now = Clock::now();
    if (!sendsScans())
        return;
    for (m_nextScan = std::max(m_nextScan, now - longestBacklog); m_nextScan <= now;
         m_nextScan += scanPeriod) {
        for (quint16 number = 0; number < positions.size(); ++number, ++m_scansSent)
            send(*m_tester, message(number, Scan, scanOf(positions[number])).left(longestScan));
    }
}

Peer::Clock::duration Smb4Server::timeToTick() const
{
    return sendsScans() ? m_nextScan - Clock::now() : longestRest;
}

void Smb4Server::restart()
{
    m_tester.reset();
    bootLoader.isRunning = !bootLoader.hasApplication;
    for (Position &position : positions) {
        position.scanList.clear();
        position.isScanning = false;
    }
}

} // namespace simulator
