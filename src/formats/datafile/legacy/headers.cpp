/*
 * Loads the sections of a legacy data file and publishes what their headers say. LoadHeader does
 * the work for the first header as well as for the later ones that LoadNextHeader finds. It reads
 * the section, then the procedure, battery and CAN data, and only then describes the header and
 * checks it, since both steps draw on what was loaded before. The compiled procedure is decoded on
 * demand and kept until the next header is loaded.
 */
#include "formats/datafile/legacy/legacyreader.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/legacy/firmware.h"
#include "formats/procedure/reader.h"
#include "formats/procedure/writer.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/devices/auxiliary.h"
#include "records/vocabulary.h"

namespace formats {

using namespace records;

namespace {

constexpr int mostAuxInputs = 256, mostProcedureRows = 256;
constexpr qint64 testInfoSize = 255;
constexpr qint64 longestNameBlock = 4096;
constexpr qint64 shortestCompleteInitial2Data = 552;

// The block holds the procedure's file name and, straight after it, a description.
QString procedureNameIn(const QString &block)
{
    // The extension marks the end of the name: "CYCLE.000Ageing test" gives "CYCLE.000".
    constexpr QStringView extension = u".000";
    return block.left(block.indexOf(extension) + extension.size());
}

} // namespace

TTvkTest32Data::TTvkTest32Data(DataInput &input) : DerivingReader(input, LegacyFile), m_walk(input)
{
    m_dcir.tellsOfBadValues = true;
}

// LoadHeader counts HeaderIndex onwards and LoadNextHeader falls back on the last data point, so
// both must start afresh before another file is read.
void TTvkTest32Data::InitData()
{
    DerivingReader::InitData();
    HeaderData = {};
    DebugData = {};
    m_smb = {};
    m_can = {};
    m_stream = {};
    m_walk.takeSkip();
}

ReadCode TTvkTest32Data::LoadNextHeader()
{
    m_walk.refresh();
    const std::optional<qint64> next = m_walk.nextHeader();
    // Has to be set before LoadHeader, which passes its step to m_subLevels. If no record is
    // found, the last one known stays.
    if (!next)
        return NothingToDeliver;
    // The records are passed over, but the last one tells from which step a subroutine was called.
    m_stream.DataPoint = m_walk.lastRecordBefore(*next).value_or(m_stream.DataPoint);
    m_stream.pulse = {};
    LoadHeader(*next);
    return Delivered;
}

void TTvkTest32Data::LoadHeader(qint64 FPtr)
{
    // Position 0 is the first header. It has no section before it, so there is no last record to
    // note and nothing to count.
    if (FPtr == 0) {
        m_input.refresh();
    } else {
        if (const std::optional<dtType> last = m_walk.lastRecordBefore(FPtr))
            HeaderData.LastRecNum = last->chInfo.Rec_Number;
        ++HeaderData.HeaderIndex;
        // Must be asked before loadProcedure gives m_halfCycles the steps of the new section.
        Outdated |= m_halfCycles.reliedOnLastSection();
    }
    m_section = LegacySection::read(m_input, FPtr);
    AiData = m_input.records<AiParam>(offsetOf(header().aiPtr), header().aiRec);
    // records() leaves out what the file does not hold. Padding to aiRec keeps this list, the
    // numbers and the raw values equally long, so that one index fits all three.
    AiData.resize(header().aiRec);
    // The numbers end where the input records begin: pointers 1001 and 1009 leave room for 4. With
    // an aiRec of 6 the last two become 0. A negative result reads none.
    const qint64 numbered = (qint64(header().aiPtr) - header().ChPosPtr) / qint64(sizeof(quint16));
    m_auxNumbers =
        m_input.records<quint16>(offsetOf(header().ChPosPtr), std::min(numbered, qint64(header().aiRec)));
    m_auxNumbers.resize(header().aiRec);
    AllTimeData.RawAuxData.resize(header().aiRec);
    loadInitialData(offsetOf(header().AddInitDataPtr),
                    header().AddInitDataPtr >= 1 ? +header().AddInitDataLen : 0,
                    shortestCompleteInitial2Data);
    loadProcedure();
    loadSmartBattery();
    LoadCANProfile(FPtr);
    m_subLevels.enter(header().SubLvl, m_stream.DataPoint.chInfo.Step);

    // copyInto leaves alone what a short or absent block does not cover. From SMBStatusBytes on
    // that must read as zeros; the fields before it keep the values of the previous header.
    std::ranges::fill(platform::writableBytesOf(DebugData).subspan(offsetof(TDebugData, SMBStatusBytes)), 0);
    copyInto(platform::writableBytesOf(DebugData),
             m_input.view(offsetOf(header().DebugDataPtr),
                          std::min(qint64(header().DebugDataLength), qint64(sizeof DebugData))));

    // describeHeader reads the start date at the walk's position, and noteDamage checks both, so
    // the order of these three calls matters.
    m_walk.begin(FPtr, m_section);
    describeHeader();
    noteDamage();
}

void TTvkTest32Data::loadProcedure()
{
    // The name block ends where the compiled steps begin; the cap keeps a wrong pointer from
    // asking for a huge block.
    const qint64 nameLength = std::min(qint64(header().testAlgPtr) - header().testNamePtr, longestNameBlock);
    const QString name =
        procedureNameIn(platform::fromAnsi(m_input.view(offsetOf(header().testNamePtr), nameLength)));

    // Empty rows are the sign for loadFirmwareRows to decode again; without this it would hand out
    // the previous section's steps.
    TestProcedure.FWProcArrayStr.clear();
    // Lent to m_stored for the load and taken back after it, which spares copies. From then on
    // m_stored.procedure is moved from, so use TestProcedure. The name is set last because the
    // move back would overwrite it.
    m_stored.procedure = std::move(TestProcedure);
    m_procedures.load(m_input, header(), m_stored);
    TestProcedure = std::move(m_stored.procedure);
    TestProcedure.ProcName = name;
    m_halfCycles.setProcedure(m_stored.cycleSteps, TestProcedure.ProcSteps);
}

void TTvkTest32Data::loadSmartBattery()
{
    const SmbGeneration generation = smbGenerationOf(header().SMBVersion);
    // A header without this block keeps the fields read for an earlier one.
    if (header().SMBPosSettingsPtr >= 1)
        m_smb.fields = readSmbFields(m_input, offsetOf(header().SMBPosSettingsPtr), generation);

    SMBHeaderString.clear();
    if (header().SMBHeaderSettingsPtr < 1 || header().SMBhdrPtr < 1)
        return;
    // Of the older generation's block only the first half is stored; the external parameters follow it.
    const qint64 stored =
        header().ExtPtr > header().SMBhdrPtr ? header().ExtPtr - header().SMBhdrPtr : m_input.size();
    // `stored` tells how many bytes belong to the block, so that the external parameters are not
    // read as battery data.
    const QByteArray data = readSmbHeaderData(m_input, offsetOf(header().SMBhdrPtr), generation, stored);
    SMBHeaderString =
        smbHeaderString(readSmbFields(m_input, offsetOf(header().SMBHeaderSettingsPtr), generation), data);
}

void TTvkTest32Data::LoadCANProfile(qint64 headerPosition)
{
    const qint64 start = offsetOf(header().CANPtr);
    if (start < 0) {
        m_can.payloads.clear();
        return;
    }
    // The profile parsed earlier still holds, and so do the payloads received so far; only their
    // number is matched to the profile.
    if (start < headerPosition) { // later sections name the first one's copy
        m_can.payloads.resize(m_can.profile.IDlist.size());
        return;
    }
    m_can.profile = parseCanProfile(m_input.bytes(start, placeOfCanProfile(header()).size));
    // A newly read profile starts with empty payloads, one for each ID.
    m_can.payloads.assign(m_can.profile.IDlist.size(), {});
}

QString TTvkTest32Data::readTestInfo()
{
    const QString info =
        platform::trim(platform::fromAnsi(m_input.view(offsetOf(header().TestInfoPtr), testInfoSize)));
    // The pulse block is read only if its length is exactly that of the structure. Otherwise the
    // text is returned without the pulse data.
    if (header().Special_GUI != records::TwoFiringSupplies || header().Special_GUI_DataPtr < 1
        || header().Special_GUI_DataLen != sizeof(TSpecial_GUI_Data05))
        return info;
    const auto pulse = m_input.record<TSpecial_GUI_Data05>(offsetOf(header().Special_GUI_DataPtr));
    return withPulseText(info, pulse.PS_volts, pulse.PS_amps, pulse.fire_PW / 10.0);
}

// Expects the procedure, battery fields and CAN profile of this header to be loaded, as it copies
// their names and counts.
void TTvkTest32Data::describeHeader()
{
    const HeaderType &in = header();
    THeaderData &out = HeaderData;
    describeFile(LegacyFile);
    out.SystemType = in.SystemType;
    out.SystemID = in.SystemIDLen == 0
                       ? QStringLiteral("No System ID in data file.")
                       : platform::fromAnsi(m_input.view(offsetOf(in.SystemIDPtr), in.SystemIDLen));
    out.TestInfo = readTestInfo();
    out.ProcName = TestProcedure.ProcName;
    out.ProcDesc = TestProcedure.ProcDesc;
    out.TestStepNum = TestProcedure.ProcSteps;
    out.Mass = in.Mass;
    out.Volume = in.Volume;
    out.Area = in.Area;
    out.C_Rate = in.C_Rate;
    out.V_Rate = in.V_Rate;
    out.R_Rate = in.R_Rate;
    out.P_Rate = in.P_Rate;
    out.I_Rate = in.I_Rate;
    out.E_Rate = in.E_Rate;
    out.ParallelR = in.ParallelR;
    out.VDivHiR = in.VDivHiR;
    out.VDivLoR = in.VDivLoR;
    out.StartDateTime = m_input.record<double>(m_walk.position());
    out.MaxV = m_section.ChData.maxV;
    out.MinV = m_section.ChData.minV;
    out.MaxChI = m_section.ChData.chg.Imax;
    out.MaxDisChI = m_section.ChData.dis.Imax;
    out.AUXtot = in.aiRec;
    out.SMBtot = quint16(m_smb.fields.size());
    out.CANtot = quint16(m_can.profile.DataReq.size());
    out.EVChamberNum = in.EVChamberNum;
    out.HasDigIO = m_section.hasDigIO();
    out.MaxStepsPerSec = in.MaxStepsPerSec;
    out.MaxDataRate = in.MaxDataRate;
}

// Pointers count from 1, so one equal to the file's size still names its last byte. A brdPtr of 0
// means that there is no board record and passes, while a testNamePtr of 0 is reported.
void TTvkTest32Data::noteDamage()
{
    const HeaderType &in = header();
    const qint64 size = m_input.size(), headerSize = sizeof in;
    const std::pair<bool, Damage> findings[] = {
        {in.ChDataPtr > size, ChannelRecordMisplaced},
        {in.aiRec > mostAuxInputs, TooManyAuxInputs},
        {(in.brdPtr >= 1 && in.brdPtr < headerSize) || in.brdPtr > size, BoardRecordMisplaced},
        {m_section.fullRangeRatioRepaired, ZeroRangeRatio},
        {in.testNamePtr < headerSize || in.testNamePtr > size, NameMisplaced},
        {in.ExtPtr > size, ExternalRecordMisplaced},
        {in.WBProcSteps > mostProcedureRows, TooManyProcedureRows},
        {in.CANPtr > size, CanProfileMisplaced},
        {!platform::dateOf(HeaderData.StartDateTime).isValid(), BadStartDate},
        {offsetOf(in.dataPtr) != m_walk.position() || offsetOf(in.dataPtr) > size, BadStartDate},
    };
    // NoBugs holds a single code, so with several findings the last in the list wins: reordering
    // the list changes what is reported. Without a finding it keeps its value.
    for (const auto &[found, code] : findings) {
        if (found)
            NoBugs = code;
    }
}

void TTvkTest32Data::loadFirmwareRows()
{
    // Decoded once for each header. If the reader below refuses the rows the list stays empty, and
    // the next call tries again.
    if (!TestProcedure.FWProcArrayStr.empty())
        return;
    const std::vector<StepParam> rows = DecodeFWProcedure(m_section);
    const qsizetype count = std::min<qsizetype>(std::ssize(rows), header().WBProcSteps);
    // The rows have the layout of a procedure file, so the ordinary reader turns them into their
    // text form.
    const auto reader = TReadProcFile::fromBytes(
        QByteArray(reinterpret_cast<const char *>(rows.data()), count * qsizetype(sizeof(StepParam))));
    if (reader)
        TestProcedure.FWProcArrayStr.assign(reader->ProcArrayStr.begin(),
                                            reader->ProcArrayStr.begin() + reader->Count);
}

Result<void> TTvkTest32Data::SaveProcedureToFile(const QString &FName) const
{
    const QByteArray &xml = TestProcedure.XMLProcedure;
    // The XML form is preferred; the stored WBProcedure is used only when there is none.
    return saveStoredProcedure(FName, xml.isEmpty() ? m_stored.WBProcedure : xml);
}

Result<void> TTvkTest32Data::SaveFWProcedureToFile(const QString &FName)
{
    loadFirmwareRows();
    const std::vector<StepParamStr> &rows = TestProcedure.FWProcArrayStr;
    // Row 0 precedes the steps, so a procedure of 5 steps takes 6 rows, and fewer than 2 rows
    // means that no step was decoded.
    const qsizetype count = std::min<qsizetype>(std::ssize(rows), TestProcedure.ProcSteps + 1);
    if (count < 2)
        return failure("The data file holds no compiled test procedure.");
    TWriteXMLProcFile writer(FName);
    writer.WBV1 = 1;
    writer.WBV2 = 5;
    writer.Description = "Controller board version of the test procedure.";
    std::copy_n(rows.begin(), count, writer.ProcArrayStr.begin());
    return writer.WriteDeactive();
}

} // namespace formats
