#include "simulator/board/board.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using platform::bytesOf;
using platform::valueAt;

// A request, counted from its first tag byte
constexpr int boardDigitAt = 4;
constexpr int lengthAt = 12;
constexpr int commandAt = 14;
constexpr int addressAt = 15;
constexpr int dataAt = 17;
constexpr int safetyMarkAt = 32;
constexpr int shortestRequest = 64;

// Channel commands: the base plus the channel's position
enum Command : quint8 {
    WriteBlock = 0,
    Goto = 16,
    Start = 24,
    Stop = 32,
    ReadBlock = 48,
    Terminate = 64,
    Calibration = 112,
    Checksum = 128,
    Reset = 248,
    Poll = 255,
};
constexpr quint8 positionMask = 7;

enum ReplyKind : quint8 { Status = 1, Acknowledged = 4, Information = 9 };
constexpr int replyFlagsAt = 15;
constexpr int shortestReply = 64;
constexpr quint8 statusClass = 0xC0;
constexpr quint16 memoryBlockType = 6;
constexpr quint16 longestBlock = 506;

enum CalibrationMessage : quint8 { Load = 0, SendBack = 1, ReadMemory = 3 };

bool useUp(int &counter)
{
    return counter > 0 && counter-- > 0;
}

// Whether the `count` bytes at `copy` are those at `original` with every bit inverted.
bool isProtected(QByteArrayView frame, int original, int copy, int count)
{
    return std::ranges::equal(frame.sliced(original, count), frame.sliced(copy, count),
                              [](char a, char b) { return a == char(~b); });
}

// Either form of the goto command: the guarded one has a kind before its parameters.
void moveOn(Channel &channel, QByteArrayView frame)
{
    enum Kind : quint8 { NextStep, FromTo, TakeReport };
    const auto byte = [&](int index) { return quint8(frame[addressAt + index]); };
    const bool guarded = isProtected(frame, commandAt, commandAt + 6, 6);
    const int first = guarded ? 2 : 0;
    const int kind = guarded ? Kind(byte(0)) : byte(11) ? TakeReport : byte(1) ? FromTo : NextStep;
    if (kind == NextStep)
        channel.forceNextStep();
    else if (kind == FromTo)
        channel.jump(byte(first), byte(first + 1), byte(first + 2));
    else if (kind == TakeReport)
        channel.takeReport(byte(guarded ? 4 : 10));
}

// A status with the sum of one byte from each waveform level's end records.
records::chInfoType checksumBlock(const Channel &channel, int address, int levels)
{
    constexpr int levelSize = 160;
    constexpr int sumWord = 12;
    const QByteArray memory = channel.read(address, std::min(levels, stepCount) * levelSize);
    records::chInfoType block = channel.status();
    block.RF1 |= statusClass;
    block.aux_data.AsWords[sumWord] = 0;
    for (qsizetype at = 0; at < memory.size(); at += levelSize)
        block.aux_data.AsWords[sumWord] += quint8(memory[at]);
    return block;
}

QByteArray informationHead(quint16 type)
{
    return QByteArray(2, 0).append(bytesOf(type)).append(2, 0);
}

} // namespace

Board::Board(int number, int channels, const Hardware &hardware) : m_tag("B00000")
{
    m_tag[boardDigitAt] = char('0' + number);
    for (int position = 0; position < channels; ++position)
        m_channels.emplace_back(hardware, quint8(number * 8 + position));
}

Board::Answer Board::receive(QByteArrayView frame)
{
    if (frame.size() < shortestRequest || !frame.startsWith(m_tag) || faults.silent
        || useUp(faults.lostRequests))
        return {};

    const auto command = quint8(frame[commandAt]);
    ++m_heard[command];
    auto first = carryOut(frame);
    if (!first || useUp(faults.lostReplies))
        return {};

    if (useUp(faults.shortReplies))
        first->truncate(20);
    if (useUp(faults.foreignReplies))
        ++(*first)[6 + boardDigitAt];
    Answer answer{{*first}};
    const bool handsOutPoint =
        command == Poll && !loader.isActive() && !(first->at(replyFlagsAt) & statusClass);
    // A board with several channels is of the second generation, which follows each data point with more.
    if ((handsOutPoint && m_channels.size() > 1 && !faults.noSecondReplies)
        || (command == Poll && useUp(faults.bursts)))
        answer.frames.push_back(poll());
    if (useUp(faults.lateReplies))
        answer.delay = faults.delay;
    return answer;
}

void Board::tick()
{
    for (Channel &each : m_channels)
        each.tick();
}

void Board::reset()
{
    loader.enter();
    for (Channel &each : m_channels)
        each.reset();
}

std::optional<QByteArray> Board::carryOut(QByteArrayView frame)
{
    const auto command = quint8(frame[commandAt]);
    const auto address = valueAt<quint16>(frame, addressAt);
    if (command == Reset)
        reset();
    if (loader.isActive()) {
        loader.receive(frame);
        return reply(Loader::replyKind);
    }
    if (command == Poll)
        return quint8(frame[addressAt]) == Poll ? std::optional(poll()) : std::nullopt;
    if ((command & positionMask) >= m_channels.size())
        return std::nullopt;

    Channel &target = m_channels[command & positionMask];
    switch (command & ~positionMask) {
    case WriteBlock:
        return store(target, address, frame);
    case ReadBlock:
        if (!isProtected(frame, commandAt, commandAt + 7, 7))
            return std::nullopt;
        return memoryBlock(target, valueAt<quint16>(frame, dataAt + 2), address,
                           valueAt<quint16>(frame, dataAt));
    case Calibration:
        return calibrate(target, frame);
    case Checksum:
        if (!isProtected(frame, commandAt, commandAt + 9, 9))
            return std::nullopt;
        return reply(Status, bytesOf(checksumBlock(target, address, valueAt<quint16>(frame, dataAt))));
    case Goto:
        moveOn(target, frame);
        break;
    case Start:
        target.start();
        break;
    case Stop:
        frame[safetyMarkAt] == 'S' ? target.stop(Problem, SafetyStop) : target.stop(Suspended, Stopped);
        break;
    case Terminate:
        target.terminate();
        break;
    default: // relays, the notice of a download and the like change nothing that is simulated
        break;
    }
    return reply(Acknowledged);
}

// A waiting data point, or else the status of the next channel in turn.
QByteArray Board::poll()
{
    for (std::size_t tried = 0; tried < m_channels.size(); ++tried) {
        if (const auto point = m_channels[m_nextPoint++ % m_channels.size()].takeDataPoint())
            return reply(Status, bytesOf(*point));
    }
    records::chInfoType status = m_channels[m_nextStatus++ % m_channels.size()].status();
    status.RF1 |= statusClass;
    constexpr int stepsOfAllAt = 16;
    for (std::size_t position = 0; position < m_channels.size(); ++position)
        status.aux_data.AsBytes[stepsOfAllAt + position] = m_channels[position].status().Step;
    return reply(Status, bytesOf(status));
}

QByteArray Board::store(Channel &channel, int address, QByteArrayView frame)
{
    QByteArray block = frame.sliced(dataAt).toByteArray().left(valueAt<quint16>(frame, lengthAt));
    if (useUp(faults.lostBlocks) || block.isEmpty())
        return reply(Acknowledged);
    if (useUp(faults.corruptedBlocks)) {
        // The first byte that means something, so that the damage shows.
        const auto used = std::ranges::find_if(block, [](char byte) { return byte != 0; });
        *(used == block.end() ? block.begin() : used) ^= 0x10;
    }
    channel.write(address, block);
    return reply(Acknowledged);
}

QByteArray Board::calibrate(Channel &channel, QByteArrayView frame)
{
    const auto message = valueAt<records::MdlParam>(frame, dataAt);
    if (message.cal.MessageType == ReadMemory)
        return memoryBlock(channel, message.cal.SourceSegment, valueAt<quint16>(frame, addressAt),
                           message.cal.TransferCount);
    if (message.cal.MessageType != SendBack) {
        channel.setCalibration(message);
        return reply(Acknowledged);
    }

    // The block, the ratio in use, and the range that selects it.
    const QByteArrayView block = bytesOf(channel.calibration());
    const int selector = channel.status().MRBstate & 3;
    constexpr int firstRatio = offsetof(records::MdlParam, cal.Ratio_Int);
    return reply(Information, informationHead(0)
                                  .append(block)
                                  .append(block.sliced(firstRatio + 4 * selector, 4))
                                  .append(char(selector))
                                  .leftJustified(157, 0));
}

QByteArray Board::memoryBlock(const Channel &channel, quint16 segment, quint16 address, quint16 count) const
{
    count = std::min(count, longestBlock);
    QByteArray data = informationHead(memoryBlockType);
    for (const quint16 echo : {segment, address, count})
        data.append(bytesOf(echo));
    return reply(Information, data.append(channel.read(address, count)).leftJustified(12 + longestBlock, 0));
}

QByteArray Board::reply(quint8 kind, QByteArrayView data) const
{
    return QByteArray("RETSAM")
        .append(m_tag)
        .append('\0')
        .append(char(kind))
        .append(data)
        .leftJustified(shortestReply, 0);
}

} // namespace simulator
