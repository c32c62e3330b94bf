#include "engine/link/smartbattery/scanning.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/smbsetupstore.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"

namespace engine::link {
namespace {

using namespace records;

constexpr u8 parkedFieldCount = 128;

// The rest of the first field holds the options of the whole position.
void setRequest(TSMBField &field, int registerNumber, int byteCount, u8 dataType, u8 device)
{
    field.Register = u8(registerNumber);
    field.ByteCount = u8(byteCount);
    field.DataType = dataType;
    field.Device = device;
}

TSMBPosSettings readList(int smbBoard, int position, const SmbRead &read)
{
    TSMBPosSettings setup = smbSetupOf(smbBoard, position);
    setup.next_addrs = 0;
    setup.bus_type = read.busType;
    setup.dev_addrs = read.device;
    setup.num_of_fields = u8(read.endRegister - read.startRegister + 1);
    if (setup.num_of_fields == 1) {
        setRequest(setup.Pos[0], read.startRegister, read.byteCount, smbBlockType, read.device);
    } else {
        for (int index = 0; index < setup.num_of_fields; ++index)
            setRequest(setup.Pos[index], read.startRegister + index, sizeof(u16), smbWordType, read.device);
    }
    base::computeSmbOffsets(setup, position);
    return setup;
}

bool hasIdleChannel(int smbBoard, int position)
{
    return std::ranges::any_of(base::shared().positions, [&](const VBPositionData &channel) {
        return channel.SMBbrd == smbBoard + 1 && channel.SMBpos == position
               && channel.Stat == ChannelState::Available;
    });
}

} // namespace

void UpdateSmbScanList(int smbBoard, int position, const SmbRead &read)
{
    if (!SmbPositionInUse(smbBoard, position) || read.endRegister < read.startRegister)
        return;
    TSMBPosStatus &status = smbStatusOf(smbBoard, position);
    if (status.Busy)
        return;
    const qint64 registers = qint64(read.endRegister) - read.startRegister + 1;
    std::ranges::fill(status.ReadData, 0);
    if (registers > smbMaxFields || (registers == 1 && !std::in_range<u8>(read.byteCount))) {
        status.ReadState = ReadFailed;
        return;
    }
    status.ReadSetup = readList(smbBoard, position, read);
    status.ReadCount = u16(registers > 1 ? 2 * registers : read.byteCount);
    status.ReadState = ReadPending;
    queueScanRestart(smbBoard, position, status.ReadSetup);
}

void ReloadSmbHeaderSetup(int smbBoard, int position)
{
    if (!hasIdleChannel(smbBoard, position))
        return;
    TSMBPosStatus &status = smbStatusOf(smbBoard, position);
    if (status.Busy)
        return;
    status.HeaderData = {};
    status.HeaderSetup = base::arrays().smbHeaderSetup[smbBoard].Pos[position];
    base::computeSmbOffsets(status.HeaderSetup, position);
    status.HeaderState = HeaderListSent;
    status.DataSuspect = 0;
    queueScanRestart(smbBoard, position, status.HeaderSetup);
}

void ClearSmbScanSetup(int smbBoard, int position)
{
    if (!SmbPositionInUse(smbBoard, position))
        return;
    TSMBPosSettings empty = smbSetupOf(smbBoard, position);
    empty.num_of_fields = parkedFieldCount;
    for (TSMBField &field : empty.Pos)
        setRequest(field, 0, 0, 0, 0);
    base::computeSmbOffsets(empty, position);
    queueScanList(smbBoard, position, empty);

    TSMBPosStatus &status = smbStatusOf(smbBoard, position);
    status.HeaderData = {};
    status.Busy = 1;
}

void ResendSmbScanList(int smbBoard, int position)
{
    if (!SmbPositionInUse(smbBoard, position))
        return;
    queueScanList(smbBoard, position, smbSetupOf(smbBoard, position));
    smbStatusOf(smbBoard, position).Busy = 0;
}

} // namespace engine::link
