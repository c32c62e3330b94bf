/*
 * Reads data points one by one and turns each into AllTimeData. LoadNextTimeData has readPoint
 * find the next point, entering further sections through LoadHeader on the way, then lets
 * convertPoint fill the basic values and applyItem add those of the extended block. That order
 * matters, since the impedance handlers use the mode and time that convertPoint has set.
 * LoadNextImpData reads on through many points and gathers their impedance results in FRAData
 * until a spectrum is whole.
 */
#include "formats/datafile/modecodes.h"
#include "formats/datafile/ng/ngreader.h"
#include "platform/texts/numbers.h"

namespace formats {

using namespace ng;

namespace {

constexpr quint8 extendedBlockBits = 0xC0; // of dp_type
constexpr quint16 currentFlowsBit = 0x08;  // of brick_state
constexpr double microsecondsPerSecond = 1e6;
constexpr qint64 headSize = sizeof(RecordHead);

// Keeps the low byte only; 140 is reported as 129, so callers meet one code for the two.
quint8 endCodeOf(quint16 RF2)
{
    constexpr quint8 timeEnd = 129, alsoTimeEnd = 140;
    return quint8(RF2) == alsoTimeEnd ? timeEnd : quint8(RF2);
}

char16_t mainModeAfter(char16_t previous, int code)
{
    const TModeType kind = modeClassOf(code);
    if (kind == TModeType::C || code == waveformCharge)
        return u'C';
    return kind == TModeType::D || code == waveformDischarge ? u'D' : previous;
}

TFRARecord toRecord(const ImpedanceResult &result)
{
    return {platform::roundTo<qint32>(result.testTime).value_or(0),
            float(result.frequency),
            float(result.real),
            float(result.imaginary),
            float(result.voltageAmplitude),
            float(result.currentAmplitude),
            float(result.cellVoltage)};
}

} // namespace

ReadCode TTvkTestData::LoadNextTimeData()
{
    QByteArrayView items;
    const bool found = readPoint(items);
    setProgress(FilePointer);
    if (!found)
        return NothingToDeliver;
    convertPoint();
    forEachEntry(items, [this](quint16 type, QByteArrayView payload) { applyItem(ItemType(type), payload); });
    return Delivered;
}

// The next data point into DataPoint, from whichever section. `items` are those of its extended block, and
// valid until the file is read again.
bool TTvkTestData::readPoint(QByteArrayView &items)
{
    for (;;) {
        // Skips the header of a section just entered. The smaller of the two bounds is taken so
        // that a damaged start cannot carry the pointer past the section's end.
        FilePointer = std::max(FilePointer, std::min(m_chain.dataStart(), m_chain.dataEnd()));
        // A header is known by its first bytes even when the link to it is damaged.
        const bool atHeader = startsHeader(FilePointer);
        if (!atHeader && FilePointer >= m_chain.dataStart() && readPointOfSection(items)) {
            // A point numbered 0 is skipped once, but a second in a row is delivered: 0, 0, 7
            // yields the second 0 and then 7.
            m_skippedUnnumbered = DataPoint.head.rec_number == 0 && !m_skippedUnnumbered;
            if (!m_skippedUnnumbered)
                return true;
        } else if (atHeader && FilePointer < m_chain.dataEnd() && m_chain.canEnter(FilePointer)) {
            LoadHeader(FilePointer);
        } else if (const std::optional<qint64> next = m_chain.next()) {
            FilePointer = *next;
            LoadHeader(*next);
        } else if (!lookAgain()) {
            return false;
        }
    }
}

// False, and nothing changed, unless the point lies whole before the section's end.
bool TTvkTestData::readPointOfSection(QByteArrayView &items)
{
    if (m_chain.dataEnd() - FilePointer < m_pointSize)
        return false;
    const QByteArrayView bytes = m_input.view(FilePointer, m_pointSize);
    if (bytes.size() < m_pointSize)
        return false;
    // Copied out now, because extendedBlockSize reads the file again and a view lasts only until
    // then.
    const auto point = platform::valueAt<TDataPoint>(bytes);
    const qint64 block = FilePointer + m_pointSize;
    const qint64 blockSize = extendedBlockSize(point.head, block);
    // A block that reaches past the last section is still being written; past another it was torn by a crash.
    const bool cutOff = blockSize > m_chain.dataEnd() - block;
    // With 100 bytes left and a block of 160, the point waits here if this is the last section;
    // otherwise it is delivered without its items.
    if (cutOff && !m_chain.next())
        return false;
    // Nor is a torn point made whole by a header that is still being written.
    const qint64 link = m_chain.link();
    if (!m_chain.next() && link > FilePointer && link < block + blockSize && startsHeader(link))
        return false;
    const bool hasItems = blockSize > headSize && !cutOff;
    items = hasItems ? m_input.view(block + headSize, blockSize - headSize) : QByteArrayView();
    DataPoint = point;
    FilePointer = cutOff ? m_chain.dataEnd() : block + blockSize;
    return true;
}

// 0 when the point has no block or has lost it.
qint64 TTvkTestData::extendedBlockSize(const RecordHead &point, qint64 position)
{
    if (!(point.dp_type & extendedBlockBits) || startsHeader(position))
        return 0;
    const auto head = m_input.record<RecordHead>(position);
    // The next numbered point, with the same length, stands where the block should be: the block
    // is lost.
    if (isPlausiblePoint(head) && head.dp_len == point.dp_len && head.rec_number == point.rec_number + 1)
        return 0;
    // At least a head, so that a damaged dp_len cannot give the items a negative length.
    return std::max(timeStampSize + head.dp_len, headSize);
}

void TTvkTestData::convertPoint()
{
    TTimeData &data = AllTimeData.TimeData;
    // Here EndCode still belongs to the point before; recordFacts hands it on as OldECode.
    OldECode = std::exchange(data.EndCode, endCodeOf(DataPoint.RF2));
    data.Mode = quint8(DataPoint.RF1);
    data.MainMode = mainModeAfter(data.MainMode, data.Mode);
    data.RecNum = DataPoint.head.rec_number;
    data.CycleNumProc = qint32(DataPoint.CycleCnt);
    // Stored steps count from 0, the rows of the procedure from 1.
    data.StepNum = quint16(DataPoint.step + 1);
    data.SubLevelStr = m_subLevels.textOf(data.StepNum);
    data.DPtTime = DataPoint.head.TimeStamp;
    data.TestTime = double(DataPoint.test_time_us) / microsecondsPerSecond;
    data.StepTime = double(DataPoint.step_time_us) / microsecondsPerSecond;
    data.IsLastDP = FilePointer >= m_input.size();
    m_channel.convert(DataPoint, data);
    // Comes before the current is zeroed below, so it sees the current as converted.
    m_dcir.take(data, TestProcedure.ProcArrayStr, HeaderData);
    if (!(DataPoint.brick_state & currentFlowsBit))
        data.Current = 0;

    // A step number outside the table has no trace. Samples of 0 says so; the old readings stay in
    // place.
    const bool hasTrace = data.StepNum < m_stepHasTrace.size() && m_stepHasTrace[data.StepNum];
    AllTimeData.ScopeTrace.Samples = hasTrace ? traceSamples : 0;
    if (hasTrace)
        m_channel.convertSamples(DataPoint, data.Range, AllTimeData.ScopeTrace);
    m_loops.take(
        {DataPoint.loop_count[0], DataPoint.loop_count[1], DataPoint.loop_count[2], DataPoint.loop_count[3]});
}

void TTvkTestData::applyItem(ItemType type, QByteArrayView payload)
{
    TTimeData &data = AllTimeData.TimeData;
    // A type not listed is ignored. What has no item in this point keeps its value from an earlier
    // one, as convertPoint clears none of it.
    switch (type) {
    case ItemType::SmartBattery:
        return copyInto(SMBrawData, payload);
    case ItemType::Variables:
        data.HasVarData = quint16(variableCount());
        return copyInto(AllTimeData.VarData, payload);
    case ItemType::Auxiliary:
        return copyInto(AllTimeData.RawAuxData, payload);
    case ItemType::GlobalFlags:
        data.HasGlobFlags = std::numeric_limits<quint64>::digits;
        return copyInto(platform::writableBytesOf(data.GlobFlags), payload);
    case ItemType::Chamber:
        return copyInto(platform::writableBytesOf(AllTimeData.EVChamberData), payload);
    case ItemType::AcImpedance:
        return takeAcImpedance(platform::valueAt<TACZData>(payload));
    case ItemType::ImpedanceResults:
        return takeImpedanceResults(payload);
    }
}

void TTvkTestData::takeAcImpedance(const TACZData &ACZData)
{
    constexpr float frequency = 1000;
    TTimeData &data = AllTimeData.TimeData;
    const int range = Channel::rangeOf(DataPoint);
    // The load of a charge is negative. On discharge, a 50 mV change at 2 A gives 0.025 ohm; no
    // load gives 0 rather than a division by zero.
    const double load = data.Mode == mode::acImpedance2
                            ? -m_channel.amps(ACZData.load_amps, Channel::Charge, range)
                            : m_channel.amps(ACZData.load_amps, Channel::Discharge, range);
    data.ACZ = load == 0 ? 0 : float(m_channel.voltSpan(ACZData.calc_delta_volts) / load);
    AllTimeData.FRAData.assign(1, {.FRAFreq = frequency,
                                   .fZreal = data.ACZ,
                                   .fVoltMag = float(m_channel.volts(ACZData.recovery_volts[0])),
                                   .fCurrMag = float(load)});
    data.HasFRAData = 1;
    ++data.FRAExpNum;
}

void TTvkTestData::takeImpedanceResults(QByteArrayView payload)
{
    constexpr qsizetype resultSize = sizeof(ImpedanceResult);
    if (payload.size() % resultSize != 0)
        return;
    TTimeData &data = AllTimeData.TimeData;
    std::vector<TFRARecord> &results = AllTimeData.FRAData;
    // They pile up for a caller who never asks for spectra: start afresh where HasFRAData would wrap.
    if (results.size() + size_t(payload.size() / resultSize) > std::numeric_limits<quint16>::max()) {
        results.clear();
        data.HasFRAData = 0;
    }
    for (; !payload.isEmpty(); payload = payload.sliced(resultSize)) {
        results.push_back(toRecord(platform::valueAt<ImpedanceResult>(payload)));
        // A result of zero bytes only stays in FRAData but is not counted.
        if (payload.first(resultSize).count('\0') == resultSize)
            continue;
        ++data.HasFRAData;
        if (results.size() == 1)
            data.FRAStartTime = data.DPtTime;
    }
}

// The results come spread over the records of a step. The spectrum is whole at the first record of another
// step, or at the end of the data.
ReadCode TTvkTestData::LoadNextImpData()
{
    TTimeData &data = AllTimeData.TimeData;
    std::optional<quint16> measuringStep;
    // The step whose spectrum was delivered when the data ran out. If the first record read now
    // belongs to that step too, the spectrum was incomplete and Outdated is set.
    const std::optional<quint16> cutStep = std::exchange(m_cutSpectrumStep, std::nullopt);
    bool isFirst = true;
    while (readOnForSpectra()) {
        Outdated |= std::exchange(isFirst, false) && data.StepNum == cutStep;
        if (data.HasFRAData > 0 && !measuringStep)
            measuringStep = data.StepNum;
        // Another step ends the spectrum only when results were gathered; until then the search
        // goes on.
        if (data.StepNum == measuringStep)
            describeSpectrum(data, m_halfCycle);
        else if (!AllTimeData.FRAData.empty())
            break;
    }
    if (AllTimeData.FRAData.empty()) {
        // Nothing new was read, so the mark must survive for the next call.
        if (isFirst)
            m_cutSpectrumStep = cutStep;
        return NothingToDeliver;
    }
    // The data ended inside the measuring step, so more of this spectrum may follow.
    if (data.StepNum == measuringStep)
        m_cutSpectrumStep = measuringStep;
    ImpedData.StartTime = data.FRAStartTime;
    // Taken out and the count reset, so the next call does not take these results for its own.
    ImpedData.FRARec = std::exchange(AllTimeData.FRAData, {});
    data.HasFRAData = 0;
    return Delivered;
}

RecordFacts TTvkTestData::recordFacts() const
{
    // Only the low five bits name the mode here: 155 is 128 + 27, which both ends the step and
    // counts as acImpedance.
    constexpr int modeBits = 0x1F;
    const int code = DataPoint.RF1 & modeBits;
    RecordFacts facts;
    facts.waveform = ChanData.WFData.Flags == 1;
    facts.endsStep = DataPoint.RF1 >= endcode::firstStepEnd;
    facts.OldECode = OldECode;
    if (code == mode::acImpedance || code == mode::acImpedance2)
        facts.acImpedance = AllTimeData.TimeData.ACZ;
    return facts;
}

} // namespace formats
