#include "engine/dialogs/diagnostics/commstats.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/wire/frame.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/boardmessage.h"

namespace engine::dialogs {
namespace {

using link::Outcome;

struct State {
    std::vector<TControllerCommStats> boards;
    qint64 StartTime_ms = base::PerfCounterMs();
};
constinit UnitOf<State> state;

constexpr std::pair<int, const char *> descriptions[] = {
    {0x00, "LanTxSeg"},    {0x01, "SetupBrd"},       {0x02, "ChForceStep"},    {0x03, "ChStart"},
    {0x04, "ChStop"},      {0x05, "ChMaint_ON/OFF"}, {0x06, "UploadMEM"},      {0x07, "LatchON/OFF"},
    {0x08, "ChTerminate"}, {0x09, "Mem R/W"},        {0x0B, "SendDACCal"},     {0x0E, "SendCal/UploadMem"},
    {0x0F, "ChClear"},     {0x10, "GetCheckSum"},    {0x13, "ChClearRepTime"}, {0x1F, "Ping ETC"}};

QString descriptionOf(int kind)
{
    for (const auto &[known, description] : descriptions) {
        if (known == kind)
            return description;
    }
    return {};
}

bool broughtReply(Outcome outcome)
{
    using enum Outcome;
    return platform::isOneOf(outcome, Status, DataPoint, Class3, WantsFirmware, Acknowledged4, Acknowledged6,
                             Information, HighSpeedBlock, Acknowledged11, Acknowledged12, Acknowledged32);
}

bool hasFailed(Outcome outcome)
{
    return platform::isOneOf(outcome, Outcome::TimeOut, Outcome::BoardDown, Outcome::TransmitFailed);
}

} // namespace

Unit &commStatsUnit()
{
    return state;
}

void InitCommStats()
{
    const int boards = base::shared().boards.count() + base::shared().auxBoards.count();
    state->boards.resize(std::size_t(base::debugSettings().EnableCommStats ? boards : 0));
    ResetCommStats();
}

void ResetCommStats()
{
    std::ranges::fill(state->boards, TControllerCommStats{});
    state->StartTime_ms = base::PerfCounterMs();
}

void AddCommStatsMessage(const records::MsgType &LanMsg, bool NoPing, quint16 PingResult)
{
    const QByteArrayView frame = platform::bytesOf(LanMsg);
    const auto board = std::size_t(quint8(frame[link::boardDigitOffset]) - '0');
    if (board >= state->boards.size())
        return;
    CommCounters &counters = state->boards[board].CMDs[quint8(frame[link::commandOffset]) >> 3];
    ++counters.Total;
    if (broughtReply(Outcome(PingResult)))
        ++counters.Good;
    else if (!hasFailed(Outcome(PingResult)))
        ++counters.Unknown;
    else if (!NoPing)
        ++counters.Fail;
}

const std::vector<TControllerCommStats> &ControllerCommStats()
{
    return state->boards;
}

QString captureTimeText()
{
    return platform::formatFixed(double(base::PerfCounterMs() - state->StartTime_ms) / 1000, 3) + " s";
}

QStringList commStatsTitles()
{
    return {"Board", "CMD", "Desc", "Total", "Good", "FAIL", "Unknown"};
}

QStringList commStatsRow(int row)
{
    const int board = row / commandKinds, kind = row % commandKinds;
    const CommCounters &counters = state->boards.at(std::size_t(board)).CMDs[std::size_t(kind)];
    QStringList cells{QString::number(board), QString::asprintf("%02X", kind), descriptionOf(kind)};
    for (const qint64 count : {counters.Total, counters.Good, counters.Fail, counters.Unknown})
        cells << QString::number(count);
    return cells;
}

QString commStatsText()
{
    QStringList lines{"Sample time\t" + captureTimeText(), commStatsTitles().join(u'\t')};
    for (int row = 0; row < std::ssize(state->boards) * commandKinds; ++row) {
        QStringList cells = commStatsRow(row);
        cells[1].prepend("0x");
        lines << cells.join(u'\t');
    }
    return lines.join("\r\n") + "\r\n";
}

} // namespace engine::dialogs
