#include "engine/exec/userlibs/services.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/exec/expressions/evaluation.h"
#include "engine/exec/expressions/smbwritequeue.h"
#include "engine/exec/userlibs/librarycall.h"
#include "engine/link/readings/channelreadings.h"
#include "engine/link/readings/userdllinfo.h"
#include "engine/start/events.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/procedures/userdll.h"
#include "records/status.h"
#include "records/system.h"

namespace engine::exec {
namespace {

using base::shared;
using neighbours::batteries;
using neighbours::devices;

enum Answer : qint32 {
    Done = 0,
    NotServed = 1,
    NoSuchChannel = 2,
    NotANumber = 2,
    NoBattery = 2,
    NotNow = 3
};

constexpr int smb4Generation = 4;

struct ShownMessage {
    std::weak_ptr<const void> box; // until it is closed
    quint64 seenAtMs = 0;
};

// What the services point their callers to, and what they remember.
struct Records {
    TUserDllChannelLimits limits{};
    records::UserDllChannelInfo info{};
    records::ChannelReadings readings{};
    records::TSMB4ScanData scan{};
    neighbours::TSMB4ReadData reply{};
    neighbours::TSMB4WriteStat write{};
    TUserVariables variables{};
    float temperature = 0;

    std::map<std::pair<int, QString>, ShownMessage> shownMessages; // by channel and wording
};

constinit UnitOf<Records> lent;

// The beginning of a longer text may end within a letter of UTF-8, and then all others would be lost.
QString beginningOf(const char *text, uint longest)
{
    const QByteArrayView bytes(text, qsizetype(qstrnlen(text, longest)));
    for (qsizetype cut = 0; cut < std::min<qsizetype>(4, bytes.size()); ++cut) {
        const QString whole = platform::fromAnsi(bytes.chopped(cut));
        if (whole.size() < bytes.size() - cut)
            return whole;
    }
    return platform::fromAnsi(bytes);
}

// A library that warns at each of its calls would leave the operator no moment to stop the channel.
std::shared_ptr<const void> boxFor(int channel, QString wording)
{
    constexpr quint64 minuteMs = 60'000;
    const quint64 now = base::GetTickCount64ms();
    for (auto &[key, message] : lent->shownMessages) {
        if (!message.box.expired())
            message.seenAtMs = now;
    }
    std::erase_if(lent->shownMessages,
                  [&](const auto &shown) { return now - shown.second.seenAtMs >= minuteMs; });
    wording.removeIf([](QChar letter) { return letter.isDigit() || QStringView(u"+-.,").contains(letter); });
    if (lent->shownMessages.contains({channel, wording}))
        return {};
    const auto box = std::make_shared<int>();
    lent->shownMessages[{channel, wording}] = {box, now};
    return box;
}

template<typename Public, typename Record>
qint32 lend(const Public **place, Record &record)
{
    base::required(place) = asPublic<Public>(record);
    return Done;
}

template<typename Work>
qint32 onChannel(Work work)
{
    const platform::LibraryService service;
    const int channel = ChanInCall();
    if (channel < 0)
        return NotServed;
    return base::guarded(userLibraryPlace, qint32(NotServed), [&]() -> qint32 {
        return channel < base::channelCount() ? qint32(work(channel)) : qint32(NoSuchChannel);
    });
}

template<typename Work>
qint32 onSmb4Position(Work work)
{
    return onChannel([&](int channel) -> qint32 {
        const records::VBPositionData &position = shared().positions[channel];
        if (batteries().SmbLinkVersion() != smb4Generation)
            return NotServed;
        return position.SMBbrd == 0 ? qint32(NoBattery) : work(position.SMBbrd - 1, position.SMBpos);
    });
}

records::ChannelReadings &readingsOf(int channel, link::ReadingParts parts)
{
    link::GetExpressionVariable(channel, shared().status[channel], lent->readings, parts);
    return lent->readings;
}

qint32 GetChannelLimits(const TUserDllChannelLimits **place)
{
    return onChannel([&](int channel) {
        const records::TVBChParm &parm = shared().chParms[channel];
        lent->limits = {parm.maxV, parm.minV, parm.chg.Imax, parm.dis.Imax};
        return lend(place, lent->limits);
    });
}

qint32 GetSystemInfo(const TQsciSystemInfo **place)
{
    const platform::LibraryService service;
    static constinit thread_local records::UserDllSystemInfo info{};
    return base::guarded(userLibraryPlace, qint32(NotServed), [&] {
        link::FillUserDllSystemInfo(info);
        return lend(place, info);
    });
}

qint32 GetTestInfo(const TUserDllTestInfoRevA **place)
{
    return onChannel([&](int channel) {
        link::FillUserDllChannelInfo(channel, shared().status[channel].Step, lent->info);
        return lend(place, lent->info);
    });
}

qint32 GetChannelData(const TUserDllChannelData **place)
{
    return onChannel([&](int channel) { return lend(place, readingsOf(channel, {.measurements = true})); });
}

qint32 GetAuxData(const TUserDllAuxData **place)
{
    return onChannel([&](int channel) { return lend(place, readingsOf(channel, {.auxiliary = true}).Aux); });
}

qint32 GetSmbData(const TUserDllSmbData **place)
{
    return onChannel([&](int channel) -> qint32 {
        if (batteries().SmbLinkVersion() == smb4Generation)
            return NotServed;
        if (shared().positions[channel].SMBbrd == 0)
            return NoBattery;
        return lend(place, readingsOf(channel, {.smartBattery = true}).SMB);
    });
}

// A field's head of zeros marks the end of the scan.
qint32 lendScan(const TSMB4ScanData **place, const records::TSMB4ScanData &scan,
                const records::TSMB4PosSettings &list)
{
    constexpr std::size_t fieldHead = 3;
    lent->scan = scan;
    if (list.num_fields > 0) {
        const records::TSMB4ScanEntry &last =
            list.ScanList[std::min<int>(list.num_fields, records::smbMaxFields) - 1];
        const std::size_t end = last.data_offset + fieldHead + last.storage_space;
        for (std::size_t at = end; at < std::min(end + fieldHead, scan.RawData.size()); ++at)
            lent->scan.RawData[at] = 0;
    }
    return lend(place, lent->scan);
}

qint32 GetSmb4ScanData(const TSMB4ScanData **place)
{
    return onSmb4Position([&](int board, int position) {
        return lendScan(place, devices().GetPosStatus(board, position).data,
                        devices().SMB4Setup(board, position).Settings);
    });
}

qint32 GetSmb4HeaderData(const TSMB4ScanData **place)
{
    return onSmb4Position([&](int board, int position) {
        return lendScan(place, devices().GetPosHdrStatus(board, position).data,
                        devices().SMB4HeaderSetup(board, position).Settings);
    });
}

qint32 WriteSmbRegisters(const TSMBWriteRequest *request)
{
    return onChannel([&](int channel) {
        if (shared().positions[channel].SMBbrd == 0)
            return SmbWriteAnswer::NoRoom;
        if (batteries().SmbLinkVersion() == smb4Generation)
            return SmbWriteAnswer::Refused;
        sendSmbWriteNow(channel, base::required(request));
        return SmbWriteAnswer::Accepted;
    });
}

qint32 queued(bool accepted)
{
    return accepted ? Done : NotNow;
}

qint32 StopSmb4Scanning()
{
    return onSmb4Position(
        [](int board, int position) { return queued(batteries().StopScanning(board, position)); });
}

qint32 StartSmb4Scanning()
{
    return onSmb4Position(
        [](int board, int position) { return queued(batteries().StartScanning(board, position)); });
}

neighbours::TSMB4ReadWriteParams transferOf(const TSMB4ReadWriteParams *params)
{
    return std::bit_cast<neighbours::TSMB4ReadWriteParams>(base::required(params));
}

qint32 WriteSmb4Generic(const TSMB4ReadWriteParams *params)
{
    return onSmb4Position([&](int board, int position) {
        return queued(batteries().WriteGeneric(board, position, transferOf(params)));
    });
}

qint32 ReadSmb4Generic(const TSMB4ReadWriteParams *params)
{
    return onSmb4Position([&](int board, int position) {
        return queued(batteries().ReadGeneric(board, position, transferOf(params)));
    });
}

qint32 outcomeOf(bool isComplete, quint8 status)
{
    constexpr std::array stillUnderWay = {0, 1, 2, 10, 11, 20};
    if (isComplete)
        return Done;
    return std::ranges::count(stillUnderWay, status) > 0 ? qint32(NotNow) : status;
}

qint32 GetSmb4ReadReply(const TSMB4ReadData **place)
{
    return onSmb4Position([&](int board, int position) {
        const bool isComplete = batteries().ReadReplyGeneric(board, position, lent->reply);
        lend(place, lent->reply);
        return outcomeOf(isComplete, lent->reply.Status);
    });
}

qint32 GetSmb4WriteStatus(const TSMB4WriteStat **place)
{
    return onSmb4Position([&](int board, int position) {
        const bool isComplete = batteries().GetWriteStatGeneric(board, position, lent->write);
        lend(place, lent->write);
        return outcomeOf(isComplete, lent->write.Status);
    });
}

qint32 GetUserVariables(const TUserVariables **place)
{
    return onChannel([&](int channel) {
        lent->variables.Flags = base::arrays().globalFlags;
        std::memcpy(lent->variables.Var, shared().positionExts[channel].VarF, sizeof lent->variables.Var);
        return lend(place, lent->variables);
    });
}

qint32 SetUserVariable(const TUserVariableSet *given)
{
    constexpr int variableCount = 15, flagCount = 32;
    return onChannel([&](int channel) {
        const TUserVariableSet set = base::required(given);
        const bool isFlag = set.Kind != 0;
        if (set.Index < 1 || set.Index > (isFlag ? flagCount : variableCount))
            return NotServed;
        if (isFlag)
            setGlobalFlag(set.Index, set.Value != 0);
        else if (std::isfinite(set.Value))
            setUserVariable(channel, set.Index, set.Value);
        else
            return NotANumber;
        return Done;
    });
}

qint32 GetChamberTemperature(const float **place)
{
    return onChannel([&](int channel) {
        const int chamber = shared().positions[channel].EVchamber;
        if (chamber == 0 || shared().chambers[chamber].ReadTime == 0)
            return NotServed;
        lent->temperature = shared().chambers[chamber].ActTemp;
        base::required(place) = &lent->temperature;
        return Done;
    });
}

constexpr TUserDllCallbacks stepServices = {1,
                                            12,
                                            GetChannelLimits,
                                            GetTestInfo,
                                            GetChannelData,
                                            GetAuxData,
                                            GetSmbData,
                                            GetSmb4ScanData,
                                            GetSmb4HeaderData,
                                            WriteSmbRegisters,
                                            StopSmb4Scanning,
                                            StartSmb4Scanning,
                                            WriteSmb4Generic,
                                            ReadSmb4Generic,
                                            GetSmb4ReadReply,
                                            GetUserVariables,
                                            SetUserVariable,
                                            GetChamberTemperature,
                                            ReportUserMessage,
                                            GetSmb4WriteStatus};

constexpr TQsciCallbacks scanServices = {GetSystemInfo,   StopSmb4Scanning, StartSmb4Scanning,
                                         ReadSmb4Generic, GetSmb4ReadReply, WriteSmb4Generic};

static_assert(sizeof stepServices == 8 + 18 * sizeof(void *) && sizeof scanServices == 6 * sizeof(void *));
static_assert(sizeof(TUserVariables) == 64 && sizeof(TUserVariableSet) == 9
              && sizeof(TSMBWriteRequest) == 263);

} // namespace

Unit &libraryServicesUnit()
{
    return lent;
}

const TUserDllCallbacks &userDllCallbacks()
{
    return stepServices;
}

const TQsciCallbacks &qsciCallbacks()
{
    return scanServices;
}

qint32 ReportUserMessage(const char *text, qint32 value1, qint32 value2, quint8 show)
{
    constexpr int beforeFirstMessageEvent = 1099;
    constexpr uint keptLength = 20, comparedLength = 255;
    return onChannel([&](int channel) {
        const auto box = show != 0 ? boxFor(channel, beginningOf(text, comparedLength)) : nullptr;
        start::reportChannelEvent(channel, {.SysEventType = base::EventType::Normal,
                                            .SysEventID = beforeFirstMessageEvent + int(CallType()),
                                            .UserID = beginningOf(text, keptLength),
                                            .P1 = shared().status[channel].Step + 1,
                                            .P2 = value1,
                                            .P3 = value2,
                                            .DisplayedEvent = bool(box),
                                            .isCausedOutside = true});
        if (box)
            base::showNextEvent(box);
        return Done;
    });
}

qint32 DllQueueSmbWrite(const TSMBWriteRequest *request)
{
    return onChannel([&](int channel) { return QueueSmbWrite(channel, base::required(request)); });
}

} // namespace engine::exec
