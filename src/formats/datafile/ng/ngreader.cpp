/*
 * Follows the chain of headers in an NG data file and answers questions from the header and data
 * point read last: units, register names, readings, firmware step rows. HeaderChain tells where
 * the next header lies, LoadHeader makes it current, and FilePointer marks the next data point. A
 * reading position leaves as JSON text with FilePointer and the values that carry over from point
 * to point. Restoring one starts over, loads headers up to that pointer and then fills the arrays,
 * because the header decides which of them the text holds.
 */
#include "formats/datafile/ng/ngreader.h"

#include "formats/datafile/modecodes.h"
#include "formats/datafile/ng/ngfirmwarerows.h"
#include "formats/datafile/storedposition.h"
#include "platform/messages.h"
#include "platform/texts/text.h"

#include <numeric>

namespace formats {

using namespace ng;

namespace {

constexpr char positionFileType[] = "Next Gen";

// Most of the identifier will do: the damage may be in it and not in the link.
bool resemblesHeader(DataInput &input, qint64 position)
{
    const auto found = input.record<decltype(TFileHeader::Identifier)>(position);
    // Counts the bytes that agree at the same place. The identifier has 23, and 23 / 2 is 11, so
    // 12 matches are enough and 11 are not.
    const size_t matches = std::inner_product(identifier.begin(), identifier.end(), found.begin(), size_t(0),
                                              std::plus(), std::equal_to());
    return matches > identifier.size() / 2;
}

// Tells the chain where the links sit: in the packed header DataPtr is at byte 203 and
// NextFileHeaderPtr at 229, both 8 bytes wide.
constexpr HeaderChain::Layout chainLayout = {
    .headerSize = sizeof(TFileHeader),
    .pointerSize = sizeof(qint64),
    .nextHeaderAt = offsetof(TFileHeader, HeaderPointers.NextFileHeaderPtr),
    .dataPtrAt = offsetof(TFileHeader, DataPtr),
    .resemblesHeader = resemblesHeader,
};

std::vector<quint16> wordsOf(const std::vector<TRawAuxData> &readings)
{
    std::vector<quint16> words(readings.size());
    std::ranges::transform(readings, words.begin(), &TRawAuxData::AsWord);
    return words;
}

} // namespace

TTvkTestData::TTvkTestData(DataInput &input) : DerivingReader(input, NGFile), m_chain(input, chainLayout) {}

bool TTvkTestData::startsHeader(qint64 position)
{
    // Unlike resemblesHeader(), this wants every byte to agree; a view cut short by the end of the
    // file has another length and so compares unequal.
    const QByteArrayView found = m_input.view(position, identifier.size());
    return std::string_view(found.data(), size_t(found.size())) == identifier;
}

bool TTvkTestData::lookAgain()
{
    const bool changed = m_chain.lookAgain();
    // The first header was incomplete when it was read, so what was taken from it is read again
    // from byte 0.
    if (m_chain.firstHeaderCompleted()) {
        NoBugs = 0; // the sections that were missing are no damage
        LoadHeader(0);
    }
    return changed;
}

void TTvkTestData::InitData()
{
    DerivingReader::InitData();
    m_input.refresh();
    FilePointer = 0;
    m_skippedUnnumbered = false;
    m_cutSpectrumStep.reset();
    DataPoint = {};
    OldECode = 0;
    SMBrawData = {};
}

ReadCode TTvkTestData::LoadNextHeader()
{
    if (!m_chain.next())
        lookAgain();
    // Asked a second time because lookAgain() may have found a header that was written since the
    // chain was last followed.
    if (!m_chain.next())
        return NothingToDeliver;
    LoadHeader(*m_chain.next());
    return Delivered;
}

QByteArray TTvkTestData::GetFilePositionData() const
{
    JsonObjectWriter position = beginPosition(positionFileType, HeaderData.TestName);
    position.add("FilePointer", FilePointer);
    storeCarriedValues(position);
    // The raw readings go in only if the header has such inputs; SeekToStoredPos() tests the same
    // counts, so the two must change together.
    if (HeaderData.SMBtot != 0)
        position.addArray("SMBrawData", SMBrawData);
    if (HeaderData.AUXtot != 0)
        position.addArray("AUXrawData", wordsOf(AllTimeData.RawAuxData));
    return platform::toAnsi(position.text());
}

PositionCode TTvkTestData::SeekToStoredPos(QByteArrayView text)
{
    reset();
    PositionCode result = PositionDone;
    std::optional<JsonObjectReader> position =
        openPosition(text, positionFileType, HeaderData.TestName, result);
    if (!position)
        return result;

    // The headers first: the one of the position says which inputs there are.
    position->read("FilePointer", FilePointer);
    // With headers at 0, 20000 and 80000 and a FilePointer of 50000, this loads the one at 20000
    // and stops before 80000.
    while (result == PositionDone && m_chain.next() && *m_chain.next() < FilePointer)
        LoadHeader(*m_chain.next());
    restoreCarriedValues(*position);
    if (HeaderData.SMBtot != 0)
        position->readArray<qint32>("SMBrawData", SMBrawData);
    if (HeaderData.AUXtot != 0) {
        std::vector<quint16> words(HeaderData.AUXtot);
        position->readArray<quint16>("AUXrawData", words);
        // RawAuxData must already have AUXtot elements here, since transform() writes over them
        // and adds none.
        std::ranges::transform(words, AllTimeData.RawAuxData.begin(),
                               [](quint16 w) { return TRawAuxData{w}; });
    }
    // A half-restored state would mix two positions, so a failure goes back to the start of the
    // file.
    if (result != PositionDone)
        reset();
    return result;
}

QString TTvkTestData::GetAuxUnits(int input) const
{
    // A negative input turns into a huge size_t, so this one comparison refuses both ends.
    if (size_t(input) >= AuxBoardSettings.size())
        return {};
    return platform::trimmedText(AuxBoardSettings[size_t(input)].Panel.EngUnit);
}

std::optional<float> TTvkTestData::GetAuxValue(int input)
{
    if (size_t(input) >= AuxBoardSettings.size())
        return std::nullopt;
    return auxValue(AuxBoardSettings[size_t(input)].Panel, AllTimeData.RawAuxData[size_t(input)].AsWord);
}

QString TTvkTestData::GetSMBRegName(int field) const
{
    // The index is not checked here; TReadDataFile compares it with SMBtot before it calls.
    return smbRegName(m_smbFields[size_t(field)]);
}

void TTvkTestData::GetSMBRegValue(int field, SmbValue &value) const
{
    value = {};
    decodeSmbValue(m_smbFields[size_t(field)], platform::bytesOf(SMBrawData), value);
}

void TTvkTestData::loadFirmwareRows()
{
    std::vector<StepParamStr> &rows = TestProcedure.FWProcArrayStr;
    if (!rows.empty())
        return;
    const int stepCount = std::min<int>(+FileHeader.FWprocRecs, mostFirmwareSteps);
    rows = DecodeFWProcedure(m_input.records<TFWTest>(FileHeader.FWprocPtr, stepCount), m_channel);
    // Row 0 holds no step, hence the 1. With 3 firmware steps and 5 procedure steps there are 6
    // rows, the last two blank. The list is never empty afterwards, which is how the next call
    // knows that the work is done.
    rows.resize(size_t(std::max(stepCount, TestProcedure.ProcSteps)) + 1);
}

Result<void> TTvkTestData::SaveProcedureToFile(const QString &FName) const
{
    return saveStoredProcedure(FName, TestProcedure.XMLProcedure);
}

Result<void> TTvkTestData::SaveFWProcedureToFile(const QString &)
{
    const QString refusal = "Not implemented yet";
    platform::notify({refusal});
    return failure(refusal);
}

QString TTvkTestData::GetNGModeString(int RF1, int RF2, quint16 Flags)
{
    // The low byte of the flags is the kind of record; it tells apart modes that share one code.
    const int kind = Flags & 0xFF;
    switch (RF1) {
    case mode::inputOutput:
        if (kind == recordkind::smartBatteryWrite)
            return QStringLiteral("SBw\t");
        return kind == recordkind::smartBatteryRead ? QStringLiteral("SBr\t") : QStringLiteral("DIG\t");
    case waveformCharge:
        return QStringLiteral("WFC");
    case waveformDischarge:
        return kind == recordkind::impedance ? QStringLiteral("FRA") : QStringLiteral("WFD");
    default:
        return commonModeString(RF1, RF2);
    }
}

} // namespace formats
