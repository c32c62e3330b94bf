#include "engine/start/board/calibration.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/events.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/position.h"

namespace engine::start {
namespace {

using namespace metrology;
using namespace records;
using base::shared;
using link::isOneOf;
using platform::bytesOf;

constexpr int tablePlace = 580;
constexpr int sendPlace = 590;
constexpr int checkPlace = 600;
constexpr double pauseOnSystemType5 = 0.05; // seconds

enum class CalCheck : u16 { Equal = 0, RatioDiffers = 1, BlockDiffers = 2, NoReply = 3 };

#pragma pack(push, 1)
struct CalReply {
    u8 unused[6];
    MdlParam block;
    u32 activeRatio;
    u8 rangeSelector;
};
#pragma pack(pop)
static_assert(offsetof(CalReply, activeRatio) == 134);

int systemType()
{
    return base::settings().SystemType;
}

bool send(const MsgType &message)
{
    return link::wasAnswered(link::SendBoardMessage(message));
}

CalibrationSource sourceOf(int channel)
{
    return {systemType(), shared().chParms[channel], shared().extParams[channel], link::boardOf(channel),
            shared().positions[channel]};
}

bool sendIfAny(const std::optional<MsgType> &message)
{
    return !message || send(*message);
}

// Whether the board answered everything.
bool sendCalibration(int channel)
{
    if (!send(calibrationRequest(channel, CalMessageType::Load)))
        return false;
    if (link::isHighPowerSystem()) {
        link::WaitPolling(boards::pauseBeforeTableMs / 1000.0);
        return sendIfAny(boards::calTableRequest(sourceOf(channel)));
    }
    return SendCalTable(channel) && SendCalConstants(channel);
}

CalCheck compare(const MdlParam &sent, const CalReply &reply)
{
    constexpr qsizetype comparedBytes = 120;
    MdlParam held = reply.block;
    held.cal.FinalCyc = sent.cal.FinalCyc;
    held.cal.MessageType = sent.cal.MessageType;
    if (bytesOf(held).first(comparedBytes) != bytesOf(sent).first(comparedBytes))
        return CalCheck::BlockDiffers;
    if (isOneOf(systemType(), 6, 7))
        return CalCheck::Equal;

    const qsizetype selectedRatio = offsetof(MCalsParam, Ratio_Int) + sizeof(u32) * (reply.rangeSelector & 3);
    return platform::valueAt<u32>(bytesOf(held.cal), selectedRatio) == reply.activeRatio
               ? CalCheck::Equal
               : CalCheck::RatioDiffers;
}

// These boards tell only the part of the block that is in use.
CalCheck compareInMemory(int channel, const MdlParam &sent)
{
    constexpr u16 address = 1008;
    constexpr qsizetype size = 16;
    const auto held = TransferBoardSegment(channel, address, size);
    if (!held)
        return CalCheck::NoReply;
    return *held == bytesOf(sent.cal).sliced(offsetof(MCalsParam, icOffset), size) ? CalCheck::Equal
                                                                                   : CalCheck::BlockDiffers;
}

CalCheck askBoard(int channel)
{
    if (isOneOf(systemType(), 2, 3, 4))
        return CalCheck::Equal;
    const MsgType request = calibrationRequest(channel, CalMessageType::ReadBack);
    if (systemType() == 1)
        return compareInMemory(channel, request.CalMsg.Msg);
    return link::SendBoardMessage(request) == link::Outcome::Information
               ? compare(request.CalMsg.Msg, link::lastReplyAs<CalReply>())
               : CalCheck::NoReply;
}

CalCheck checkCalibration(int channel)
{
    constexpr int checkFailed = 73;
    const CalCheck result = askBoard(channel);
    if (result != CalCheck::Equal)
        reportChannelEvent(channel,
                           {.SysEventType = EventType::Fatal, .SysEventID = checkFailed, .P1 = int(result)});
    return result;
}

bool loadCalibration(int channel)
{
    if (systemType() != 0) {
        const bool answered = sendCalibration(channel);
        link::WaitPolling(systemType() == 5 ? pauseOnSystemType5 : 0);
        return answered;
    }
    if (sendCalibration(channel)
        && (checkCalibration(channel) == CalCheck::Equal || checkCalibration(channel) == CalCheck::Equal))
        return true;
    // The active ratio is the board's own affair; the block holds the safe voltages.
    return sendCalibration(channel) && checkCalibration(channel) <= CalCheck::RatioDiffers;
}

Result<void> sendPowerSafety(int channel)
{
    if (!isOneOf(systemType(), 0, 6) || !isOneOf(link::boardOf(channel).brdType, 0, 5))
        return {};
    return writeBoardMemory(channel, powerSafetyAddress,
                            bytesOf(powerSafetyBlock(shared().chParms[channel])));
}

} // namespace

bool SendCalTable(int channel)
{
    return !isOneOf(systemType(), 6, 7) || sendIfAny(boards::calTableRequest(sourceOf(channel)));
}

bool SendCalConstants(int channel)
{
    return sendIfAny(boards::calConstantsRequest(sourceOf(channel)));
}

MsgType calibrationRequest(int channel, CalMessageType type)
{
    return boards::calibrationRequest(sourceOf(channel), type);
}

Result<void> sendSafetyValues(int channel)
{
    if (!loadCalibration(channel))
        return failure(QString("The board does not hold the calibration and the safe voltages of channel %1.")
                           .arg(base::shownNumber(channel)));
    return sendPowerSafety(channel);
}

bool deliverCalibration(int channel)
{
    return base::guarded(sendPlace, false, [&] {
        return sendCalibration(channel) && checkCalibration(channel) == CalCheck::Equal;
    });
}

void SendDefaultCalTable(int channel)
{
    base::guarded(tablePlace, [&] {
        const TVBExtParam &ext = shared().extParams[channel];
        send(boards::calTableRequest({systemType(), ext.BrdNr, ext.BrdPos}, defaultCalTable()));
    });
}

extern "C" void SendCal(qint32 channel)
{
    base::guarded(sendPlace, [&] { sendCalibration(channel); });
}

extern "C" quint16 CheckCal(qint32 channel)
{
    return quint16(base::guarded(checkPlace, CalCheck::NoReply, [&] { return checkCalibration(channel); }));
}

extern "C" qint16 SendSafetyValues(qint32 channel)
{
    return wordBool(base::guarded(sendPlace, false, [&] { return sendSafetyValues(channel).has_value(); }));
}

extern "C" void SendFWPowerSafetyDLL(qint32 channel)
{
    base::guarded(sendPlace, [&] { return sendPowerSafety(channel); });
}

} // namespace engine::start
