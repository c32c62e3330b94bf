#include "engine/devices/smb4/setup/draft.h"

#include "engine/base/values/numbertexts.h"
#include "engine/devices/smb4/wire/scanfields.h"
#include "platform/numbers.h"
#include "platform/oneof.h"
#include "platform/text.h"
#include "records/scanlist.h"

namespace engine::devices::smb4 {
namespace {

using namespace FieldColumn;
using base::HexStrToIntDef;
using records::smb4FieldHead;

constexpr double voltsPerCount = 5.4 / 4095;
constexpr int smartBatteryAddress = 0x16, defaultErrorValue = 0xFFFF;
constexpr int mostFieldBytes = 256;

QString hexText(int value, int digits)
{
    return "0x" + QString::number(value, 16).toUpper().rightJustified(digits, '0');
}

int dataTypeOf(const FieldRow &row) // 0 for an unknown name
{
    return int(dataTypeNames().indexOf(row[Type])) + 1;
}

// What a position's list reads beyond the count that was entered.
int hiddenBytes(int dataType, ListKind kind)
{
    return kind == ListKind::Position && dataType == DataType::StringI2C ? 1 : 0;
}

QString upToControlCharacter(const QString &text)
{
    return text.first(std::ranges::find_if(text, [](QChar each) { return each < u' '; }) - text.begin());
}

std::span<const FieldRow> usedRows(const FieldRows &rows)
{
    return {rows.begin(),
            std::ranges::find_if(rows, [](const FieldRow &row) { return row[DevAddr].isEmpty(); })};
}

Result<void> checkSize(const FieldRows &rows, ListKind kind)
{
    qint64 bytes = 0;
    for (const FieldRow &row : usedRows(rows)) {
        const int count = platform::parseInt(row[Bytes]).value_or(-1);
        if (count < 0)
            return failure(QString("'%1' is not a valid number of bytes. The position setup is not saved.")
                               .arg(row[Bytes]));
        bytes += qint64(count) + hiddenBytes(dataTypeOf(row), kind) + smb4FieldHead;
    }
    if (bytes <= rawScanBytes)
        return {};
    return failure(kind == ListKind::Header
                       ? "Too much header data requested. The position setup is not saved."
                       : "Too much data requested. The position setup is not saved.");
}

void storeRows(const FieldRows &rows, ListKind kind, TSMB4Setup &list)
{
    list.Settings.num_fields = quint8(std::min<std::size_t>(usedRows(rows).size(), records::smbMaxFields));
    for (int index = 0; index < list.Settings.num_fields; ++index) {
        const FieldRow &row = rows[index];
        records::TSMB4ScanEntry &field = list.Settings.ScanList[index];
        field.dev_addrs = quint16(HexStrToIntDef(row[DevAddr], smartBatteryAddress));
        field.reg_addrs = quint16(HexStrToIntDef(row[RegAddr], 0));
        field.storage_space = quint16(*platform::parseInt(row[Bytes]) + hiddenBytes(dataTypeOf(row), kind));
        if (const int type = dataTypeOf(row))
            field.data_type = quint8(type);
        records::TSMB4SWEntry &shown = list.SWSettings.ScanList[index];
        shown.ErrorVal = quint16(HexStrToIntDef(row[ErrorVal], defaultErrorValue));
        platform::setField(shown.Designator, upToControlCharacter(platform::trim(row[Designator])));
        if (const qsizetype format = formatTypeNames().indexOf(row[Format]); format >= 0)
            shown.FormatType = quint16(format);
    }
    records::computeOffsets(list);
}

void storeBus(const PositionDraft &draft, TSMB4PosSettings &bus)
{
    const double volts = platform::parseFloat(QString(draft.busVoltage).replace(u',', u'.')).value_or(0);
    bus.bus_type = quint8(draft.busType);
    bus.read_delay = quint16(draft.accessDelay);
    bus.I2C_BRG = quint16(draft.clockDivisor);
    bus.Bus_Logic_voltage = platform::roundTo<quint16>(volts / voltsPerCount).value_or(0);
}

// A number that is too large stays as it was typed.
QString asHexCell(const QString &text, int digits)
{
    const qint32 value = HexStrToIntDef(platform::trim(text), 0);
    return value >= 0 && value < 1 << 4 * digits ? hexText(value, digits) : text;
}

} // namespace

QStringList busTypeNames()
{
    return {"SMB and I2C", "HDQ8"};
}

QStringList dataTypeNames()
{
    return {"Byte", "Word", "String", "Word+", "Word-", "Word Flip", "String-I2C"};
}

QStringList formatTypeNames()
{
    return {"Hex",         "Binary",       "Unsigned",    "Signed",       "StringASCII",
            "StringHEX",   "Float2SD10",   "Float2SD100", "Float2SD1000", "Float2UD10",
            "Float2UD100", "Float2UD1000", "Celsius",     "Date"};
}

FieldRows rowsOf(const TSMB4Setup &list, ListKind kind)
{
    FieldRows rows(std::max(records::fieldCount(list.Settings), 1));
    for (int index = 0; index < records::fieldCount(list.Settings); ++index) {
        const records::TSMB4ScanEntry &field = list.Settings.ScanList[index];
        const records::TSMB4SWEntry &shown = list.SWSettings.ScanList[index];
        rows[index] = {hexText(field.dev_addrs, 2),
                       hexText(field.reg_addrs, 2),
                       QString::number(field.storage_space - hiddenBytes(field.data_type, kind)),
                       dataTypeNames().value(field.data_type - 1),
                       hexText(shown.ErrorVal, 4),
                       upToControlCharacter(platform::trimmedText(shown.Designator)),
                       formatTypeNames().value(shown.FormatType)};
    }
    return rows;
}

PositionDraft draftOf(const PositionSetup &setup)
{
    const TSMB4PosSettings &bus = setup.SMB4Setup.Settings;
    return {.busType = std::max<int>(bus.bus_type, SmbAndI2c),
            .clockDivisor = bus.I2C_BRG ? +bus.I2C_BRG : PositionDraft::defaultClockDivisor,
            .accessDelay = bus.read_delay ? +bus.read_delay : PositionDraft::defaultAccessDelay,
            .busVoltage = platform::formatFixed(bus.Bus_Logic_voltage * voltsPerCount, 2),
            .errorChecking = bus.error_checking == 1,
            .fields = rowsOf(setup.SMB4Setup, ListKind::Position),
            .headerFields = rowsOf(setup.SMB4HeaderSetup, ListKind::Header)};
}

Result<void> applyDraft(const PositionDraft &draft, PositionSetup &setup)
{
    return checkSize(draft.fields, ListKind::Position)
        .and_then([&] { return checkSize(draft.headerFields, ListKind::Header); })
        .map([&] {
            const bool checksErrors =
                draft.errorChecking && platform::isOneOf(draft.busType, SmbAndI2c, Hdq8);
            storeBus(draft, setup.SMB4Setup.Settings);
            setup.SMB4Setup.Settings.error_checking = checksErrors;
            storeRows(draft.fields, ListKind::Position, setup.SMB4Setup);
            storeBus(draft, setup.SMB4HeaderSetup.Settings);
            storeRows(draft.headerFields, ListKind::Header, setup.SMB4HeaderSetup);
            if (setup.plugin.QSCI_Configured) {
                storeBus(draft, setup.batteryList.Settings);
                setup.batteryList.Settings.error_checking = checksErrors;
            }
        });
}

bool enterCell(FieldRow &row, int column, const QString &text)
{
    if (column == DevAddr || column == RegAddr || column == ErrorVal) {
        row[column] = asHexCell(text, column == ErrorVal ? 4 : 2);
    } else if (column == Bytes) {
        const int count = platform::parseInt(text).value_or(0);
        if (count < 1 || count > mostFieldBytes)
            return false;
        row[Bytes] = QString::number(count);
    } else {
        row[column] = text;
    }
    if (const std::optional<int> count = fixedByteCount(row); count && column == Type)
        row[Bytes] = QString::number(*count);
    return true;
}

std::optional<int> fixedByteCount(const FieldRow &row)
{
    using namespace DataType;
    const int type = dataTypeOf(row);
    if (platform::isOneOf(type, Word, WordPlus, WordMinus, WordFlip))
        return 2;
    return type == Byte ? std::optional(1) : std::nullopt;
}

int dataAmount(const FieldRows &rows)
{
    int bytes = 0;
    for (const FieldRow &row : rows) {
        if (!row[RegAddr].isEmpty())
            bytes += quint16(platform::parseInt(row[Bytes]).value_or(2)) + smb4FieldHead;
    }
    return bytes;
}

} // namespace engine::devices::smb4
