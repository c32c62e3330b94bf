/*
 * Judges cells by what the tester reports and derives a tray's status from its cells. takeState
 * has to run before checkCell, which goes by the state stored there. A voltage check moves from
 * NotArmed to Armed to Fired, and the fault bit it leaves in CellState keeps later rounds from
 * raising the same alarm. The results are flags that can be gathered with |=. TrayTally first
 * counts cells and is then asked for the status; switchInputOf stands apart and works only from
 * its arguments.
 */
#include "formation/core/supervision/checks.h"

#include "records/status.h"

namespace formation {
namespace {

constexpr int firstModeWithoutVoltage = 27;
constexpr quint8 subStateWithoutVoltage = 17;
constexpr quint8 endedByFault = 0x80; // of GOTO_byte1
constexpr quint8 firstTrayAction = 136;
constexpr int tolerance = 65; // a thousandth of the span: a step may have the limit, and reads beside it

bool hasVoltage(const records::chInfoType &info)
{
    return (info.RF1 & records::modeCodeMask) < firstModeWithoutVoltage && info.RF2 != subStateWithoutVoltage;
}

// Armed once the voltage has been on the good side, or when the step has run for long enough.
bool arm(VoltageCheck &check, bool isGood, bool isDue)
{
    // True only at the change itself, so that it is stored once. A check that is Fired or Handled
    // isn't armed anew here.
    if (check != VoltageCheck::NotArmed || (!isGood && !isDue))
        return false;
    check = VoltageCheck::Armed;
    return true;
}

bool fire(VoltageCheck &check, bool isCrossed, quint8 &cellState, CellFault fault)
{
    if (check != VoltageCheck::Armed || !isCrossed)
        return false;
    check = VoltageCheck::Fired;
    cellState |= fault;
    return true;
}

bool runs(ChannelState state)
{
    using enum ChannelState;
    return state == Active || state == Starting || state == Waiting;
}

bool wasSuspendedForFault(const Cell &cell)
{
    return cell.VSafeMaxCheckState == VoltageCheck::Handled
           || cell.VSafeMinCheckState == VoltageCheck::Handled || (cell.CellState & FaultEnd);
}

// The program judges most ends, and has suspended the cell by then. The code stays until its next step.
bool takeFaultEnd(Cell &cell, quint8 GOTO_byte1)
{
    if (cell.state != ChannelState::Active && cell.state != ChannelState::Suspended)
        return false;
    const quint8 code = GOTO_byte1 & endedByFault ? GOTO_byte1 : quint8(0);
    const std::optional<quint8> known = std::exchange(cell.faultEnd, code);
    if (code == 0 || code == known)
        return false;
    // An empty `known` means a first look: a code found then on a suspended cell may be old and is
    // only noted. With 0 known, code 144 on a suspended cell is reported, while 129 isn't, being
    // below firstTrayAction.
    return (known && code >= firstTrayAction) || (cell.state == ChannelState::Active && cell.CellState == 0);
}

} // namespace

CellLimits limitsOf(const ChannelConfig &config, const TSafetySettings &safety)
{
    constexpr double never = 1e11, shortestDelay = 0.1;
    // A timeFactor of zero would divide by zero below. A delay of 2 with a timeFactor of 1 gives
    // 12000 ticks; without a usable delay the limit is `never`, which leaves the arming to a good
    // voltage.
    const bool isForced = safety.ForceVChecksDelay > shortestDelay && config.timeFactor > 0;
    return {.VSafeMax = config.countOf(safety.VSafeHi),
            .VSafeMin = config.countOf(safety.VSafeLo),
            .VSafeCheckDelay = isForced ? safety.ForceVChecksDelay / config.timeFactor * 6000 : never};
}

CellCheck &CellCheck::operator|=(const CellCheck &other)
{
    needsAction |= other.needsAction;
    needsStoring |= other.needsStoring;
    countsAgain |= other.countsAgain;
    hasEndedByFault |= other.hasEndedByFault;
    return *this;
}

CellCheck takeState(Cell &cell, ChannelState state, bool isBeingStopped)
{
    const bool isLoading = state == ChannelState::Start; // and may be stopped, or refused, before it goes on
    // The new state is stored whatever the rest yields. Start doesn't count as running, so a cell
    // that goes from Suspended to Start to Active is taken up twice, and only the second time does
    // it go on.
    const bool isTakenUp =
        !runs(std::exchange(cell.state, state)) && (runs(state) || isLoading) && !isBeingStopped;
    const bool goesOn = isTakenUp && !isLoading;
    if (goesOn) // and may meet the same end again
        cell.faultEnd = quint8(0);
    // The operator may have cleared it while its board was away.
    const bool countsAgain =
        (isTakenUp || state == ChannelState::Active) && std::exchange(cell.StateCleared, false);
    if (!goesOn || !wasSuspendedForFault(cell))
        return {.countsAgain = countsAgain};
    cell.watchAgain(); // somebody has resumed it at the tester
    return {.needsStoring = true, .countsAgain = countsAgain};
}

CellCheck checkCell(Cell &cell, const records::chInfoType &info, const CellLimits &limits)
{
    // A channel that had lost its power or its board is watched again as soon as it charges on.
    if (cell.state == ChannelState::Active)
        cell.CellState &= quint8(~ChannelProblem);
    // Comes before the test of CellState, since a code from firstTrayAction on counts even for a
    // cell that already has a fault.
    if (takeFaultEnd(cell, info.GOTO_byte1)) {
        cell.CellState |= FaultEnd;
        return {.needsAction = true, .hasEndedByFault = true};
    }
    if (cell.CellState != 0)
        return {};
    if (cell.state == ChannelState::Problem || cell.state == ChannelState::PowerFail
        || cell.state == ChannelState::NoController)
        cell.CellState |= ChannelProblem;
    if (cell.state != ChannelState::Active)
        return {};

    CellCheck found;
    const bool isUsable = hasVoltage(info);
    const bool isDue = double(info.step_time) > limits.VSafeCheckDelay;
    found.needsStoring |= arm(cell.VSafeMinCheckState, isUsable && info.voltage > limits.VSafeMin, isDue);
    found.needsStoring |= arm(cell.VSafeMaxCheckState, isUsable && info.voltage < limits.VSafeMax, isDue);
    // The sums are made as int, so they can't wrap. With VSafeMax at 50000 the first reading that
    // is too high is 50066; with VSafeMin at 20000 the first that is too low is 19934.
    const bool isHigh = isUsable && info.voltage > limits.VSafeMax + tolerance;
    const bool isLow = isUsable && info.voltage < limits.VSafeMin - tolerance;
    // What was armed above stays armed and is still reported for storing; only the firing is left
    // out.
    if (cell.endedStep.noteWhetherDoubtful(info, isHigh || isLow))
        return found;
    found.needsAction |= fire(cell.VSafeMaxCheckState, isHigh, cell.CellState, AboveVSafeHi)
                         || fire(cell.VSafeMinCheckState, isLow, cell.CellState, BelowVSafeLo);
    return found;
}

bool awaitsAction(Cell &cell, const records::chInfoType &info, const CellLimits &limits)
{
    using enum VoltageCheck;
    const bool isHigh = cell.VSafeMaxCheckState == Fired && info.voltage > limits.VSafeMax + tolerance;
    const bool isLow = cell.VSafeMinCheckState == Fired && info.voltage < limits.VSafeMin - tolerance;
    return cell.state == ChannelState::Active && hasVoltage(info) && (isHigh || isLow)
           && !cell.endedStep.noteWhetherDoubtful(info, true);
}

void TrayTally::add(const Cell &cell)
{
    using enum ChannelState;
    if (cell.state == Blocked || cell.state == NotUsed || (cell.CellState & Empty) || cell.StateCleared)
        return;
    // While the tester waits for its power, each counted cell goes under PowerFail, whatever state
    // it shows. The mask keeps the index within the 256 counters.
    ++m_counts[size_t(m_powerFail ? ChannelState::PowerFail : cell.state) & 0xFF];
    ++m_total;
}

TrayStatus TrayTally::status() const
{
    using enum ChannelState;
    // With no cell counted, 0 == 0 holds and the tray is Available.
    if (all(Available))
        return TrayStatus::Available;
    if (all(Active))
        return TrayStatus::Active;
    if (all(Suspended))
        return TrayStatus::Suspended;
    if (all(Completed))
        return TrayStatus::Complete;
    if (all(Problem))
        return TrayStatus::Problem;
    if (m_powerFail)
        return TrayStatus::PowerFail;
    if (all(NoController))
        return TrayStatus::NoController;
    const bool isOutOfReach = any(PowerFail) || any(NoController);
    const bool isAboutToRun = any(Start) || any(Starting) || any(Waiting); // and needs its contacts
    // 100 active and 28 completed cells still make an active tray; one suspended cell among them
    // makes it Mixed.
    if (any(Active) && any(Completed) && !any(Suspended) && !any(Problem) && !isOutOfReach)
        return TrayStatus::Active;
    if (any(Completed) && !any(Active) && !isAboutToRun && !isOutOfReach)
        return TrayStatus::CompleteWithFaults;
    return TrayStatus::Mixed;
}

std::optional<SwitchInput> switchInputOf(formats::TraySwitchType type, int StartChannel)
{
    using enum formats::TraySwitchType;
    // StartChannel 0 gets offset 255, which none of the cases below accepts.
    const int offset = StartChannel == 0 ? 255 : (StartChannel - 1) % 256;
    switch (type) {
    case Combined128:
        if (offset == 0)
            return SwitchInput{StartChannel, 8};
        if (StartChannel <= 128) // its switch can't be read
            return std::nullopt;
        return SwitchInput{StartChannel - 128, 11};
    case Delayed32To256:
        if (offset % 32 != 0)
            return std::nullopt;
        // StartChannel 97 has offset 96 and gives channel 1, bit 8 + 3 = 11.
        return SwitchInput{StartChannel - offset, 8 + offset / 32};
    case Combined64:
        // Bit 10 is passed over: StartChannel 65 gives bit 9 and 129 gives bit 11, both of channel
        // 1.
        for (const auto &[place, bit] :
             {std::pair(0, 8), std::pair(64, 9), std::pair(128, 11), std::pair(192, 12)}) {
            if (place == offset)
                return SwitchInput{StartChannel - offset, bit};
        }
        return std::nullopt;
    default:
        return std::nullopt;
    }
}

} // namespace formation
