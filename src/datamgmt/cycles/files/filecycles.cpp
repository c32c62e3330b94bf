/*
 * Builds the half-cycle list of a data file and, on request, the resistance at the ends of its
 * steps. The first pass collects half-cycles with their auxiliary values, the second goes through
 * the single points and looks for changes of step. Each pass has a GrowingFile of its own, so
 * either can be resumed or begun afresh alone. Both write into m_cycles, but each clears only its
 * own part when a new reader begins.
 */
#include "datamgmt/cycles/files/filecycles.h"

#include "datastore/storefiller.h"
#include "formats/datafile/modecodes.h"

namespace datamgmt {

using namespace formats;

namespace {

// Gives a discharge a negative current, so that going from 1 A of charge to 2 A of discharge is a
// change of 3 A.
double signedCurrent(const TTimeData &point, int FileType)
{
    const bool drives = FileType == NGFile && point.Mode == mode::hostStep; // in a drive cycle's discharge
    return drives || modeClassOf(point.Mode) == TModeType::D ? -point.Current : point.Current;
}

} // namespace

Result<bool> FileCyclesReader::readOn(bool withStepEnds, const GoOn &goOn)
{
    const int passes = withStepEnds ? 2 : 1;
    const auto inPass = [&](int pass) {
        // With two passes, 40 percent of the second one is reported as (100 + 40) / 2 = 70.
        return [&goOn, passes, pass](int percent) { return goOn((100 * pass + percent) / passes); };
    };
    const Result<bool> read =
        m_halfCycles.readOn([this](TReadDataFile &reader) { begin(reader); },
                            [this](TReadDataFile &reader) { return takeHalfCycle(reader); }, inPass(0));
    if (!withStepEnds) {
        // Dropping this reader makes a later request for step ends start at the first record.
        m_points = GrowingFile(name());
        m_cycles.stepEnds = {};
    }
    if (!withStepEnds || !read.value_or(false))
        return read;
    return m_points.readOn(
        [this](TReadDataFile &) {
            m_cycles.stepEnds.clear();
            m_last = {};
            m_cycleStart = 0;
        },
        [this](TReadDataFile &reader) { return takePoints(reader); }, inPass(1));
}

void FileCyclesReader::begin(const TReadDataFile &reader)
{
    m_cycles.halfCycles.clear();
    m_cycles.auxValues.clear();
    m_cycles.header = {};
    reader.GetHeaderData(m_cycles.header);
    TReadDataFile ahead(name());
    const QStringList units = datastore::allInputsOf(ahead).auxUnits;
    m_cycles.NumOfAux = std::min<int>(units.size(), mostAuxInputs);
    m_cycles.hasNewAux = false;
    m_auxKinds.clear();
    for (const QString &unit : units)
        m_auxKinds.push_back(auxUnitOf(unit).curve);
}

bool FileCyclesReader::takeHalfCycle(TReadDataFile &reader)
{
    THalfCycleData halfCycle;
    if (reader.LoadNextHalfCycleData(halfCycle) != Delivered)
        return false;
    m_cycles.halfCycles.push_back(halfCycle);
    // Must follow each half-cycle taken: auxValue() relies on NumOfAux values for every one.
    takeAuxValues(reader);
    return true;
}

// A restart may have given an input another unit. One of another kind has no place on its curve.
void FileCyclesReader::takeAuxValues(TReadDataFile &reader)
{
    constexpr float missing = std::numeric_limits<float>::quiet_NaN();
    for (int input = 0; input < m_cycles.NumOfAux; ++input) {
        float value = missing;
        QString text;
        if (reader.GetAuxData(input, value) != Delivered || reader.GetAuxUnits(input, text) != Delivered)
            value = missing;
        const AuxUnit &unit = auxUnitOf(text);
        if (unit.curve != m_auxKinds[size_t(input)])
            value = missing;
        // The offset comes before the factor: 212 °F become (212 - 32) * 5 / 9 = 100 °C. A missing
        // value stays NaN through both.
        m_cycles.auxValues.push_back(float((value + unit.offset) * unit.factor));
    }
    QString next;
    m_cycles.hasNewAux |=
        m_cycles.NumOfAux < mostAuxInputs && reader.GetAuxUnits(m_cycles.NumOfAux, next) == Delivered;
}

bool FileCyclesReader::takePoints(TReadDataFile &reader)
{
    constexpr int betweenQuestions = 4096;
    TTimeData point;
    for (int i = 0; i < betweenQuestions; ++i) {
        if (reader.LoadNextTimeData(point) != Delivered)
            return false;
        const double current = signedCurrent(point, reader.FileType());
        // m_last still holds the point before this one, so it may be overwritten only after the
        // end of the step is taken.
        if (m_last.StepNum > 0 && m_last.StepNum != point.StepNum)
            takeStepEnd(point.Voltage, current);
        reader.LoadCycleNum(m_last.HalfCycleNumCalc);
        m_last.CycleNumProc = point.CycleNumProc;
        m_last.StepNum = point.StepNum;
        m_last.Voltage = point.Voltage;
        m_last.Current = current;
    }
    return true;
}

// Of a step that is repeated within a half-cycle the last end counts, so that thousands of pulses take no
// room.
void FileCyclesReader::takeStepEnd(double nextVoltage, double nextCurrent)
{
    std::vector<FileCycles::StepEnd> &ends = m_cycles.stepEnds;
    const double change = nextCurrent - m_last.Current;
    // From 5 V at 1 A to 3 V at -2 A this gives |-2 / -3| = 0.667.
    const FileCycles::StepEnd end{m_last.HalfCycleNumCalc, m_last.CycleNumProc, m_last.StepNum,
                                  change == 0 ? 0 : float(std::abs((nextVoltage - m_last.Voltage) / change))};
    // The search below begins at m_cycleStart, so an end with the same step number in an earlier
    // half-cycle is left alone.
    if (!ends.empty()
        && (ends.back().HalfCycleNumCalc != end.HalfCycleNumCalc
            || ends.back().CycleNumProc != end.CycleNumProc))
        m_cycleStart = ends.size();
    const auto known =
        std::find_if(ends.begin() + qsizetype(m_cycleStart), ends.end(),
                     [&](const FileCycles::StepEnd &earlier) { return earlier.StepNum == end.StepNum; });
    if (known == ends.end())
        ends.push_back(end);
    else
        *known = end;
}

} // namespace datamgmt
