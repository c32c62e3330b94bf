#include "engine/exec/expressions/smbwritequeue.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/smartbattery/requests.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/system.h"

#include <QTimer>

#include <deque>

namespace engine::exec {
namespace {

using base::shared;

constexpr int slotCount = 25; // one always stays free
constexpr int tickMs = 10, delayUnitMs = 10, slowTickMs = 500;
constexpr int slowTickEvent = 204, timerPlace = 395, timerSlot = 84;

struct TSMBGenericWriteBuffer {
    std::deque<TSMBWriteRequest> pending;
    qint64 LastSentTime = 0;
};

struct Queues {
    Queues()
    {
        SMBWriteTimer.setTimerType(Qt::PreciseTimer);
        SMBWriteTimer.callOnTimeout([] { base::guarded(timerPlace, SMBWriteTimerTimer); });
    }

    base::Array<TSMBGenericWriteBuffer> SMBGenericWriteBuffer; // empty without third-generation boards
    QTimer SMBWriteTimer;
};

constinit UnitOf<Queues> queues;

qint64 nowMs()
{
    return qint64(base::GetTickCount64ms());
}

SmbWriteAnswer handToSmb4Link(const records::VBPositionData &position, const TSMBWriteRequest &request)
{
    constexpr quint8 plainTransfer = 1;
    if (position.SMBbrd == 0)
        return SmbWriteAnswer::NoRoom;
    const neighbours::TSMB4ReadWriteParams write = {
        request.Device,     request.FirstRegister, request.LastRegister,
        request.NumOfBytes, request.BusType,       request.CheckSum,
        plainTransfer,      request.Delay,         std::to_array(request.Data)};
    return neighbours::batteries().WriteGeneric(position.SMBbrd - 1, position.SMBpos, write)
               ? SmbWriteAnswer::Accepted
               : SmbWriteAnswer::Refused;
}

// `board` counts from 1.
void sendMostOverdue(int board, qint64 now)
{
    auto &buffers = queues->SMBGenericWriteBuffer;
    std::optional<int> chosen;
    qint64 longest = -1;
    for (int channel = 0; channel < buffers.count(); ++channel) {
        TSMBGenericWriteBuffer &buffer = buffers[channel];
        if (shared().positions[channel].Stat != records::ChannelState::Active)
            buffer.pending.clear();
        if (buffer.pending.empty() || shared().positions[channel].SMBbrd != board)
            continue;
        const qint64 lateness = now - buffer.LastSentTime - delayUnitMs * buffer.pending.front().Delay;
        if (lateness > longest) {
            longest = lateness;
            chosen = channel;
        }
    }
    if (!chosen)
        return;
    TSMBGenericWriteBuffer &buffer = buffers[*chosen];
    const TSMBWriteRequest request = buffer.pending.front();
    buffer.pending.pop_front();
    buffer.LastSentTime = now;
    sendSmbWriteNow(*chosen, request);
}

bool hasPendingWrites(int boards)
{
    for (int channel = 0; channel < queues->SMBGenericWriteBuffer.count(); ++channel) {
        const int board = shared().positions[channel].SMBbrd;
        if (board >= 1 && board <= boards && !queues->SMBGenericWriteBuffer[channel].pending.empty())
            return true;
    }
    return false;
}

} // namespace

Unit &smbWriteQueueUnit()
{
    return queues;
}

void initSmbWriteQueues()
{
    const int count = base::settings().SMB3_Boards != 0 ? base::channelCount() : 0;
    queues->SMBGenericWriteBuffer.assign(std::size_t(count), {.LastSentTime = nowMs()});
}

SmbWriteAnswer QueueSmbWrite(int channel, const TSMBWriteRequest &request)
{
    if (base::settings().SMB4_Boards != 0)
        return handToSmb4Link(shared().positions[channel], request);
    if (queues->SMBGenericWriteBuffer.empty())
        return SmbWriteAnswer::NoRoom;
    if (!queues->SMBWriteTimer.isActive())
        queues->SMBWriteTimer.start(tickMs);
    auto &pending = queues->SMBGenericWriteBuffer[channel].pending;
    if (pending.size() == slotCount - 1)
        return SmbWriteAnswer::NoRoom;
    pending.push_back(request);
    return SmbWriteAnswer::Accepted;
}

void sendSmbWriteNow(int channel, const TSMBWriteRequest &request)
{
    const records::VBPositionData &position = shared().positions[channel];
    link::SendSmbWrite({.smbBoard = position.SMBbrd - 1,
                        .position = position.SMBpos,
                        .busAddress = request.Device,
                        .startRegister = request.FirstRegister,
                        .endRegister = request.LastRegister,
                        .count = request.NumOfBytes,
                        .busType = request.BusType,
                        .checksum = request.CheckSum,
                        .data = QByteArrayView(request.Data, sizeof request.Data).toByteArray()});
}

void SMBWriteTimerTimer()
{
    const base::ProfileBracket profile(timerSlot);
    const records::TSystemRecord &settings = base::settings();
    const int boards = settings.Smart_Battery_Boards + settings.SMB2_Boards + settings.SMB3_Boards;
    const qint64 now = nowMs();
    for (int board = 1; board <= boards; ++board)
        sendMostOverdue(board, now);
    if (!hasPendingWrites(boards))
        queues->SMBWriteTimer.stop();
    if (const qint64 elapsed = nowMs() - now; elapsed > slowTickMs)
        base::ReportSysEvent({.SysEventID = slowTickEvent, .P1 = qint32(elapsed)});
}

SmbWriteLoad SMBWriteBufferLoad(int channel)
{
    const auto &buffers = queues->SMBGenericWriteBuffer;
    return {buffers.empty() ? 0 : int(buffers[channel].pending.size()), slotCount};
}

} // namespace engine::exec
