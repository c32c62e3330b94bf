/*
 * Opens a test data file, finds out its format from the first bytes and passes requests on to the
 * reader for that format. TReadDataFile owns the DataInput and the reader that works on it; after
 * a failed opening there is no reader, and the methods answer with a code, a zero or an empty
 * value. The LoadNext and Seek methods move the reader on, while the Get methods give what belongs
 * to the header or data point it read last, so load first and ask afterwards. Most results come
 * back through reference parameters and are valid only with Delivered.
 */
#include "formats/datafile/readdatafile.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/indexed/indexedreader.h"
#include "formats/datafile/legacy/legacyreader.h"
#include "formats/datafile/ng/ngreader.h"
#include "platform/files/files.h"
#include "records/devices/auxiliary.h"

namespace formats {

namespace {

constexpr char notADataFile[] = "Not valid Trevik binary or indexed file.";

bool isExportedText(const QByteArray &start)
{
    // Every label has to occur, in any order. The last one is the whole row of column titles, so a
    // text with just a few of these words does not pass.
    static constexpr const char *marks[] = {
        "Today", "Date of Test:", "Filename:", "Procedure:",
        "Rec#\tCyc#\tStep\tTest (Sec)\tStep (Sec)\tAmp-hr\tWatt-hr\tAmps\tVolts\tState\tES"};
    return std::ranges::all_of(marks, [&](const char *mark) { return start.contains(mark); });
}

FileType DetectFileType(DataInput &input)
{
    constexpr qint64 examined = 500;
    // A file shorter than this can still be recognized, since the tests below look only at the
    // bytes they got.
    const QByteArray start = input.bytes(0, examined);
    if (isLegacyHeader(start))
        return LegacyFile;
    // The length is given because the pattern starts with zero bytes: a view made from the literal
    // alone would end at the first one.
    if (start.startsWith(QByteArrayView("\0\0\0\0\1\0", 6))) // Revision 0, SystemType 0, FileType 1
        return IndexedFile;
    if (isExportedText(start))
        return ExportedTextFile;
    return start.startsWith(ng::identifier) ? NGFile : UnknownFile;
}

std::unique_ptr<DataFileReader> makeReader(FileType type, DataInput &input)
{
    switch (type) {
    case LegacyFile:
        return std::make_unique<TTvkTest32Data>(input);
    case IndexedFile:
        return std::make_unique<TIndexedData>(input);
    case NGFile:
        return std::make_unique<TTvkTestData>(input);
    // Exported text is recognized but has no reader either, so open() refuses it like an unknown
    // file.
    default:
        return nullptr;
    }
}

ReadCode copyStep(const std::vector<StepParamStr> &rows, int StepNum, StepParamStr &step)
{
    // Row 0 holds no step, so with 6 rows the numbers 1 to 5 are valid. On refusal the caller's
    // step stays as it was.
    if (StepNum < 1 || StepNum >= std::ssize(rows))
        return NothingToDeliver;
    step = rows[size_t(StepNum)];
    return Delivered;
}

} // namespace

TReadDataFile::TReadDataFile(const QString &FName)
{
    // A missing file leaves the status at its initial value, which keeps it apart from one that is
    // there but cannot be read.
    if (platform::isMissing(FName))
        return;
    const Result<void> opened = open(FName);
    m_status = opened ? Open : Unreadable;
    if (!opened) {
        m_statusNote = opened.error();
        // Without the reader the other methods take their empty answers, and StatusNote() turns to
        // the note saved above.
        m_reader.reset();
    }
}

TReadDataFile::~TReadDataFile() = default;

Result<void> TReadDataFile::open(const QString &FName)
{
    Result<platform::File> file = platform::File::open(FName, platform::File::Mode::Read);
    if (!file)
        return failure(file.error());
    m_input = std::make_unique<DataInput>(std::move(*file));
    m_fileType = DetectFileType(*m_input);
    // The reader is built on *m_input, so the input has to exist first and stay for as long as the
    // reader does.
    m_reader = makeReader(m_fileType, *m_input);
    ResetFile();
    // Looked at after detection and reset, so an error in either is caught. It comes before the
    // test for a reader because a file that failed to read may also look like an unknown format,
    // and the read error is the truer message.
    if (!m_input->error().isEmpty())
        return failure(m_input->error());
    if (!m_reader)
        return failure(notADataFile);
    return {};
}

QString TReadDataFile::StatusNote() const
{
    // With a reader this is the input's present error, so it can change after a successful
    // opening.
    return m_reader ? m_input->error() : m_statusNote;
}

int TReadDataFile::GetNoBugs() const
{
    return m_reader ? m_reader->NoBugs : 0;
}

bool TReadDataFile::followsLoss() const
{
    return m_reader && m_reader->FollowsLoss;
}

int TReadDataFile::GetProgress() const
{
    return m_reader ? m_reader->Progress : 0;
}

ReadCode TReadDataFile::ResetFile()
{
    if (!m_reader)
        return NothingToDeliver;
    m_reader->reset();
    return Delivered;
}

ReadCode TReadDataFile::LoadNextHeader()
{
    return m_reader ? m_reader->LoadNextHeader() : NothingToDeliver;
}

ReadCode TReadDataFile::LoadNextTimeData(TTimeData &TimeData)
{
    // On failure TimeData keeps the previous point; the overload that also takes AllTimeData
    // clears both instead.
    if (!m_reader || m_reader->LoadNextTimeData() != Delivered)
        return NothingToDeliver;
    TimeData = m_reader->AllTimeData.TimeData;
    return Delivered;
}

ReadCode TReadDataFile::LoadNextTimeData(TTimeData &TimeData, TAllTimeData &AllTimeData)
{
    const ReadCode code = LoadNextTimeData(TimeData);
    if (code == Delivered) {
        // The call above has already advanced the reader, so this copies the rest of the same
        // point and reads nothing more.
        AllTimeData = m_reader->AllTimeData;
    } else {
        TimeData = {};
        AllTimeData = {};
    }
    return code;
}

ReadCode TReadDataFile::LoadNextHalfCycleData(THalfCycleData &HalfCycleData)
{
    if (!m_reader || m_reader->LoadNextHalfCycleData() != Delivered)
        return NothingToDeliver;
    HalfCycleData = m_reader->HalfCycleData;
    return Delivered;
}

ReadCode TReadDataFile::LoadNextImpData(TImpedData &ImpedData)
{
    if (!m_reader || m_reader->LoadNextImpData() != Delivered)
        return NothingToDeliver;
    ImpedData = m_reader->ImpedData;
    return Delivered;
}

void TReadDataFile::LoadCycleNum(qint32 &HalfCycleNumCalc)
{
    if (m_reader)
        m_reader->LoadCycleNum(HalfCycleNumCalc);
}

// Searches forwards from the next data point, so what was read before is not found again without
// ResetFile(). The point that satisfies the condition stays loaded in the reader, and the next
// load gives the one after it. If none does, the data has been read to its end.
template<typename Reached>
ReadCode TReadDataFile::seekUntil(Reached reached)
{
    while (m_reader && m_reader->LoadNextTimeData() == Delivered) {
        if (reached(m_reader->AllTimeData.TimeData))
            return Delivered;
    }
    return NothingToDeliver;
}

ReadCode TReadDataFile::SeekToTestTime(double TestTime)
{
    return seekUntil([&](const TTimeData &point) { return point.TestTime >= TestTime; });
}

ReadCode TReadDataFile::SeekToRecNum(quint64 RecNum)
{
    // Numbers may be missing: a search for 7 among 6 and 9 stops at 9.
    return seekUntil([&](const TTimeData &point) { return point.RecNum >= RecNum; });
}

// Size goes in as the room in the buffer and comes out as the bytes written, closing zero
// included. If the position is unsupported it is left alone.
PositionCode TReadDataFile::GetFilePositionData(char *PStoredFilePosition, int &Size) const
{
    const QByteArray text = m_reader ? m_reader->GetFilePositionData() : QByteArray();
    if (text.isEmpty())
        return PositionUnsupported;
    // The equal sign leaves room for the closing zero: a text of 100 bytes needs a Size of 101.
    // Zero and negative sizes are refused here too.
    if (text.size() >= Size) {
        Size = 0;
        return PositionTooLong;
    }
    Size = int(text.size()) + 1;
    // Size now counts one byte more than the text, and that byte is the zero which QByteArray
    // keeps behind its data.
    std::copy_n(text.constData(), Size, PStoredFilePosition);
    return PositionDone;
}

PositionCode TReadDataFile::SeekToStoredPos(const char *PStoredFilePosition)
{
    // The length is not passed, so the text must end with a zero, as GetFilePositionData() writes
    // it.
    return m_reader ? m_reader->SeekToStoredPos(PStoredFilePosition) : PositionUnsupported;
}

void TReadDataFile::markEnd()
{
    // Enough to hold a data point's time. More would take in legacy headers, whose link changes as the file
    // grows.
    constexpr qint64 legacyTail = 2 * RecordWalk::recordSize, otherTail = 4096;
    if (m_reader)
        m_input->markEnd(m_fileType == LegacyFile ? legacyTail : otherTail);
}

bool TReadDataFile::isOutdated() const
{
    // Having no reader counts as outdated. Otherwise it takes either the reader's own flag or a
    // file that changed in some other way than by growing.
    return !m_reader || m_reader->Outdated || !m_input->hasOnlyGrown();
}

void TReadDataFile::askWhileReading(std::function<bool()> goOn)
{
    if (m_reader)
        m_reader->GoOn = std::move(goOn);
}

int TReadDataFile::headerIndex() const
{
    return m_reader ? m_reader->HeaderData.HeaderIndex : 0;
}

RangeMaxima TReadDataFile::GetRangeMaxima() const
{
    return m_reader ? m_reader->GetRangeMaxima() : RangeMaxima();
}

ReadCode TReadDataFile::GetHeaderData(THeaderData &HeaderData) const
{
    if (!m_reader)
        return NothingToDeliver;
    HeaderData = m_reader->HeaderData;
    // Works on the caller's copy, not on the reader's header. Each control character becomes one
    // blank, so a line break of two characters gives two blanks and the length stays the same.
    for (QString *typed :
         {&HeaderData.TestInfo, &HeaderData.ProcDesc}) // each is one line of a table or a text
        std::ranges::replace_if(
            *typed, [](QChar letter) { return letter < u' '; }, u' ');
    return Delivered;
}

ReadCode TReadDataFile::GetAddInitData(void *PAddInitData, int size) const
{
    if (!m_reader || m_fileType == NGFile)
        return NotInThisFormat;
    if (!m_reader->AddInitPresent)
        return NothingToDeliver;
    // A negative size becomes 0; converted directly to size_t it would describe an enormous
    // buffer.
    copyInto(std::span(static_cast<char *>(PAddInitData), size_t(std::max(size, 0))),
             platform::bytesOf(m_reader->HeaderData.InitialData));
    return Delivered;
}

ReadCode TReadDataFile::GetDebugData(records::TDebugData &DebugData) const
{
    // The cast gives null for another format and also when there is no reader, so one test covers
    // both.
    const auto *legacy = dynamic_cast<const TTvkTest32Data *>(m_reader.get());
    if (!legacy)
        return NotInThisFormat;
    DebugData = legacy->DebugData;
    return Delivered;
}

ReadCode TReadDataFile::GetNGDebugData(TNGDebugData &NGDebugData) const
{
    const auto *reader = dynamic_cast<const TTvkTestData *>(m_reader.get());
    if (!reader)
        return NotInThisFormat;
    NGDebugData = reader->NGDebugData;
    return Delivered;
}

ReadCode TReadDataFile::GetBoardSettings(TCtrlBoardSettings &settings) const
{
    const auto *reader = dynamic_cast<const TTvkTestData *>(m_reader.get());
    if (!reader)
        return NothingToDeliver;
    // Other formats answer NothingToDeliver here, whereas GetNGDebugData() says NotInThisFormat.
    settings = reader->ThisCtrlBoard;
    return Delivered;
}

ReadCode TReadDataFile::GetSpecial_GUI5Data(qint32 &Special_GUI, float &FPulseV, float &FPulseI,
                                            float &FPulseT) const
{
    const auto *reader = dynamic_cast<const TIndexedData *>(m_reader.get());
    if (!reader)
        return NotInThisFormat;
    reader->GetSpecial_GUI5Data(Special_GUI, FPulseV, FPulseI, FPulseT);
    return Delivered;
}

ReadCode TReadDataFile::checkIndex(int index, quint16 THeaderData::*count) const
{
    if (!m_reader)
        return NotInThisFormat;
    // The member pointer selects which count of the current header applies. With a count of 3 the
    // indexes 0 to 2 pass. The methods for auxiliary, SMB and CAN inputs rely on this test before
    // they hand an index to the reader.
    return index >= 0 && index < m_reader->HeaderData.*count ? Delivered : NothingToDeliver;
}

ReadCode TReadDataFile::GetAuxUnits(int AUXnum, QString &units) const
{
    const ReadCode code = checkIndex(AUXnum, &THeaderData::AUXtot);
    if (code == Delivered)
        units = m_reader->GetAuxUnits(AUXnum);
    return code;
}

ReadCode TReadDataFile::GetSMBUnits(int SMBnum, QString &name) const
{
    const ReadCode code = checkIndex(SMBnum, &THeaderData::SMBtot);
    if (code == Delivered)
        name = m_reader->GetSMBRegName(SMBnum);
    return code;
}

QString TReadDataFile::GetSMBHeaderStr() const
{
    return m_reader ? m_reader->SMBHeaderString : QString();
}

ReadCode TReadDataFile::GetCANFieldName(int CANnum, QString &name) const
{
    const ReadCode code =
        m_reader && m_reader->hasCAN() ? checkIndex(CANnum, &THeaderData::CANtot) : NotInThisFormat;
    if (code == Delivered)
        name = m_reader->GetCANFieldName(CANnum);
    return code;
}

ReadCode TReadDataFile::GetTestStepStr(int StepNum, StepParamStr &step) const
{
    return m_reader ? copyStep(m_reader->TestProcedure.ProcArrayStr, StepNum, step) : NothingToDeliver;
}

ReadCode TReadDataFile::GetFWTestStepStr(int StepNum, StepParamStr &step)
{
    if (!m_reader)
        return NothingToDeliver;
    // The rows are decoded on the first request, which is why this method is not const while
    // GetTestStepStr() is.
    m_reader->loadFirmwareRows();
    return copyStep(m_reader->TestProcedure.FWProcArrayStr, StepNum, step);
}

Result<void> TReadDataFile::SaveProcedureToFile(const QString &FName) const
{
    return m_reader ? m_reader->SaveProcedureToFile(FName) : failure(notADataFile);
}

Result<void> TReadDataFile::SaveFWProcedureToFile(const QString &FName)
{
    return m_reader ? m_reader->SaveFWProcedureToFile(FName) : failure(notADataFile);
}

ReadCode TReadDataFile::GetAuxData(int AUXnum, float &AUXval)
{
    const ReadCode code = checkIndex(AUXnum, &THeaderData::AUXtot);
    // If the reader has no value, AUXval keeps what the caller put in and the code is still
    // Delivered, so set it beforehand to something recognizable.
    if (code == Delivered)
        AUXval = m_reader->GetAuxValue(AUXnum).value_or(AUXval);
    return code;
}

float TReadDataFile::GetR950AuxValue(qint16 index, quint16 BitsX)
{
    return m_reader ? m_reader->GetR950AuxValue(index, BitsX) : 0;
}

ReadCode TReadDataFile::GetSMBData(int SMBnum, quint16 &SMBval, float &SMBvalFloat, QString &SMBvalStr) const
{
    const ReadCode code = checkIndex(SMBnum, &THeaderData::SMBtot);
    if (code == Delivered) {
        // Starts from the caller's values, so a field that a reader does not touch comes back
        // unchanged. The NG reader clears them all first.
        SmbValue value{SMBval, SMBvalFloat, SMBvalStr};
        m_reader->GetSMBRegValue(SMBnum, value);
        SMBval = value.SMBval;
        SMBvalFloat = value.SMBvalFloat;
        SMBvalStr = value.SMBvalStr;
    }
    return code;
}

ReadCode TReadDataFile::GetCANdata(int CANnum, float &value)
{
    const ReadCode code =
        m_reader && m_reader->hasCAN() ? checkIndex(CANnum, &THeaderData::CANtot) : NotInThisFormat;
    if (code == Delivered)
        value = m_reader->GetCANFieldValue(CANnum);
    return code;
}

ReadCode TReadDataFile::GetEVdata(int &chamber, float &Temp, float &Hum) const
{
    if (!m_reader)
        return NotInThisFormat;
    // Chamber number 0 means that the test used none; the three outputs are then left alone.
    if (m_reader->HeaderData.EVChamberNum == 0)
        return NothingToDeliver;
    chamber = m_reader->HeaderData.EVChamberNum;
    Temp = m_reader->AllTimeData.EVChamberData.Temp;
    Hum = m_reader->AllTimeData.EVChamberData.Hum;
    return Delivered;
}

ReadCode TReadDataFile::GetVARdata(int VARnum, float &value) const
{
    if (!m_reader)
        return NotInThisFormat;
    // Variables count from 1: number 1 is VarData[0], and for an NG file, with its 50 variables,
    // 50 is the last and 51 is refused.
    if (VARnum < 1 || VARnum > m_reader->variableCount())
        return NothingToDeliver;
    value = m_reader->AllTimeData.VarData[size_t(VARnum - 1)];
    return Delivered;
}

ReadCode TReadDataFile::GetFRAData(int FRAnum, TFRARecord &record) const
{
    if (!m_reader || m_fileType == IndexedFile)
        return NotInThisFormat;
    const TAllTimeData &point = m_reader->AllTimeData;
    // Both the number that the point announces and the records really held set the limit: with 5
    // announced and 3 held, the indexes 0 to 2 are delivered.
    if (FRAnum < 0 || FRAnum >= point.TimeData.HasFRAData || FRAnum >= std::ssize(point.FRAData))
        return NothingToDeliver;
    record = point.FRAData[size_t(FRAnum)];
    return Delivered;
}

ReadCode TReadDataFile::GetScopeTrace(TScopeTrace &ScopeTrace) const
{
    if (!m_reader || m_fileType != NGFile)
        return NotInThisFormat;
    ScopeTrace = m_reader->AllTimeData.ScopeTrace;
    return Delivered;
}

TWFData TReadDataFile::GetWFData() const
{
    return m_reader ? m_reader->WFData : TWFData();
}

TLoop TReadDataFile::GetLoopCount(bool ShowFWLoopCount) const
{
    return m_reader ? m_reader->GetLoopCount(ShowFWLoopCount) : TLoop();
}

QString TReadDataFile::GetModeString(int fileType, quint8 Mode, quint8 EndCode, quint16 Flags) const
{
    // The type comes from the caller and not from the open file, so the legacy and NG texts can be
    // had without a reader.
    switch (fileType) {
    case LegacyFile:
        return GetTT32ModeString(Mode, EndCode, Flags);
    case IndexedFile: {
        // For indexed files Flags is a row number in the stored procedure, whose step type helps
        // to choose the text. Without a reader or such a row an empty type is passed.
        const bool stored = m_reader && Flags < m_reader->TestProcedure.ProcArrayStr.size();
        return TIndexedData::GetIdxModeString(
            Mode, EndCode, stored ? m_reader->TestProcedure.ProcArrayStr[Flags].SType : QString());
    }
    case NGFile:
        return TTvkTestData::GetNGModeString(Mode, EndCode, Flags);
    default:
        return {};
    }
}

int TReadDataFile::ValOfGlobFlag(quint64 GlobFlags, int bit)
{
    constexpr int highestBit = 255, wordBits = 64;
    // The remainder is taken first, then the shift, then the mask. It keeps the shift within 0 to
    // 63, as a 64-bit word may not be shifted further. With GlobFlags 8, bit 3 gives true and bit
    // 2 false; bits below 0 or above 255 give false.
    return bit >= 0 && bit <= highestBit && (GlobFlags >> bit % wordBits & 1) != 0;
}

} // namespace formats
