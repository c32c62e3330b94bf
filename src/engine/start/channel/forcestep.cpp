#include "engine/start/channel/forcestep.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/link/commands/memory.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/channel/singlestep.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/events.h"
#include "engine/start/files/storedprocedure.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/procedures/compiled.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <QScopeGuard>

#include <set>

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using platform::bytesOf;

constexpr int endOfProcedure = 127;
constexpr quint16 singleStepAddress = 976;

constinit UnitOf<std::set<int>> channelsBeingMoved;

std::vector<dlERParam> conditionsOf(int channel, int step)
{
    std::vector<dlERParam> conditions(std::max(base::GetEndCondCount(channel, step), 0));
    for (int number = 0; number < std::ssize(conditions); ++number)
        base::GetCompiledEndCond(channel, step, number, conditions[number]);
    return conditions;
}

std::vector<dlAlgParam> stepsOf(int channel)
{
    std::vector<dlAlgParam> steps;
    for (dlAlgParam step{};
         steps.size() < endOfProcedure && base::GetCompiledStep(channel, int(steps.size()), step) == 0;)
        steps.push_back(step);
    return steps;
}

// A write may get lost, and a late reply pass for its answer: the channel would run its last step again, or
// end the next one at once. Boards that can't tell what they hold are taken at their word.
Result<void> writeUntilHeld(int channel, quint16 address, QByteArrayView bytes,
                            const std::function<bool()> &isHeld)
{
    constexpr int mostWrites = 3;
    for (int write = 1;; ++write) {
        const Result<void> written = writeBoardMemory(channel, address, bytes);
        if (write == mostWrites || base::settings().SystemType != 1 || (written && isHeld()))
            return written;
    }
}

Result<void> writeUntilHeld(int channel, quint16 address, QByteArrayView bytes)
{
    return writeUntilHeld(channel, address, bytes, [&] {
        return readBoardMemory(channel, address, bytes.size()) == bytes.toByteArray();
    });
}

Result<void> writeStatus(int channel, const chInfoType &status)
{
    return writeUntilHeld(channel, link::statusPointAddress, bytesOf(status), [&] {
        const auto held =
            readBoardMemory(channel, boardStatusAddress, sizeof status).map([](const QByteArray &bytes) {
                return platform::valueAt<chInfoType>(bytes);
            });
        return held && held->Rec_Number == status.Rec_Number && held->step_time == status.step_time;
    });
}

// Notes which of the step's ends the program leaves to the board.
SingleStepEnds chooseEnds(int channel, int step, const dlAlgParam &compiled)
{
    const int kind = compiled.SType & modeCodeMask;
    std::vector<dlERParam> conditions = conditionsOf(channel, step);
    if (compiled.SType & autoRangeBit) // they follow the codes of the ranges
        conditions.erase(conditions.begin(),
                         conditions.begin() + std::min<std::size_t>(conditions.size(), 2));
    SingleStepEnds ends = endsForBoard(kind, step, conditions);
    if (auto &rows = base::procRows(channel).text; rows.has(step + 1)) {
        for (std::size_t index = 0; index < ends.sent.size(); ++index)
            rows[step + 1].Ends[index].SentToFW = ends.sent[index];
    }
    return ends;
}

Result<void> sendEnds(int channel, int step, const dlAlgParam &compiled)
{
    const SingleStepEnds ends = chooseEnds(channel, step, compiled);
    // A channel has 1,024 bytes to read: what a board tells of this address is another channel's.
    const auto isSentTwice = [writes = 0]() mutable { return ++writes == 2; };
    return writeUntilHeld(channel, endAreaAddress, QByteArrayView(std::as_bytes(std::span(ends.records))),
                          isSentTwice);
}

Result<void> sendStep(int channel, int step, const dlAlgParam &compiled)
{
    if (boardsHoldOneStep()) {
        if (Result<void> sent = writeUntilHeld(channel, singleStepAddress, bytesOf(compiled)); !sent)
            return sent;
        if (u8(compiled.SType) == StepKind::Impedance)
            link::boardOf(channel).ACimpInProgress = platform::tick32();
    }
    return sendEnds(channel, step, compiled);
}

void setMode(chInfoType &status, link::Mode mode)
{
    status.RF1 = u8((status.RF1 & ~modeCodeMask) | u8(mode));
}

// If the start is lost, the board goes on asking, and for this very step: not for the loop that led to it.
void askForStep(chInfoType &status, int step)
{
    setMode(status, link::Mode::Analyzer);
    status.RF2 = StopReason::Paused;
    status.GOTO_byte1 = u8(step + 1);
}

void makeStand(chInfoType &status)
{
    status.GOTO_byte1 = 0;
    if (link::runs(link::Mode(status.RF1 & modeCodeMask)))
        setMode(status, link::Mode::Suspended);
}

Result<bool> endTest(int channel, int step, chInfoType status)
{
    status.GOTO_byte1 = u8(step + 1);
    status.RF1 = u8(link::Mode::Suspended);
    status.RF2 = StopReason::Suspended;
    link::enterStatus(channel, status);
    status.Step = 0; // the only one that the board has
    return writeBoardMemory(channel, link::statusPointAddress, bytesOf(status)).map([] { return false; });
}

// The loops that were counted in the procedure that the channel runs. The deepest calls share the last place.
CountedLoops &countedLoops(int channel)
{
    auto &levels = base::runningStep(channel).procedure.countedLoops;
    return levels[std::min<std::size_t>(shared().positions[channel].SubLvl, levels.size() - 1)];
}

int walk(int channel, const std::vector<dlAlgParam> &steps, int step, chInfoType &status,
         CountedLoops &counted)
{
    return walkToWorkingStep(steps, step, status, counted, [&](int loopStep) {
        const std::vector<dlERParam> ends = conditionsOf(channel, loopStep);
        return ends.empty() ? loopStep + 1 : ends.front().SGoto - 1;
    });
}

Result<bool> force(int channel, int step, ForceMode mode)
{
    // Works on a copy, since the polls in the pauses write to the front end's status.
    chInfoType status{};
    records::PackStatusRecord(shared().status[channel], status);
    status.cycle &= link::cycleMask;
    status.RF1 &= modeCodeMask;
    if (step >= endOfProcedure)
        return endTest(channel, step, status);
    const std::vector<dlAlgParam> steps = stepsOf(channel);
    if (steps.empty()) // its data file is out of reach, and the board asks again
        return false;
    CountedLoops counted = countedLoops(channel);
    if (mode == ForceMode::AfterReload)
        noteLoopsAround(steps, step, status, counted);
    const int asked = std::exchange(step, walk(channel, steps, step, status, counted));
    if (step >= std::ssize(steps))
        return endTest(channel, endOfProcedure, status);

    if (mode != ForceMode::AfterReload && !(steps[step].SType & records::keepsStepTimeBit))
        status.step_time = 0;
    if (mode != ForceMode::AfterReload && !(steps[step].SType & records::keepsCountersBit))
        status.amp_ticks = status.watt_ticks = status.EXT_WATT_TICKS = 0;
    if (mode == ForceMode::StepChange)
        askForStep(status, step);
    else
        makeStand(status);
    if (status.RF2 == 0)
        status.RF2 = StopReason::Suspended;
    status.Step = 0;
    return sendStep(channel, step, steps[step])
        .and_then([&] {
            link::concludePendingStop(channel);
            return writeStatus(channel, status);
        })
        .map([&] {
            link::clearParallelRSums(channel);
            status.Step = u8(step);
            link::enterStatus(channel, status);
            countedLoops(channel) = counted;
            // Where only the PC knows the step's number, no board can tell it to the next run of the program.
            if (base::settings().SystemType == 1 && (mode != ForceMode::AfterReload || step != asked)) {
                RunningStep &known = base::runningStep(channel);
                known.givenStep = u8(step + 1);
                known.visit.givenCycle = status.cycle + 1;
                noteLoopCounts(known.visit, status);
                base::storeRunningStep(channel);
            }
            return true;
        });
}

} // namespace

Unit &forceStepUnit()
{
    return channelsBeingMoved;
}

bool ForceChannelToStep(int channel, int step, ForceMode mode)
{
    constexpr int forcedSteps = 2; // among the communication counters
    return base::guarded(Place::ForceChannelToStep, false, [&]() -> Result<bool> {
        if (step < 0 || step > std::numeric_limits<u8>::max())
            return false;
        // The polls in the pauses may tell that the board still asks.
        if (!channelsBeingMoved->insert(channel).second)
            return false;
        const auto moved = qScopeGuard([&] { channelsBeingMoved->erase(channel); });
        ++shared().commCounters->Counts[forcedSteps];
        return force(channel, step, mode);
    });
}

void takeUpNextStep(int channel, int step)
{
    chInfoType status{};
    records::PackStatusRecord(shared().status[channel], status);
    CountedLoops counted = countedLoops(channel);
    shared().status[channel].Step = u8(walk(channel, stepsOf(channel), step, status, counted));
    noteEndsOnBoard(channel);
}

void noteEndsOnBoard(int channel)
{
    const int step = shared().status[channel].Step;
    dlAlgParam compiled{};
    if (boardsHoldOneStep() && base::GetCompiledStep(channel, step, compiled) == 0)
        chooseEnds(channel, step, compiled);
}

} // namespace engine::start
