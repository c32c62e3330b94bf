/*
 * Finds the fields of a scan in its raw bytes, using the offsets and lengths in the scan list.
 * ValidateScanData() has to run before values are taken: it overwrites invalid fields with their
 * error values, which fieldWord() and fieldValue() then return like any other number. Only the
 * statuses tell the two apart.
 */
#include "engine/devices/smb4/wire/scanfields.h"

#include "engine/link/smartbattery/fieldvalues.h"
#include "formats/datafile/smbfields.h"
#include "formats/datafile/thermistors.h"
#include "records/smartbattery/smb4fields.h"

namespace engine::devices::smb4 {
namespace {

using records::smb4FieldHead;
using records::TSMB4ScanEntry;

constexpr quint8 readFailed = 0x80; // in a field's length
constexpr int longestNumber = 8;

bool isIntact(const TSMB4ScanData &scan, qsizetype rawBytes, const TSMB4ScanEntry &field)
{
    // This has to come first, as the lines below index the raw bytes. A short scan makes the
    // fields beyond its end invalid.
    if (field.data_offset + smb4FieldHead + field.storage_space > std::min<qsizetype>(rawBytes, rawScanBytes))
        return false;
    const quint8 *head = &scan.RawData[field.data_offset];
    // The module repeats device address, register and length before the data. A string may have
    // another length than its storage space.
    return head[0] == field.dev_addrs && head[1] == field.reg_addrs && !(head[2] & readFailed)
           && (head[2] == field.storage_space || field.data_type == DataType::String);
}

void putErrorValue(TSMB4ScanData &scan, const TSMB4ScanEntry &field, quint16 value)
{
    const int at = field.data_offset + smb4FieldHead;
    // Low byte first, as numberOf() reads it: 0x1234 is stored as 34 12. A one-byte field gets 34
    // alone, and bytes after the second keep what they held.
    for (int byte = 0; byte < std::min(+field.storage_space, 2) && at + byte < rawScanBytes; ++byte)
        scan.RawData[at + byte] = quint8(value >> 8 * byte);
}

quint64 numberOf(const TSMB4ScanEntry &field, const TSMB4ScanData &scan, bool isBigEndian = false)
{
    // More than eight bytes would shift past the end of the 64-bit number.
    const int bytes = std::min(+field.storage_space, longestNumber);
    const int at = field.data_offset + smb4FieldHead;
    quint64 number = 0;
    // The bytes 34 12 give 0x1234, or 0x3412 if big-endian.
    for (int byte = 0; byte < bytes && at + byte < rawScanBytes; ++byte)
        number |= quint64(scan.RawData[at + byte]) << 8 * (isBigEndian ? bytes - 1 - byte : byte);
    return number;
}

} // namespace

bool ValidateScanData(TSMB4ScanData &scan, qsizetype rawBytes, const TSMB4Setup &list,
                      TClientDataStat &statuses)
{
    const bool isScanned = isScanning(scan.ClientInfo.Status_Client);
    const bool isFresh = isScanned && scan.ClientInfo.scan_data_age_ms <= oldestValidScanMs;
    // With an empty list, the client status alone decides the result, whatever the age of the
    // scan.
    bool allValid = isScanned;
    for (int index = 0; index < records::fieldCount(list.Settings); ++index) {
        const TSMB4ScanEntry &field = list.Settings.ScanList[index];
        const bool isValid = isFresh && isIntact(scan, rawBytes, field);
        statuses[index] = isValid ? ValidField : InvalidField;
        if (!isValid) {
            putErrorValue(scan, field, list.SWSettings.ScanList[index].ErrorVal);
            allValid = false;
        }
    }
    return allValid;
}

std::optional<int> findField(const TSMB4PosSettings &list, int device, int reg)
{
    // If a register is listed twice, the first entry is found.
    for (int index = 0; index < records::fieldCount(list); ++index) {
        if (list.ScanList[index].reg_addrs == reg && list.ScanList[index].dev_addrs == device)
            return index;
    }
    return std::nullopt;
}

quint16 fieldWord(const TSMB4Setup &list, int index, const TSMB4ScanData &scan)
{
    // Of a longer field, the low 16 bits remain.
    return quint16(numberOf(list.Settings.ScanList[index], scan));
}

double fieldValue(const TSMB4Setup &list, int index, const TSMB4ScanData &scan)
{
    using enum formats::SmbFormat;
    const TSMB4ScanEntry &field = list.Settings.ScanList[index];
    const quint64 number = numberOf(field, scan);
    const auto format = formats::SmbFormat(list.SWSettings.ScanList[index].FormatType);
    // Needs consecutive numbers for the three formats from tenths to thousandths, which give 10,
    // 100 and 1000. In Hundredths, 1234 is 1234 / 100 = 12.34.
    const auto divisorFrom = [&](formats::SmbFormat tenths) {
        return std::pow(10.0, int(format) - int(tenths) + 1);
    };
    switch (format) {
    case Hexadecimal:
    case Binary:
    case Unsigned:
        return double(number);
    case Signed:
        return link::signedSmbValue(field.storage_space, number);
    case Bytes:
        return double(numberOf(field, scan, true));
    case SignedTenths:
    case SignedHundredths:
    case SignedThousandths:
        return link::signedSmbValue(field.storage_space, number) / divisorFrom(SignedTenths);
    case Tenths:
    case Hundredths:
    case Thousandths:
        return double(number) / divisorFrom(Tenths);
    case DeciKelvin:
        // A raw 2982 is 298.2 before the zero point is taken off.
        return double(number) / 10 - formats::zeroCelsius;
    default:
        return 0;
    }
}

} // namespace engine::devices::smb4
