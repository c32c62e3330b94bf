#include "engine/link/smartbattery/requests.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/firmware/download.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/wire/requests.h"
#include "engine/link/wire/transport.h"
#include "platform/texts/text.h"

#include <map>
#include <ranges>

namespace engine::link {
namespace {

using platform::bytesOf;
using records::TSMBPosSettings;

enum Command : quint8 { DataBlock = 7, RegisterWrite = 8, ScanList = 10, Enable = 11, ModuleCommand = 18 };

constexpr int enablePlace = 440;
constexpr int scanListPlace = 460;
constexpr int shortPauseMs = 10;
constexpr int longPauseMs = 100;
constexpr int mostRepetitions = 3; // or whoever waits for a silent board would wait for ever
constexpr int headerSize = 17;     // what a frame's Len leaves out of its MsgLen
constexpr qsizetype longestDataBlock = 60;

// The frames that are still to go to a board.
struct Queue {
    struct Entry {
        MsgType frame;
        int pauseMs;         // behind it
        int repetitions = 0; // that are left if the board doesn't answer
    };
    std::deque<Entry> entries;
    qint64 quietUntilMs = 0;
};

constinit UnitOf<std::map<int, Queue>> queues; // by smart-battery board

MsgType configFrame(int smbBoard, Command command, QByteArrayView parameters)
{
    MsgType message = boardRequest(boardNumberOfSmb(smbBoard), command);
    platform::setField(message.NormMsg.ProgBrd.SourceMAC, u"SBCNFG");
    setLengths(message, parametersOffset - sizeof message.NormMsg.MsgLen + parameters.size(), headerSize);
    putBytes(message, parametersOffset, parameters);
    return message;
}

Queue::Entry enabling(int smbBoard, bool on, int pauseMs = longPauseMs)
{
    MsgType message = configFrame(smbBoard, Enable, bytesOf(on));
    message.NormMsg.ProgBrd.Len = 0;
    // Without its scanning, tests would soon be stopped.
    return {message, pauseMs, on ? mostRepetitions : 0};
}

Queue::Entry scanList(int smbBoard, int position, const TSMBPosSettings &setup, int pauseMs)
{
    constexpr qsizetype optionsOffset = 16, optionsSize = 28, gapSize = 4, fieldSize = 8;
    const bool isInUse = SmbPositionInUse(smbBoard, position);
    QByteArray list = bytesOf(quint16(position * records::smbRawBytesPerPosition)).toByteArray();
    list.append(char(setup.bus_type))
        .append(char(isInUse ? setup.num_of_fields : 0))
        .append(char(setup.dev_addrs));
    if (smbGeneration(smbBoard) > 1)
        list.append(bytesOf(setup).sliced(optionsOffset, optionsSize));
    else
        list.append(gapSize, 0);
    for (records::TSMBField field : fieldsOf(setup).first(isInUse ? fieldsOf(setup).size() : 0)) {
        if (field.DataType == smbExchangedWordType)
            field.DataType = smbWordType;
        list.append(bytesOf(field).first(fieldSize));
    }
    return {configFrame(smbBoard, ScanList, list), pauseMs, mostRepetitions};
}

MsgType moduleFrame(int smbBoard, int position, quint8 code)
{
    MsgType message = boardRequest(boardNumberOfSmb(smbBoard), ModuleCommand);
    put<std::array<quint8, 3>>(message, parametersOffset, {0, quint8(position), code});
    return message;
}

// The queue of a board that is being set up waits for the end of that, which can take long.
void sendDue(int smbBoard, Queue &queue)
{
    if (queue.entries.empty() || base::PerfCounterMs() < queue.quietUntilMs
        || hearsOnlyItsSetUp(boardNumberOfSmb(smbBoard)))
        return;
    Queue::Entry entry = queue.entries.front();
    queue.entries.pop_front();
    const bool isLost = !wasAnswered(SendBoardMessage(entry.frame));
    if (isLost && entry.repetitions-- > 0 && BoardLinkState(boardNumberOfSmb(smbBoard)) != 0)
        queue.entries.push_front(entry);
    queue.quietUntilMs = base::PerfCounterMs() + entry.pauseMs;
}

// A board that missed that its scanning goes on, or that a killed program left in a pause, answers but brings
// no position any more.
bool hasStoppedScanning(int smbBoard)
{
    constexpr quint32 longestPauseMs = 30'000;
    const quint32 lastReply = base::arrays().smbStatus[smbBoard].TimeOut;
    const auto isWanted = [&](int position) {
        return !fieldsOf(smbSetupOf(smbBoard, position)).empty() && SmbPositionInUse(smbBoard, position);
    };
    return lastReply != 0 && GetTickDiff(lastReply, platform::tick32()) > longestPauseMs
           && smbGeneration(smbBoard) != 0 && !hasQueuedSmbRequests(smbBoard)
           && BoardLinkState(boardNumberOfSmb(smbBoard)) == LinkRecord::healthy
           && std::ranges::any_of(std::views::iota(0, records::smbPositionsPerBoard), isWanted);
}

void enqueue(int smbBoard, std::initializer_list<Queue::Entry> entries)
{
    Queue &queue = (*queues)[smbBoard];
    queue.entries.insert(queue.entries.end(), entries);
    sendDue(smbBoard, queue);
}

// Sends the frame behind whatever is queued for the board, so that it gets its frames in the order in which
// they were meant.
void sendAndWait(int smbBoard, const Queue::Entry &entry)
{
    enqueue(smbBoard, {entry});
    while (hasQueuedSmbRequests(smbBoard) && !hearsOnlyItsSetUp(boardNumberOfSmb(smbBoard))) {
        platform::sleepMs(1);
        sendDue(smbBoard, (*queues)[smbBoard]);
    }
}

void sendData(int smbBoard, Command command, std::array<quint8, 7> head, QByteArrayView data)
{
    if (smbGeneration(smbBoard) == 3)
        sendAndWait(smbBoard,
                    {configFrame(smbBoard, command, bytesOf(head).toByteArray().append(data)), shortPauseMs});
}

} // namespace

Unit &smbRequestsUnit()
{
    return queues;
}

void SendSmbBoardEnable(int smbBoard, bool on)
{
    base::guarded(enablePlace, [&] { sendAndWait(smbBoard, enabling(smbBoard, on, 0)); });
}

void SendSmbScanList(int smbBoard, int position)
{
    base::guarded(scanListPlace, [&] {
        if (smbGeneration(smbBoard) != 0)
            sendAndWait(smbBoard, scanList(smbBoard, position, smbSetupOf(smbBoard, position), shortPauseMs));
    });
}

void ReloadSmbBoardScanLists(int board)
{
    base::guarded(scanListPlace, [smbBoard = smbIndexOf(board)] {
        enqueue(smbBoard, {enabling(smbBoard, false)});
        for (int position = 0; position < records::smbPositionsPerBoard; ++position)
            enqueue(smbBoard,
                    {scanList(smbBoard, position, smbSetupOf(smbBoard, position),
                              position + 1 < records::smbPositionsPerBoard ? shortPauseMs
                                                                           : shortPauseMs + longPauseMs)});
        enqueue(smbBoard, {enabling(smbBoard, true)});
    });
}

void SendSmbWrite(const SmbWrite &write)
{
    if (write.startRegister > write.endRegister)
        return;
    const int count =
        write.startRegister < write.endRegister ? write.endRegister - write.startRegister + 1 : write.count;
    sendData(write.smbBoard, RegisterWrite,
             {quint8(write.position), write.busAddress, write.startRegister, write.endRegister, quint8(count),
              write.busType, write.checksum},
             write.data.leftJustified(count, 0, true));
}

void SendSmbDataBlock(int smbBoard, int position, quint8 smbAddress, QByteArrayView data)
{
    const QByteArrayView block = data.first(std::min(data.size(), longestDataBlock));
    sendData(smbBoard, DataBlock, {quint8(position), smbAddress, quint8(block.size())}, block);
}

void queueScanList(int smbBoard, int position, const TSMBPosSettings &setup)
{
    enqueue(smbBoard, {scanList(smbBoard, position, setup, shortPauseMs + longPauseMs)});
}

void queueScanRestart(int smbBoard, int position, const TSMBPosSettings &setup)
{
    enqueue(smbBoard, {enabling(smbBoard, false)});
    queueScanList(smbBoard, position, setup);
    enqueue(smbBoard, {enabling(smbBoard, true)});
}

void queueModuleCommand(int smbBoard, int position, quint8 code)
{
    enqueue(smbBoard, {{moduleFrame(smbBoard, position, code), 0}});
}

void sendDueSmbRequests()
{
    for (auto &[smbBoard, queue] : *queues)
        sendDue(smbBoard, queue);
    for (int smbBoard = 0; smbBoard < base::arrays().smbStatus.count(); ++smbBoard) {
        if (hasStoppedScanning(smbBoard)) {
            base::arrays().smbStatus[smbBoard].TimeOut = platform::tick32();
            ReloadSmbBoardScanLists(boardNumberOfSmb(smbBoard));
        }
    }
}

bool hasQueuedSmbRequests(int smbBoard)
{
    const auto found = queues->find(smbBoard);
    return found != queues->end()
           && (!found->second.entries.empty() || base::PerfCounterMs() < found->second.quietUntilMs);
}

} // namespace engine::link
