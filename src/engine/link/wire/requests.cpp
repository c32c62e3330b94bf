#include "engine/link/wire/requests.h"

#include "boards/logging.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/setup.h"
#include "engine/link/polling/polling.h"
#include "engine/link/wire/boardtable.h"
#include "platform/texts/text.h"
#include "records/status.h"
#include "records/system.h"

namespace engine::link {
namespace {

constexpr int initLanPlace = 900;
constexpr int closeLanPlace = 910;
constexpr int replyPlace = 920;
constexpr int retransmittedEvent = 492;
constexpr int commandsPerGroup = 8;
constexpr qsizetype auxDigitalOffset = 258;
constexpr qsizetype auxExtraOffset = 274;

int repetitionsAllowed(Station station, const RequestOptions &options)
{
    if (!base::isBound() || options.NoPing || options.inHaste || options.TimeOutMS == 0
        || station.isFiringController)
        return 0;
    const records::TSystemRecord &system = base::settings();
    const bool repeats = system.SystemType == 0
                         && station.number < system.Channel_Controller_Boards + system.Auxiliary_Input_Boards
                         && station.number != *base::shared().downloadBoard;
    return repeats ? base::debugSettings().ReTxCountSysTyp0 : 0;
}

// A command that comes in the middle of a set-up waits for its end, where it can; a reset makes the set-up
// begin anew. Returns whether the board takes the message.
bool finishSetUpBefore(int board, const MsgType &message)
{
    if (message.NormMsg.ProgBrd.CMD == resetCommand)
        return true;
    if (awaitsSetUp(board) && !isInLoader(board))
        return isPoll(message);
    if (hearsOnlyItsSetUp(board) && isChannelBoard(board))
        finishSetUp(board);
    return !hearsOnlyItsSetUp(board);
}

void reportRepetitions(const MsgType &message, int repetitions, Outcome outcome)
{
    const int board = addresseeOf(message).number;
    const int command = message.NormMsg.ProgBrd.CMD;
    const int key = board * commandsPerGroup + command % commandsPerGroup;
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = retransmittedEvent,
                          .P1 = command / commandsPerGroup,
                          .P2 = repetitions,
                          .P3 = int(outcome),
                          .Brd = board,
                          .Chan = channelOfKey(key).value_or(records::noChannel),
                          .isCausedOutside = true}); // by a bad cable, as often as it likes
}

// Records the data points that wait here. Their boards would not send them again.
void recordWaitingData()
{
    constexpr int caller = 4;
    if (!base::isBound())
        return;
    for (const Station station : transport().sendersOfWaitingData())
        PollTester(station.number, 0, caller);
}

} // namespace

Outcome SendBoardMessage(const MsgType &LanMsg, const RequestOptions &options)
{
    const Station station = addresseeOf(LanMsg);
    if (!options.NoPing && !station.isFiringController && station.number < maxBoards) {
        if (!finishSetUpBefore(station.number, LanMsg))
            return Outcome::BoardDown;
        waitForTurn(station.number, isPoll(LanMsg) ? Request::Poll : Request::Command);
    }
    const int allowed = repetitionsAllowed(station, options);
    const bool isSecondAttempt = isPoll(LanMsg) && options.recordsDataPoints && transport().takeMiss(station);
    if (isSecondAttempt)
        neighbours::dialogs().AddCommStatsMessage(LanMsg, false, quint16(Outcome::TimeOut));
    for (int repetitions = isSecondAttempt;; ++repetitions) {
        const Outcome outcome = transport().LanTransact(LanMsg, options);
        neighbours::dialogs().AddCommStatsMessage(LanMsg, options.NoPing, quint16(outcome));
        if (outcome == Outcome::WantsFirmware && !station.isFiringController)
            noteFirmwareRequest(station.number);
        if (outcome == Outcome::TimeOut && repetitions < allowed)
            continue;
        if (repetitions > 0 && base::debugSettings().LogReTx)
            reportRepetitions(LanMsg, repetitions, outcome);
        return outcome;
    }
}

PostedRequest::PostedRequest(const MsgType &message, std::chrono::milliseconds timeOut)
    : m_message(message),
      m_deadlineMs(base::PerfCounterMs() + timeOut.count()),
      m_wasSent(transport().post(message))
{}

std::optional<PostedReply> PostedRequest::takeReply()
{
    const Station station = addresseeOf(m_message);
    const bool isOverdue = base::PerfCounterMs() > m_deadlineMs;
    std::optional<PostedReply> reply =
        m_wasSent ? transport().collect(station) : PostedReply{Outcome::TransmitFailed};
    if (!reply && isOverdue)
        reply = PostedReply{transport().giveUp(station)};
    if (reply)
        neighbours::dialogs().AddCommStatsMessage(m_message, false, quint16(reply->outcome));
    return reply;
}

bool wasAnswered(Outcome outcome)
{
    using enum Outcome;
    return outcome != TimeOut && outcome != BoardDown && outcome != TransmitFailed
           && outcome != NoSecondReply;
}

void GetLastReply(std::span<char> destination)
{
    const QByteArrayView reply = transport().lastReply();
    std::ranges::fill(destination, 0);
    std::copy_n(reply.begin(), std::min(std::ssize(destination), std::ptrdiff_t(reply.size())),
                destination.begin());
}

records::chInfoType GetLastReplyBlock()
{
    auto block = lastReplyAs<records::chInfoType>();
    block.Tag = '4';
    return block;
}

std::array<char, 1024> GetLastReplyFull()
{
    return lastReplyAs<std::array<char, 1024>>();
}

std::array<quint16, 129> GetAuxReplyBlock()
{
    return lastReplyAs<std::array<quint16, 129>>();
}

std::array<quint8, 16> GetAuxDigitalBlock()
{
    return lastReplyAs<std::array<quint8, 16>>(auxDigitalOffset);
}

std::array<quint8, 60> GetAuxExtraBlock()
{
    return lastReplyAs<std::array<quint8, 60>>(auxExtraOffset);
}

std::array<quint8, 64> GetBoardLinkStates()
{
    std::array<quint8, 64> states;
    for (quint8 board = 0; board < states.size(); ++board)
        states[board] = transport().linkOf({board}).state;
    return states;
}

quint16 BoardLinkState(int board)
{
    return std::in_range<quint8>(board) ? transport().linkOf({quint8(board)}).count : 65535;
}

qint64 timeOfLastReplyUs(int board)
{
    return std::in_range<quint8>(board) ? transport().linkOf({quint8(board)}).lastReplyUs : 0;
}

extern "C" quint8 InitLAN(const char *adapterName, const char *systemFolder)
{
    return base::guarded<quint8>(initLanPlace, 0, [&]() -> quint8 {
        base::shared().paths.SysPath = platform::fromAnsi(systemFolder);
        // A name in braces may come with a driver's prefix.
        const QString name = platform::fromAnsi(adapterName);
        if (const auto opened = transport().open(name.mid(std::max<qsizetype>(name.indexOf(u'{'), 0)));
            !opened) {
            qCWarning(lcBoardLink).noquote() << opened.error();
            return 0;
        }
        neighbours::instruments().InitIPLAN();
        return 1;
    });
}

extern "C" void CloseLAN()
{
    base::guarded(closeLanPlace, recordWaitingData);
    base::guarded(closeLanPlace, [] {
        neighbours::instruments().CloseFRA();
        transport().close();
        neighbours::instruments().CloseIPLAN();
        neighbours::devices().CloseCellBalanceUDP();
        neighbours::devices().FreeAuxBoardProgrammer();
    });
}

extern "C" void GetAutoDisplayData(std::array<quint8, 16> *record)
{
    base::guarded(replyPlace,
                  [&] { base::required(record) = lastReplyAs<std::array<quint8, 16>>(auxExtraOffset); });
}

extern "C" void GetiBtn(std::array<char, 524> *record)
{
    base::guarded(replyPlace, [&] { GetLastReply(base::required(record)); });
}

} // namespace engine::link
