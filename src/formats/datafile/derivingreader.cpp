/*
 * Runs records through the half-cycle rules, and turns the board's loop counts and header nesting
 * into counts and step texts for people. A half-cycle is gathered by loading records until
 * summarise() reports an end, while the walk over the spectra only counts half-cycles. These rules
 * carry state from record to record, so InitData() must run before a new walk from the start.
 */
#include "formats/datafile/derivingreader.h"

#include "formats/datafile/storedposition.h"

namespace formats {

namespace {

// The names are the keys of the stored position, for writing and reading alike, so a renamed one
// no longer finds its value in positions stored before.
void forEachDcirMember(auto &data, auto visit)
{
    visit("DCIR", data.DCIR);
    visit("LastDCIR", data.LastDCIR);
    visit("FirstHCDCIR", data.FirstHCDCIR);
    visit("LastHCDCIR", data.LastHCDCIR);
    visit("MeanHCDCIR", data.MeanHCDCIR);
    visit("HCDCIRSum", data.HCDCIRSum);
    visit("HCDCIRCount", data.HCDCIRCount);
    visit("V1", data.V1);
    visit("V2", data.V2);
    visit("V3", data.V3);
    visit("I2", data.I2);
    visit("I3", data.I3);
    visit("T2", data.T2);
    visit("T3", data.T3);
    visit("Ta", data.Ta);
    visit("LastStep", data.LastStep);
    visit("LastV", data.LastV);
    visit("LastI", data.LastI);
    visit("LastStepTime", data.LastStepTime);
}

// What a data point inherits from the last one that carried it.
void forEachCarriedValue(auto &data, auto visit)
{
    visit("GlobFlags", data.TimeData.GlobFlags);
    visit("HasGlobFlags", data.TimeData.HasGlobFlags);
    visit("EVTemp", data.EVChamberData.Temp);
    visit("EVHum", data.EVChamberData.Hum);
    visit("ACZ", data.TimeData.ACZ);
    visit("HasVarData", data.TimeData.HasVarData);
}

} // namespace

void SubLevels::enter(int level, int lastStep)
{
    // A header at the level of the one before counts as a new call and replaces that level's step.
    // Level 1 after step index 2 gives "3.", level 2 after index 6 then gives "3.7.", and a return
    // to level 1 clears entry 2, leaving "3.".
    const bool deeper = level >= LastSubLevel && level != 0;
    const int changed = deeper ? level : LastSubLevel;
    if (changed >= 1 && changed <= deepestLevel)
        SubRoutInfo[size_t(changed)] = deeper ? quint8(lastStep + 1) : 0;
    LastSubLevel = level;

    QString text;
    for (const quint8 step : SubRoutInfo) {
        if (step != 0)
            text += QString::number(step) + '.';
    }
    if (std::exchange(SubLevelStr, text) != text)
        m_texts.clear();
}

const QString &SubLevels::textOf(quint16 StepNum)
{
    if (StepNum >= m_texts.size())
        m_texts.resize(StepNum + 1);
    // Empty means not made yet, since a finished text holds at least the number. The reference
    // lasts only until the next enter() or textOf(), which may clear or resize the list.
    QString &text = m_texts[StepNum];
    if (text.isEmpty())
        text = SubLevelStr + QString::number(StepNum);
    return text;
}

void LoopCounters::take(const TLoop &remaining)
{
    for (size_t k = 0; k < remaining.size(); ++k) {
        // The total comes from the first count seen: 4 remaining gives a total of 5 and a count of
        // 1, then 3 remaining gives 2, and 0 gives 5. As the count then equals the total, the next
        // count above 0 sets a new total.
        if (remaining[k] > 0 && (MaxLoopCount[k] == 0 || ActLoopCount[k] == MaxLoopCount[k]))
            MaxLoopCount[k] = quint16(remaining[k] + 1);
        ActLoopCount[k] = quint16(MaxLoopCount[k] - remaining[k]);
        if (ActLoopCount[k] == 0)
            MaxLoopCount[k] = 0;
    }
    FWLoopCount = remaining;
}

DerivingReader::DerivingReader(DataInput &input, FileType format)
    : DataFileReader(input), m_halfCycles(format, AllTimeData, m_dcir.DCIRData, HalfCycleData)
{}

ReadCode DerivingReader::LoadNextHalfCycleData()
{
    RecordFacts facts;
    do {
        // Copied before the load replaces it, so summarise() finds the number of the record before
        // the one it judges.
        HalfCycleData.CycleNumProc = AllTimeData.TimeData.CycleNumProc;
        if (askWhetherToStop() || LoadNextTimeData() != Delivered)
            return NothingToDeliver;
        facts = recordFacts();
        facts.fullScale = fullScaleOf(AllTimeData.TimeData);
    } while (!m_halfCycles.summarise(facts));
    return Delivered;
}

double DerivingReader::fullScaleOf(const TTimeData &point) const
{
    const RangeMaxima maxima = GetRangeMaxima();
    const auto &ofRange = modeClassOf(point.Mode) == TModeType::C ? maxima.MaxChgRangeI : maxima.MaxDisRangeI;
    // Ranges count from 1, so range 2 reads element 1; 0 is taken as 1, and a number too high as
    // the last range.
    return ofRange[std::clamp<size_t>(point.Range, 1, ofRange.size()) - 1];
}

void DerivingReader::LoadCycleNum(qint32 &HalfCycleNumCalc)
{
    m_halfCycles.IncHalfCycleNum(recordFacts(), HalfCycleNumCalc);
}

bool DerivingReader::readOnForSpectra()
{
    // A spectrum that has begun is read to its end.
    if ((askWhetherToStop() && AllTimeData.FRAData.empty()) || LoadNextTimeData() != Delivered)
        return false;
    LoadCycleNum(m_halfCycle);
    return true;
}

TLoop DerivingReader::GetLoopCount(bool ShowFWLoopCount) const
{
    return ShowFWLoopCount ? m_loops.FWLoopCount : m_loops.ActLoopCount;
}

void DerivingReader::InitData()
{
    m_halfCycles.reset();
    m_halfCycle = 1;
    m_loops = {};
    m_subLevels = {};
}

void DerivingReader::storeCarriedValues(JsonObjectWriter &position) const
{
    JsonObjectWriter dcir;
    forEachDcirMember(m_dcir.DCIRData, [&](const char *name, auto value) { dcir.add(name, value); });
    position.add("DCIRData", dcir);
    forEachCarriedValue(AllTimeData, [&](const char *name, auto value) { position.add(name, value); });
    position.addArray("VarData", AllTimeData.VarData);
}

void DerivingReader::restoreCarriedValues(JsonObjectReader &position)
{
    JsonObjectReader dcir = position.object("DCIRData");
    forEachDcirMember(m_dcir.DCIRData, [&](const char *name, auto &value) { dcir.read(name, value); });
    forEachCarriedValue(AllTimeData, [&](const char *name, auto &value) { position.read(name, value); });
    // The array is written whole but read only up to variableCount(), which must therefore be
    // right by now.
    position.readArray<float>("VarData", std::span(AllTimeData.VarData).first(size_t(variableCount())));
}

} // namespace formats
