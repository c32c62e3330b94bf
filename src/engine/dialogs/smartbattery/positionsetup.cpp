/*
 * Turns the stored settings of smart-battery positions into text drafts and back. A position has a
 * scan list and a header list, held in two tables. Saving first checks the whole draft and each
 * place, then changes the tables and files together through storeChange, and queues the lists for
 * the boards only when that has succeeded. fillList depends on this order, because it uses the
 * address and the byte counts without testing them.
 */
#include "engine/dialogs/smartbattery/positionsetup.h"

#include "engine/base/state/arrays.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/values/numbertexts.h"
#include "engine/devices/smbsetup/assignment.h"
#include "engine/link/firmware/setup.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/smartbattery/scans.h"
#include "records/smartbattery/units.h"

namespace engine::dialogs {
namespace {

using namespace devices::smb;
using namespace FieldColumn;
using base::HexStrToIntDef;
using records::TSMBField;
using records::TSMBPosSettings;

constexpr int fieldOverhead = 2; // what the board adds to each field
constexpr int mostListBytes = 500;

TSMBPosSettings &scanListOf(SmbPlace place)
{
    return link::smbSetupOf(place.board, place.position);
}

TSMBPosSettings &headerListOf(SmbPlace place)
{
    return base::arrays().smbHeaderSetup[place.board].Pos[place.position];
}

FieldRows rowsOf(const TSMBPosSettings &list)
{
    FieldRows rows;
    for (const TSMBField &field : link::fieldsOf(list)) {
        // Stored data types count from 1 and the names from 0, so type 1 takes the first name. A
        // type or format without a name gives an empty cell.
        rows.push_back(
            {hexText(field.Device, 2), hexText(field.Register, 2), QString::number(field.ByteCount),
             dataTypeNames().value(field.DataType - 1), hexText(quint16(field.InvalidMarker), 4),
             designatorText(platform::fieldText(field.FieldName)), formatTypeNames().value(field.ValueType)});
    }
    // An empty list still gives one blank row.
    return rows.empty() ? FieldRows(1) : rows;
}

// Adds up the bytes of the used rows and stops at the first problem. Ten fields of 48 bytes make
// 10 x (48 + 2) = 500, which just passes; one byte more is refused.
Result<void> checkList(const FieldRows &rows, ListKind kind)
{
    qint64 bytes = 0;
    for (const FieldRow &row : usedRows(rows)) {
        const Result<int> count = byteCountOf(row);
        if (!count)
            return failure(count.error());
        if ((bytes += qint64(*count) + fieldOverhead) > mostListBytes)
            return failure(tooMuchDataText(kind));
        // Comes after the total, so a field of 300 bytes gets this message (302 is within 500),
        // while one of 600 bytes is reported as too much data. The limit is what the 8-bit
        // ByteCount can hold.
        if (*count > UINT8_MAX)
            return failure("A field can have at most 255 bytes. The position setup is not saved.");
    }
    if (usedRows(rows).size() > records::smbMaxFields)
        return failure("A list can hold at most 64 fields. The position setup is not saved.");
    return {};
}

Result<void> checkFits(SmbPlace place, const PositionDraft &draft)
{
    // Bus types count from 1, so the number of names is also the highest type that the board
    // accepts.
    if (draft.busType == NoBus || draft.busType > busTypesOf(place.board).size())
        return failure(QString("Choose a bus type that SB Module %1 has. The position setup is not saved.")
                           .arg(place.board + 1));
    // Covers both a missing address and the -1 of a choice box with nothing selected.
    if (draft.deviceAddress.value_or(-1) < 0)
        return failure("Choose a device address. The position setup is not saved.");
    return checkIsFree(place);
}

void fillList(TSMBPosSettings &list, const PositionDraft &draft, const FieldRows &rows)
{
    list.dev_addrs = quint8(*draft.deviceAddress);
    list.bus_type = quint8(draft.busType);
    // Settings of the whole position are kept in the first element, beside its first field.
    list.Pos[0].AccessDelay = quint16(draft.accessDelay);
    list.Pos[0].ClockDivisor = quint16(draft.clockDivisor);
    list.Pos[0].BusLogicVoltage = draft.busVoltageCode();
    // Counts up as the fields are written, so it is right at the end. Elements beyond the new
    // count keep their old contents.
    list.num_of_fields = 0;
    for (const FieldRow &row : usedRows(rows)) {
        TSMBField &field = list.Pos[list.num_of_fields++];
        field.Device = quint8(HexStrToIntDef(row[DevAddr], smartBatteryAddress));
        field.Register = quint8(HexStrToIntDef(row[RegAddr], 0));
        field.ByteCount = quint8(*byteCountOf(row));
        // A text that is not among the names leaves the stored type as it was; the format below is
        // treated alike.
        if (const qsizetype type = dataTypeNames().indexOf(row[Type]); type >= 0)
            field.DataType = quint8(type + 1);
        field.InvalidMarker = qint16(HexStrToIntDef(row[ErrorVal], defaultErrorValue));
        platform::setField(field.FieldName, designatorText(row[Designator]));
        if (const qsizetype format = formatTypeNames().indexOf(row[Format]); format >= 0)
            field.ValueType = quint16(format);
    }
}

// The tables must describe what the boards scan, so a change that can't be stored is taken back.
Result<void> storeChange(const std::function<void()> &change)
{
    base::EngineArrays &tables = base::arrays();
    // Both tables are copied in full, so the change may touch as many positions and boards as it
    // likes and can still be undone.
    const std::vector scanLists(tables.smbSetup.begin(), tables.smbSetup.end());
    const std::vector headerLists(tables.smbHeaderSetup.begin(), tables.smbHeaderSetup.end());
    change();
    const Result<void> stored = base::StoreSMBSetup(true);
    if (!stored) {
        std::ranges::copy(scanLists, tables.smbSetup.begin());
        std::ranges::copy(headerLists, tables.smbHeaderSetup.begin());
        std::ignore = base::StoreSMBSetup(false); // the first of the two files may have been written
    }
    return stored;
}

} // namespace

int smbBoardCount()
{
    return base::arrays().smbSetup.count();
}

QStringList busTypesOf(int board)
{
    return link::smbGeneration(board) > 1 ? busTypeNames() : busTypeNames().first(1);
}

PositionDraft smbDraftOf(SmbPlace place)
{
    const TSMBPosSettings &list = scanListOf(place);
    // The stored bus type counts only from the second generation on; for an older board the draft
    // has SmbAndI2c whatever the table holds.
    return {.busType = link::smbGeneration(place.board) > 1 ? list.bus_type : +SmbAndI2c,
            .deviceAddress = list.dev_addrs,
            .clockDivisor = list.Pos[0].ClockDivisor,
            .accessDelay = list.Pos[0].AccessDelay,
            .busVoltage = platform::formatFixed(list.Pos[0].BusLogicVoltage * records::smbVoltsPerCount, 2),
            .errorChecking = list.Pos[0].ErrorChecking == 1,
            .fields = rowsOf(list),
            .headerFields = rowsOf(headerListOf(place))};
}

Result<void> saveSmbPositions(const std::vector<SmbPlace> &places, const PositionDraft &draft)
{
    // The checks are chained, so the first failure is the one reported and the later checks are
    // skipped.
    Result<void> checked = checkList(draft.fields, ListKind::Position).and_then([&] {
        return checkList(draft.headerFields, ListKind::Header);
    });
    // All places are checked before one is written, so a single position that isn't free stops the
    // whole copy.
    for (const SmbPlace place : places)
        checked = checked.and_then([&] { return checkFits(place, draft); });
    const auto fillAll = [&] {
        for (const SmbPlace place : places) {
            fillList(scanListOf(place), draft, draft.fields);
            // Set apart from fillList because only the scan list receives it, and only Hdq8 can
            // switch it on.
            scanListOf(place).Pos[0].ErrorChecking = draft.errorChecking && draft.busType == Hdq8;
            fillList(headerListOf(place), draft, draft.headerFields);
        }
    };
    // The boards get their lists after the files are written. A failed store sends nothing.
    return checked.and_then([&] { return storeChange(fillAll); }).map([&] {
        std::ranges::for_each(places, sendSmbList);
    });
}

void sendSmbList(SmbPlace place)
{
    link::queueScanRestart(place.board, place.position, scanListOf(place));
}

int pingPeriodOf(int board)
{
    // The period belongs to the board and is kept in the settings of its position 0.
    return scanListOf({board, 0}).Pos[0].ClientPingPeriod;
}

Result<void> savePingPeriod(int board, int milliseconds)
{
    constexpr quint16 pingPeriodSetting = 1;
    // The period acts on the whole module, so each of its positions has to be free, not just
    // position 0.
    for (int position = 0; position < records::smbPositionsPerBoard; ++position) {
        if (!checkIsFree({board, position}))
            return failure("All test channels assigned to this module must be available.");
    }
    const auto period = quint16(milliseconds);
    return storeChange([&] {
               scanListOf({board, 0}).Pos[0].ClientPingPeriod = period;
           })
        .map([&] { link::SendBoardWordPair(link::boardNumberOfSmb(board), pingPeriodSetting, period); });
}

bool enterSmbCell(FieldRow &row, int column, const QString &text)
{
    // Tested before enterCell, so a refused number leaves the row untouched.
    if (platform::isOneOf(column, DevAddr, RegAddr, ErrorVal) && !hexCell(column, text))
        return false;
    if (column != Type || text != u"Word Flip")
        return enterCell(row, column, text);
    row[Type] = text;
    return true;
}

int smbReplyBytes(int board, const FieldRows &rows)
{
    // With the same fields, a board of the second or third generation needs 24 bytes more than one
    // of the first.
    constexpr int firstGenerationHead = 8, laterHead = 32;
    return (link::smbGeneration(board) > 1 ? laterHead : firstGenerationHead)
           + dataAmount(rows, fieldOverhead);
}

} // namespace engine::dialogs
