/*
 * Converts between a position's setup records and the texts that an operator edits. draftOf and
 * rowsOf turn records into texts; applyDraft goes the other way, checking the sizes of both lists
 * before it stores anything. A "String-I2C" field of a position is one byte longer in the records
 * than in the texts, so that byte is added on the way in and taken off on the way out.
 */
#include "engine/devices/smb4/setup/draft.h"

#include "engine/base/values/numbertexts.h"
#include "engine/devices/smb4/wire/scanfields.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/smartbattery/scans.h"
#include "records/smartbattery/smb4fields.h"
#include "records/smartbattery/units.h"

namespace engine::devices::smb4 {
namespace {

using namespace FieldColumn;
using base::HexStrToIntDef;
using records::smb4FieldHead;

int dataTypeOf(const FieldRow &row) // 0 for an unknown name
{
    // indexOf gives -1 for an unknown name, which the added 1 turns into 0. Known types therefore
    // count from 1, and rowsOf takes the 1 off again.
    return int(smb4TypeNames().indexOf(row[Type])) + 1;
}

// What a position's list reads beyond the count that was entered.
int hiddenBytes(int dataType, ListKind kind)
{
    return kind == ListKind::Position && dataType == DataType::StringI2C ? 1 : 0;
}

// Adds up what the module has to deliver for the list: for each used row the entered count, the
// hidden byte and the field's head. A "String-I2C" row of 16 bytes in a position's list counts 17
// plus smb4FieldHead. The sum is a qint64, so large entered counts can't overflow it.
Result<void> checkSize(const FieldRows &rows, ListKind kind)
{
    qint64 bytes = 0;
    for (const FieldRow &row : usedRows(rows)) {
        const Result<int> count = byteCountOf(row);
        if (!count)
            return failure(count.error());
        bytes += qint64(*count) + hiddenBytes(dataTypeOf(row), kind) + smb4FieldHead;
    }
    if (bytes <= rawScanBytes)
        return {};
    return failure(tooMuchDataText(kind));
}

// Needs rows that have passed checkSize, because the byte count is dereferenced here without a
// check. The used rows are taken to be the leading ones, as the index goes straight into `rows`.
void storeRows(const FieldRows &rows, ListKind kind, TSMB4Setup &list)
{
    list.Settings.num_fields = quint8(std::min<std::size_t>(usedRows(rows).size(), records::smbMaxFields));
    for (int index = 0; index < list.Settings.num_fields; ++index) {
        const FieldRow &row = rows[index];
        records::TSMB4ScanEntry &field = list.Settings.ScanList[index];
        field.dev_addrs = quint16(HexStrToIntDef(row[DevAddr], smartBatteryAddress));
        field.reg_addrs = quint16(HexStrToIntDef(row[RegAddr], 0));
        field.storage_space = quint16(*platform::parseInt(row[Bytes]) + hiddenBytes(dataTypeOf(row), kind));
        // An unknown type or format name leaves the value that the record already had.
        if (const int type = dataTypeOf(row))
            field.data_type = quint8(type);
        records::TSMB4SWEntry &shown = list.SWSettings.ScanList[index];
        shown.ErrorVal = quint16(HexStrToIntDef(row[ErrorVal], defaultErrorValue));
        platform::setField(shown.Designator, designatorText(row[Designator]));
        if (const qsizetype format = formatTypeNames().indexOf(row[Format]); format >= 0)
            shown.FormatType = quint16(format);
    }
    // The lengths have just changed, so the offsets have to be computed again.
    records::computeOffsets(list);
}

void storeBus(const PositionDraft &draft, TSMB4PosSettings &bus)
{
    bus.bus_type = quint8(draft.busType);
    bus.read_delay = quint16(draft.accessDelay);
    bus.I2C_BRG = quint16(draft.clockDivisor);
    bus.Bus_Logic_voltage = draft.busVoltageCode();
}

} // namespace

QStringList smb4TypeNames()
{
    return dataTypeNames() << "String-I2C";
}

FieldRows rowsOf(const TSMB4Setup &list, ListKind kind)
{
    // An empty list still gives one blank row.
    FieldRows rows(std::max(records::fieldCount(list.Settings), 1));
    for (int index = 0; index < records::fieldCount(list.Settings); ++index) {
        const records::TSMB4ScanEntry &field = list.Settings.ScanList[index];
        const records::TSMB4SWEntry &shown = list.SWSettings.ScanList[index];
        rows[index] = {hexText(field.dev_addrs, 2),
                       hexText(field.reg_addrs, 2),
                       QString::number(field.storage_space - hiddenBytes(field.data_type, kind)),
                       smb4TypeNames().value(field.data_type - 1),
                       hexText(shown.ErrorVal, 4),
                       designatorText(platform::fieldText(shown.Designator)),
                       formatTypeNames().value(shown.FormatType)};
    }
    return rows;
}

PositionDraft draftOf(const PositionSetup &setup)
{
    const TSMB4PosSettings &bus = setup.SMB4Setup.Settings;
    // A setup that was never filled in holds zeros; bus type, clock divisor and access delay are
    // then shown as their defaults instead.
    return {.busType = std::max<int>(bus.bus_type, SmbAndI2c),
            .clockDivisor = bus.I2C_BRG ? +bus.I2C_BRG : PositionDraft::defaultClockDivisor,
            .accessDelay = bus.read_delay ? +bus.read_delay : PositionDraft::defaultAccessDelay,
            .busVoltage = platform::formatFixed(bus.Bus_Logic_voltage * records::smbVoltsPerCount, 2),
            .errorChecking = bus.error_checking == 1,
            .fields = rowsOf(setup.SMB4Setup, ListKind::Position),
            .headerFields = rowsOf(setup.SMB4HeaderSetup, ListKind::Header)};
}

Result<void> applyDraft(const PositionDraft &draft, PositionSetup &setup)
{
    // Both lists are checked before the first store, since the storing below has no way back.
    return checkSize(draft.fields, ListKind::Position)
        .and_then([&] { return checkSize(draft.headerFields, ListKind::Header); })
        .map([&] {
            // Error checking is kept only for these two bus types; with another one the operator's
            // tick is dropped.
            const bool checksErrors =
                draft.errorChecking && platform::isOneOf(draft.busType, SmbAndI2c, Hdq8);
            storeBus(draft, setup.SMB4Setup.Settings);
            setup.SMB4Setup.Settings.error_checking = checksErrors;
            storeRows(draft.fields, ListKind::Position, setup.SMB4Setup);
            storeBus(draft, setup.SMB4HeaderSetup.Settings);
            storeRows(draft.headerFields, ListKind::Header, setup.SMB4HeaderSetup);
            // With a plug-in the module reads the battery list, so that list needs the same bus
            // settings. Its fields are not part of the draft and stay as they are.
            if (setup.plugin.QSCI_Configured) {
                storeBus(draft, setup.batteryList.Settings);
                setup.batteryList.Settings.error_checking = checksErrors;
            }
        });
}

} // namespace engine::devices::smb4
