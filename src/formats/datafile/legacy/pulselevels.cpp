/*
 * Splits the record of a multi-level pulse into data points. The record passes through take, which
 * lists the levels and turns the point into the first one; the caller fetches the others with
 * deliverNext while pending holds. Test times build on the last record that was no such pulse, so
 * records have to come in file order.
 */
#include "formats/datafile/legacy/pulselevels.h"

#include "formats/datafile/modecodes.h"
#include "records/status.h"

namespace formats {

namespace {

constexpr int multiLevelOperator = 5;
constexpr size_t firstLevelWord = 8; // of the auxiliary block: current and voltage of each level in turn

bool isPulse(int code)
{
    return code == mode::pulseCharge || code == mode::pulseDischarge;
}

} // namespace

void PulseLevels::take(const LegacySection &section, const records::chInfoType &record, TTimeData &point)
{
    const int board = section.BrdInfo.brdType;
    if (record.Flags1 != recordkind::multiLevelPulse || (board != 3 && board != 4)) {
        m_lastTestTime = record.test_time;
        m_testTimeOffset.reset();
        return;
    }
    // Set by the first pulse of a run and kept for the rest, so that their distances survive.
    // After a record at 1000 ticks, pulses stamped 1500 and 1900 get the offset 500 and start at
    // 1000 and 1400.
    if (!m_testTimeOffset)
        m_testTimeOffset = record.test_time - m_lastTestTime;
    findLevels(section, record);
    if (!pending() || !isPulse(point.Mode))
        return;

    const double voltage = point.Voltage, current = point.Current;
    point.TestTime = double(qint64(record.test_time - *m_testTimeOffset)) * section.TickTime;
    deliverNext(point);
    if (!pending()) { // a lone level keeps the record's own readings
        point.Voltage = voltage;
        point.Current = current;
    }
}

void PulseLevels::findLevels(const LegacySection &section, const records::chInfoType &record)
{
    m_count = m_next = 0;
    // Levels are the unbroken run of pulse steps from the record's step on whose first end
    // condition has the multi-level operator. The index counts from 0 and StepNum from 1: a record
    // with Step 4 begins with step 5.
    for (size_t index = record.Step; index < section.AlgList.size() && m_count < m_levels.size(); ++index) {
        const int type = section.AlgList[index].SType & 0xFF;
        const records::dlERParam end = section.endCondition(section.firstEndOf(section.AlgList[index]));
        if (!isPulse(type) || end.Oper != multiLevelOperator)
            break;
        const int range = rangeOfCode(end.Range);
        // The third level, with m_count 2, has its current in word 12 and its voltage in word 13.
        const size_t word = firstLevelWord + 2 * m_count;
        m_levels[m_count++] = {
            .duration = end.WorkArea[1] * 4 / 10000.0 / 1000,
            .StepNum = quint16(index + 1),
            .Range = quint8(range),
            .Voltage = float(section.voltageOf(record.aux_data.AsWords[word + 1])),
            .Current = float(record.aux_data.AsWords[word] / wordFullScale
                             * section.fullScale(type == mode::pulseCharge, range)),
        };
    }
}

void PulseLevels::deliverNext(TTimeData &point)
{
    const Level &level = m_levels[m_next++];
    point.Voltage = level.Voltage;
    point.Current = level.Current;
    point.StepNum = level.StepNum;
    point.Range = level.Range;
    // Adds to the time of the level before, so the same point must be passed each time: from 100
    // s, levels of 2 s and 3 s end at 102 s and 105 s.
    point.TestTime += level.duration;
    point.StepTime = level.duration;
}

} // namespace formats
