#include "engine/devices/smb4/smb4link.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/smartbattery/smb4fields.h"

namespace engine::devices::smb4 {
namespace {

using Times = TSMB4PosStatus::Times;

// What `use` makes of the position; an empty value where there is none.
template<typename Use>
auto withPosition(int board, int position, Use use)
{
    using Value = std::invoke_result_t<Use, TSMB4PosStatus &>;
    TSMB4PosStatus *status = positionStatus({board, position});
    return status ? std::invoke(use, *status) : Value{};
}

bool queue(int board, TSMB4CMD command)
{
    return serverBoard(board) && linkState().transport
           && serverBoard(board)->QueueServerCmd(std::move(command));
}

bool queueAndEnter(int board, int position, TSMB4CMD command, PositionState state)
{
    return withPosition(board, position, [&](TSMB4PosStatus &status) {
        status.SetState(state);
        return queue(board, std::move(command));
    });
}

qint64 ageOf(int board, int position, qint64 Times::*time)
{
    const qint64 then = withPosition(board, position, &TSMB4PosStatus::times).*time;
    return base::PerfCounterUs() - then;
}

template<typename Value>
std::optional<Value> readField(Place place, int device, int reg,
                               Value (*read)(const TSMB4Setup &, int, const TSMB4ScanData &))
{
    const TSMB4Setup &list = setupOf(place).SMB4Setup;
    const std::optional<int> field = findField(list.Settings, device, reg);
    if (!field)
        return std::nullopt;
    const PosStatus status = GetPosStatus(place.board, place.position);
    if (status.fields[*field] != ValidField)
        return std::nullopt;
    return read(list, *field, status.scan);
}

} // namespace

bool StartScanning(int board, int position)
{
    return queueAndEnter(board, position, {quint16(position), MessageType::StartScan},
                         PositionState::ScanStartSent);
}

bool StopScanning(int board, int position)
{
    return queueAndEnter(board, position, {quint16(position), MessageType::StopScan},
                         PositionState::ScanStopped);
}

bool SendScanList(int board, int position, const TSMB4PosSettings &list)
{
    if (!exists({board, position}))
        return false;
    queue(board, {quint16(position), MessageType::StopScan});
    return queue(board, scanListCommand(position, list));
}

bool ReadHeader(int board, int position)
{
    return withPosition(board, position, &TSMB4PosStatus::GetState) == PositionState::Scanning
           && queueAndEnter(board, position,
                            scanListCommand(position, setupOf({board, position}).SMB4HeaderSetup.Settings),
                            PositionState::HeaderListSent);
}

bool ReadGeneric(int board, int position, const TSMB4ReadWriteParams &read)
{
    return withPosition(board, position, [&](TSMB4PosStatus &status) {
        status.ResetReadStatus(RequestStatus::Queued, 0);
        const bool queued = queue(board, readCommand(position, read));
        if (!queued)
            status.ResetReadStatus(RequestStatus::QueueFull, 0);
        return queued;
    });
}

bool ResendReadGenericData(int board, int position)
{
    return exists({board, position}) && queue(board, {quint16(position), MessageType::ResendRead});
}

bool WriteGeneric(int board, int position, const TSMB4ReadWriteParams &write)
{
    return withPosition(board, position, [&](TSMB4PosStatus &status) {
        status.ResetWriteStatus(RequestStatus::Queued, 0);
        return write.NumOfBytes <= write.Data.size() && queue(board, writeCommand(position, write));
    });
}

bool GetCtrlData(int board)
{
    return queue(board, {.CMD = MessageType::ControlData});
}

bool ResetServerHard(int board)
{
    return queue(board, {.CMD = MessageType::HardReset});
}

bool ResetServerSoft(int board)
{
    return queue(board, {.CMD = MessageType::SoftReset});
}

bool ReadReplyGeneric(int board, int position, TSMB4ReadData &reply)
{
    reply = {};
    if (withPosition(board, position, [&](TSMB4PosStatus &status) { return status.GetReadData(reply); }))
        ResendReadGenericData(board, position);
    return reply.Status == RequestStatus::Done && reply.ReplyTime_us >= reply.RequestTime_us;
}

bool GetWriteStatGeneric(int board, int position, TSMB4WriteStat &state)
{
    state = withPosition(board, position, &TSMB4PosStatus::GetWriteStat);
    return state.Status == RequestStatus::Done && state.ReceiptTime_us >= state.SentTime_us;
}

bool ChanHasNewSMB4Data(int channel)
{
    const std::optional<Place> place = placeOfChannel(channel);
    return place && withPosition(place->board, place->position, &TSMB4PosStatus::hasNewReadData);
}

PosStatus GetPosStatus(int board, int position)
{
    return withPosition(board, position, [](const TSMB4PosStatus &status) { return status.GetScanData(); });
}

TSMB4ScanData GetPosHdrStatus(int board, int position)
{
    return withPosition(board, position, &TSMB4PosStatus::GetHdrScanData);
}

TClientDataStat GetClientDataStat(int board, int position)
{
    return GetPosStatus(board, position).fields;
}

TClientDataStat GetHeaderClientDataStat(int board, int position)
{
    return withPosition(board, position, &TSMB4PosStatus::GetHdrClientDataStat);
}

QString GetStateString(int board, int position)
{
    return stateText(withPosition(board, position, &TSMB4PosStatus::GetState));
}

std::optional<TSMB4ScanData> NewDataSinceLastFileWrite(int board, int position, bool IsDP)
{
    return withPosition(board, position, [&](TSMB4PosStatus &status) { return status.TakeNewData(IsDP); });
}

qint64 GetTimeSinceLastData_us(int board, int position)
{
    return ageOf(board, position, &Times::LastData_us);
}

qint64 GetTimeSinceLastReadAllData_us(int board, int position)
{
    return ageOf(board, position, &Times::LastReadAllData_us);
}

qint64 GetTimeSinceLastHdrData_us(int board, int position)
{
    return ageOf(board, position, &Times::LastHdrData_us);
}

std::optional<quint16> GetSMB4WordVal(int board, int position, int device, int reg)
{
    return readField({board, position}, device, reg, fieldWord);
}

double GetSMB4ValChanAddr(int board, int position, int device, int reg)
{
    return readField({board, position}, device, reg, fieldValue).value_or(0);
}

double GetSMB4Value(int board, int position, int field, const TSMB4ScanData &scan)
{
    const TSMB4Setup &list = setupOf({board, position}).SMB4Setup;
    return field >= 0 && field < records::fieldCount(list.Settings) ? fieldValue(list, field, scan) : 0;
}

Result<void> AddToSMB4DebugLog(int channel, int board, int position, const QString &text)
{
    const QString line = platform::formatDateTime(u"yyyy-MM-dd hh:mm:ss.zzz", platform::now())
                         + QString(": Chan %1 %2/%3:\t").arg(channel + 1).arg(board).arg(position) + text;
    return platform::appendToFile(
        base::systemFile(QString("TvkUserFunctions\\Log\\SMB4DebugLog_%1.txt").arg(channel + 1)),
        platform::encodeLines({line}));
}

} // namespace engine::devices::smb4
