/*
 * Enters one section of the file: LoadHeader reads its header, follows the pointers in it to
 * channel, procedure and smart battery data, and leaves behind what the decoding of the points
 * needs. The steps build on each other: the chain enters first because it gives the data range,
 * and describeTest copies what loadProcedure and loadSmartBattery have filled. It runs again for
 * later sections, so state such as the parsed procedure and the sub-level carries over.
 */
#include "formats/datafile/headerdata.h"
#include "formats/datafile/ng/ngreader.h"
#include "formats/procedure/ngreader.h"
#include "platform/texts/text.h"

namespace formats {

using namespace ng;

namespace {

enum Damage {
    TooManyFirmwareSteps = 1,
    BoardOutsideFile = 2,
    NameOutsideFile = 3,
    ChannelOutsideFile = 5,
    RangeRatioRepaired = 24,
};

// Far more than 128 steps take.
constexpr qint64 longestProcedure = 8 * 1024 * 1024;

bool hasEarlyLayout(const TSWVersion &version)
{
    using Number = std::array<int, 4>;
    return Number{version.Major, version.Minor, version.Relase, version.Build} < Number{1, 0, 1, 17};
}

TFileHeader readHeader(DataInput &input, qint64 position)
{
    constexpr qint64 tailAt = offsetof(TFileHeader, SMBPosSettingsPtr);
    auto header = input.record<TFileHeader>(position);
    if (hasEarlyLayout(header.SWVersion)) {
        // In the early layout other fields begin at this offset, so they are read again in their
        // own form. The auxiliary fields are zeroed, which makes LoadHeader read none.
        const auto tail = input.record<EarlyHeaderTail>(position + tailAt);
        header.SMBPosSettingsPtr = tail.SMBPosSettingsPtr;
        header.SMBHeaderSettingsPtr = tail.SMBHeaderSettingsPtr;
        header.EVChamberNum = tail.EVChamberNum;
        header.NumOfAux = 0;
        header.AuxSettingsPtr = 0;
    }
    // A header that ends here has no smart battery pointers, and what was read in their place is
    // not part of it. Zero makes loadSmartBattery skip them.
    if (header.HeaderSize <= tailAt)
        header.SMBPosSettingsPtr = header.SMBHeaderSettingsPtr = 0;
    return header;
}

// An unusual figure in the header is believed only when its first data point agrees.
qint64 pointSizeOf(const TFileHeader &header, const RecordHead &firstPoint)
{
    // dp_len does not count the time stamp. A DataLen below the short size is refused even when
    // the point agrees with it.
    const qint64 ownSize = timeStampSize + firstPoint.dp_len;
    if (header.DataLen >= shortPointSize && (header.DataLen <= fullPointSize || header.DataLen == ownSize))
        return header.DataLen;
    return ownSize == shortPointSize ? shortPointSize : fullPointSize;
}

void describeChannel(const TChanSpec &spec, THeaderData &data)
{
    data.MaxV = spec.VhighUser;
    data.MinV = spec.VlowUser;
    data.MaxChI = spec.Chg.IUser;
    data.MaxDisChI = spec.Dis.IUser;
}

void describeCell(const TRatesAndSpecifics &cell, THeaderData &data)
{
    data.Mass = cell.Mass;
    data.Volume = cell.Volume;
    data.Area = cell.Area;
    data.C_Rate = cell.Crate;
    data.V_Rate = cell.Vrate;
    data.R_Rate = cell.Rrate;
    data.P_Rate = cell.Prate;
    data.ParallelR = cell.ParallelR;
    data.VDivHiR = cell.VDivHiR;
    data.VDivLoR = cell.VDivLoR;
}

} // namespace

void TTvkTestData::LoadHeader(qint64 FPtr)
{
    // The first header starts the count anew; a later one also takes LastRecNum from the points
    // before it.
    if (FPtr == 0) {
        HeaderData.HeaderIndex = HeaderData.LastRecNum = 0;
    } else {
        ++HeaderData.HeaderIndex;
        findLastRecNum(FPtr);
    }
    m_chain.enter(FPtr);
    FileHeader = readHeader(m_input, FPtr);
    ThisCtrlBoard = m_input.record<TCtrlBoardSettings>(FileHeader.CtrlBoardSettingsPtr,
                                                       offsetof(TCtrlBoardSettings, LostHeartBeatTimeOut));
    const TChanSettings ChanSettings = readChanSettings(m_input, FileHeader);
    m_channel = Channel(ChanSettings);
    describeChannel(ChanSettings.Spec, HeaderData);
    ChanData = m_input.record<TChanData>(FileHeader.ChanDataPtr);
    // At a later header, DataPoint still holds the last point of the section before, so this has
    // to happen before another point is read.
    m_subLevels.enter(ChanData.SubRoutine.Level, DataPoint.step);

    loadProcedure();
    loadSmartBattery();
    if (FileHeader.AuxSettingsPtr > 0 && FileHeader.NumOfAux != 0)
        AuxBoardSettings = m_input.records<TAuxBoardSettings>(FileHeader.AuxSettingsPtr, FileHeader.NumOfAux);
    AllTimeData.RawAuxData.resize(FileHeader.NumOfAux);
    if (FileHeader.DebugDataPtr > 0)
        NGDebugData.SWVersion = FileHeader.SWVersion;
    describeTest();

    const auto firstPoint = m_input.record<RecordHead>(m_chain.dataStart());
    const bool hasData = m_chain.dataEnd() - m_chain.dataStart() >= timeStampSize;
    HeaderData.StartDateTime = hasData ? +firstPoint.TimeStamp : +ChanData.StartDateTime;
    m_pointSize = pointSizeOf(FileHeader, firstPoint);
    noteDamage();
}

QString TTvkTestData::textAt(qint64 offset, qint64 length)
{
    const QByteArrayView bytes = m_input.view(offset, length);
    return platform::fieldText(std::as_bytes(std::span(bytes.data(), size_t(bytes.size()))));
}

void TTvkTestData::loadProcedure()
{
    TTestProcedure &procedure = TestProcedure;
    procedure.ProcName = textAt(FileHeader.ProcNamePtr, FileHeader.ProcNameLen);
    procedure.FWProcArrayStr.clear();

    // A damaged ProcLen must not cause a huge read: the text is cut at 8 MiB and, when it lies
    // before the data, where the data begin.
    qint64 length = std::min<qint64>(+FileHeader.ProcLen, longestProcedure);
    if (FileHeader.ProcPtr > 0 && FileHeader.ProcPtr < FileHeader.DataPtr)
        length = std::min(length, FileHeader.DataPtr - FileHeader.ProcPtr);
    const QByteArray text = m_input.bytes(FileHeader.ProcPtr, length);
    // The same text keeps the parsed rows, half-cycle steps and trace flags of the section before.
    // The name is already renewed above, as this comparison says nothing about it.
    if (text == procedure.XMLProcedure && !procedure.ProcArrayStr.empty())
        return;

    auto stored = ng::TReadProcFile::fromBytes(text);
    procedure.XMLProcedure = text;
    procedure.ProcDesc = stored.Description;
    procedure.ProcSteps = stored.StepCount;
    procedure.ProcArrayStr = std::move(stored.ProcArrayStr);
    // Rows are looked up by step number from 1, with row 0 spare: 5 steps need 6 rows, even if
    // fewer were parsed.
    procedure.ProcArrayStr.resize(size_t(stored.StepCount) + 1);
    m_halfCycles.setProcedure(cycleStepsOf(procedure.ProcArrayStr), procedure.ProcSteps);

    m_stepHasTrace.resize(size_t(procedure.ProcSteps));
    for (size_t step = 0; step < m_stepHasTrace.size(); ++step) {
        const QString &type = procedure.ProcArrayStr[step].SType;
        m_stepHasTrace[step] = !(type.startsWith('A') && type.contains(u"AMLP"));
    }
}

void TTvkTestData::loadSmartBattery()
{
    const SmbGeneration generation = smbGenerationOf(FileHeader.SMBVersion);
    // Cleared before the test, or a section without smart battery would keep the fields of the one
    // before.
    m_smbFields.clear();
    if (FileHeader.SMBPosSettingsPtr > 0)
        m_smbFields = readSmbFields(m_input, FileHeader.SMBPosSettingsPtr, generation);
    SMBHeaderString.clear();
    if (FileHeader.SMBHeaderSettingsPtr > 0 && FileHeader.SMBHeaderPtr > 0) {
        const qint64 size = m_input.size();
        const QByteArray raw =
            readSmbHeaderData(m_input, std::min(+FileHeader.SMBHeaderPtr, size), generation, size);
        SMBHeaderString =
            smbHeaderString(readSmbFields(m_input, FileHeader.SMBHeaderSettingsPtr, generation), raw);
    }
}

void TTvkTestData::describeTest()
{
    describeFile(NGFile);
    describeCell(ChanData.RatesAndSpecifics, HeaderData);
    HeaderData.SystemType = FileHeader.SystemType;
    HeaderData.SystemID = textAt(FileHeader.SystemIDPtr, FileHeader.SystemIDLen);
    HeaderData.TestInfo = textAt(FileHeader.TestCommentPtr, FileHeader.TestCommentLen);
    HeaderData.ProcName = TestProcedure.ProcName;
    HeaderData.ProcDesc = TestProcedure.ProcDesc;
    HeaderData.TestStepNum = TestProcedure.ProcSteps;
    HeaderData.AUXtot = FileHeader.NumOfAux;
    HeaderData.SMBtot = quint16(m_smbFields.size());
    HeaderData.EVChamberNum = FileHeader.EVChamberNum;
}

// An extended block or a torn point may stand between the last data point and the header.
void TTvkTestData::findLastRecNum(qint64 FPtr)
{
    constexpr qint64 reach = 1024;
    // Distances are counted back from the header. The full size is tried first, since the bytewise
    // scan from the short size could mistake something inside a full point for a head. With 30
    // torn bytes behind a full point, its head is at fullPointSize + 30. LastRecNum stays as it
    // was when nothing plausible lies within reach.
    const QByteArrayView before = m_input.view(std::max<qint64>(FPtr - reach, 0), std::min(FPtr, reach));
    const auto takes = [&](qint64 distance) {
        const auto head = platform::valueAt<RecordHead>(before, before.size() - distance);
        if (isPlausiblePoint(head))
            HeaderData.LastRecNum = qint32(head.rec_number);
        return isPlausiblePoint(head);
    };
    if (takes(fullPointSize))
        return;
    for (qint64 distance = shortPointSize; distance <= reach; ++distance) {
        if (takes(distance))
            return;
    }
}

void TTvkTestData::noteDamage()
{
    // NoBugs holds one value, so a later check overrides an earlier one: a ChanDataPtr past the
    // end hides all the rest. When none applies, it is left as it was.
    const qint64 size = m_input.size();
    if (m_channel.rangeRatioRepaired())
        NoBugs = RangeRatioRepaired;
    if (FileHeader.FWprocRecs > mostFirmwareSteps)
        NoBugs = TooManyFirmwareSteps;
    if (FileHeader.CtrlBoardSettingsPtr > size)
        NoBugs = BoardOutsideFile;
    if (FileHeader.TestNamePtr < qint64(sizeof(TFileHeader)) || FileHeader.TestNamePtr > size)
        NoBugs = NameOutsideFile;
    if (FileHeader.ChanDataPtr > size)
        NoBugs = ChannelOutsideFile;
}

} // namespace formats
