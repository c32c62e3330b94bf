/*
 * Walks through an indexed file, where summaries and added-data blocks stand between the data
 * points and a chain of headers joins the sections. findPoint() steers the walk over points: it
 * takes the inserts that the two links lead to, enters the next section when one is used up, and
 * stops at a whole point for readPoint() to convert. The summary walk follows HalfCyclePtr
 * instead, and the impedance walk runs over points until a spectrum is queued. They all move the
 * same FilePointer and links, so a change of walk needs a reset in between.
 */
#include "formats/datafile/indexed/indexedreader.h"
#include "formats/datafile/modecodes.h"
#include "platform/texts/text.h"

namespace formats {

using namespace indexed;

namespace {

constexpr quint8 modeCodeBits = 0x1F, newHalfCycleBit = 0x80;
constexpr int mainModeShift = 5;
constexpr int impedanceEndCode = 17;
constexpr double secondsPerMinute = 60;

static_assert(sizeof(TFRARecord) == 28, "The file stores impedance results in this very form");

// The groups of fields that a summary of `length` bytes doesn't reach are zeros.
TIndexHalfCycleData readSummary(DataInput &input, qint64 position, qint64 length)
{
    // The groups must stay in ascending order, as the first one not reached decides. They start at
    // bytes 97, 109 and 125: a summary of 109 bytes is read up to LastPulseR. Beyond 125 bytes the
    // whole record is read, so VarData may then hold bytes from behind a short summary;
    // takeSummary() copies the variables by length instead.
    for (const qint64 group :
         {offsetof(TIndexHalfCycleData, FirstPulseR), offsetof(TIndexHalfCycleData, MeanCurrent),
          offsetof(TIndexHalfCycleData, FirstDCIR)}) {
        if (length <= group)
            return input.record<TIndexHalfCycleData>(position, group);
    }
    return input.record<TIndexHalfCycleData>(position);
}

void convertSummary(const TIndexHalfCycleData &stored, THalfCycleData &summary)
{
    // Any other letter leaves HCMode as the summary before set it.
    if (stored.Mode == 'C' || stored.Mode == 'D')
        summary.HCMode = stored.Mode == 'C' ? TModeType::C : TModeType::D;
    summary.RecNum = quint32(stored.RecNum);
    summary.CycleNumProc = stored.CycleNumProc;
    summary.HalfCycleNumCalc = stored.HalfCycleNumCalc;
    summary.HalfCycleTime = stored.HalfCycleTime;
    summary.Capacity = stored.Capacity;
    summary.Energy = stored.Energy;
    summary.MeanV = stored.MeanV;
    summary.MeanP = stored.MeanP;
    summary.MeanI = stored.MeanCurrent;
    summary.MeanR = stored.MeanResistance;
    summary.MeanS = stored.MeanConductivity;
    summary.TimeAct = stored.TOn;
    summary.TimeTot = stored.TTot;
    summary.IEnd = stored.IEnd0;
    summary.VStart = stored.VStart;
    summary.VEnd = stored.VEnd0;
    summary.VEnd1 = stored.VEnd1;
    summary.VEnd2 = stored.VEnd2;
    summary.PulseRFirst = stored.FirstPulseR;
    summary.PulseRMean = stored.MeanPulseR;
    summary.PulseRLast = stored.LastPulseR;
    summary.DCIRFirst = stored.FirstDCIR;
    summary.DCIRMean = stored.MeanDCIR;
    summary.DCIRLast = stored.LastDCIR;
    summary.ACImpFirst = stored.FirstACImp;
    summary.ACImpMean = stored.MeanACImp;
    summary.ACImpLast = stored.LastACImp;
}

// The payload of the block at `position` ends at the next data point, whatever it claims.
qint64 payloadLength(const TIndexAddData &block, qint64 position)
{
    // A block at 1000 with its data point at 1132 has at most 1132 - 1000 - 32 = 100 bytes of
    // payload.
    return std::min<qint64>(+block.AddDataLength, block.head.DataPtr - position - qint64(sizeof(block)));
}

} // namespace

TIndexedData::Link TIndexedData::linkAt(qint64 storedAt)
{
    // A target at or before the place where it is stored counts as none. Links thus lead only
    // forward, and following them can't go round in circles.
    const qint64 target = m_input.record<qint32>(storedAt);
    return {storedAt, target > storedAt ? target : 0};
}

bool TIndexedData::lookAgain()
{
    const bool changed = m_chain.lookAgain();
    if (m_chain.firstHeaderCompleted())
        LoadHeader(0);
    // The links come last because LoadHeader() may have replaced them. Their targets may have been
    // 0 when first read and be filled in by now.
    HalfCyclePtr = linkAt(HalfCyclePtr.storedAt);
    AddDataPtr = linkAt(AddDataPtr.storedAt);
    return changed;
}

// Is there a summary or an added-data block that leads on, and all of it?
bool TIndexedData::isWholeInsert(qint64 position)
{
    const qint64 behind = position > 0 ? m_input.record<InsertHead>(position).DataPtr : 0;
    return behind > position && behind <= m_input.size();
}

// True as well when a torn data point runs into it.
bool TIndexedData::reaches(const Link &link)
{
    // The insert has to start where the next point would, or within it. With FilePointer at 5000
    // and points of 60 bytes, targets from 5000 to 5059 count; at 5060 a whole point comes first.
    if (link.target < FilePointer || link.target - FilePointer >= m_layout.size
        || link.target >= m_chain.dataEnd())
        return false;
    // At FilePointer itself the link is proof enough. Further on it would cut a point short, so
    // the insert must confirm its own position too.
    return isWholeInsert(link.target)
           && (link.target == FilePointer || m_input.record<InsertHead>(link.target).OwnPtr == link.target);
}

// Goes past all that stands between data points; true at one that lies whole in its section.
bool TIndexedData::findPoint()
{
    for (;;) {
        const bool atSummary = reaches(HalfCyclePtr), atAddedData = reaches(AddDataPtr);
        // The nearer insert goes first, since taking the farther one would move FilePointer past
        // the other. At equal targets it is the summary.
        if (atSummary && (!atAddedData || HalfCyclePtr.target <= AddDataPtr.target)) {
            takeSummary();
            continue;
        }
        if (atAddedData) {
            LoadAddDataIndex();
            continue;
        }
        if (m_chain.dataEnd() - FilePointer >= m_layout.size && !startsOtherThanPoint())
            return true;
        // The order matters: first what stands here without a link, then the next section, and
        // only then another look at the file. The walk ends when that look shows no change.
        if (passUnlinked())
            continue;
        if (m_chain.next())
            LoadHeader(*m_chain.next());
        else if (!lookAgain())
            return false;
    }
}

// Headers, summaries and added data name their own position: they are known even when their link is damaged.
// That alone is not enough: a data point has its cycle number there, which may equal its position.
bool TIndexedData::startsOtherThanPoint()
{
    const auto insert = m_input.record<InsertHead>(FilePointer);
    const bool linked = HalfCyclePtr.target == FilePointer || AddDataPtr.target == FilePointer;
    // OwnPtr lies over the CycleNumProc of a data point and DataPtr over its RecNum. A point at
    // 5000 in cycle 5000 with record number 4000 is thus no insert unless a link leads to it, as
    // 4000 doesn't lead forward.
    if (insert.OwnPtr == FilePointer && (linked || insert.DataPtr > FilePointer))
        return true;
    const auto header = m_input.record<TIndexHdr>(FilePointer, offsetof(TIndexHdr, NextHdrPtr));
    return isIndexedHeader(header) && (header.OwnPtr == FilePointer || m_chain.link() == FilePointer);
}

bool TIndexedData::passUnlinked()
{
    if (FilePointer >= m_chain.dataEnd())
        return false;
    const auto insert = m_input.record<InsertHead>(FilePointer);
    // The links stay as they are here; one whose target is now behind FilePointer no longer counts
    // in reaches().
    if (insert.OwnPtr == FilePointer && isWholeInsert(FilePointer))
        FilePointer = insert.DataPtr;
    else if (isIndexedHeader(m_input.record<TIndexHdr>(FilePointer)) && m_chain.canEnter(FilePointer))
        LoadHeader(FilePointer);
    else
        return false;
    return true;
}

// Of a run of impedance points only the first is delivered.
ReadCode TIndexedData::LoadNextTimeData()
{
    const TTimeData &data = AllTimeData.TimeData;
    ACZ = 0;
    while (findPoint() && readPoint()) {
        const bool isImpedance = data.Mode == mode::hostStep && data.EndCode == impedanceEndCode;
        // FirstFRAdp is replaced for each point, delivered or not. Of the points normal,
        // impedance, impedance, normal, only the third is passed over. Even that one has gone
        // through readPoint(), so its half-cycle is counted.
        if (std::exchange(FirstFRAdp, !isImpedance) || !isImpedance)
            return Delivered;
    }
    return NothingToDeliver;
}

bool TIndexedData::readPoint()
{
    TIndexDataPt point;
    if (!m_input.read(FilePointer, point))
        return false;
    // The inputs are found from the start of the point, so they are taken before FilePointer
    // moves. convertPoint() needs it moved already, to tell whether the file ends behind this
    // point.
    takeInputs(FilePointer);
    FilePointer += m_layout.size;
    convertPoint(point);
    return true;
}

// What was measured beside the cell.
void TIndexedData::takeInputs(qint64 point)
{
    constexpr float hundredths = 100;
    const auto part = [&](qint64 start, qint64 end) { return m_input.view(point + start, end - start); };
    if (m_layout.inputs > m_layout.chamber) {
        const auto chamber = m_input.record<TIndexEVData>(point + m_layout.chamber);
        // A stored 2350 becomes 23.5.
        AllTimeData.EVChamberData = {chamber.EV_Temp / hundredths, chamber.EV_Hum / hundredths};
    }
    copyInto(AIData, part(m_layout.inputs, m_layout.smartBattery));
    m_smartBattery.take(part(m_layout.smartBattery, m_layout.can));
    copyInto(CANdata, part(m_layout.can, m_layout.size));
}

void TIndexedData::convertPoint(const TIndexDataPt &point)
{
    TTimeData &data = AllTimeData.TimeData;
    data.RecNum = quint32(point.RecNum);
    data.CycleNumProc = point.CycleNumProc;
    data.StepNum = quint16(point.StepNum);
    data.DPtTime = point.PtTime;
    data.TestTime = point.TestTime * secondsPerMinute;
    data.StepTime = point.StepTime * secondsPerMinute;
    data.Capacity = point.Capacity;
    data.Energy = point.Energy;
    data.Current = point.Current;
    data.Voltage = point.Voltage;
    data.Mode = point.Mode & modeCodeBits;
    // Mode 0xA9 has mode code 9, main mode 1, which is 'D', and the bit for a new half-cycle.
    data.MainMode = u"CDRE"[point.Mode >> mainModeShift & 3];
    data.EndCode = point.EndCode;
    data.IsLastDP = FilePointer >= m_input.size();
    // The count goes on from the point before, so a point that is skipped without this call could
    // lose a half-cycle.
    data.HalfCycleNumCalc = halfCycleOf(point, data.HalfCycleNumCalc);
    m_dcir.take(data, TestProcedure.ProcArrayStr, HeaderData);
}

qint32 TIndexedData::halfCycleOf(const TIndexDataPt &point, qint64 halfCycle) const
{
    const qint64 cycle = point.CycleNumProc;
    // Half-cycles 2n - 1 and 2n make up cycle n. A first record in cycle 3 therefore starts at 5.
    if (point.RecNum == 1 && cycle > 0)
        halfCycle = 2 * cycle - 1;
    if (halfCycle == noHalfCycleYet) // a later procedure of a regime goes on counting
        halfCycle = FileHeader.RegimePos < 2 ? 1 : 2 * cycle + 1;
    // A count more than one cycle behind is brought up to the end of the cycle before: at
    // half-cycle 5 in cycle 10, 3 < 9 gives 18, and a new half-cycle makes it 19.
    if ((halfCycle - 1) / 2 + 1 < cycle - 1)
        halfCycle = 2 * (cycle - 1);
    return qint32(point.Mode & newHalfCycleBit ? halfCycle + 1 : halfCycle);
}

void TIndexedData::LoadCycleNum(qint32 &HalfCycleNumCalc)
{
    HalfCycleNumCalc = AllTimeData.TimeData.HalfCycleNumCalc;
}

// Goes from summary to summary, past the data points. The inputs are those of the point behind it, as in the
// other formats, or of the last one before it while none follows.
ReadCode TIndexedData::LoadNextHalfCycleData()
{
    if (m_missedPoint) {
        lookAgain();
        // The last summary was delivered with the inputs of an earlier point or none. If a whole
        // point stands behind it by now, that result is out of date.
        Outdated |= m_chain.dataEnd() - pointBehind(*m_missedPoint) >= m_layout.size;
    }
    if (!findSummary())
        return NothingToDeliver;
    // Both positions are kept first because takeSummary() moves FilePointer and the link.
    const qint64 from = FilePointer, summary = HalfCyclePtr.target;
    takeSummary();
    const qint64 next = pointBehind(FilePointer);
    const bool follows = m_chain.dataEnd() - next >= m_layout.size;
    // Once another section follows, no point can be added behind this summary, so there is nothing
    // to wait for.
    m_missedPoint = follows || m_chain.next() ? std::nullopt : std::optional(FilePointer);
    if (const qint64 point = follows ? next : lastPoint(from, summary); point > 0)
        takeInputs(point);
    return Delivered;
}

bool TIndexedData::findSummary()
{
    for (;;) {
        // leadsOn() may look at the file again and find a new header, so the chain is asked after
        // it.
        const bool found = leadsOn(HalfCyclePtr);
        const std::optional<qint64> next = m_chain.next();
        if (!next || (found && HalfCyclePtr.target < *next))
            return found;
        const Link link = HalfCyclePtr;
        LoadHeader(*next);
        // A section without a summary keeps the earlier link, which may still lead to one further
        // on or be filled in later.
        if (HalfCyclePtr.target == 0)
            HalfCyclePtr = link;
    }
}

qint64 TIndexedData::pointBehind(qint64 position)
{
    // Each step leads forward, as isWholeInsert() demands, so this ends even in a damaged file.
    while (m_input.record<InsertHead>(position).OwnPtr == position && isWholeInsert(position))
        position = m_input.record<InsertHead>(position).DataPtr;
    return position;
}

// 0 without one.
qint64 TIndexedData::lastPoint(qint64 from, qint64 end)
{
    qint64 last = 0;
    // With points of 60 bytes from 1000 to an end of 1180, `at` takes 1000, 1060 and 1120; 1180 no
    // longer fits, and 1120 is the result.
    for (qint64 at = pointBehind(from); at + m_layout.size <= end; at = pointBehind(at + m_layout.size))
        last = at;
    return last;
}

bool TIndexedData::leadsOn(const Link &link)
{
    // The link is a reference to the member that lookAgain() reads anew. With a copy the second
    // test would see the old target.
    return isWholeInsert(link.target) || (lookAgain() && isWholeInsert(link.target));
}

void TIndexedData::takeSummary()
{
    constexpr qint64 variablesAt = offsetof(TIndexHalfCycleData, VarData);
    // The position is copied because the link is replaced below by the one stored in this summary.
    const qint64 position = HalfCyclePtr.target;
    FilePointer = m_input.record<InsertHead>(position).DataPtr;
    HalfCyclePtr = linkAt(position + qint64(offsetof(TIndexHalfCycleData, HalfCyclePtr)));

    const qint64 length = FilePointer - position;
    convertSummary(readSummary(m_input, position, length), HalfCycleData);
    // A summary that ends before the variables leaves those of an earlier one in place. Otherwise
    // all are cleared, as the copy reaches only the first 15.
    if (length > variablesAt) {
        HalfCycleData.VarData = {};
        copyInto(std::span(HalfCycleData.VarData).first<indexed::variableCount>(),
                 m_input.view(position + variablesAt, length - variablesAt));
    }
}

TIndexAddData TIndexedData::passAddedData()
{
    const auto block = m_input.record<TIndexAddData>(AddDataPtr.target);
    FilePointer = block.head.DataPtr;
    AddDataPtr = linkAt(AddDataPtr.target + qint64(offsetof(TIndexAddData, AddDataPtr)));
    return block;
}

void TIndexedData::LoadAddDataIndex()
{
    constexpr float acImpedanceFrequency = 1000;
    TTimeData &data = AllTimeData.TimeData;
    const qint64 position = AddDataPtr.target;
    const TIndexAddData block = passAddedData();
    // The view is made when a case needs it, after passAddedData() has done its reading, because a
    // later read may move the window under it.
    const auto payload = [&] {
        return m_input.view(position + qint64(sizeof(block)), payloadLength(block, position));
    };
    switch (block.AddDataType) {
    case AddedData::Impedance:
        // A single result at exactly 1000 counts as a spot reading; other blocks leave ACZ as it
        // was.
        if (const auto first = platform::valueAt<TFRARecord>(payload());
            block.AddDataRecs == 1 && first.FRAFreq == acImpedanceFrequency)
            ACZ = first.fZreal;
        data.ACZ = ACZ;
        // Spectra are queued only after LoadNextImpData() has been called, so that a plain walk
        // over points doesn't pile them up.
        if (m_spectra)
            takeSpectrum(block, position);
        break;
    case AddedData::Variables:
        copyInto(std::span(AllTimeData.VarData).first<indexed::variableCount>(), payload());
        data.HasVarData = indexed::variableCount;
        break;
    case AddedData::GlobalFlags:
        copyInto(platform::writableBytesOf(data.GlobFlags).first<sizeof(quint32)>(), payload());
        data.HasGlobFlags = std::numeric_limits<quint32>::digits;
        break;
    }
}

// The data points in between tell the half-cycle.
ReadCode TIndexedData::LoadNextImpData()
{
    if (!m_spectra)
        m_spectra.emplace();
    // One findPoint() may queue several spectra, which later calls deliver without reading on. A
    // spectrum behind the last point is delivered too, as the queue is looked at again after the
    // loop.
    while (m_spectra->empty()) {
        if (askWhetherToStop() || !findPoint() || !readPoint())
            break;
    }
    if (m_spectra->empty())
        return NothingToDeliver;
    ImpedData = std::move(m_spectra->front());
    m_spectra->pop_front();
    return Delivered;
}

void TIndexedData::takeSpectrum(const TIndexAddData &block, qint64 position)
{
    const TTimeData &last = AllTimeData.TimeData;
    describeSpectrum(last, last.HalfCycleNumCalc);
    ImpedData.RecNum = quint32(block.RecNum);
    ImpedData.StartTime = last.DPtTime;
    // Only whole records count: 100 bytes hold 3 of 28 bytes, even if the block claims 5.
    const qint64 stored = payloadLength(block, position) / qint64(sizeof(TFRARecord));
    ImpedData.FRARec = m_input.records<TFRARecord>(position + qint64(sizeof(block)),
                                                   std::min<qint64>(+block.AddDataRecs, stored));
    m_spectra->push_back(ImpedData);
}

QString TIndexedData::GetIdxModeString(int RF1, int RF2, const QString &TestStepStr)
{
    if (RF1 == mode::inputOutput) {
        // The blank at the end is part of the comparison here, while "FRA" below is compared after
        // trimming.
        if (TestStepStr == u"Set SMB ")
            return QStringLiteral("SBw");
        return TestStepStr == u"Get SMB " ? QStringLiteral("SBr") : QStringLiteral("DIG");
    }
    if (RF1 == mode::hostStep && RF2 == impedanceEndCode && platform::trim(TestStepStr) == u"FRA")
        return QStringLiteral("FRA");
    return commonModeString(RF1, RF2);
}

} // namespace formats
