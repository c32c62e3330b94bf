/*
 * Carries out the PC's commands on the channels of one controller board and answers its polls. A
 * command frame is first resolved to a channel position and a command base, then handed to that
 * channel or to a memory, area or calibration helper. Polls give out the channels' waiting data
 * first and their statuses otherwise, both in rotation. The system type decides how frames are
 * laid out, how many positions a board has and which commands mean anything. Faults that a test
 * sets are applied on the way, mostly behind a normal acknowledgement.
 */
#include "simulator/board/board.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using platform::bytesOf;
using platform::valueAt;

// A request, counted from its first tag byte
constexpr int addressAt = parametersAt;
constexpr int dataAt = 17;
constexpr int safetyMarkAt = 32;
constexpr int widePositionAt = 30;
constexpr int setValueAt = 16, rangeAt = 46; // of a maintenance command
constexpr int outputsAt = 22;

// Channel commands: the base plus the channel's position
enum Command : quint8 {
    WriteBlock = 0,
    Configure = 8, // with the outputs, of a wide board
    Goto = 16,
    Start = 24,
    Stop = 32,
    Maintenance = 40,
    ReadBlock = 48,
    Terminate = 64,
    AreaBlock = 72,
    Calibration = 112,
    Checksum = 128,
    SelectForCalibration = 136,
    ExtendedWrite = 255, // without a position
};
constexpr quint8 positionMask = 7;

constexpr int firstSegment = 16384;
constexpr int type1SegmentStep = 64;
constexpr int type1CalibrationAddress = 1008;
constexpr quint16 memoryBlockType = 6;
constexpr quint16 longestBlock = 506;

enum CalibrationMessage : quint8 { Load = 0, SendBack = 1, ReadMemory = 3 };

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
    // The guarded form is known by its six bytes from the command on being followed by their
    // inverted copy.
    const bool guarded = isProtected(frame, commandAt, commandAt + 6, 6);
    const int first = guarded ? 2 : 0;
    // The plain form has no kind, so its bytes decide: a mark in byte 11 asks for a report, a
    // target step in byte 1 makes a jump, and neither means the next step. Its from, to and code
    // are bytes 0 to 2; in the guarded form they follow two bytes later.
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
    // Only the first byte of each 160 counts: three levels take the bytes at 0, 160 and 320 from
    // the address. The limit of stepCount bounds the read whatever the frame asks for.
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

int positionsPerBoard(int systemType)
{
    return systemType == 1 || systemType == 2 ? 256 : systemType == 3 ? 32 : 8;
}

Board::Board(int number, int channels, const Hardware &hardware)
    : Device(number), m_systemType(hardware.systemType)
{
    // The key is cut to eight bits. Position 2 of board 3 gets 26 on a board of eight, while
    // position 5 of board 1 gets 5 on a board of 256; channelReply supplies the upper byte.
    for (int position = 0; position < channels; ++position)
        m_channels.emplace_back(hardware, quint8(number * positionsPerBoard(m_systemType) + position));
}

void Board::tick()
{
    for (Channel &each : m_channels)
        each.tick();
    if (watch)
        watch();
}

void Board::reset()
{
    outputs = 0;
    loader.enter(m_systemType == 7 ? Loader::Image::FromProcessorBoard : Loader::Image::FromTester);
    for (Channel &each : m_channels)
        each.reset();
}

void Board::readSteadily()
{
    for (Channel &each : m_channels)
        each.flutters = false;
}

std::size_t Board::positionIn(QByteArrayView frame) const
{
    // On a board of eight the low three bits of the command are the position: 21 is Goto, 16, for
    // position 5.
    const auto code = quint8(frame[commandAt]);
    if (!isWide())
        return code & positionMask;
    // A memory read names its channel by segment: 16384 + 192 is position 3. A segment below the
    // first wraps to a huge number, which carryOut then turns down as no channel of this board.
    if (const auto cal = valueAt<records::MdlParam>(frame, dataAt).cal;
        code == Calibration && cal.MessageType == ReadMemory)
        return std::size_t(cal.SourceSegment - firstSegment) / type1SegmentStep;
    return quint8(frame[code == WriteBlock || code == Calibration ? parametersAt : widePositionAt]);
}

Device::Frames Board::carryOut(QByteArrayView frame)
{
    const auto code = quint8(frame[commandAt]);
    // This must come before the position is taken out, as on a board of eight the mask would read
    // 255 as base 248 and position 7. The PC gets no answer to it.
    if (code == ExtendedWrite) {
        storeExtended(frame);
        return {};
    }
    // A position without a channel gets silence rather than a refusal, and so does a command whose
    // inverted copy doesn't match.
    const std::size_t position = positionIn(frame);
    const auto answer = position < m_channels.size()
                            ? command(m_channels[position], isWide() ? code : code & ~positionMask, frame)
                            : std::nullopt;
    if (watch)
        watch();
    return answer ? Frames{*answer} : Frames{};
}

std::optional<QByteArray> Board::command(Channel &target, int base, QByteArrayView frame)
{
    const auto address = valueAt<quint16>(frame, addressAt);
    switch (base) {
    case WriteBlock:
        // A wide board has the position in front of the address, so address and data begin one
        // byte later.
        return store(target, frame.sliced(addressAt + isWide()), valueAt<quint16>(frame, lengthAt));
    case ReadBlock:
        if (m_systemType != 0) // there it carries a calibration table
            break;
        // Without a matching copy of its first seven bytes the read goes unanswered.
        if (!isProtected(frame, commandAt, commandAt + 7, 7))
            return std::nullopt;
        return memoryBlock(target, valueAt<quint16>(frame, dataAt + 2), address,
                           valueAt<quint16>(frame, dataAt));
    case AreaBlock:
        return accessArea(target, frame);
    case Calibration:
        return calibrate(target, frame);
    case Checksum:
        if (!isProtected(frame, commandAt, commandAt + 9, 9))
            return std::nullopt;
        return reply(Status, bytesOf(checksumBlock(target, address, valueAt<quint16>(frame, dataAt))));
    case Configure:
        if (isWide() && frame[outputsAt - 1] == 1) // otherwise it tells of other devices
            outputs = quint8(frame[outputsAt]);
        break;
    case Goto:
        moveOn(target, frame);
        break;
    case Start:
        // A lost start is still acknowledged, so the PC can tell only from the status that the
        // channel didn't run.
        if (!useUp(faults.lostStarts))
            target.start();
        break;
    case Stop:
        if (frame[safetyMarkAt] == 'S' && m_systemType != 3) // which reports both alike
            target.stop(Problem, SafetyStop);
        else
            target.stop(Suspended, Stopped);
        break;
    case Maintenance:
        target.maintain(quint8(frame[parametersAt]), valueAt<quint32>(frame, setValueAt),
                        valueAt<quint8>(frame, rangeAt));
        break;
    case Terminate:
        target.terminate();
        break;
    case SelectForCalibration:
        selectForCalibration(quint8(frame[parametersAt]), frame[parametersAt + 1] != 0);
        break;
    default: // relays, the notice of a download and the like change nothing that is simulated
        break;
    }
    return reply(Acknowledged);
}

// From then on the board reports only that one.
void Board::selectForCalibration(std::size_t position, bool isSelected)
{
    // An empty selection equals no position, so deselecting, or selecting a channel that isn't
    // there, takes the shunt off every channel and lets the statuses rotate again.
    m_selected = isSelected && position < m_channels.size() ? std::optional(position) : std::nullopt;
    for (std::size_t each = 0; each < m_channels.size(); ++each)
        m_channels[each].shuntOhms = m_selected == each ? calibrationOhms : 0;
}

// Waiting data, or else the status of the next channel in turn.
Device::Frames Board::poll()
{
    const std::optional<QByteArray> data = nextData();
    if (!data)
        return {nextStatus()};
    // A board with several channels is of the second generation, which follows each data point with more.
    if (m_systemType != 0 || m_channels.size() == 1 || faults.noSecondReplies)
        return {*data};
    // The second frame is more data if there is some, otherwise a status, so a poll that finds
    // data still lets the PC see how a channel stands.
    const std::optional<QByteArray> second = nextData();
    return {*data, second ? *second : nextStatus()};
}

std::optional<QByteArray> Board::nextData()
{
    // The search goes on behind the channel that was served last, so a channel with much data
    // can't hold up the others. A full round without data ends where it began.
    for (std::size_t tried = 0; tried < m_channels.size(); ++tried) {
        const std::size_t position = m_nextPoint++ % m_channels.size();
        // Blocks go before the point, as the channel gives out only those recorded earlier than
        // its first waiting point.
        if (const auto block = m_channels[position].takeHighSpeedBlock())
            return reply(HighSpeed, bytesOf(*block));
        if (const auto point = m_channels[position].takeDataPoint())
            return channelReply(position, *point);
    }
    return std::nullopt;
}

QByteArray Board::nextStatus()
{
    constexpr int stepsOfAllAt = 16;
    const std::size_t position = m_selected ? *m_selected : m_nextStatus++ % m_channels.size();
    records::chInfoType status = m_channels[position].status();
    status.RF1 |= statusClass;
    // A set bit means that all is well: 3 with the interlock closed and no smoke, 2 with smoke, 1
    // with the interlock open.
    if (hasAlarmInputs && position == 0)
        status.cycle |= (!interlockOpen << 1 | !smoke) << 24;
    // On system type 0 any channel's status also carries the present steps of all channels, one
    // byte for each.
    for (std::size_t each = 0; m_systemType == 0 && each < m_channels.size(); ++each)
        status.aux_data.AsBytes[stepsOfAllAt + each] = m_channels[each].status().Step;
    return channelReply(position, status);
}

QByteArray Board::channelReply(std::size_t position, records::chInfoType block) const
{
    constexpr quint8 powerFailBit = 0x20;
    block.RF1 |= supplyFails ? powerFailBit : 0;
    // Channel 5 of board 1 with 256 positions is number 261, so the high byte is 1 beside the key
    // 5.
    block.HiChByte = quint8((number() * positionsPerBoard(m_systemType) + position) >> 8);
    return reply(isWide() ? WideStatus : Status, bytesOf(block));
}

void Board::storeExtended(QByteArrayView frame)
{
    constexpr int copyAt = 18, fieldsAt = 24, blockLengthAt = 25, positionAt = 27, blockAddressAt = 28;
    const auto position = quint8(frame[positionAt]);
    // The six guarded bytes hold the length, position and address, so a damaged header can't write
    // to the wrong place. The data itself isn't checked.
    if (isProtected(frame, fieldsAt, copyAt, fieldsAt - copyAt) && position < m_channels.size())
        store(m_channels[position], frame.sliced(blockAddressAt), valueAt<quint16>(frame, blockLengthAt));
}

QByteArray Board::store(Channel &channel, QByteArrayView addressAndData, int length)
{
    const auto address = valueAt<quint16>(addressAndData);
    // The copy ends with the frame if the length promises more bytes than came.
    QByteArray block = addressAndData.toByteArray().mid(sizeof address, length);
    if (useUp(faults.lostBlocks) || block.isEmpty())
        return reply(Acknowledged);
    // The PC gets the usual acknowledgement and can find the damage only by reading the block
    // back. A first used byte of 0x21 is stored as 0x31; in a block of zeros the first byte
    // becomes 0x10.
    if (useUp(faults.corruptedBlocks)) {
        // The first byte that means something, so that the damage shows.
        const auto used = std::ranges::find_if(block, [](char byte) { return byte != 0; });
        *(used == block.end() ? block.begin() : used) ^= 0x10;
    }
    channel.write(address, block);
    return reply(Acknowledged);
}

QByteArray Board::accessArea(Channel &channel, QByteArrayView frame) const
{
    constexpr int operationAt = 15, areaAt = 16, blockAddressAt = 18, blockLengthAt = 20, blockAt = 22;
    constexpr char readOperation = 1;
    QByteArray &area = channel.area(valueAt<quint16>(frame, areaAt));
    const auto address = valueAt<quint16>(frame, blockAddressAt);
    // An area has 65536 bytes, so 20 bytes from address 65530 are cut to 6, for reading and
    // writing alike.
    const qsizetype length =
        std::min<qsizetype>(valueAt<quint16>(frame, blockLengthAt), area.size() - address);
    if (frame[operationAt] == readOperation)
        return reply(Information,
                     informationHead(memoryBlockType).append(2, 0).append(area.mid(address, length)));
    // The frame may be shorter than its length field says, so the copy also stops at its end.
    std::copy_n(frame.begin() + blockAt, std::min(length, frame.size() - blockAt), area.begin() + address);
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
        // Type 1 also keeps 16 bytes of the calibration in its memory, where a later read finds
        // them.
        if (m_systemType == 1)
            channel.write(type1CalibrationAddress,
                          bytesOf(message.cal).sliced(offsetof(records::MCalsParam, icOffset), 16));
        return reply(Acknowledged);
    }

    // The block, the ratio in use, and the range that selects it.
    const QByteArrayView block = bytesOf(channel.calibration());
    // The low two bits of MRBstate are the range, and each ratio has four bytes, so range 2 takes
    // those 8 bytes behind the first.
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
    // The answer has a fixed length of 518 bytes: 12 of head and up to 506 of data, padded with
    // zeros. Type 1 leaves out the six bytes that repeat the request, yet its answer is as long.
    count = std::min(count, longestBlock);
    QByteArray data = informationHead(memoryBlockType);
    if (m_systemType != 1)
        data.append(bytesOf(std::array{segment, address, count}));
    return reply(Information, data.append(channel.read(address, count)).leftJustified(12 + longestBlock, 0));
}

} // namespace simulator
