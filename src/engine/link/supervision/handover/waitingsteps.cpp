#include "engine/link/supervision/handover/waitingsteps.h"

#include "boards/logging.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/values/leadingnumbers.h"
#include "engine/link/commands/memory.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/sections.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/chambers.h"
#include "engine/link/supervision/handover/type1steps.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/devices/fra.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/system.h"

#include <map>
#include <numeric>
#include <set>

namespace engine::link {
namespace {

using base::shared;
using platform::DateTime;
using records::ChannelState;

enum ReportType : quint16 { NoReports = 0, ClocksOnly = 1, DataPoints = 2 };

constexpr double secondsPerDay = 86400;
constexpr DateTime defaultInterval = 30 / secondsPerDay;
constexpr quint8 chamberReportReason = 200; // in RF2

// The clocks of a report. The board may have taken them, and only its answer be lost.
struct SentClocks {
    records::VBchInfoType clocks;
    DateTime time = 0;
    bool forChamber = false;
};

// Each by channel.
struct State {
    std::map<int, SentClocks> unanswered;
    std::set<int> firstReports;   // due at once
    std::map<int, int> leftSteps; // from which the board has been told to go on
};
constinit UnitOf<State> state;

void setUpReports(int channel, bool readsAnyValue)
{
    const formats::ReportParamStr report = currentStepRow(channel).Report[0];
    const QString name = platform::trim(report.SType);
    const ReportType type = name == u"StepTime" ? DataPoints : name == u"No Rpt" ? ClocksOnly : NoReports;
    const double seconds =
        type == DataPoints || readsAnyValue ? base::ParseHmsTime(report.Value) / base::timeUnitsPerSecond : 0;

    records::VBPositionDataExt &reports = shared().positionExts[channel];
    reports.EV_FRA_ReportType = type;
    reports.EV_FRA_ReportInterval = seconds > 0 ? seconds / secondsPerDay : defaultInterval;
    reports.EV_FRA_LastReport = base::steadyTime();
    state->firstReports.insert(channel);
    clearParallelRSums(channel);
}

bool areInOneStep(const records::VBchInfoType &status, const records::VBchInfoType &other)
{
    return modeOf(status) == modeOf(other) && status.Step == other.Step;
}

// Returns whether the board has taken the status. One that doesn't answer is reported by the polling.
bool sendStatusToBoard(int channel)
{
    records::VBchInfoType &status = shared().status[channel];
    const records::VBchInfoType wanted = status;
    records::chInfoType packed{};
    records::PackStatusRecord(wanted, packed);
    packed.cycle &= cycleMask; // the board would go on to tell of alarm inputs as they are now
    if (base::settings().SystemType == 1)
        packed.Step = 0; // the only one that the board has
    const auto sent = SendChannelDataSegments(channel, platform::bytesOf(packed), statusPointAddress, 0.02f);
    if (!sent)
        qCWarning(boards::lcBoardLink).noquote() << sent.error();
    // While the board rested, polls may have brought its old clocks back, or a step that it has gone on to.
    packed.Step = wanted.Step;
    if (areInOneStep(status, wanted))
        enterStatus(channel, packed);
    return sent.has_value();
}

void writeReportRecord(int channel, const SentClocks &taken)
{
    records::VBchInfoType point = taken.clocks;
    point.RF2 = taken.forChamber ? chamberReportReason : records::analyzerReportReason;
    recordWithSections(channel, point);
}

bool chamberIsOnItsWay(int channel)
{
    const int chamber = shared().positions[channel].EVchamber;
    return chamber != 0 && shared().chambers.has(chamber)
           && shared().chambers[chamber].ChamberState == SetPointSent;
}

// Polls until the channel's status shows these clocks. Its board tells of its channels in turn.
bool askWhetherTaken(int channel, const records::VBchInfoType &clocks)
{
    constexpr int caller = 4;
    const int board = boardNumberOf(channel);
    const records::VBchInfoType &status = shared().status[channel];
    const auto isThere = [&] {
        return status.Rec_Number == clocks.Rec_Number && status.test_time == clocks.test_time;
    };
    for (auto polls = 2 * channelsOf(board).size(); polls > 0 && !isThere(); --polls) {
        PollTester(qint16(board), 0, caller);
        pollDueBoards();
    }
    return isThere();
}

void concludeReport(int channel, const SentClocks &taken)
{
    records::VBPositionDataExt &reports = shared().positionExts[channel];
    reports.EV_FRA_LastReport = taken.time;
    state->firstReports.erase(channel);
    if (reports.EV_FRA_ReportType == DataPoints)
        writeReportRecord(channel, taken);
    clearParallelRSums(channel);
}

bool waits(int channel)
{
    return waitsForChamber(channel)
           || (modeOf(shared().status[channel]) == Mode::NeedsPc
               && shared().positions[channel].Stat == ChannelState::EDA);
}

// New clocks would set back a channel that has been told to go on. They would undo a stop, too, whose data
// point may still be on its way.
bool takesClocks(int channel)
{
    return waits(channel) && !isToldToGoOn(channel) && !mustStand(channel) && !isAboutToJump(channel)
           && !isBeingSetUp(boardNumberOf(channel))
           && BoardLinkState(boardNumberOf(channel)) == LinkRecord::healthy;
}

bool isReportDue(int channel)
{
    const records::VBPositionDataExt &reports = shared().positionExts[channel];
    const bool forChamber = waitsForChamber(channel);
    // Until the chamber is on its way there are no data points. The first one then counts the time before.
    return takesClocks(channel) && !(forChamber && isReleased(channel))
           && (reports.EV_FRA_ReportType == ClocksOnly
               || (reports.EV_FRA_ReportType == DataPoints && (!forChamber || chamberIsOnItsWay(channel))))
           && (state->firstReports.contains(channel)
               || base::steadyTime() - reports.EV_FRA_LastReport >= reports.EV_FRA_ReportInterval);
}

// Finds out whether the board has taken the last report, if its answer was lost. Returns false when that
// can't be known now.
bool settleReport(int channel)
{
    const auto sent = state->unanswered.find(channel);
    if (sent == state->unanswered.end())
        return true;
    const SentClocks last = sent->second;
    const bool isTaken = askWhetherTaken(channel, last.clocks);
    if (BoardLinkState(boardNumberOf(channel)) != LinkRecord::healthy || !state->unanswered.erase(channel))
        return false;
    if (isTaken)
        concludeReport(channel, last);
    return true;
}

void countWait(int channel, DateTime until)
{
    records::VBchInfoType &status = shared().status[channel];
    const double seconds = (until - shared().positionExts[channel].EV_FRA_LastReport) * secondsPerDay;
    const qint64 ticks = platform::roundTo(seconds / ChannelTickSeconds(channel)).value_or(0);
    status.test_time += ticks;
    status.step_time += ticks;
}

void reportIfDue(int channel)
{
    if (!isReportDue(channel))
        return;
    waitForTurn(boardNumberOf(channel), Request::Command);
    // The wait and the polls may have ended that.
    if (!isReportDue(channel) || !settleReport(channel) || !isReportDue(channel))
        return;

    records::VBchInfoType &status = shared().status[channel];
    const records::VBchInfoType before = status;
    const DateTime now = base::steadyTime();
    countWait(channel, now);
    ++status.Rec_Number;
    // The report is noted before it is sent, since the channel may go on while its board rests, and tell of
    // that.
    const SentClocks report{.clocks = status, .time = now, .forChamber = waitsForChamber(channel)};
    state->unanswered[channel] = report;
    // Without the clocks the board's next data point would bear the same number, and an earlier time. So the
    // report waits until the board is heard again.
    if (sendStatusToBoard(channel)) {
        if (state->unanswered.erase(channel))
            concludeReport(channel, report);
    } else if (areInOneStep(status, before)) {
        status = before;
    }
}

} // namespace

Unit &waitingStepsUnit()
{
    return state;
}

formats::StepParamStr currentStepRow(int channel)
{
    const auto &rows = base::procRows(channel).text;
    const int row = shared().status[channel].Step + 1;
    return rows.has(row) ? rows[row] : formats::StepParamStr{};
}

void recordReportBefore(int channel, const records::VBchInfoType &point)
{
    const auto sent = state->unanswered.find(channel);
    if (sent == state->unanswered.end() || point.Rec_Number < sent->second.clocks.Rec_Number)
        return;
    const SentClocks last = state->unanswered.extract(sent).mapped();
    if (point.Rec_Number > last.clocks.Rec_Number)
        concludeReport(channel, last);
}

void beginWaiting(int channel, ChannelState waiting)
{
    state->unanswered.erase(channel);
    state->leftSteps.erase(channel);
    if (!isReleased(channel)) // or else the wait began before an outage
        shared().status[channel].step_time = 0;
    sendStatusToBoard(channel);
    setUpReports(channel, waiting == ChannelState::EDA);
    base::publishState(channel, waiting);
}

bool isToldToGoOn(int channel)
{
    const auto left = state->leftSteps.find(channel);
    return left != state->leftSteps.end() && left->second == shared().status[channel].Step;
}

void noteHasGoneOn(int channel)
{
    state->leftSteps.erase(channel);
}

void countRestOfWait(int channel)
{
    if (!isOneOf(modeOf(shared().status[channel]), Mode::WaitingForChamber, Mode::NeedsPc))
        return;
    const int step = shared().status[channel].Step;
    waitForTurn(boardNumberOf(channel), Request::Command);
    const bool areTaken = takesClocks(channel) && settleReport(channel) && takesClocks(channel)
                          && shared().status[channel].Step == step;
    state->leftSteps[channel] = step;
    if (!areTaken)
        return;
    const DateTime now = base::steadyTime();
    countWait(channel, now);
    shared().positionExts[channel].EV_FRA_LastReport = now;
    sendStatusToBoard(channel);
}

void writeWaitingReports()
{
    std::vector<int> channels(base::channelCount());
    std::iota(channels.begin(), channels.end(), 0);
    for (const int channel : inTurnsOfBoards(channels)) {
        reportIfDue(channel);
        superviseMeanwhile();
    }
}

} // namespace engine::link
