/*
 * Turns the raw smart-battery bytes of a test into numbers and texts. readSmbFields builds one
 * common field list from either of two settings layouts, and readSmbHeaderData fetches a raw block
 * that the fields' offsets point into. Values then go through decode, whose Reading argument
 * limits the bytes taken and sets how they are shown: decodeSmbValue serves single values,
 * smbHeaderString a line of names and values.
 */
#include "formats/datafile/smbfields.h"

#include "formats/datafile/thermistors.h"
#include "platform/texts/hexdigits.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/smartbattery/scans.h"

namespace formats {

using enum SmbFormat;

namespace {

constexpr int shortText = 32, longText = 125;

// How much of a field is looked at, and how it is shown.
struct Reading {
    int numberBytes;
    int textBytes;
    bool zerosAsBlanks = false;
    bool wrapsAt32Bits = false;
};

quint64 numberOf(const SmbField &field, QByteArrayView raw, int mostBytes)
{
    // The lowest byte comes first: 34 12 in hex gives 0x1234. Callers pass at most 8 for
    // mostBytes, which keeps the shift below 64 bits.
    const int bytes = std::min(field.length, mostBytes);
    quint64 value = 0;
    for (int i = 0; i < bytes; ++i)
        value |= quint64(platform::valueAt<quint8>(raw, field.offset + i)) << (8 * i);
    return value;
}

QString textOf(const SmbField &field, QByteArrayView raw, const Reading &reading)
{
    QByteArray bytes;
    for (int i = 0; i < std::min(field.length, reading.textBytes); ++i)
        bytes += platform::valueAt<char>(raw, field.offset + i);
    if (field.format == Bytes)
        return bytes.isEmpty() ? QString() : QString::fromLatin1(bytes.toHex(' ').toUpper() + ' ');
    return platform::fromAnsi(reading.zerosAsBlanks ? bytes.replace('\0', ' ') : bytes);
}

QString dateText(quint64 word)
{
    // Day in bits 0 to 4, month in 5 to 8, years since 1980 above: 22639 is 44 * 512 + 3 * 32 +
    // 15, shown as 3/15/2024.
    return QString("%1/%2/%3").arg(word >> 5 & 15).arg(word & 31).arg(word / 512 + 1980);
}

void setScaled(SmbValue &value, double number, int decimals, double offset = 0)
{
    const double scaled = number / std::pow(10, decimals) + offset;
    value.SMBvalFloat = float(scaled);
    value.SMBvalStr = platform::shownNumber(scaled, decimals);
}

void decode(const SmbField &field, QByteArrayView raw, const Reading &reading, SmbValue &value)
{
    const quint64 v = numberOf(field, raw, reading.numberBytes);
    const int bits = 8 * std::min(field.length, reading.numberBytes);
    // The top bit of the field is the sign: two bytes with the value 0xFFFE give 65534 - 65536 =
    // -2. Fields longer than 4 bytes count as unsigned; their length is tested as well because
    // smbHeaderString caps `bits` at 32. A field without bytes must not reach the shift, which
    // would be by -1.
    const bool negative = bits > 0 && bits <= 32 && field.length <= 4 && (v >> (bits - 1)) != 0;
    const qint64 asSigned = negative ? qint64(v) - (qint64(1) << bits) : qint64(v);
    const double asUnsigned = reading.wrapsAt32Bits ? double(qint32(v)) : double(v);
    const int shownBits = std::min(bits, 32);

    value.SMBval = field.format == Text || field.format == Bytes ? 0 : quint16(v);
    switch (field.format) {
    case Hexadecimal:
        value.SMBvalFloat = float(v);
        value.SMBvalStr = "0x" + platform::hexDigits(v, std::min(field.length, longText));
        break;
    case Binary:
        value.SMBvalFloat = float(v);
        // Zeros fill up to the field's width, so one byte of 5 gives 0b00000101; a longer field
        // shows its low 32 bits.
        value.SMBvalStr = "0b" + QString::number(v, 2).rightJustified(shownBits, '0').right(shownBits);
        break;
    case Unsigned:
        value.SMBvalFloat = float(v);
        value.SMBvalStr = reading.wrapsAt32Bits ? QString::number(qint32(v)) : QString::number(v);
        break;
    case Signed:
        // SMBval is sign-extended here: a single byte 0xFF gives 0xFFFF. Other values come from v,
        // because an 8-byte one beyond the qint64 range would turn negative in asSigned.
        value = {quint16(asSigned), negative ? float(asSigned) : float(v),
                 negative ? QString::number(asSigned) : QString::number(v)};
        break;
    case Text:
    case Bytes:
        value.SMBvalStr = textOf(field, raw, reading);
        break;
    case SignedTenths:
    case SignedHundredths:
    case SignedThousandths:
        // The decimals follow from the order of the enumerators: SignedHundredths is one behind
        // SignedTenths, so -1234 becomes -12.34.
        setScaled(value, double(asSigned), int(field.format) - int(SignedTenths) + 1);
        break;
    case Tenths:
    case Hundredths:
    case Thousandths:
        setScaled(value, asUnsigned, int(field.format) - int(Tenths) + 1);
        break;
    case DeciKelvin:
        // The offset is added after scaling, so it is in kelvins, not tenths: 2982 becomes 298.2
        // minus zeroCelsius.
        setScaled(value, asUnsigned, 1, -zeroCelsius);
        break;
    case Date:
        value.SMBvalStr = dateText(field.generation == SmbGeneration::Newer ? quint16(v) : v);
        break;
    default:
        // The format number comes from the file and may match no enumerator.
        value.SMBvalStr.clear();
    }
}

std::vector<SmbField> fieldsOf(const records::TSMBPosSettings &settings)
{
    std::vector<SmbField> fields;
    for (int i = 0; i < std::min<int>(settings.num_of_fields, records::smbMaxFields); ++i) {
        const records::TSMBField &entry = settings.Pos[i];
        fields.push_back({platform::trimmedText(entry.FieldName), entry.Register, entry.ByteCount,
                          quint16(entry.RawOffset), SmbFormat(entry.ValueType), SmbGeneration::Older});
    }
    return fields;
}

std::vector<SmbField> fieldsOf(const records::TSMB4Setup &setup)
{
    constexpr int bytesBeforeData = 3;
    std::vector<SmbField> fields;
    for (int i = 0; i < std::min<int>(setup.Settings.num_fields, records::smbMaxFields); ++i) {
        // Entry i of both lists describes the same field: the first gives register and place, the
        // second name and format.
        const records::TSMB4ScanEntry &scan = setup.Settings.ScanList[i];
        const records::TSMB4SWEntry &shown = setup.SWSettings.ScanList[i];
        fields.push_back({platform::trimmedText(shown.Designator), scan.reg_addrs, scan.storage_space,
                          scan.data_offset + bytesBeforeData, SmbFormat(shown.FormatType),
                          SmbGeneration::Newer});
    }
    return fields;
}

} // namespace

std::vector<SmbField> readSmbFields(DataInput &input, qint64 offset, SmbGeneration generation)
{
    if (generation == SmbGeneration::Newer)
        return fieldsOf(input.record<records::TSMB4Setup>(offset));
    return fieldsOf(input.record<records::TSMBPosSettings>(offset));
}

QByteArray readSmbHeaderData(DataInput &input, qint64 offset, SmbGeneration generation, qint64 stored)
{
    // `stored` counts from the start of the section, so what lies before RawData is taken off it
    // too.
    const qint64 skipped = generation == SmbGeneration::Newer ? offsetof(records::TSMB4ScanData, RawData) : 0;
    return input.bytes(offset + skipped, std::min(stored - skipped, smbRawSize(generation)));
}

QString smbRegName(const SmbField &field)
{
    return field.name + "(0x" + platform::hexDigits(quint64(field.command), 2) + ')';
}

quint64 smbNumber(const SmbField &field, QByteArrayView raw)
{
    return numberOf(field, raw, sizeof(quint64));
}

void decodeSmbValue(const SmbField &field, QByteArrayView raw, SmbValue &value)
{
    decode(field, raw, {sizeof(quint64), field.generation == SmbGeneration::Newer ? longText : shortText},
           value);
}

QString smbHeaderString(const std::vector<SmbField> &fields, QByteArrayView raw)
{
    QStringList texts;
    for (const SmbField &field : fields) {
        SmbValue value;
        // Numbers use at most 4 bytes and texts 32 in both generations, while decodeSmbValue takes
        // 8, and 125 for Newer texts.
        decode(field, raw, {sizeof(quint32), shortText, field.generation == SmbGeneration::Older, true},
               value);
        texts << field.name + " (0x" + platform::hexDigits(quint64(field.command), 2) + ')'
              << value.SMBvalStr;
    }
    return texts.join('\t');
}

} // namespace formats
