/*
 * Reads a data file's discharges in pieces and keeps the result in m_discharge, so that a later
 * call can go on with what the file has gained. For each record takePoints loads the half-cycle if
 * a cycle was chosen, isWanted decides whether the record counts, and the walk takes it either
 * way. Times, OCV and CCV come from counting records only.
 */
#include "datamgmt/discharge/filedischarge.h"

#include "formats/datafile/modecodes.h"
#include "records/procedures/rows.h"
#include "records/procedures/stepparam.h"

namespace datamgmt {

using namespace formats;

Result<bool> FileDischargeReader::readOn(const DischargeOptions &options, const GoOn &goOn)
{
    // What was found under other options can't be used, so a new file object makes the reading
    // start over.
    if (m_options != options) {
        m_options = options;
        m_file = GrowingFile(name());
    }
    return m_file.readOn([this](const TReadDataFile &reader) { begin(reader); },
                         [this](TReadDataFile &reader) { return takePoints(reader); }, goOn);
}

void FileDischargeReader::begin(const TReadDataFile &reader)
{
    m_discharge = {.walk = DischargeWalk(m_options.endVoltages)};
    reader.GetHeaderData(m_discharge.header);
    m_halfCycle = 1;
}

bool FileDischargeReader::takePoints(TReadDataFile &reader)
{
    constexpr int betweenQuestions = 4096;
    TTimeData point;
    for (int i = 0; i < betweenQuestions; ++i) {
        if (reader.LoadNextTimeData(point) != Delivered)
            return false;
        if (m_options.ShowCycle > 0)
            reader.LoadCycleNum(m_halfCycle);
        takePoint(reader, point);
    }
    // More records may follow; false above means that the reader delivered none.
    return true;
}

bool FileDischargeReader::isWanted(const TTimeData &point) const
{
    // The last step of a full procedure is its end, and higher numbers are no steps.
    if (point.StepNum >= records::maxProcedureSteps)
        return false;
    if (m_options.ShowCycle == 0)
        return true;
    const int cycle = m_options.ShowPCycle ? point.CycleNumProc : cycleOfHalfCycle(m_halfCycle);
    return point.MainMode == 'D' && cycle == m_options.ShowCycle;
}

void FileDischargeReader::takePoint(const TReadDataFile &reader, TTimeData &point)
{
    constexpr double secondsPerDay = 86400;
    // Days to seconds: a stamp half a day after the start gives 43200. It must happen before the
    // walk takes the record.
    if (m_options.UseTimeStamp)
        point.TestTime = (point.DPtTime - m_discharge.header.StartDateTime) * secondsPerDay;
    const bool counts = isWanted(point);
    m_discharge.walk.take(reader, point, counts);
    if (!counts)
        return;
    if (!m_discharge.times)
        m_discharge.times = {point.DPtTime, point.DPtTime};
    FileDischarge::Times &times = *m_discharge.times;
    times = {std::min(times.first, point.DPtTime), std::max(times.last, point.DPtTime)};

    // The walk has already taken this record, so last() is empty only until the first record under
    // load; a rest after that gives no OCV.
    if (point.Mode == mode::rest && !m_discharge.OCV && !m_discharge.walk.last())
        m_discharge.OCV = point.Voltage;
    const bool endsLevel =
        point.EndCode == endcode::pulseFirstLevel || point.EndCode == endcode::pulseSecondLevel;
    const bool showsLoad = point.Mode == mode::discharge || point.Mode == mode::externalDischarge
                           || (point.Mode == mode::pulseDischarge && endsLevel);
    if (!showsLoad || !m_discharge.walk.isUnderLoad())
        return;
    if (!m_discharge.CCV)
        m_discharge.CCV = point.Voltage;
    if (!m_discharge.steadyCCV && point.EndCode != 0)
        m_discharge.steadyCCV = point.Voltage;
}

} // namespace datamgmt
