/*
 * Names and decodes the smart-battery bytes that come with each data point. load() settles from
 * the header whether the fields are those the file describes or the fixed register table with the
 * added names behind it; name() and value() then follow that choice for the same field number.
 * value() decodes whatever take() copied last, so load() comes first and take() once for each
 * point. A number past the described fields gives an empty name and a default value.
 */
#include "formats/datafile/indexed/indexedsmb.h"

#include "platform/texts/hexdigits.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace formats::indexed {

namespace {

enum Shown { Unsigned, Signed, Bit, AllBits, NonZero, Temperature, AverageTime, Hexadecimal };

struct Register {
    const char *name;
    int word; // words 0 to 22 are the Smart Battery Data commands 0x01 to 0x17
    Shown shown = Unsigned;
    int bit = 0;
};

constexpr int modeWord = 2, statusWord = 21, dischargingBit = 6;
// The added names read the words from here on: field 46, the first one behind the table, is word
// 32, in bytes 64 and 65.
constexpr int firstAddedWord = 32;

// clang-format off
constexpr Register registers[] = {
    {"RmCapThrsh", 0}, {"RmTimThrsh", 1},
    {"CapMode=mA", modeWord, Bit, 15}, {"NoBroadCst", modeWord, Bit, 14}, {"PrimryRole", modeWord, Bit, 9},
    {"ChgCtrl=ON", modeWord, Bit, 8}, {"ReqCondCyc", modeWord, Bit, 7}, {"Prm/SecSup", modeWord, Bit, 1},
    {"IntChgCtrl", modeWord, Bit, 0}, {"Battery Mode", modeWord, AllBits},
    {"AtRate", 3, Signed}, {"ARTFull", 4}, {"AREmpty", 5}, {"AROK", 6, NonZero},
    {"SBDTemp", 7, Temperature}, {"SBDVolt", 8}, {"SBDCurr", 9, Signed}, {"AvgCurr", 10, Signed},
    {"% MaxError", 11}, {"RelStOfChg", 12}, {"AbsStOfChg", 13}, {"RmCapacity", 14}, {"FullChgCap", 15},
    {"RunTimeE/F", 16}, {"AvgTimeE/F", 17, AverageTime}, {"ChgCurrent", 19, Signed},
    {"OvrChgAlm", statusWord, Bit, 15}, {"TermChgAlm", statusWord, Bit, 14},
    {"OvrTempAlm", statusWord, Bit, 12}, {"TermDisAlm", statusWord, Bit, 11},
    {"RemCapAlm", statusWord, Bit, 9}, {"RemTimeAlm", statusWord, Bit, 8},
    {"Initialized", statusWord, Bit, 7}, {"DisCharging", statusWord, Bit, dischargingBit},
    {"FullCharge", statusWord, Bit, 5}, {"FullDischg", statusWord, Bit, 4},
    {"Battery Status", statusWord, AllBits}, {"CycleCount", 22},
    {"ManfAccess", 23, Hexadecimal}, {"SMBRd:DATA", 24, Hexadecimal}, {"SMBRd:ADRs", 25, Hexadecimal},
    {"PackStatConf", 26, Hexadecimal},
    {"VCELL4", 27, Signed}, {"VCELL3", 28, Signed}, {"VCELL2", 29, Signed}, {"VCELL1", 30, Signed},
};
// clang-format on
constexpr size_t registerCount = std::size(registers);
static_assert(registerCount == 46);

// A negative number wraps in the 16-bit member only: -5 gives 65531 there, but stays -5 as float
// and as text.
SmbValue decimal(int number)
{
    return {quint16(number), float(number), QString::number(number)};
}

SmbValue temperature(quint16 deciKelvin)
{
    constexpr double noReading = 999.9, highest = 999.900001, freezing = 273.2;
    // 2981 gives 298.1 - 273.2 = 24.9. A raw 0 becomes 999.9; `highest` lies just above that so
    // that the next line lets it pass, while a computed value beyond it shows as 0.
    const double celsius = deciKelvin == 0 ? noReading : deciKelvin / 10.0 - freezing;
    const double shown = celsius > highest ? 0 : celsius;
    return {deciKelvin, float(shown), platform::shownNumber(shown, 1)};
}

SmbValue registerValue(const Register &source, QByteArrayView data)
{
    const auto wordAt = [data](int index) { return platform::valueAt<quint16>(data, 2 * index); };
    const quint16 word = wordAt(source.word);
    switch (source.shown) {
    case Unsigned:
        break;
    case Signed:
        return decimal(qint16(word));
    case Bit:
        return decimal(word >> source.bit & 1);
    case AllBits:
        return {word, float(word), QString::number(word, 2).rightJustified(16, '0')};
    case NonZero:
        return decimal(word != 0);
    case Temperature:
        return temperature(word);
    case AverageTime: // to empty, or else to full
        // With bit 6 of the status word set this is word 17, otherwise word 18, which has no entry
        // of its own in the table.
        return decimal(wordAt(statusWord) >> dischargingBit & 1 ? word : wordAt(source.word + 1));
    case Hexadecimal:
        return {word, float(word), '$' + platform::hexDigits(word, 4)};
    }
    return decimal(word);
}

SmbValue describedValue(const SmbField &field, QByteArrayView data)
{
    SmbValue value;
    decodeSmbValue(field, data, value);
    if (field.format == SmbFormat::Text || field.format == SmbFormat::Bytes)
        return value;
    const quint64 number = smbNumber(field, data);
    // Only the low 16 bits fit here: 70000 becomes 4464.
    value.SMBval = quint16(number);
    if (field.format == SmbFormat::Signed)
        value.SMBvalStr = QString::number(value.SMBvalFloat, 'f', 0);
    if (field.format == SmbFormat::Date)
        value.SMBvalFloat = float(number);
    return value;
}

QStringList readAddedNames(DataInput &input, const TIndexHdr &header)
{
    // The block must lie behind SBPtr and in front of DataPtr, or there are no added names. The
    // unary plus makes a copy: std::max takes references, and a packed field can't be bound to
    // one.
    if (header.AddSMBHdrPtr <= std::max(+header.SBPtr, 0) || header.AddSMBHdrPtr >= header.DataPtr)
        return {};
    const auto stored = input.record<TAddSMBHdr>(header.AddSMBHdrPtr);
    QStringList names;
    // RegNum is a byte and may claim up to 255 registers, but the block has room for 20.
    for (size_t i = 0; i < std::min<size_t>(stored.RegNum, stored.RegPos.size()); ++i)
        names << platform::trimmedText(stored.RegPos[i].name);
    return names;
}

} // namespace

QString SmartBattery::load(DataInput &input, const TIndexHdr &header)
{
    m_described.reset();
    m_addedNames.clear();
    SMBDataSize = 0;
    if (header.SBRecs < 1)
        return {};

    if (header.SMBPosSettingsPtr > 0) {
        m_described = readSmbFields(input, header.SMBPosSettingsPtr, SmbGeneration::Older);
        for (const SmbField &field : *m_described)
            SMBDataSize += field.length;
    }
    // The larger size wins: 16 words and described fields of 40 bytes in all give 40, not 32.
    SMBDataSize = std::max<qint64>(SMBDataSize, 2 * header.SBRecs);
    m_addedNames = readAddedNames(input, header);
    if (header.SMBHeaderSettingsPtr < 1 || header.SBPtr < 1)
        return {};
    // The format has no block for these fields: they show what the last data point held.
    return smbHeaderString(readSmbFields(input, header.SMBHeaderSettingsPtr, SmbGeneration::Older),
                           describedData());
}

QString SmartBattery::name(size_t field) const
{
    // A description without any fields still counts as one, so the table stays out of use then.
    if (m_described)
        return field < m_described->size() ? smbRegName((*m_described)[field]) : QString();
    return field < registerCount ? registers[field].name
                                 : m_addedNames.value(qsizetype(field - registerCount));
}

SmbValue SmartBattery::value(size_t field) const
{
    if (m_described)
        return field < m_described->size() ? describedValue((*m_described)[field], describedData())
                                           : SmbValue();
    const Register source = field < registerCount
                                ? registers[field]
                                : Register{"", firstAddedWord + int(field - registerCount), Signed};
    return registerValue(source, platform::bytesOf(SBData));
}

QByteArrayView SmartBattery::describedData() const
{
    // This is a view of the first half of SBData, not a copy: the next take() changes what it
    // shows.
    constexpr qsizetype reach = 512;
    return {SBData.data(), reach};
}

} // namespace formats::indexed
