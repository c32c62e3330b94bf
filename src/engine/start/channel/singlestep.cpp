#include "engine/start/channel/singlestep.h"

#include "engine/link/vocabulary.h"
#include "engine/start/compiler/kinds.h"
#include "records/procedures/compiled.h"
#include "records/procedures/endkinds.h"

namespace engine::start {
namespace {

using namespace records;
using link::isOneOf;

int matchingDoStep(std::span<const dlAlgParam> steps, int loopStep, int loopKind)
{
    const int doKind = loopKind - (StepKind::Loop1 - StepKind::Do1);
    for (int index = loopStep - 1; index >= 0; --index) {
        if (steps[index].SType == doKind)
            return index;
    }
    return int(steps.size());
}

// The Loop step, from 1, of the level's loop that `step` is in; 0 without one.
u8 loopAround(std::span<const dlAlgParam> steps, int step, int level)
{
    for (int index = step; index < std::ssize(steps); ++index) {
        const int kind = steps[index].SType & modeCodeMask;
        if (kind == StepKind::Loop1 + level)
            return u8(index + 1);
        if (kind == StepKind::Do1 + level && index != step)
            break;
    }
    return 0;
}

void forgetCount(chInfoType &status, CountedLoops &counted, int level)
{
    status.loopcount[level] = 0;
    counted[level] = 0;
}

bool isTerminator(const dlERParam &condition)
{
    return condition.SType == EndKind::None;
}

// One end of a kind, and its place among the step's ends.
struct Nearest {
    dlERParam record;
    int index = -1;
};

Nearest endlessTime(int step)
{
    return {{.SType = EndKind::StepTime,
             .Oper = Operator::Equal,
             .Value = std::numeric_limits<qint32>::max(),
             .SGoto = u8(step + 2)}};
}

Nearest nearestTime(int step, std::span<const dlERParam> ends)
{
    Nearest nearest = endlessTime(step);
    for (int index = 0; index < std::ssize(ends); ++index) {
        if (ends[index].SType == EndKind::StepTime && ends[index].Value < nearest.record.Value)
            nearest = {ends[index], index};
    }
    return nearest;
}

Nearest nearestVoltage(int step, bool charges, std::span<const dlERParam> ends)
{
    constexpr u16 margin = 100; // codes from the end of the range
    Nearest nearest = endlessTime(step);
    u16 limit = charges ? 0xFFFF - margin : margin;
    for (int index = 0; index < std::ssize(ends); ++index) {
        const dlERParam &end = ends[index];
        const u16 code = u16(end.Value);
        if (end.SType == EndKind::Voltage && end.Oper == (charges ? Operator::AtLeast : Operator::AtMost)
            && (charges ? code < limit : code > limit)) {
            nearest = {end, index};
            limit = code;
        }
    }
    return nearest;
}

} // namespace

// A report gives the number of passes, or else the step's end does.
u16 passesOf(const dlAlgParam &loop)
{
    return loop.ILim ? loop.ILim : loop.VLim;
}

int walkToWorkingStep(std::span<const dlAlgParam> steps, int step, chInfoType &status, CountedLoops &counted,
                      const std::function<int(int)> &loopExit)
{
    // Loops of nothing but such steps could go round for hours.
    constexpr int maxMoves = 1'000'000;
    for (int moves = 0; moves < maxMoves && step >= 0 && step < std::ssize(steps); ++moves) {
        const int kind = steps[step].SType & modeCodeMask;
        if (kind == StepKind::AdvanceCycle) {
            status.cycle = status.cycle + 1;
            ++step;
        } else if (isDo(kind)) {
            const int level = kind - StepKind::Do1;
            if (counted[level] != 0 && counted[level] != loopAround(steps, step, level))
                forgetCount(status, counted, level);
            ++step;
        } else if (isLoop(kind)) {
            const int counter = kind - StepKind::Loop1;
            const u16 count =
                status.loopcount[counter] != 0 ? u16(status.loopcount[counter]) : passesOf(steps[step]);
            const int begin = matchingDoStep(steps, step, kind);
            for (int level = 0; level < std::ssize(counted); ++level) {
                if (counted[level] > begin && counted[level] <= step)
                    forgetCount(status, counted, level);
            }
            status.loopcount[counter] = i16(std::max(count - 1, 0));
            counted[counter] = u8(count > 1 ? step + 1 : 0);
            step = count > 1 ? begin : loopExit(step);
        } else {
            return step;
        }
    }
    return int(steps.size());
}

void noteLoopsAround(std::span<const dlAlgParam> steps, int step, const chInfoType &status,
                     CountedLoops &counted)
{
    for (int level = 0; level < std::ssize(counted); ++level) {
        if (counted[level] == 0 && status.loopcount[level] != 0)
            counted[level] = loopAround(steps, step, level);
    }
}

SingleStepEnds endsForBoard(int stepKind, int step, std::span<const dlERParam> conditions)
{
    const bool charges = isOneOf(stepKind, StepKind::Charge, StepKind::ExternalCharge);
    // These end by themselves, and the board has to know what to ask for.
    if (isOneOf(stepKind, StepKind::DigitalOutput, StepKind::SetSmb) && conditions.empty())
        return {{endlessTime(step).record, {}}, {}};
    if (!charges && !isOneOf(stepKind, StepKind::Discharge, StepKind::Rest, StepKind::ExternalDischarge))
        return {{conditions.begin(), conditions.end()}, std::bitset<16>().set()};

    const auto endsEnd = std::ranges::find_if(conditions, isTerminator);
    const std::span ends(conditions.begin(), endsEnd);
    SingleStepEnds chosen;
    for (const Nearest &nearest : {nearestTime(step, ends), nearestVoltage(step, charges, ends)}) {
        chosen.records.push_back(nearest.record);
        if (std::size_t(nearest.index) < chosen.sent.size())
            chosen.sent.set(nearest.index);
    }
    chosen.records.push_back(endsEnd == conditions.end() ? dlERParam{} : *endsEnd);

    const std::span reports = conditions.subspan(std::min(ends.size() + 1, conditions.size()));
    if (!reports.empty() && !isTerminator(reports.front()))
        chosen.records.push_back(reports.front());
    if (const auto last = std::ranges::find_if(reports, isTerminator); last != reports.end())
        chosen.records.push_back(*last);
    return chosen;
}

} // namespace engine::start
