#include "engine/link/smartbattery/scanning.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/smbsetupstore.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "records/channelstate.h"
#include "records/position.h"

#include <deque>
#include <map>
#include <set>

namespace engine::link {
namespace {

using namespace records;

constexpr u8 parkedFieldCount = 128;
constexpr quint32 longestRoundMs = 5000; // a test that hears nothing of its battery for so long is stopped

struct ExtraScan {
    int position = 0;
    std::optional<SmbRead> read; // without one it is a header scan

    bool operator==(const ExtraScan &) const = default;
};

struct ExtraScans {
    std::deque<ExtraScan> waiting;
    std::optional<ExtraScan> underWay;
    std::set<int> unheard; // whose regular lists have not come round since the last one
    quint32 endedAt = 0;
};

constinit UnitOf<std::map<int, ExtraScans>> extraScans; // by smart-battery board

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

bool mayBegin(int smbBoard, const ExtraScan &scan)
{
    return !smbStatusOf(smbBoard, scan.position).Busy
           && (scan.read ? SmbPositionInUse(smbBoard, scan.position)
                         : hasIdleChannel(smbBoard, scan.position));
}

void begin(int smbBoard, const ExtraScan &scan)
{
    TSMBPosStatus &status = smbStatusOf(smbBoard, scan.position);
    if (scan.read) {
        status.ReadSetup = readList(smbBoard, scan.position, *scan.read);
        return queueScanRestart(smbBoard, scan.position, status.ReadSetup);
    }
    status.HeaderData = {};
    status.HeaderSetup = base::arrays().smbHeaderSetup[smbBoard].Pos[scan.position];
    base::computeSmbOffsets(status.HeaderSetup, scan.position);
    status.HeaderState = HeaderListSent;
    status.DataSuspect = 0;
    queueScanRestart(smbBoard, scan.position, status.HeaderSetup);
}

std::set<int> heardPositions(int smbBoard)
{
    std::set<int> heard;
    for (int position = 0; position < smbPositionsPerBoard; ++position) {
        const quint32 last = smbStatusOf(smbBoard, position).TimeOfLastData;
        if (last != 0 && GetTickDiff(last, platform::tick32()) < longestRoundMs)
            heard.insert(position);
    }
    return heard;
}

void enqueue(int smbBoard, const ExtraScan &scan)
{
    std::deque<ExtraScan> &waiting = (*extraScans)[smbBoard].waiting;
    std::erase_if(waiting, [&](const ExtraScan &each) {
        return each.position == scan.position && each.read.has_value() == scan.read.has_value();
    });
    const std::optional<ExtraScan> &underWay = (*extraScans)[smbBoard].underWay;
    if (underWay != scan) // or else its outcome serves
        waiting.push_back(scan);
    beginDueExtraScan(smbBoard);
}

} // namespace

Unit &smbExtraScansUnit()
{
    return extraScans;
}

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
    status.ReadCount = u16(registers > 1 ? 2 * registers : read.byteCount);
    status.ReadState = ReadPending;
    enqueue(smbBoard, {position, read});
}

void ReloadSmbHeaderSetup(int smbBoard, int position)
{
    if (mayBegin(smbBoard, {position, {}}))
        enqueue(smbBoard, {position, {}});
}

bool isReadUnderWay(int smbBoard, int position)
{
    const std::optional<ExtraScan> &underWay = (*extraScans)[smbBoard].underWay;
    return underWay && underWay->read && underWay->position == position;
}

bool isReadWaiting(int smbBoard, int position)
{
    return std::ranges::any_of((*extraScans)[smbBoard].waiting,
                               [&](const ExtraScan &scan) { return scan.read && scan.position == position; });
}

void endExtraScan(int smbBoard, int position)
{
    ExtraScans &scans = (*extraScans)[smbBoard];
    queueScanRestart(smbBoard, position, smbSetupOf(smbBoard, position));
    scans.underWay.reset();
    scans.unheard = heardPositions(smbBoard);
    scans.endedAt = platform::tick32();
}

void noteRegularScan(int smbBoard, int position)
{
    (*extraScans)[smbBoard].unheard.erase(position);
}

void beginDueExtraScan(int smbBoard)
{
    ExtraScans &scans = (*extraScans)[smbBoard];
    const bool hasComeRound =
        scans.unheard.empty() || GetTickDiff(scans.endedAt, platform::tick32()) > longestRoundMs;
    while (!scans.underWay && hasComeRound && !scans.waiting.empty()) {
        const ExtraScan next = scans.waiting.front();
        scans.waiting.pop_front();
        if (mayBegin(smbBoard, next)) {
            scans.underWay = next;
            begin(smbBoard, next);
        } else if (next.read) {
            smbStatusOf(smbBoard, next.position).ReadState = ReadFailed;
        }
    }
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
