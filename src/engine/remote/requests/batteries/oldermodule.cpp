/*
 * Serves remote battery requests for positions on boards older than SMB4, by turning them into
 * calls of the link layer and edits of the shared setup arrays. olderModuleOf() maps a channel to
 * a board and a position, and the object it returns holds just these two numbers. Each position
 * has two lists, the scanned fields and the header, both reached through listOf(). clearList() and
 * putEntry() edit the shared list in place; saveList() and changeSetup() then store the setup and
 * send the list.
 */
#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/smartbattery/scanning.h"
#include "engine/remote/events.h"
#include "engine/remote/requests/batteries/module.h"
#include "platform/bytes.h"
#include "platform/time/clock.h"
#include "records/position.h"
#include "records/remote/batteries.h"
#include "records/smartbattery/units.h"

namespace engine::remote {
namespace {

using namespace records;
using namespace records::remote;

// Counts 8 bytes for each field and 32 for the head, so 10 fields take 112 bytes of
// smbRawBytesPerPosition. The share is rounded, not cut off.
u8 percentUsed(const TSMBPosSettings &list)
{
    constexpr int fieldSize = 8, headSize = 32;
    return u8(std::lrint((list.num_of_fields * fieldSize + headSize) * 100.0 / smbRawBytesPerPosition));
}

// Keeps no copy of a list, so two modules made for the same position see each other's edits at
// once, stored or not.
class OlderModule final : public BatteryModule
{
public:
    OlderModule(int board, int position) : m_board(board), m_position(position) {}

    Info info() const override
    {
        const TSMBPosStatus &status = link::smbStatusOf(m_board, m_position);
        Info info{.SBbrd = u8(m_board),
                  .SBPos = u8(m_position),
                  .SBType = u8(link::smbGeneration(m_board)),
                  .ServerVersionMajor = status.Version[0],
                  .ServerVersionMinor = status.Version[1],
                  .ClientVersionMajor = status.Version[2],
                  .ClientVersionMinor = status.Version[3],
                  .SecsLastRead = platform::tick32() - status.TimeOfLastData,
                  .SecsLastHeader = platform::tick32() - status.TimeOfHeader,
                  .Status = status.State};
        // The status has no named members for these two: the first word is passed on as the
        // voltage, the second as the temperature.
        enterBusReadings(info, status.ModuleWord1, status.ModuleWord2);
        return info;
    }

    // The link call gives no result that is looked at, so true doesn't mean that the board has
    // obeyed. The same holds for startScanning().
    bool stopScanning() override
    {
        link::ClearSmbScanSetup(m_board, m_position);
        return true;
    }

    // Starts by having the scan list sent again.
    bool startScanning() override
    {
        link::ResendSmbScanList(m_board, m_position);
        return true;
    }

    int fieldCount(ScanList list) const override { return listOf(list).num_of_fields; }

    // A field whose Device is 0 uses the address of its list: with dev_addrs 22 it is reported as
    // 22. entry() returns the 0 itself, so that a list which is read and put back still follows
    // the list's address.
    Field field(ScanList list, int index) const override
    {
        const TSMBField &field = listOf(list).Pos[index];
        return {field.Device ? field.Device : listOf(list).dev_addrs, field.Register, u8(field.RawOffset),
                field.ByteCount};
    }

    // Gives the whole buffer, however few fields are configured. The header's bytes lie in the
    // status, those of the scan in an array of their own.
    QByteArray rawData(ScanList list) const override
    {
        return platform::bytesOf(list == ScanList::Header ? link::smbStatusOf(m_board, m_position).HeaderData
                                                          : link::smbRawDataOf(m_board, m_position))
            .toByteArray();
    }

    void readHeader() override { link::ReloadSmbHeaderSetup(m_board, m_position); }

    // The frame has one address, the register's; the board knows the battery's.
    void writeBytes(const TAsSMBWriteBytes &bytes) override
    {
        link::SendSmbDataBlock(m_board, m_position, bytes.reg_addrs,
                               platform::bytesOf(bytes.Data).first(bytes.NumOfBytes));
    }

    void write(const Transfer &transfer) override
    {
        link::SendSmbWrite({m_board, m_position, transfer.BusAddr, transfer.StartDataAddr,
                            transfer.EndDataAddr, transfer.NumOfBytes, transfer.BusType, transfer.CheckSum,
                            platform::bytesOf(transfer.Data).toByteArray()});
    }

    // Passes on neither data nor checksum and returns nothing; what has been read is fetched with
    // lastRead().
    void read(const Transfer &transfer) override
    {
        link::UpdateSmbScanList(m_board, m_position,
                                {transfer.BusAddr, transfer.StartDataAddr, transfer.EndDataAddr,
                                 transfer.NumOfBytes, transfer.BusType});
    }

    // This reply has no times, so the argument makes no difference. State and count come first,
    // then the data.
    QByteArray lastRead(bool) const override
    {
        const TSMBPosStatus &status = link::smbStatusOf(m_board, m_position);
        TAsSMBGenericReadData data{status.ReadState, status.ReadCount};
        std::ranges::copy(status.ReadData, data.Data.begin());
        return platform::bytesOf(data).toByteArray();
    }

    // Clock, logic voltage and access delay are kept in the first field's entry but are reported
    // for the whole position. changeSetup() writes them to the same place.
    Setup setup() const override
    {
        const TSMBPosSettings &list = listOf(ScanList::Position);
        return {.BusType = list.bus_type,
                .DeviceAddr = list.dev_addrs,
                .ClockFreqDivisor = list.Pos[0].ClockDivisor,
                .BusLogicV = float(list.Pos[0].BusLogicVoltage * smbVoltsPerCount),
                .AccessDelay = list.Pos[0].AccessDelay,
                .PctOfMax = percentUsed(list),
                .PctOfMaxHdr = percentUsed(listOf(ScanList::Header))};
    }

    void changeSetup(const Setup &setup, quint16 logicVoltage) override
    {
        for (const ScanList each : {ScanList::Position, ScanList::Header}) {
            TSMBPosSettings &list = listOf(each);
            list.bus_type = setup.BusType;
            list.dev_addrs = setup.DeviceAddr;
            list.Pos[0].ClockDivisor = setup.ClockFreqDivisor;
            list.Pos[0].BusLogicVoltage = logicVoltage;
        }
        // The access delay goes to the position's list alone; the header's stays as it is.
        listOf(ScanList::Position).Pos[0].AccessDelay = setup.AccessDelay;
        storeAndSend();
    }

    // Clears just two members of each entry, because the first one also carries the clock, logic
    // voltage and access delay, which must outlive the list.
    void clearList() override
    {
        TSMBPosSettings &list = listOf(ScanList::Position);
        list.num_of_fields = 0;
        for (TSMBField &field : list.Pos)
            field.Register = field.ByteCount = 0;
    }

    // Leaves the number of fields alone, so an entry beyond it doesn't count until saveList() sets
    // the number. The error value is kept as signed: 65535 becomes -1, and entry() turns it back
    // into 65535.
    void putEntry(const Entry &entry) override
    {
        TSMBField &field = listOf(ScanList::Position).Pos[entry.Index];
        field.Register = entry.reg_addrs;
        field.ByteCount = entry.Len;
        field.DataType = entry.data_type;
        field.InvalidMarker = i16(entry.ErrorVal);
        field.FieldName = entry.Designator;
        field.ValueType = entry.FormatType;
        field.Device = entry.dev_addrs;
    }

    Entry entry(int index) const override
    {
        const TSMBField &field = listOf(ScanList::Position).Pos[index];
        return {u8(index),       field.Register,  field.ByteCount, field.DataType, u16(field.InvalidMarker),
                field.FieldName, field.ValueType, field.Device};
    }

    void saveList(int fields) override
    {
        listOf(ScanList::Position).num_of_fields = u8(fields);
        storeAndSend();
    }

    void sendList() override { link::queueScanRestart(m_board, m_position, listOf(ScanList::Position)); }

private:
    // Can give write access from a const method because the list belongs to the shared arrays.
    // olderModuleOf() has checked both indices.
    TSMBPosSettings &listOf(ScanList list) const
    {
        base::EngineArrays &arrays = base::arrays();
        return (list == ScanList::Header ? arrays.smbHeaderSetup : arrays.smbSetup)[m_board].Pos[m_position];
    }

    void storeAndSend()
    {
        // What the store returns doesn't decide about the sending.
        base::guarded(Place::Request, [] { return base::StoreSMBSetup(false); });
        sendList();
    }

    int m_board, m_position;
};

} // namespace

std::unique_ptr<BatteryModule> olderModuleOf(int channel)
{
    const VBPositionData &position = base::shared().positions[channel];
    // SMBbrd counts boards from 1, SMBpos counts from 0: 2 and 3 mean board 1, position 3. A
    // SMBbrd of 0 gives -1, which is no board, and so the result is null.
    const int board = position.SMBbrd - 1;
    if (!base::arrays().smbSetup.has(board) || position.SMBpos >= smbPositionsPerBoard)
        return nullptr;
    return std::make_unique<OlderModule>(board, position.SMBpos);
}

} // namespace engine::remote
