#include "formats/datafile/cycles/halfcycles.h"

#include "formats/datafile/modecodes.h"
#include "platform/texts/text.h"

namespace formats {

using enum TModeType;

namespace {

constexpr double secondsPerMinute = 60, secondsPerHour = 3600;
constexpr int legacyVariables = 15;

TModeType opposite(TModeType kind)
{
    return kind == C ? D : C;
}

bool isYes(char option)
{
    return option == 'Y' || option == 'y';
}

bool isNo(char option)
{
    return option == 'N' || option == 'n';
}

} // namespace

bool mayCharge(QStringView SType)
{
    static constexpr std::array<QStringView, 7> types = {u"Charge",  u"Chg Func", u"Ext Chg", u"Pls Chg",
                                                         u"SMB Chg", u"Scan",     u"SubRout"};
    return std::ranges::find(types, SType.trimmed()) != types.end();
}

std::vector<CycleStep> cycleStepsOf(std::span<const StepParamStr> rows)
{
    std::vector<CycleStep> steps;
    steps.reserve(rows.size());
    for (const StepParamStr &row : rows)
        steps.push_back({row.SType, row.Option2, row.Option3});
    return steps;
}

void HalfCycles::Series::add(double value)
{
    if (++count == 1)
        first = value;
    last = value;
    sum += value;
}

HalfCycles::HalfCycles(FileType format, const TAllTimeData &data, TDCIRData &dcir, THalfCycleData &summary)
    : m_legacy(format == LegacyFile), m_data(data), m_dcir(dcir), m_summary(summary)
{}

void HalfCycles::reset()
{
    m_state = {};
    m_summary.Cyc = 0;
    m_summary.HalfCycleNumCalc = 0;
}

void HalfCycles::setProcedure(std::vector<CycleStep> rows, int stepCount)
{
    m_rows = std::move(rows);
    const size_t steps = size_t(std::max(stepCount, 0));
    const size_t end = std::min(m_rows.size(), steps + 1);
    m_neverCharges = end > 1
                     && std::none_of(m_rows.begin() + 1, m_rows.begin() + qsizetype(end),
                                     [](const CycleStep &step) { return mayCharge(step.SType); });
    if (!m_legacy)
        m_rows.resize(std::min(m_rows.size(), steps));
}

bool HalfCycles::summarise(const RecordFacts &facts)
{
    classify(facts);
    countOn();
    followTime();
    followWaveform();
    const bool isClosed = followHalfCycle(facts);
    m_state.leftOut += leaveOutHalf(m_summary.HalfCycleNumCalc + 1 + m_state.leftOut);
    const bool flows = m_state.ChMode == C || m_state.ChMode == D;
    if (isClosed) {
        m_state.counters.begin();
        if (flows && !m_state.steps.isBeginning()) // its step has left out that record, and flowed up to here
            accumulate(facts);
    }
    if (flows) {
        m_state.flowVoltage = point().Voltage;
        m_state.flowCurrent = point().Current;
    }
    return isClosed;
}

// A waveform's counters stay as recorded.
void HalfCycles::countOn()
{
    const size_t step = point().StepNum;
    if (m_state.ChMode != WF)
        m_state.counters.take(point(), {.beginsAnew = step < m_rows.size() && !isYes(m_rows[step].Option2)});
}

// No current of this test has flowed before its first step, nor in steps that recorded nothing.
void HalfCycles::followTime()
{
    State &s = m_state;
    s.goesOn = s.steps.follow(point(), s.ChMode == WF);
    const bool isFirst = !s.OldTestTime, isBeginning = s.steps.isBeginning();
    // A step may leave out the record of its beginning.
    const double begin = point().TestTime - (isBeginning ? 0 : point().StepTime);
    if (isFirst || isBeginning || (!s.goesOn && begin > *s.OldTestTime))
        s.OldTestTime = begin;
    if (isFirst)
        s.charge.endTime = s.discharge.endTime = *s.OldTestTime / secondsPerMinute;
}

// Its counters go both ways, in some steps up with a discharge.
void HalfCycles::followWaveform()
{
    State &s = m_state;
    const auto before = std::exchange(s.recorded, {point().Capacity, point().Energy});
    if (s.ChMode != WF && s.OldChMode != WF)
        s.takenByWaveform = {};
    if (s.ChMode != WF)
        return;
    const bool isKnown = point().StepNum < m_rows.size();
    const bool isAnew = !s.goesOn && !(isKnown && isYes(m_rows[point().StepNum].Option2));
    const double sign = isKnown && isYes(m_rows[point().StepNum].Option3) ? 1 : -1;
    s.takenByWaveform.Capacity += sign * (s.recorded.Capacity - (isAnew ? 0 : before.Capacity));
    s.takenByWaveform.Energy += sign * (s.recorded.Energy - (isAnew ? 0 : before.Energy));
}

bool HalfCycles::followHalfCycle(const RecordFacts &facts)
{
    const bool newCycle = followCycle();
    if (isDischargeOnly(facts) && closesDischargeOnlyCycle(newCycle)) {
        if (!newCycle && !m_state.discharge.VStart) { // only rests have followed the last one
            accumulate(facts);
            return false;
        }
        m_state.reliedOnLastSection = true;
        processDischargeOnlyEnd(facts);
    } else {
        if (takeEndOf(C, facts)) {
            processEndOf(C);
        } else if (takeEndOf(D, facts)) {
            processEndOf(D);
        } else if (IsEndOfWF()) {
            ProcessEndOfWF();
        } else {
            accumulate(facts);
            return false;
        }
        m_state.reliedOnLastSection |= point().EndCode == endcode::endOfTest;
    }
    if (m_legacy || m_state.ChMode == WF) // or each record of the waveform would end it again
        m_state.ActualMode = followMode(m_state.ActualMode, m_state.ChMode);
    m_state.LastRecNum = point().RecNum;
    return true;
}

bool HalfCycles::IncHalfCycleNum(const RecordFacts &facts, qint32 &CycleNumCalc)
{
    classify(facts);
    if (followCycle() && m_state.ActualMode == D && isDischargeOnly(facts)) {
        m_state.reliedOnLastSection = true;
        m_state.ActualMode = followMode(m_state.ActualMode, m_state.ChMode);
        CycleNumCalc += 2;
        return true;
    }
    bool ended = takeEndOf(C, facts) || takeEndOf(D, facts);
    if (ended && point().EndCode == endcode::endOfTest) {
        m_state.reliedOnLastSection |= followMode(m_state.ActualMode, m_state.ChMode) != m_state.ActualMode;
        return true;
    }
    if (ended)
        ++CycleNumCalc;
    if (IsEndOfWF()) {
        CycleNumCalc += takeHalvesOfWaveform(CycleNumCalc);
        ended = false;
    }
    CycleNumCalc += leaveOutHalf(CycleNumCalc);
    m_state.ActualMode = followMode(m_state.ActualMode, m_state.ChMode);
    return ended;
}

void HalfCycles::classify(const RecordFacts &facts)
{
    m_state.OldChMode = std::exchange(m_state.ChMode, facts.waveform ? WF : modeClassOf(point().Mode));
}

bool HalfCycles::followCycle()
{
    return std::exchange(m_state.OldCycle, point().CycleNumProc) != point().CycleNumProc;
}

bool HalfCycles::isDischargeOnly(const RecordFacts &facts) const
{
    return m_neverCharges && (!m_legacy || facts.inLastSection);
}

bool HalfCycles::closesDischargeOnlyCycle(bool newCycle) const
{
    if (m_state.ActualMode != D) // none has begun
        return false;
    return newCycle ? m_legacy || point().CycleNumProc > 1 : point().EndCode == endcode::endOfTest;
}

bool HalfCycles::takeEndOf(TModeType kind, const RecordFacts &facts)
{
    const State &s = m_state;
    const bool turns = s.OldChMode != opposite(kind) && (s.ChMode == opposite(kind) || s.ChMode == WF)
                       && (s.ActualMode == kind || s.RevPlsMode == kind);
    if (turns)
        return stepEndsHalfCycle(kind);
    return point().EndCode == endcode::endOfTest && s.ActualMode == kind
           && (!m_legacy || facts.inLastSection);
}

// The current turns, but the options of the step may mark it as a reverse pulse within the half-cycle.
bool HalfCycles::stepEndsHalfCycle(TModeType kind)
{
    if (point().StepNum >= m_rows.size())
        return false;
    const CycleStep &step = m_rows[point().StepNum];
    if (m_state.ChMode == WF) { // it stands for itself, also where it goes on counting
        m_state.RevPls = false;
        m_state.RevPlsMode = E;
        m_state.goesOnFrom = isYes(step.Option2) ? std::optional(kind) : std::nullopt;
        return true;
    }
    const bool leavesPulse = isYes(step.Option2) && isNo(step.Option3);
    if (!m_state.RevPls) {
        if (!isYes(step.Option2) || !isYes(step.Option3)) {
            m_state.RevPlsMode = E; // or each rest from here on would end this half-cycle again
            return true;
        }
        m_state.RevPls = true;
        m_state.RevPlsMode = kind;
        return false;
    }
    const bool ordinary = isNo(step.Option2) && isNo(step.Option3);
    if (leavesPulse || ordinary)
        m_state.RevPls = false;
    if (ordinary)
        m_state.RevPlsMode = E;
    return ordinary;
}

bool HalfCycles::IsEndOfWF() const
{
    return m_state.OldChMode == WF && m_state.ChMode != WF && m_state.ActualMode == WF;
}

// How many it counts for at its end: both halves of a cycle, or one if it has gone on with the counters of
// the half-cycle before.
int HalfCycles::takeHalvesOfWaveform(qint32 halfCycle)
{
    const auto goesOnFrom = std::exchange(m_state.goesOnFrom, std::nullopt);
    if (!goesOnFrom)
        return 2;
    m_state.evenDischarges = (halfCycle % 2 == 0) == (*goesOnFrom == C);
    return 1;
}

// 1 where what flows next behind such a waveform belongs to the other half of a cycle. A charge or another
// waveform begins one. Discharges stay where those before were, or charges would be parted from them.
// Half-cycles count from 1, so that the second half of each cycle has an even number.
int HalfCycles::leaveOutHalf(qint32 halfCycle)
{
    State &s = m_state;
    if (!s.evenDischarges || s.ChMode == R || s.ChMode == E)
        return 0;
    const bool shouldBeEven = s.ChMode == D && *s.evenDischarges;
    if (s.ChMode != WF)
        s.evenDischarges.reset();
    return (halfCycle % 2 == 0) == shouldBeEven ? 0 : 1;
}

void HalfCycles::accumulate(const RecordFacts &facts)
{
    State &s = m_state;
    if (s.OldChMode != R && s.ChMode == R)
        s.FirstRest = true;
    if (s.FirstRest && facts.endsStep) {
        s.FirstRest = false;
        side(s.ActualMode).VEnd1 = float(point().Voltage);
    }
    if (facts.acImpedance)
        s.acImpedances.add(*facts.acImpedance);

    s.ActualMode = followMode(s.ActualMode, s.ChMode);
    if (s.ChMode == C || s.ChMode == D) {
        accumulateSide(side(s.ChMode), facts);
    } else if (isStopped(point().Mode) && (s.OldChMode == C || s.OldChMode == D)
               && !endsStep(facts.OldECode)) {
        // Current flowed until the stop, whose record has neither it nor the voltage under load.
        accumulateFlow(side(s.OldChMode), s.flowVoltage, s.flowCurrent);
    } else if (s.ChMode == WF) {
        accumulateSide(side(opposite(s.LastHalfCycleMode)), facts);
    }
    s.OldTestTime = point().TestTime;
    s.OldCurrent = float(point().Current);
    s.OldVoltage = float(point().Voltage);
}

void HalfCycles::accumulateSide(Side &running, const RecordFacts &facts)
{
    constexpr double noise = 10 / 65535.; // of the full scale: ten steps of the board's converter
    State &s = m_state;
    const double V = point().Voltage, I = point().Current;
    if (!running.VStart) {
        running.VStart = float(V);
        running.VEnd1 = 0; // a rest before the half-cycle is not its own
    }
    if (point().RecNum < s.LastRecNum) { // the test was started again
        running.VStart = float(V);
        s.LastRecNum = point().RecNum;
    }
    running.IEnd = float(I);
    running.VEnd = float(V);
    accumulateFlow(running, V, I);

    if (point().EndCode == endcode::pulseSecondLevel && facts.OldECode == endcode::pulseFirstLevel
        && std::abs(I - s.OldCurrent) > noise * facts.fullScale) {
        s.pulses.add(-std::abs(V - s.OldVoltage) / (I - s.OldCurrent));
        running.lastPulseR = float(s.pulses.last);
        if (s.pulses.count == 1)
            running.firstPulseR = running.lastPulseR;
    }
}

// Since the record before.
void HalfCycles::accumulateFlow(Side &running, double V, double I)
{
    const double interval = point().TestTime - *m_state.OldTestTime;
    const CounterSum::Counters counted = m_state.counters.sum();
    running.capacity = counted.Capacity;
    running.energy = counted.Energy;
    m_state.AccTime += interval;
    running.integrals.time += interval;
    running.integrals.current += I * interval;
    running.integrals.voltage += V * interval;
    if (I != 0)
        running.integrals.resistance += V / I * interval;
    if (V != 0)
        running.integrals.conductance += I / V * interval;
}

void HalfCycles::processEndOf(TModeType kind)
{
    Side &ended = side(kind);
    THalfCycleData &out = m_summary;
    m_state.LastHalfCycleMode = kind;
    out.HCMode = kind;
    out.RecNum = point().RecNum - 1;
    out.HalfCycleTime = point().TestTime / secondsPerMinute;
    out.TimeAct = m_state.AccTime / secondsPerMinute;
    out.TimeTot = out.HalfCycleTime - side(opposite(kind)).endTime;
    out.VStart = std::exchange(ended.VStart, std::nullopt).value_or(0);
    out.VEnd = ended.VEnd;
    out.VEnd1 = ended.VEnd1;
    out.VEnd2 = m_state.OldVoltage;
    out.IEnd = ended.IEnd;
    out.PulseRFirst = ended.firstPulseR;
    out.PulseRMean = m_state.pulses.mean();
    out.PulseRLast = ended.lastPulseR;
    writeMeans(ended);
    if (kind == D)
        writeDischargeResults();
    closeSide(kind);
}

// A cycle without a charge still takes two half-cycle numbers.
void HalfCycles::processDischargeOnlyEnd(const RecordFacts &facts)
{
    const double begin = m_state.discharge.endTime;
    processEndOf(D);
    m_summary.TimeTot = m_summary.HalfCycleTime - begin;
    ++m_summary.HalfCycleNumCalc;
    m_summary.Cyc = point().CycleNumProc;
    if (m_state.ChMode == D)
        m_state.discharge.VStart = float(point().Voltage);
    if (!m_legacy && facts.acImpedance)
        m_state.acImpedances.add(*facts.acImpedance);
}

// A waveform stands for both halves of a cycle, and its summary for the half that was due.
void HalfCycles::ProcessEndOfWF()
{
    const TModeType last = m_state.LastHalfCycleMode, due = opposite(last);
    const int sign = due == D ? 1 : -1;
    side(due).capacity = sign * m_state.takenByWaveform.Capacity;
    side(due).energy = sign * m_state.takenByWaveform.Energy;
    processEndOf(due);
    m_state.LastHalfCycleMode = last;
    numberWaveform();
    side(last).endTime = side(due).endTime;
    side(due).VStart = float(point().Voltage);
    m_state.acImpedances = {};
}

// A row of a table ends with an even number, so that a waveform that went on counting has the last one of its
// cycle, unless a discharge follows at once that ends it.
void HalfCycles::numberWaveform()
{
    const qint32 own = m_summary.HalfCycleNumCalc;
    const int halves = takeHalvesOfWaveform(own);
    const qint32 next = own + halves + leaveOutHalf(own + halves);
    const bool sharesCycle = m_state.ChMode == D && next == own + 1;
    m_summary.HalfCycleNumCalc += halves == 2 ? 1 : sharesCycle ? 0 : own % 2;
    m_state.leftOut = next - m_summary.HalfCycleNumCalc - 1;
}

void HalfCycles::writeMeans(const Side &ended)
{
    const auto mean = [](double integral, double time) { return time == 0 ? 0 : float(integral / time); };
    const auto &[voltage, current, resistance, conductance, time] = ended.integrals;
    m_summary.MeanV = mean(voltage, time);
    m_summary.MeanP = mean(ended.energy * secondsPerHour, m_state.AccTime);
    m_summary.MeanI = mean(current, time);
    m_summary.MeanR = mean(resistance, time);
    m_summary.MeanS = mean(conductance, time);
}

void HalfCycles::writeDischargeResults()
{
    THalfCycleData &out = m_summary;
    std::copy_n(m_data.VarData.begin(), m_legacy ? legacyVariables : out.VarData.size(), out.VarData.begin());
    out.DCIRFirst = m_dcir.FirstHCDCIR;
    out.DCIRMean = m_dcir.HCDCIRCount == 0 ? 0 : float(m_dcir.HCDCIRSum / m_dcir.HCDCIRCount);
    out.DCIRLast = m_dcir.LastHCDCIR;
    out.ACImpFirst = float(m_state.acImpedances.first);
    out.ACImpMean = m_state.acImpedances.mean();
    out.ACImpLast = float(m_state.acImpedances.last);
}

// What every kind of end does. The record that ends a half-cycle is the first of the next.
void HalfCycles::closeSide(TModeType kind)
{
    State &s = m_state;
    Side &ended = side(kind);
    m_summary.HalfCycleNumCalc += 1 + std::exchange(s.leftOut, 0);
    m_summary.Capacity = float(ended.capacity);
    m_summary.Energy = float(ended.energy);
    ended.endTime = point().TestTime / secondsPerMinute;
    ended.firstPulseR = ended.lastPulseR = 0;
    side(opposite(kind)).VStart = float(point().Voltage);
    s.charge.integrals = s.discharge.integrals = {};
    s.charge.VEnd1 = s.discharge.VEnd1 = 0;
    s.AccTime = 0;
    s.pulses = {};
    if (kind == D)
        s.acImpedances = {};
    m_dcir.beginHalfCycle();
}

} // namespace formats
