/*
 * Reads two files of smart battery scan lists into the engine's arrays and writes them back.
 * Loading puts defaults in place before it reads, then repairs each position; once both files are
 * in, the raw data of the scanned fields is marked as unread. Storing works out the offsets of the
 * fields anew and writes a file only if its reading has not failed. The count of fields may come
 * from a damaged file, so the loops over the fields in use go through `fieldsInUse`, which bounds
 * it.
 */
#include "engine/base/stores/smbsetupstore.h"
#include "engine/api/base.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/configstores.h"
#include "platform/texts/text.h"

namespace engine::base {
namespace {

using namespace records;

constexpr QStringView setupFile = u"SMBSetup.cfg";
constexpr QStringView headerSetupFile = u"SMBHeaderSetup.cfg";

constexpr u8 smbBus = 1;
constexpr u8 batteryAddress = 0x16;
constexpr u16 defaultAccessDelay = 50;
constexpr u16 defaultClockDivisor = 260;
constexpr u16 minPingPeriod = 150;
constexpr u16 maxPingPeriod = 500;
constexpr int firstReplyAddress = 270; // in a position's block of the board's memory
constexpr int replyOverhead = 2;       // bytes that the board adds to each field

// The standard commands of a smart battery.
constexpr struct {
    u8 command, length, dataType;
    QStringView name;
    u16 format;
} headerFields[] = {
    {0x00, 2, 2, u"mfrAccess", 1}, {0x01, 2, 2, u"AlarmCap", 11}, {0x02, 2, 2, u"AlarmTime", 2},
    {0x18, 2, 2, u"DesignC", 11},  {0x19, 2, 2, u"DesignV", 11},  {0x1A, 2, 2, u"SpecInfo", 1},
    {0x1B, 2, 2, u"MfrDate", 13},  {0x1C, 2, 2, u"MfrSerial", 2}, {0x20, 8, 3, u"MfrName", 4},
    {0x21, 4, 3, u"DevName", 4},   {0x22, 4, 3, u"DevChem", 4},   {0x23, 25, 3, u"MfrData", 5},
};

// All fields get the timing values, although `repair` looks at those of the first field only. The
// count of fields stays 0.
TSMBPosSettings emptyPosition()
{
    TSMBPosSettings position{.bus_type = smbBus, .dev_addrs = batteryAddress};
    std::ranges::fill(position.Pos, TSMBField{.AccessDelay = defaultAccessDelay,
                                              .ClockDivisor = defaultClockDivisor,
                                              .ClientPingPeriod = maxPingPeriod});
    return position;
}

// The list has no field in use; the values below are what a field holds when it is taken into use
// later. The marker -1 is 0xFFFF in its two bytes.
TSMBPosSettings defaultScanList()
{
    TSMBPosSettings position = emptyPosition();
    for (TSMBField &field : position.Pos) {
        field.ByteCount = 2;
        field.DataType = 1;
        field.InvalidMarker = -1;
        field.FieldName.fill(' ');
        field.FormatText.fill(' ');
    }
    return position;
}

TSMBPosSettings defaultHeaderList()
{
    TSMBPosSettings position = emptyPosition();
    for (const auto &wanted : headerFields) {
        // The count grows with each entry, so the twelve commands take fields 0 to 11 and the
        // count ends at 12.
        TSMBField &field = position.Pos[position.num_of_fields++];
        field.Register = wanted.command;
        field.ByteCount = wanted.length;
        field.DataType = wanted.dataType;
        field.ValueType = wanted.format;
        platform::setField(field.FieldName, wanted.name);
    }
    return position;
}

// A count beyond the array is cut to its size, so a damaged file cannot lead a loop out of the
// position.
std::span<TSMBField> fieldsInUse(TSMBPosSettings &position)
{
    return std::span(position.Pos).first(std::min<std::size_t>(position.num_of_fields, smbMaxFields));
}

// The count is put right first and stays so in the record. The timing options sit in field 0 and
// are mended even if no field is in use. A ping period outside its limits becomes the longest one,
// so 120 turns into 500, not 150.
void repair(TSMBPosSettings &position)
{
    position.num_of_fields = u8(fieldsInUse(position).size());
    TSMBField &options = position.Pos[0];
    if (options.AccessDelay == 0)
        options.AccessDelay = defaultAccessDelay;
    if (options.ClockDivisor == 0)
        options.ClockDivisor = defaultClockDivisor;
    if (options.ClientPingPeriod < minPingPeriod || options.ClientPingPeriod > maxPingPeriod)
        options.ClientPingPeriod = maxPingPeriod;
    for (TSMBField &field : fieldsInUse(position)) {
        // A field without an address of its own is asked at the position's address.
        if (field.Device == 0)
            field.Device = position.dev_addrs;
    }
}

// The defaults go in before the reading, so boards that a shorter file does not reach keep them.
// The outcome is noted under the file's name, where `storeImage` asks for it; after a failure
// nothing is repaired.
Result<void> loadImage(QStringView name, Array<TSMBsetup> &image, const TSMBPosSettings &defaults)
{
    for (TSMBsetup &board : image)
        std::ranges::fill(board.Pos, defaults);
    return noteRead(name, loadArray(name, image)).map([&] {
        for (TSMBsetup &board : image)
            std::ranges::for_each(board.Pos, repair);
    });
}

// The offsets in memory are renewed even if the file is then refused, because the check comes
// after the loop.
Result<void> storeImage(QStringView name, Array<TSMBsetup> &image)
{
    for (TSMBsetup &board : image) {
        for (int number = 0; number < smbPositionsPerBoard; ++number)
            computeSmbOffsets(board.Pos[number], number);
    }
    return checkWasRead(name).and_then([&] { return storeArray(name, image); });
}

} // namespace

int smbReplyAddress(int position)
{
    return position * smbRawBytesPerPosition + firstReplyAddress;
}

// Two offsets run side by side, since the board's replies carry extra bytes and the raw data does
// not. Fields of 2, 2 and 8 bytes have their replies at 0, 4 and 8 and their raw data at 0, 2 and
// 4. Whoever changes a field's length or the count must call this again, as each offset depends on
// the fields before it.
void computeSmbOffsets(TSMBPosSettings &setup, int position)
{
    int replyOffset = 0;
    int rawOffset = 0;
    for (TSMBField &field : fieldsInUse(setup)) {
        field.BoardAddress = i16(smbReplyAddress(position) + replyOffset);
        field.ReplyOffset = i16(replyOffset);
        field.RawOffset = i16(rawOffset);
        replyOffset += field.ByteCount + replyOverhead;
        rawOffset += field.ByteCount;
    }
}

// The low byte goes first. Each byte is checked by itself, since the offset may come straight from
// a file: at the last byte of the block only the low half is written, and beyond it or below zero
// nothing.
void markSmbFieldUnread(const TSMBField &field, TSMBhdr &raw)
{
    const int offset = field.RawOffset;
    if (offset >= 0 && offset < smbRawBytesPerPosition)
        raw[offset] = u8(field.InvalidMarker);
    if (offset >= 0 && offset + 1 < smbRawBytesPerPosition)
        raw[offset + 1] = u8(field.InvalidMarker >> 8);
}

// The status is cleared before anything is read and stays cleared after a failure. The second file
// is read only if the first succeeded, and the marking needs both.
Result<void> LoadSMBSetup()
{
    EngineArrays &all = arrays();
    all.smbStatus.assign(all.smbStatus.size(), {});
    return loadImage(setupFile, all.smbSetup, defaultScanList())
        .and_then([&] { return loadImage(headerSetupFile, all.smbHeaderSetup, defaultHeaderList()); })
        .map([&] {
            for (int board = 0; board < all.smbSetup.count(); ++board) {
                for (int number = 0; number < smbPositionsPerBoard; ++number) {
                    // This uses the RawOffset that came with the file; offsets are worked out anew
                    // only when storing. The header lists have no part in it.
                    for (const TSMBField &field : fieldsInUse(all.smbSetup[board].Pos[number]))
                        markSmbFieldUnread(field, all.smbRawData[board].Pos[number]);
                }
            }
        });
}

// Without any boards there is nothing to store, which counts as success. The positions follow only
// after both files have been written.
Result<void> StoreSMBSetup(bool withPositions)
{
    if (arrays().smbSetup.empty())
        return {};
    return storeImage(setupFile, arrays().smbSetup)
        .and_then([] { return storeImage(headerSetupFile, arrays().smbHeaderSetup); })
        .map([&] {
            if (withPositions)
                StorePosXX(allRecords);
        });
}

} // namespace engine::base
