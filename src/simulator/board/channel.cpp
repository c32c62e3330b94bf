/*
 * Runs a test procedure from a channel's memory, tick by tick, as the channel's firmware would.
 * Writes fill the memory or replace the status, start begins the step that the status names, and
 * each tick counts, samples and decides whether the step ends, a pulse changes or a report is due.
 * Leaving a step passes through loops and cycle steps at once to the next that takes time. Points
 * collect in a queue until the board takes them. Hardware that holds one step at a time instead
 * asks the PC for the next.
 */
#include "simulator/board/channel.h"

#include "platform/bytes.h"
#include "records/devices/auxiliary.h"

namespace simulator {
namespace {

constexpr quint8 stepUnderWay = 8;    // of MRBstate
constexpr quint8 impedanceRecord = 4; // of Flags1
using records::chInfoType;
using records::dlERParam;

// A channel's memory
constexpr int memorySize = 0x10000;
constexpr int statusPointAddress = 8; // what is written here becomes the channel's status
constexpr int statusAreaAddress = 18; // where the status can be read

constexpr std::size_t pointBufferSize = 4096;
constexpr int maxControlSteps = 100'000; // in a row; more is a procedure that spins
constexpr qint64 endlessStepTime = 0x7FFF'7FFF'FFFF;
constexpr double readBackSeconds = 0.1;
constexpr quint8 multiLevelTiming = 5;

// What a high-power channel's start flag goes through, from the check of its relays to the power. From the
// charging of its capacitors on the start can be called off.
constexpr quint8 startFlags[] = {0x58, 0x50, 0x48, 0x40, 0x38, 0x30, 0x28, 0x20, 0x18, 0x10};
constexpr quint8 capacitorsCharge = 0x30;
constexpr double secondsPerStartFlag = 0.1;
constexpr int startFlagAt = offsetof(records::TAuxBlockSettings, STFLAG);

Mode modeOf(const Step &step)
{
    switch (step.kind()) {
    case StepKind::Charge:
    case StepKind::Discharge:
    case StepKind::Rest:
    case StepKind::ExternalCharge:
    case StepKind::ExternalDischarge:
    case StepKind::Chamber:
    case StepKind::CallsPc:
        return Mode(step.kind());
    case StepKind::PulseCharge:
    case StepKind::PulseDischarge:
        // Pulses with several levels, or without pulse data, aren't simulated; beginStep then
        // records that and the channel stands in Problem.
        return step.pulse() && step.pulse()->Oper != multiLevelTiming ? Mode(step.kind()) : Problem;
    case StepKind::DigitalOutput:
    case StepKind::SetSmartBattery:
        return DigitalOutput;
    case StepKind::Pause:
        return Suspended;
    case StepKind::None:
    case StepKind::End:
        return Complete;
    default:
        return Problem;
    }
}

quint8 codeOf(const dlERParam &condition)
{
    return condition.SType == AutoRangeCurrent ? quint8(Current) : condition.SType;
}

int targetOf(const dlERParam &end, int index)
{
    // Gotos count steps from 1 and the index from 0: a goto of 5 gives index 4, and none at index
    // 4 gives 5.
    return end.SGoto ? end.SGoto - 1 : index + 1;
}

} // namespace

Channel::Channel(const Hardware &hardware, quint8 key)
    : m_hardware(hardware), m_key(key), m_memory(memorySize, 0), m_random(key + 1u)
{
    terminate();
}

void Channel::write(int address, QByteArrayView bytes)
{
    std::copy_n(bytes.begin(), std::min<qsizetype>(bytes.size(), memorySize - address),
                m_memory.begin() + address);
    // Only a write that begins exactly at this address replaces the status; one that merely runs
    // across it stays plain memory.
    if (address == statusPointAddress)
        takeStatus();
    else if (isRunning() && !m_isMaintained) // new set points and gotos hold at once
        m_step = presentStep();
}

Step Channel::presentStep() const
{
    return holdsOneStep() ? readSingleStep(m_memory) : readStep(m_memory, m_status.Step);
}

// A status point neither starts a channel nor stops it.
// A status with a running mode makes the channel run: a resume after a reset sends one.
void Channel::takeStatus()
{
    const bool wasRunning = isRunning();
    m_isMaintained = m_isUnregulated = m_wasMaintained = false;
    m_status = platform::valueAt<chInfoType>(m_memory, statusPointAddress);
    m_status.Chan = m_key;
    m_status.RF1 &= records::modeCodeMask;
    m_step = presentStep();
    // A channel that ran goes on in the mode of its step, while one at rest takes the mode that
    // was sent.
    if (wasRunning && !(isRunning() && isParked())) // on a marker step it keeps the mode that it was sent
        m_status.RF1 = modeOf(m_step);
    // Ends and reports are measured from here, so the totals just sent don't count as progress
    // within the step.
    m_stepBegin = m_lastPoint = sample();
    // Unless a start comes first, a channel that was at rest counts at the real rate for about 0.1
    // real seconds: with ticks of 0.01 s at speed 10 that is 100 ticks, of which one in ten
    // counts.
    m_readBackTicks = wasRunning ? 0 : readBackSeconds / m_hardware.tickSeconds * m_hardware.speed;
    if (holdsOneStep() && m_status.GOTO_byte1 == stepCount)
        finish();
}

QByteArray Channel::read(int address, int count) const
{
    // The live status is laid over a copy, so that reading doesn't change the stored memory.
    QByteArray memory = m_memory;
    memory.replace(statusAreaAddress, sizeof m_status, platform::bytesOf(m_status));
    return memory.mid(address, count).leftJustified(count, 0);
}

QByteArray &Channel::area(quint16 number)
{
    return m_areas.try_emplace(number, memorySize, 0).first->second;
}

void Channel::start()
{
    m_readBackTicks = 0;
    if (isRunning() || mode() == Complete || m_connectingTicks > 0)
        return;
    if (!isHighPower())
        return begin();
    // Ticks of 0.05 s give two for each of the ten flags, 20 in all, before connect lets the step
    // begin.
    m_connectingTicks =
        int(std::size(startFlags)) * std::max(1, int(secondsPerStartFlag / m_hardware.tickSeconds));
    m_status.aux_data.AsBytes[startFlagAt] = startFlags[0];
}

void Channel::begin()
{
    if (holdsOneStep() && m_status.GOTO_byte1 && mode() != AsksForStep) // it was stopped behind its step
        return askForStep();
    if (holdsOneStep())
        beginHalfCycle(readSingleStep(m_memory));
    else
        m_status.Step = quint8(passControlSteps(m_status.Step));
    beginStep();
}

// The relays and the capacitors come first.
void Channel::connect()
{
    const int ticksPerFlag = std::max(1, int(secondsPerStartFlag / m_hardware.tickSeconds));
    if (m_connectingTicks > 0 && --m_connectingTicks == 0)
        begin();
    // The flags are counted back from the end: with two ticks for each, 19 ticks left give the
    // first flag and 1 gives the last. At 0 the flag is cleared.
    m_status.aux_data.AsBytes[startFlagAt] =
        m_connectingTicks > 0 ? *(std::end(startFlags) - 1 - (m_connectingTicks - 1) / ticksPerFlag) : 0;
}

void Channel::stop(Mode mode, quint8 code)
{
    // A stop during an earlier flag doesn't call off the start, and the channel begins its step
    // nonetheless. A flag of 0 passes as well.
    if (m_status.aux_data.AsBytes[startFlagAt] <= capacitorsCharge)
        m_connectingTicks = 0;
    if (!isRunning() && !isWaiting())
        return;
    // The mode and flags are set before record, which copies the status as it stands.
    m_status.RF1 = mode;
    m_status.Flags1 = 0;
    m_status.MRBstate &= quint8(~stepUnderWay);
    regulate();
    if (!m_isMaintained)
        record(code);
}

void Channel::reset()
{
    // A new channel takes the place of this one, so memory, areas, calibration and waiting points
    // are gone. What lies outside the controller is carried over.
    Channel fresh(m_hardware, m_key);
    fresh.cell = cell;
    fresh.errors = errors;
    fresh.flutters = flutters;
    fresh.appliedVolts = appliedVolts;
    *this = std::move(fresh);
}

void Channel::terminate()
{
    // The status and the points that wait are dropped, but the memory keeps its procedure.
    m_status = {.Chan = m_key};
    m_isMaintained = m_isUnregulated = false;
    m_connectingTicks = 0;
    m_points.clear();
    m_sampler = {};
    regulate();
}

void Channel::tick()
{
    if (isHighPower())
        connect();
    if (m_isMaintained)
        cell.pass(m_amperes, m_hardware.tickSeconds);
    if (!isRunning() || m_isMaintained)
        return regulate();
    // The PC doesn't get faster with the simulated time, so whoever waits for it keeps the real one.
    if ((isParked() || --m_readBackTicks > 0) && std::fmod(++m_parkedTicks, m_hardware.speed) >= 1)
        return;

    count();
    regulate();
    const Sample now = sample();
    // The first condition in the list that is met decides where the procedure goes, so the order
    // of the ends matters.
    const auto end = std::ranges::find_if(
        m_step.ends, [&](const dlERParam &each) { return isMet(each, now, m_stepBegin); });
    const auto report = std::ranges::find_if(
        m_step.reports, [&](const dlERParam &each) { return isDue(each, now, m_lastPoint); });
    // One thing happens per tick, in this order: an end goes before a pulse, and a report that
    // falls due together with either is left out.
    if (mode() == DigitalOutput)
        leaveStep(EndedByType, m_step.ends.empty() ? m_status.Step + 1 : targetOf(m_step.ends.front(), 0));
    else if (end != m_step.ends.end())
        leaveStep(EndedByType + codeOf(*end), targetOf(*end, m_status.Step));
    else if (m_step.pulse() && !runPulse())
        leaveStep(EndedByType + quint8(LoopCount), targetOf(*m_step.pulse(), m_status.Step));
    else if (!m_step.reports.empty() && m_step.reports.front().SType == MaxRate)
        takeSample();
    else if (report != m_step.reports.end())
        record(codeOf(*report));
    // The stop adds a last point of its own, and from then on the channel records no more until it
    // is started again.
    if (m_points.size() >= pointBufferSize)
        stop(Problem, BufferFull);
}

void Channel::forceNextStep()
{
    // The status counts steps from 0 and jump from 1, so at index 4 this leaves step 5 for step 6.
    jump(m_status.Step + 1, m_status.Step + 2, Forced);
}

void Channel::jump(int from, int to, quint8 code)
{
    // A pause step may be left by a jump, but not a channel that was suspended in the middle of
    // another step.
    const bool pauses = mode() == Suspended && m_step.kind() == StepKind::Pause;
    if (holdsOneStep()) // it knows no other
        return;
    // The request must name the step that is under way, so one that comes after the step has ended
    // by itself has no effect.
    if (from == m_status.Step + 1 && to >= 1 && (isRunning() || isWaiting() || pauses))
        leaveStep(code, to - 1);
}

void Channel::takeReport(quint8 code)
{
    if (isRunning() || isWaiting())
        record(code);
}

std::optional<chInfoType> Channel::takeDataPoint()
{
    if (m_points.empty())
        return std::nullopt;
    const chInfoType point = m_points.front();
    m_points.pop_front();
    return point;
}

std::optional<records::THighSpeedDP> Channel::takeHighSpeedBlock()
{
    // Without a waiting point any block may go. Otherwise the record number of the first point is
    // the limit, which keeps the records in order.
    return m_sampler.takeBlockBefore(m_points.empty() ? std::numeric_limits<qint64>::max()
                                                      : m_points.front().Rec_Number);
}

void Channel::leaveStep(quint8 code, int next)
{
    m_status.Flags1 = 0;
    // The target, counted from 1, must be in the status before the point is recorded and before
    // askForStep looks at it.
    if (holdsOneStep())
        m_status.GOTO_byte1 = quint8(next + 1);
    // The closing point must come before the step and its counters change, as it carries the
    // totals of the step that ends.
    if (!isParked() && mode() != Suspended)
        record(code);
    if (holdsOneStep())
        return askForStep();
    m_status.Step = quint8(passControlSteps(next));
    m_step = presentStep();
    // Steps that end, pause or wait for the PC leave the totals as they are, so they can still be
    // read.
    if (modeOf(m_step) < WaitingForPc)
        resetCounters();
    beginStep();
}

// Nothing flows until the PC has sent the next step and a start. A number beyond the last step tells the PC
// what to do with the tray.
void Channel::askForStep()
{
    keepCounters();
    if (m_status.GOTO_byte1 == stepCount)
        return finish();
    m_status.RF1 = AsksForStep;
    m_status.RF2 = Paused;
    regulate();
}

void Channel::finish()
{
    m_status.RF1 = Complete;
    m_status.GOTO_byte1 = 0;
    regulate();
    record(Finished);
}

// The steps that take no time. Returns the first one from `index` on that is of another kind.
int Channel::passControlSteps(int index)
{
    // A procedure that only goes round in loops would otherwise never return; after this many
    // steps it goes on from wherever it stands.
    for (int passed = 0; passed < maxControlSteps; ++passed) {
        const Step step = readStep(m_memory, index);
        if (step.loopLevel()) {
            index = passLoop(step, index);
            continue;
        }
        if (step.kind() == StepKind::AdvanceCycle) {
            m_status.cycle = qint32(quint32(m_status.cycle) + 1);
            // A final cycle of 0 sets no limit. With 3, the step that raises the cycle from 2 to 3
            // leads to the end step.
            if (m_calibration.cal.FinalCyc != 0 && m_status.cycle >= m_calibration.cal.FinalCyc)
                return endStep();
        } else if (!step.doLevel())
            break;
        ++index;
    }
    return std::min(index, stepCount);
}

int Channel::endStep() const
{
    int index = 0;
    while (index < stepCount && readStep(m_memory, index).kind() != StepKind::End)
        ++index;
    // Without an end step this is stepCount, just behind the last one.
    return index;
}

// The counter holds the passes that remain; it is loaded at the end of the first.
int Channel::passLoop(const Step &loop, int index)
{
    const int level = *loop.loopLevel();
    // A counter of 0 means that the loop is entered anew. With a limit of 3 the passes find 3, 2
    // and 1 left, and the third leaves, so the body runs three times.
    const quint16 left = m_status.loopcount[level] ? quint16(m_status.loopcount[level]) : loop.head.VLim;
    m_status.loopcount[level] = qint16(std::max(0, left - 1));

    const Sample now = sample();
    const auto way = std::ranges::find_if(loop.ends, [&](const dlERParam &end) {
        return end.SType == LoopCount ? left <= 1 : isMet(end, now, m_stepBegin);
    });
    if (way != loop.ends.end()) {
        // Whichever condition ends the loop, its counter is cleared, so an outer loop that comes
        // back here gets the full number of passes.
        m_status.loopcount[level] = 0;
        return targetOf(*way, index);
    }
    // The way back leads to the nearest earlier do step of the same level. If there is none, the
    // loop is passed as if it were done.
    for (int earlier = index - 1; earlier >= 0; --earlier) {
        if (readStep(m_memory, earlier).doLevel() == level)
            return earlier;
    }
    return index + 1;
}

void Channel::keepCounters()
{
    m_status.Prev_Time = m_status.step_time;
    m_status.Prev_AmpH = quint64(m_status.amp_ticks);
    m_status.Prev_Watt = m_status.watt_ticks;
    m_status.EXT_PREV_WATT = m_status.EXT_WATT_TICKS;
}

void Channel::resetCounters()
{
    // The old totals must be saved before any of them is set to zero.
    keepCounters();
    if (!m_step.keepsStepTime())
        m_status.step_time = 0;
    if (!m_step.keepsCounters()) {
        m_status.amp_ticks = 0;
        m_status.watt_ticks = 0;
        m_status.EXT_WATT_TICKS = 0;
    }
    // This compares with the direction of the last step, so it must run before beginStep stores
    // the new one.
    beginHalfCycle(m_step);
}

void Channel::beginHalfCycle(const Step &step)
{
    const Mode side = step.direction() > 0 ? Charge : Discharge;
    // A rest has no direction and doesn't split a half cycle: charge, rest and charge again count
    // as one.
    if (!step.direction() || m_status.lastType == side)
        return;
    m_status.Lhc_time = m_status.hc_time;
    m_status.Lhc_amp_ticks = m_status.hc_amp_ticks;
    m_status.Lhc_watt_ticks = m_status.hc_watt_ticks;
    m_status.EXT_LAST_HC_WATT = m_status.EXT_HC_WATT_TICKS;
    m_status.hc_time = m_status.hc_amp_ticks = m_status.hc_watt_ticks = 0;
    m_status.EXT_HC_WATT_TICKS = 0;
}

void Channel::beginStep()
{
    m_step = presentStep();
    m_status.RF1 = modeOf(m_step);
    m_status.GOTO_byte1 = 0;
    m_status.MRBstate = m_step.range | stepUnderWay;
    if (m_step.direction())
        m_status.lastType = m_step.direction() > 0 ? Charge : Discharge;
    m_status.Flags1 = m_step.measuresImpedance() ? impedanceRecord : 0;
    m_pulseIsLow = false;
    regulate();
    // The sample is the zero point for this step's ends and reports, so it is taken only after the
    // new step is regulated.
    m_stepBegin = m_lastPoint = sample();

    if (mode() >= Problem)
        record(mode() == Complete ? Finished : mode() == Suspended ? Paused : NotSimulated);
    else if (m_step.measuresImpedance())
        record(Paused);
    else if (!isParked() && std::ranges::count(m_step.reports, NoFirstPoint, &dlERParam::SType) == 0)
        record(StepBegun);
    m_sampler.beginStep(m_status);
}

bool Channel::isParked() const
{
    // A marker step counts as parked only while its sole end is the endless time; a write that
    // changes that end sets it going.
    return m_status.Step >= firstMarkerStep && m_step.ends.size() == 1
           && m_step.ends.front().Value == endlessStepTime;
}

// False when all pulses are done. A level that is shorter than a tick lasts one.
bool Channel::runPulse()
{
    constexpr quint8 inMilliseconds = 1;
    const dlERParam &pulse = *m_step.pulse();
    const bool inTicks = pulse.Oper == 0;
    const quint64 high = inTicks ? std::max<quint64>(1, pulse.WorkArea[1]) : 1;
    // In ticks, WorkArea[2] is the low time: 3 high and 2 low make a period of 5. Otherwise it is
    // the whole period. The low level lasts at least one tick.
    const quint64 period = std::max(high + 1, pulse.WorkArea[2] + (inTicks ? high : 0));
    const bool isWide = m_hardware.systemType >= 1 && m_hardware.systemType <= 3;
    // Where the count is from zero, a stored 4 means five pulses for a report; elsewhere it means
    // four.
    const bool countsFromZero = pulse.Oper == inMilliseconds || (inTicks && !isWide);
    const quint64 pulsesPerReport = std::max<quint64>(1, pulse.WorkArea[4] + quint64(countsFromZero));
    const quint64 reports = std::max<quint64>(1, pulse.WorkArea[3]);
    const quint64 elapsed = m_status.test_time - m_stepBegin.status.test_time;

    const bool isLow = elapsed % period >= high;
    // The change shows one tick after the level's last, hence the 1 taken off. With a period of 5
    // and two pulses per report, the changes at 8 and 10 belong to the second pulse and are
    // recorded. The code names the level just left, so m_pulseIsLow must still hold it.
    if (isLow != m_pulseIsLow && (elapsed - 1) / period % pulsesPerReport == pulsesPerReport - 1)
        record(m_pulseIsLow ? PulseAtLow : PulseAtHigh);
    m_pulseIsLow = isLow;
    regulate();
    // Four reports of two pulses with a period of 5 end the step at 40.
    return elapsed < period * pulsesPerReport * reports;
}

Sample Channel::sample() const
{
    return {m_status, rangeGain(), quint16(m_calibration.V_Zero), digitalInputs};
}

void Channel::takeSample()
{
    // The unsigned sum lets the number wrap instead of overflowing.
    m_status.Rec_Number = qint32(quint32(m_status.Rec_Number) + 1);
    m_sampler.add(m_status);
}

void Channel::record(quint8 code)
{
    // Samples taken so far have lower record numbers, so their block is closed before this point
    // gets its own.
    m_sampler.closeBlock();
    m_status.RF2 = code;
    m_status.Rec_Number = qint32(quint32(m_status.Rec_Number) + 1);
    m_status.Last_DP_Current = m_status.current;
    m_points.push_back(m_status);
    m_lastPoint = sample();
}

} // namespace simulator
