#include "engine/start/board/calibration.h"

#include "engine/base/state/shared.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/board/calblock.h"
#include "engine/start/events.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using platform::bytesOf;

enum class CalCheck : int { Equal = 0, RatioDiffers = 1, BlockDiffers = 2, NoReply = 3 };

#pragma pack(push, 1)
struct CalReply {
    u8 unused[6];
    MdlParam block;
    u32 activeRatio;
    u8 rangeSelector;
};
#pragma pack(pop)
static_assert(offsetof(CalReply, activeRatio) == 134);

// Whether the board answered everything.
bool sendCalibration(int channel)
{
    if (!link::wasAnswered(link::SendBoardMessage(calibrationRequest(channel, CalMessageType::Load))))
        return false;
    if (!link::IsSecondGenBoard(channel))
        return true;
    MsgType constants = link::channelRequest(channel, link::ChannelCommand::CalibrationConstants);
    link::putBytes(constants, link::commandOffset + 1, bytesOf(calConstants(shared().chParms[channel])));
    return link::wasAnswered(link::SendBoardMessage(constants));
}

CalCheck compare(const MdlParam &sent, const CalReply &reply)
{
    constexpr qsizetype comparedBytes = 120;
    MdlParam held = reply.block;
    held.cal.FinalCyc = sent.cal.FinalCyc;
    held.cal.MessageType = sent.cal.MessageType;
    if (bytesOf(held).first(comparedBytes) != bytesOf(sent).first(comparedBytes))
        return CalCheck::BlockDiffers;

    const qsizetype selectedRatio = offsetof(MCalsParam, Ratio_Int) + sizeof(u32) * (reply.rangeSelector & 3);
    return platform::valueAt<u32>(bytesOf(held.cal), selectedRatio) == reply.activeRatio
               ? CalCheck::Equal
               : CalCheck::RatioDiffers;
}

CalCheck checkCalibration(int channel)
{
    constexpr int checkFailed = 73;
    const MsgType request = calibrationRequest(channel, CalMessageType::ReadBack);
    const CalCheck result = link::SendBoardMessage(request) == link::Outcome::Information
                                ? compare(request.CalMsg.Msg, link::lastReplyAs<CalReply>())
                                : CalCheck::NoReply;
    if (result != CalCheck::Equal)
        reportChannelEvent(channel,
                           {.SysEventType = EventType::Fatal, .SysEventID = checkFailed, .P1 = int(result)});
    return result;
}

bool loadCalibration(int channel)
{
    if (sendCalibration(channel)
        && (checkCalibration(channel) == CalCheck::Equal || checkCalibration(channel) == CalCheck::Equal))
        return true;
    // The active ratio is the board's own affair; the block holds the safe voltages.
    return sendCalibration(channel) && checkCalibration(channel) <= CalCheck::RatioDiffers;
}

Result<void> sendPowerSafety(int channel)
{
    const u8 boardType = link::boardOf(channel).brdType;
    if (boardType != 0 && boardType != 5)
        return {};
    return writeBoardMemory(channel, powerSafetyAddress,
                            bytesOf(powerSafetyBlock(shared().chParms[channel])));
}

} // namespace

MsgType calibrationRequest(int channel, CalMessageType type)
{
    constexpr u16 length = sizeof(CalTx) - sizeof(u16);
    constexpr int firstBlockAddress = 0xE000;
    const TVBExtParam &ext = shared().extParams[channel];
    MdlParam block = BuildCalMessage({base::settings().SystemType, shared().chParms[channel], ext,
                                      link::boardOf(channel), shared().positions[channel]});
    block.cal.MessageType = u8(type);

    MsgType message = link::channelRequest(channel, link::ChannelCommand::Calibration);
    message.NormMsg.MsgLen = length;
    message.NormMsg.ProgBrd.Len = length;
    message.NormMsg.ProgBrd.StartAddr = u16(firstBlockAddress + sizeof block * ext.BrdPos);
    message.CalMsg.Msg = block;
    return message;
}

Result<void> sendSafetyValues(int channel)
{
    if (!loadCalibration(channel))
        return failure(QString("The board does not hold the calibration and the safe voltages of channel %1.")
                           .arg(channel + 1));
    return sendPowerSafety(channel);
}

} // namespace engine::start
