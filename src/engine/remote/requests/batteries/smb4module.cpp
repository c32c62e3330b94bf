/*
 * Serves the same battery requests for SMB4 positions, mostly by forwarding them to devices::smb4.
 * Setups are read through listOf() and changed inside callbacks given to smb4::changeSetup().
 * Edits of the scan list pass through changeList(), which also recomputes its offsets. saveList()
 * and changeSetup() store the result and then send the list that moduleList() names, which need
 * not be the one that was edited.
 */
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/smb4link.h"
#include "engine/remote/requests/batteries/module.h"
#include "platform/bytes.h"
#include "records/remote/batteries.h"
#include "records/smartbattery/scans.h"
#include "records/smartbattery/smb4fields.h"
#include "records/smartbattery/units.h"

namespace engine::remote {
namespace {

using namespace records;
using namespace records::remote;
namespace smb4 = devices::smb4;

// The size of a scan's raw data, which percentUsed() takes as 100 percent.
constexpr int scanSize = sizeof(TSMB4ScanData::RawData);

// Of the first `fields` fields, each with a head of that size.
int bytesOfFields(const TSMB4PosSettings &list, int fields, int head)
{
    // With a head of 3, fields of 2 and 4 bytes take 5 + 7 = 12.
    int bytes = 0;
    for (int index = 0; index < fields; ++index)
        bytes += head + list.ScanList[index].storage_space;
    return bytes;
}

// Whole-number division cuts the fraction off, so 99.9 percent is reported as 99.
u8 percentUsed(const TSMB4PosSettings &list, int head)
{
    return u8(bytesOfFields(list, fieldCount(list), head) * 100 / scanSize);
}

// A range of registers decides the number of bytes: 16 to 19 gives 4, whatever NumOfBytes says.
// With equal or reversed addresses NumOfBytes counts. The plain I2C bit travels inside the
// request's bus type and is split off into Options here. The data are left out, since a read has
// none; write() adds them.
neighbours::TSMB4ReadWriteParams paramsOf(const TAsSMBGenericWrite &transfer)
{
    const int registers = transfer.EndDataAddr - transfer.StartDataAddr + 1;
    return {.dev_addrs = transfer.BusAddr,
            .start_reg_addrs = transfer.StartDataAddr,
            .end_reg_addrs = transfer.EndDataAddr,
            .NumOfBytes = u16(registers > 1 ? registers : transfer.NumOfBytes),
            .BusType = u16(transfer.BusType & ~plainI2cOption),
            .Options = (transfer.BusType & plainI2cOption) != 0};
}

class Smb4Module final : public BatteryModule
{
public:
    explicit Smb4Module(smb4::Place place) : m_board(place.board), m_position(place.position) {}

    Info info() const override
    {
        constexpr int generation = 4, microseconds = 1'000'000;
        const TSMB4ClientInfo client = smb4::GetPosStatus(m_board, m_position).client;
        // May be null; the server version is then that of a default BoardIdentity, while the
        // client's values are still reported.
        const smb4::ServerBoard *board = smb4::serverBoard(m_board);
        const smb4::BoardIdentity server = board ? board->identity() : smb4::BoardIdentity();
        Info info{.SBbrd = u8(m_board),
                  .SBPos = u8(m_position),
                  .SBType = generation,
                  .ServerVersionMajor = server.major,
                  .ServerVersionMinor = server.minor,
                  .ClientVersionMajor = client.App_FW_Ver_Major,
                  .ClientVersionMinor = client.App_FW_Ver_Minor,
                  .SecsLastRead =
                      u32(smb4::GetTimeSinceLastReadAllData_us(m_board, m_position) / microseconds),
                  .SecsLastHeader = u32(smb4::GetTimeSinceLastHdrData_us(m_board, m_position) / microseconds),
                  .Status = client.Status_Client};
        enterBusReadings(info, client.BusVoltage, client.Temperature);
        return info;
    }

    bool stopScanning() override { return smb4::StopScanning(m_board, m_position); }
    bool startScanning() override { return smb4::StartScanning(m_board, m_position); }
    int fieldCount(ScanList list) const override { return listOf(list).Settings.num_fields; }

    // The offset is that of the field's data, behind its own head. So it adds up all earlier
    // fields with their heads and then one head more; for the first field it is just
    // smb4FieldHead.
    Field field(ScanList list, int index) const override
    {
        const TSMB4PosSettings &settings = listOf(list).Settings;
        const TSMB4ScanEntry &field = settings.ScanList[index];
        return {u8(field.dev_addrs), u8(field.reg_addrs),
                u8(bytesOfFields(settings, index, smb4FieldHead) + smb4FieldHead), u8(field.storage_space)};
    }

    QByteArray rawData(ScanList list) const override
    {
        const TSMB4ScanData scan = list == ScanList::Header ? smb4::GetPosHdrStatus(m_board, m_position)
                                                            : smb4::GetPosStatus(m_board, m_position).scan;
        // Cut to the storage size of the list that was asked for, so bytes behind the configured
        // fields aren't sent. A size beyond the buffer gives the whole buffer.
        return platform::bytesOf(scan.RawData).toByteArray().left(listOf(list).SWSettings.storage_size);
    }

    void readHeader() override { smb4::ReadHeader(m_board, m_position); }

    void writeBytes(const TAsSMBWriteBytes &bytes) override
    {
        // The request names no battery address and no bus, so the standard address and the bus
        // type of the scan list are used. Start and end are the same register, which makes
        // paramsOf() take NumOfBytes as the length.
        Transfer transfer{smartBatteryAddress, bytes.reg_addrs, bytes.reg_addrs, bytes.NumOfBytes,
                          listOf(ScanList::Position).Settings.bus_type};
        std::ranges::copy(bytes.Data, transfer.Data.begin());
        write(transfer);
    }

    void write(const Transfer &transfer) override
    {
        neighbours::TSMB4ReadWriteParams params = paramsOf(transfer);
        // Copies as many bytes as paramsOf() has settled on, which for a range of registers is not
        // the request's own count.
        std::copy_n(transfer.Data.begin(), params.NumOfBytes, params.Data.begin());
        smb4::WriteGeneric(m_board, m_position, params);
    }

    void read(const Transfer &transfer) override
    {
        smb4::ReadGeneric(m_board, m_position, paramsOf(transfer));
    }

    QByteArray lastRead(bool withTimes) const override
    {
        // Starts as zeros, so whatever the call below doesn't fill in is sent as zero.
        neighbours::TSMB4ReadData data{};
        // The reply is cut by an offset taken from the other type, which needs both to have the
        // same layout. This catches a change of size in one of them.
        static_assert(sizeof data == sizeof(TAsSMBTimedReadData));
        smb4::ReadReplyGeneric(m_board, m_position, data);
        return platform::bytesOf(data)
            .sliced(withTimes ? 0 : offsetof(TAsSMBTimedReadData, Read))
            .toByteArray();
    }

    // There is no address for the list as a whole, so the first field's stands for it, and 255 for
    // an empty list. A field's head in the header is counted one byte shorter than in the scan
    // list.
    Setup setup() const override
    {
        constexpr u8 noDevice = 255;
        const TSMB4PosSettings &list = listOf(ScanList::Position).Settings;
        return {.BusType = list.bus_type,
                .DeviceAddr = list.num_fields ? u8(list.ScanList[0].dev_addrs) : noDevice,
                .ClockFreqDivisor = list.I2C_BRG,
                .BusLogicV = float(list.Bus_Logic_voltage * smbVoltsPerCount),
                .AccessDelay = list.read_delay,
                .PctOfMax = percentUsed(list, smb4FieldHead),
                .PctOfMaxHdr = percentUsed(listOf(ScanList::Header).Settings, smb4FieldHead - 1)};
    }

    void changeSetup(const Setup &setup, quint16 logicVoltage) override
    {
        smb4::changeSetup({m_board, m_position}, [&](smb4::PositionSetup &own) {
            // The header takes over the bus type and nothing else. The address in `setup` is not
            // applied to any list, as each entry has its own.
            own.SMB4HeaderSetup.Settings.bus_type = setup.BusType;
            // With a plug-in it is the second list that the module gets.
            for (TSMB4PosSettings *list : {&own.SMB4Setup.Settings, &own.batteryList.Settings}) {
                list->bus_type = setup.BusType;
                list->I2C_BRG = setup.ClockFreqDivisor;
                list->Bus_Logic_voltage = logicVoltage;
                list->read_delay = setup.AccessDelay;
            }
        });
        storeAndSend();
    }

    // Addresses and data types stay in the entries; without a register, a size and a count they
    // are not in use.
    void clearList() override
    {
        changeList([](TSMB4Setup &list) {
            list.Settings.num_fields = 0;
            for (TSMB4ScanEntry &field : list.Settings.ScanList)
                field.reg_addrs = field.storage_space = 0;
        });
    }

    void putEntry(const Entry &entry) override
    {
        changeList([&](TSMB4Setup &list) {
            list.Settings.ScanList[entry.Index] = {entry.dev_addrs, entry.reg_addrs, entry.Len,
                                                   entry.data_type};
            TSMB4SWEntry &shown = list.SWSettings.ScanList[entry.Index];
            // The request has no format string, so the one already there is carried over into the
            // new entry.
            shown = {entry.ErrorVal, entry.Designator, entry.FormatType, shown.FormatStr};
        });
    }

    // Puts together what putEntry() has split: the part for the module and the part in SWSettings.
    Entry entry(int index) const override
    {
        const TSMB4ScanEntry &field = listOf(ScanList::Position).Settings.ScanList[index];
        const TSMB4SWEntry &shown = listOf(ScanList::Position).SWSettings.ScanList[index];
        return {u8(index),      u8(field.reg_addrs), u8(field.storage_space), field.data_type,
                shown.ErrorVal, shown.Designator,    shown.FormatType,        u8(field.dev_addrs)};
    }

    void saveList(int fields) override
    {
        // Goes through changeList() because the offsets must also be recomputed for the new number
        // of fields, before the list is stored.
        changeList([&](TSMB4Setup &list) { list.Settings.num_fields = u8(fields); });
        storeAndSend();
    }

    void sendList() override
    {
        smb4::SendScanList(m_board, m_position, smb4::setupOf({m_board, m_position}).moduleList());
    }

private:
    // Read-only on purpose of the type: a change has to go through smb4::changeSetup().
    const TSMB4Setup &listOf(ScanList list) const
    {
        const smb4::PositionSetup &own = smb4::setupOf({m_board, m_position});
        return list == ScanList::Header ? own.SMB4HeaderSetup : own.SMB4Setup;
    }

    // Runs the edit and the new offsets within one change, so that no edit leaves the offsets of
    // the earlier entries behind. It touches the scan list, not the header or batteryList.
    void changeList(const std::function<void(TSMB4Setup &)> &change)
    {
        smb4::changeSetup({m_board, m_position}, [&](smb4::PositionSetup &own) {
            change(own.SMB4Setup);
            computeOffsets(own.SMB4Setup);
        });
    }

    void storeAndSend()
    {
        smb4::StoreSMB4Setup(true);
        sendList();
    }

    int m_board, m_position;
};

} // namespace

std::unique_ptr<BatteryModule> smb4ModuleOf(int channel)
{
    const std::optional<smb4::Place> place = smb4::placeOfChannel(channel);
    return place ? std::make_unique<Smb4Module>(*place) : nullptr;
}

} // namespace engine::remote
