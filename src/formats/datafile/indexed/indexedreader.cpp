/*
 * Walks through the headers of an indexed file and takes from each what its data points need:
 * texts, procedure, CAN names and the byte offsets within a point. LoadNextHeader() asks the chain
 * for a header that can be followed, and LoadHeader() then loads texts, procedure and smart
 * battery before describeTest() and the point layout, which use them. Values that a header lacks
 * carry over from earlier ones, so InitData() clears several of them before a new walk.
 */
#include "formats/datafile/indexed/indexedreader.h"

#include "formats/datafile/headerdata.h"
#include "formats/procedure/reader.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "records/initialdata.h"
#include "records/vocabulary.h"

namespace formats {

using namespace indexed;

namespace {

constexpr int unitLength = 3;

bool resemblesHeader(DataInput &input, qint64 position)
{
    const auto header = input.record<TIndexHdr>(position);
    // One that stores its own position passes at once; otherwise it must look like an indexed
    // header, with points at least as long as TIndexDataPt.
    return header.OwnPtr == position
           || (isIndexedHeader(header) && header.DataLen >= qint16(sizeof(TIndexDataPt)));
}

constexpr HeaderChain::Layout chainLayout = {
    .headerSize = sizeof(TIndexHdr),
    .pointerSize = sizeof(qint32),
    .nextHeaderAt = offsetof(TIndexHdr, NextHdrPtr),
    .dataPtrAt = offsetof(TIndexHdr, DataPtr),
    .resemblesHeader = resemblesHeader,
};

QString systemIdOf(const TIndexHdr &header)
{
    // A '~' as the last character of TesterID means that the ID stands in TesterID_EXT instead.
    return header.TesterID.back() == '~' ? platform::trimmedText(header.TesterID_EXT)
                                         : platform::fieldText(header.TesterID);
}

} // namespace

TIndexedData::TIndexedData(DataInput &input) : DataFileReader(input), m_chain(input, chainLayout) {}

void TIndexedData::InitData()
{
    m_input.refresh();
    AllTimeData.TimeData.HalfCycleNumCalc = noHalfCycleYet;
    FirstFRAdp = true;
    m_spectra.reset();
    m_missedPoint.reset();
    // Headers without these values keep the ones before, so leftovers of an earlier walk would
    // show up in this one.
    TestInfo.clear();
    m_smartBattery = {};
    AIData = {};
    CANdata = {};
}

ReadCode TIndexedData::LoadNextHeader()
{
    // A test still running may have added a header since the last look, so there is one more look
    // before giving up.
    if (!m_chain.next())
        lookAgain();
    if (!m_chain.next())
        return NothingToDeliver;
    LoadHeader(*m_chain.next());
    return Delivered;
}

// What a header lacks stays as the one before had it.
void TIndexedData::LoadHeader(qint64 FPtr)
{
    m_chain.enter(FPtr);
    FileHeader = m_input.record<TIndexHdr>(FPtr);
    // Both counts go into sizes and offsets, which a negative one would turn backwards.
    FileHeader.AIRecs = std::max(+FileHeader.AIRecs, 0);
    FileHeader.SBRecs = std::max(+FileHeader.SBRecs, 0);
    FilePointer = m_chain.dataStart();
    HalfCyclePtr = linkAt(FPtr + qint64(offsetof(TIndexHdr, HalfCyclePtr)));
    AddDataPtr = linkAt(FPtr + qint64(offsetof(TIndexHdr, AddDataPtr)));

    loadTexts();
    loadProcedure();
    SMBHeaderString = m_smartBattery.load(m_input, FileHeader);
    loadInitialData(FileHeader.AddInitPtr, FileHeader.AddInitPtr > 0 ? +FileHeader.AddInitLen : 0,
                    sizeof(records::TInitialDataUnion));
    describeTest();
    HeaderData.HeaderIndex = FPtr == 0 ? 0 : HeaderData.HeaderIndex + 1;
    AllTimeData.RawAuxData.resize(size_t(std::min<int>(+FileHeader.AIRecs, mostInputs)));

    // Each part of a data point begins where the one before ends, and an absent part has length 0.
    // AIRecs goes in uncapped, though RawAuxData holds at most mostInputs values, since the parts
    // behind the inputs would otherwise be sought too early. With 4 inputs, the smart battery's
    // part begins 16 bytes after the first input.
    constexpr qint64 valueSize = sizeof(float);
    m_layout.chamber = sizeof(TIndexDataPt);
    m_layout.inputs = m_layout.chamber + (FileHeader.DataLen > m_layout.chamber ? sizeof(TIndexEVData) : 0);
    m_layout.smartBattery = m_layout.inputs + FileHeader.AIRecs * valueSize;
    m_layout.can = m_layout.smartBattery + m_smartBattery.bytesPerPoint();
    m_layout.size = m_layout.can + (hasCANValues() ? FileHeader.CANDataReq * valueSize : 0);
}

QString TIndexedData::textAt(qint64 offset, qint64 length)
{
    return platform::fromAnsi(m_input.view(offset, length));
}

bool TIndexedData::hasCANValues() const
{
    constexpr int longestNameList = 9999;
    const TIndexHdr &header = FileHeader;
    // Count and name list must both be plausible, or the points are laid out without a CAN part.
    return header.CANDataReq > 0 && header.CANDataReq <= mostCANFields && header.CANHeaderStringPtr > 0
           && header.CANHeaderStringLen > 0 && header.CANHeaderStringLen <= longestNameList;
}

void TIndexedData::loadTexts()
{
    constexpr int longestTestInfo = 255;
    const TIndexHdr &header = FileHeader;
    if (header.TestInfoLen > 0 && header.TestInfoLen <= longestTestInfo)
        TestInfo = platform::trim(textAt(header.TestInfoPtr, header.TestInfoLen));
    if (header.TestNameLen > 0)
        TestProcedure.ProcName = textAt(header.TestNamePtr, header.TestNameLen);
    if (header.TestDescLen > 0)
        TestProcedure.ProcDesc = textAt(header.TestDescPtr, header.TestDescLen);
    if (header.AIRecs > 0)
        AIUnits = m_input.bytes(header.AIPtr, std::min<int>(+header.AIRecs, mostInputs) * unitLength);
    if (hasCANValues())
        m_canNames = platform::trim(textAt(header.CANHeaderStringPtr, header.CANHeaderStringLen)).split('\t');
}

void TIndexedData::loadProcedure()
{
    constexpr qsizetype descriptionLength = 80;
    if (FileHeader.TestProcLen < 1)
        return;
    // Row 0 is no step, so a length of 5 takes 6 rows.
    const qint64 rowCount = std::min<qint64>(FileHeader.TestProcLen + 1, records::maxProcedureRows);
    const QByteArray rows =
        m_input.bytes(FileHeader.TestProcPtr, rowCount * qint64(sizeof(records::StepParam)));
    const auto headerRow = platform::valueAt<records::StepParam>(rows);
    // Takes the place of the description from loadTexts(), and comes before the comparison because
    // loadTexts() may have set that one anew, even when the rows are the same.
    TestProcedure.ProcDesc = platform::trim(platform::fieldText(headerRow.Listing).left(descriptionLength));
    // The same bytes as before leave the parsed steps valid, so they aren't parsed again.
    if (std::exchange(WBProcedure, rows) == rows)
        return;

    TReadProcFile stored = TReadProcFile::fromBytes(rows).value_or(TReadProcFile());
    TestProcedure.ProcSteps = stored.stepCount();
    TestProcedure.ProcArrayStr = std::move(stored.ProcArrayStr);
    TestProcedure.ProcArrayStr.resize(size_t(TestProcedure.ProcSteps) + 1);
}

void TIndexedData::describeTest()
{
    constexpr double millisecondsPerSecond = 1000;
    const TIndexHdr &header = FileHeader;
    THeaderData &data = HeaderData;
    describeFile(IndexedFile);
    data.SystemType = header.SystemType;
    data.SystemID = systemIdOf(header);
    data.TestInfo = TestInfo;
    if (header.Special_GUI == records::TwoFiringSupplies)
        data.TestInfo =
            withPulseText(TestInfo, header.FPulseV, header.FPulseI, header.FPulseT * millisecondsPerSecond);
    data.ProcName = TestProcedure.ProcName;
    data.ProcDesc = TestProcedure.ProcDesc;
    data.TestStepNum = TestProcedure.ProcSteps;
    data.Mass = header.SCap;
    data.C_Rate = header.C_Rate;
    data.ParallelR = header.ParallelR;
    data.StartDateTime = header.StartDateTime;
    data.LastRecNum = header.RecNum;
    data.MaxV = header.MaxV;
    data.MinV = header.MinV;
    data.MaxChI = header.MaxChI;
    data.MaxDisChI = header.MaxDisChI;
    data.HasDigIO = header.HasDigIO == 1;
    // The digital I/O takes one of the inputs: 5 inputs with it leave 4, and 0 stay 0 rather than
    // wrap round in the unsigned type.
    data.AUXtot = quint16(std::clamp(header.AIRecs - int(data.HasDigIO), 0, mostInputs));
    data.SMBtot = quint16(header.SBRecs);
    data.CANtot = quint16(header.CANDataReq);
    data.EVChamberNum = header.EVChamberNum;
}

QString TIndexedData::GetAuxUnits(int input) const
{
    // Inputs count from 0, so input 2 has bytes 6 to 8.
    return platform::fromAnsi(AIUnits.mid(input * unitLength, unitLength));
}

void TIndexedData::GetSMBRegValue(int field, SmbValue &value) const
{
    value = m_smartBattery.value(size_t(field));
}

float TIndexedData::GetCANFieldValue(int field)
{
    // A negative field turns into a huge index, so it gives 0 like one past the end.
    return size_t(field) < CANdata.size() ? CANdata[size_t(field)] : 0;
}

void TIndexedData::GetSpecial_GUI5Data(qint32 &Special_GUI, float &FPulseV, float &FPulseI,
                                       float &FPulseT) const
{
    Special_GUI = FileHeader.Special_GUI;
    // In this case the pulse values stay as the caller set them.
    if (Special_GUI != records::TwoFiringSupplies)
        return;
    FPulseV = FileHeader.FPulseV;
    FPulseI = FileHeader.FPulseI;
    FPulseT = FileHeader.FPulseT;
}

Result<void> TIndexedData::SaveProcedureToFile(const QString &FName) const
{
    return saveStoredProcedure(FName, WBProcedure);
}

// Always fails, whatever the name, and gives the reason to the user as well as to the caller.
Result<void> TIndexedData::SaveFWProcedureToFile(const QString &)
{
    const QString refusal = "Not available for index file, please use Trevik raw binary file.";
    platform::notify({refusal});
    return failure(refusal);
}

} // namespace formats
