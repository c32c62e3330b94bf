/*
 * Turns stored records into placed ones: X by quantity and layout, values divided by the basis and
 * signed, and flags for gaps and new lines. next() calls place() for each record in store order.
 * Each call builds on what the record before left behind, its mode, counters, X and sign, so no
 * record may be skipped or taken twice. timeOf() and counterPlace() also decide on the way whether
 * the record is left out, so the flags can be set only after X.
 */
#include "datamgmt/timechart/reading/recordwalk.h"

#include "formats/datafile/modecodes.h"

namespace datamgmt {

using enum CycleLayout;
using datastore::Record;

namespace {

// Stands in for the record before the first. Its 'R' lets a first 'C' or 'D' count as the start of
// a charge or discharge, and its cycle of -1 keeps followsCycle false there.
constexpr Record beforeTheFirst{.CycleNumProc = -1, .MainMode = 'R'};

// Those that "Discharge plotted negative" turns. A host step of other files is whatever came before it.
int signAfter(int last, const Record &record, int FileType)
{
    using namespace formats;
    switch (record.Mode) {
    case mode::discharge:
    case mode::externalDischarge:
    case mode::pulseDischarge:
    case mode::scanDischarge:
    case mode::acImpedance:
        return -1;
    case mode::hostStep:
        return FileType == NGFile ? -1 : last;
    default:
        return 1;
    }
}

bool flows(const Record &record)
{
    const formats::TModeType kind = formats::modeClassOf(record.Mode);
    return kind == formats::TModeType::C || kind == formats::TModeType::D;
}

} // namespace

// m_cycles is built from m_options, as the parameter has been moved from by then. This needs
// m_options to be declared before m_cycles.
RecordWalk::RecordWalk(const datastore::RecordStore &store, const StepLog &steps, RecordOptions options)
    : m_store(store),
      m_steps(steps),
      m_options(std::move(options)),
      m_cycles(m_options.cycles),
      m_last(&beforeTheFirst)
{}

// The result is a view of `room`, so the next call with the same room overwrites it. It is empty
// once m_next has reached `end`, which must not lie beyond the records in the store.
std::span<const PlacedRecord> RecordWalk::next(std::span<PlacedRecord> room, quint32 end)
{
    size_t count = 0;
    for (; count < room.size() && m_next < end; ++count)
        place(room[count]);
    return room.first(count);
}

void RecordWalk::place(PlacedRecord &at)
{
    const Record &record = m_store.records[m_next];
    m_record = &record;
    at = {.record = &record, .step = &m_steps.at(m_next), .index = m_next};
    // Has to follow m_steps.at(), which moves the walk on to this record's run; isFirstOfStep()
    // only looks at the run it finds there.
    m_isFirstOfStep = m_steps.isFirstOfStep(m_next);
    m_startsCharge = record.MainMode == 'C' && m_last->MainMode != 'C';
    m_startsDischarge = record.MainMode == 'D' && m_last->MainMode != 'D';
    if (record.Mode == formats::mode::rest)
        m_rests = true;
    else if (flows(record) || m_startsCharge || m_startsDischarge)
        m_rests = false;

    if (m_options.NegDis)
        m_currentSign = signAfter(m_currentSign, record, m_store.file.header.FileType);
    at.currentSign = m_currentSign;
    at.Capacity = record.Capacity / m_options.basis;
    // A record with an energy of exactly 0 repeats the one before. m_lastEnergy has been divided
    // by the basis already.
    at.Energy = record.Energy == 0 ? m_lastEnergy : record.Energy / m_options.basis;
    at.Current = record.Current / m_options.basis * m_currentSign;

    // What comes before the first charge or discharge belongs to a cycle too.
    if (m_next == 0 && m_options.quantity != TimeXQuantity::Cycle)
        filter();
    // Both comparisons rest on the order of the enumerators. Of the layouts they take in
    // IndividualFrom0 and the three after it.
    const bool isIndividual =
        m_options.layout >= IndividualFrom0 && m_options.quantity <= TimeXQuantity::Energy;
    switch (m_options.quantity) {
    case TimeXQuantity::Time:
        at.X = timeOf(record) / m_options.XScale;
        break;
    case TimeXQuantity::Capacity:
        // XScale multiplies capacities and energies, but divides times.
        at.X = counterPlace(record.Capacity, m_last->Capacity) * m_options.XScale;
        break;
    case TimeXQuantity::Energy:
        at.X = counterPlace(record.Energy, m_last->Energy) * m_options.XScale;
        break;
    case TimeXQuantity::Voltage:
        if (record.MainMode != m_last->MainMode)
            filter();
        at.X = record.Voltage;
        break;
    case TimeXQuantity::Cycle:
        at.X = record.CycleNumProc;
        at.followsCycle = record.CycleNumProc != m_last->CycleNumProc && m_last->CycleNumProc >= 0;
        break;
    }
    at.lastX = m_lastX;
    at.lastRecNum = m_last->RecNum;

    at.isLeftOut = m_isLeftOut || (isIndividual && m_rests);
    // Of several records left out in a row only the first begins a gap. The very first record
    // never does, as there is no line before it to break.
    at.beginsGap = at.isLeftOut && !m_wasLeftOut && m_next > 0;
    // With a charge that ends at 0 and a discharge that counts up from there, X doesn't fall at
    // the turn, so the comparison with m_lastX alone would join the two.
    const bool turnsAtCentre = m_options.layout == IndividualCentred
                               && m_options.quantity != TimeXQuantity::Time
                               && (m_startsCharge || m_startsDischarge);
    const bool startsAnew = isIndividual && (at.X < m_lastX || turnsAtCentre);
    // Against the programmed cycle, only whole cycles have points that could be missing.
    const bool isTorn = takeLoss() && (m_options.quantity != TimeXQuantity::Cycle || at.followsCycle);
    at.startsLine = (isTorn || startsAnew) && !m_wasLeftOut && m_next > 0;

    m_wasLeftOut = at.isLeftOut;
    m_last = &record;
    m_lastEnergy = at.Energy;
    m_lastX = at.X;
    ++m_next;
}

// Compares only the next loss, so the losses must be in ascending order and place() must ask for
// each record, even where the answer changes nothing. A loss that was passed over would hide those
// after it.
bool RecordWalk::takeLoss()
{
    if (m_nextLoss == m_store.losses.size() || m_store.losses[m_nextLoss] != m_next)
        return false;
    ++m_nextLoss;
    return true;
}

// In seconds. Where a layout begins at 0 again, the time since the record before counts already.
double RecordWalk::timeOf(const Record &record)
{
    constexpr double secondsPerDay = 86400;
    // DPtTime and StartDateTime are in days, TestTime in seconds: half a day after the start
    // becomes 43200.
    const double TestTime =
        (m_options.byDataPointTime ? (record.DPtTime - m_store.file.header.StartDateTime) * secondsPerDay
                                   : record.TestTime)
        + m_options.TimeOffset;
    // m_lastTestTime begins at 0, so for the first record this is its whole test time, offset
    // included.
    const double passed = TestTime - std::exchange(m_lastTestTime, TestTime);
    const bool changes = record.MainMode != m_last->MainMode;
    const bool isDischarge = record.MainMode == 'D';
    switch (m_options.layout) {
    case Continuous:
        if (changes)
            filter();
        return m_options.byLoadTime ? m_load.AccumulateLoadTime(record, m_steps.at(m_next).load) : TestTime;
    case Cyclic:
        if (changes)
            filter();
        // Time runs backwards in a discharge: after 100 s of charge, 30 s of discharge lead to 70.
        return m_time += isDischarge ? -passed : passed;
    case IndividualCentred:
        if (changes)
            filter();
        return m_time = m_startsCharge ? passed : m_time + passed;
    case IndividualFrom0:
        // A charge is kept or left out by the cycle of its first record, a discharge record by
        // record.
        if (isDischarge || m_startsCharge)
            filter();
        break;
    case Discharges:
        if (isDischarge)
            filter();
        else if (m_startsCharge)
            m_isLeftOut = true;
        break;
    case Charges:
        if (m_startsDischarge)
            m_isLeftOut = true;
        else if (m_startsCharge)
            filter();
        break;
    }
    // A rest at 100 s followed by charge records at 110 and 120 s gives 0, 10 and 20.
    return m_time = m_rests ? 0 : m_startsCharge || m_startsDischarge ? passed : m_time + passed;
}

// Where each half-cycle stands alone: what its steps had counted when the counter began anew.
void RecordWalk::followHalfCycle(double before, bool beginsAnew)
{
    const StepFacts &step = m_steps.at(m_next);
    const bool countsBothWays = step.load.isWaveform;
    // Only in its last part has a test that never charges a half-cycle for each of its cycles.
    const bool beginsCycle = step.onlyDischarges && m_record->CycleNumProc != m_last->CycleNumProc;
    // A waveform load comes in here with each record, so nothing is ever added to its counter.
    if (m_record->HalfCycleNum != m_last->HalfCycleNum || beginsCycle || countsBothWays) {
        m_offset = 0;
        m_isCounted = false;
    } else if (beginsAnew && m_isCounted) {
        // Before a current has flowed in this half-cycle, `before` may still be the count of the
        // former one; hence m_isCounted. If a step ends at 0.8 and the next begins at 0, a count
        // of 0.1 in the latter stands at 0.9.
        m_offset += before;
    }
    m_isCounted |= flows(*m_record) && !countsBothWays;
}

// For a capacity or energy, which begins at 0 with most steps.
double RecordWalk::counterPlace(double counter, double last)
{
    const double now = std::abs(counter / m_options.basis), before = std::abs(last / m_options.basis);
    const bool turns = m_startsCharge || m_startsDischarge;
    // The first record of a step may have counted a little already. After 2.0 a count of 0.001 is
    // below the limit of 0.002 and begins anew, while 0.5 is taken as the same counter going on.
    const bool beginsAnew = m_isFirstOfStep && now < before / 1000;
    const char MainMode = m_record->MainMode;
    if (m_options.layout >= IndividualFrom0)
        followHalfCycle(before, beginsAnew);
    switch (m_options.layout) {
    case Continuous:
        if (MainMode != m_last->MainMode)
            filter();
        if (beginsAnew)
            m_offset += before;
        return now + m_offset;
    case Cyclic:
        if (turns)
            filter();
        // Adds the last count in the old direction, so m_direction may turn only afterwards. A
        // charge from 0 to 2 leaves an offset of 2, and a discharge of 0.5 then stands at 1.5.
        if (turns || beginsAnew)
            m_offset += m_direction * before;
        if (turns)
            m_direction = m_startsCharge ? 1 : -1;
        return m_offset + m_direction * now;
    case IndividualFrom0:
        if (MainMode == 'D' || m_startsCharge)
            filter();
        return now + m_offset;
    case IndividualCentred: {
        if (turns)
            filter();
        if (m_last->MainMode == 'C' && MainMode != 'C')
            ++m_charges;
        if (MainMode != 'C')
            return now + m_offset;
        // Moves a charge to the left by its total: with a total of 2 and no offset, a count of 0.5
        // stands at -1.5 and the end at 0. A charge without a total in the list isn't moved.
        const std::vector<double> &totals = m_options.chargeTotals;
        return now + m_offset - (m_charges < totals.size() ? totals[m_charges] / m_options.basis : 0);
    }
    case Discharges:
        if (MainMode == 'D')
            filter();
        else if (m_startsCharge)
            m_isLeftOut = true;
        return now + m_offset;
    case Charges:
        if (m_startsDischarge)
            m_isLeftOut = true;
        else if (m_startsCharge)
            filter();
        return now + m_offset;
    }
    return now;
}

} // namespace datamgmt
