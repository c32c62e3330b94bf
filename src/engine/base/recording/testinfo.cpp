/*
 * Fills one shared block with facts for diagnosis: program versions and build times, footers of
 * the controller images that fit the channel's hardware, smart battery status, and the load on
 * disk and memory. A call with a negative channel sets the part that depends on no channel, and a
 * call with a channel sets the rest. Neither clears the block, so a complete one takes both kinds
 * of call, and its channel part is that of the channel filled last.
 */
#include "engine/base/recording/testinfo.h"

#include "engine/api/base.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/machine.h"
#include "platform/network/ethernet.h"
#include "platform/processes/library.h"
#include "platform/processes/programs.h"
#include "platform/processes/programversion.h"
#include "platform/time/datetime.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/system.h"
#include "records/testinfo.h"

using records::TBinFooter;
using records::TDebugData;

namespace engine::base {
namespace {

constexpr char frontEndName[] = "TvkTest32.exe";
constexpr quint8 hyperSwitchRange = 4;

constinit UnitOf<TDebugData> state;

// Starts from zeros because the reader below resets only the date when it fails; an image that is
// missing thus gives an empty footer.
TBinFooter footerOf(const char *image)
{
    TBinFooter footer{};
    ReadBinFooter(shared().paths.TrevikPath + u'\\' + image, footer);
    return footer;
}

const char *channelControllerImage(int channel)
{
    const int number = shared().extParams[channel].BrdNr;
    const auto &board = shared().boards[number];
    // A board with activeChan 0 takes the first image unless its range is the hyper switch one,
    // which goes on to the choice below.
    if (board.activeChan == 0 && board.SpecialRange != hyperSwitchRange)
        return "V5_cntl1.bin";
    // The table may have no entry for the board, so it is asked before it is indexed; a board
    // without one counts as not on UDP.
    const bool overUdp =
        arrays().boardComms.has(number) && arrays().boardComms[number].CommType == TBoardComms::udp;
    return overUdp ? "V5_cntl8_NICE32.bin" : "V5_cntl8.bin";
}

void fillFooters(TDebugData &block, int channel)
{
    const records::TSystemRecord &system = settings();
    // Only types 0 and 6 look at the channel's board; for types 1 to 5 the system type alone
    // decides on the image. The footers of the other types stay untouched.
    if (system.SystemType == 0 || system.SystemType == 6)
        block.Cntl8Footer = footerOf(channelControllerImage(channel));
    else if (system.SystemType == 1 || system.SystemType == 2)
        block.Cn256Footer = footerOf("V5_cn256.bin");
    else if (system.SystemType == 3)
        block.Ctl32Footer = footerOf("V5_ctl32.bin");
    else if (system.SystemType == 4 || system.SystemType == 5)
        block.R950Footer = footerOf(system.SystemType == 4 ? "V5_R950.bin" : "V5_R950m.bin");

    if (system.Auxiliary_Input_Boards > 0)
        block.AIFooter = footerOf("V5_AI.bin");
    // Both kinds of board share one footer field, so SMB2 and SMB3 boards win over the older
    // setting when a system has both.
    if (system.SMB2_Boards > 0 || system.SMB3_Boards > 0)
        block.SMBFooter = footerOf("V5_servr.bin");
    else if (system.Smart_Battery_Boards > 0)
        block.SMBFooter = footerOf("V5_smb.bin");
}

void fillSmartBatteryStatus(TDebugData &block, int channel)
{
    const auto &position = shared().positions[channel];
    std::array<quint8, 9> status{};
    // The status is written as the last nine bytes of the block, whatever the member's declared
    // type. The assertion stops the build if a new member or padding comes behind it.
    static_assert(offsetof(TDebugData, SMBStatusBytes) + sizeof status == sizeof block);
    if (settings().SMB3_Boards > 0 && position.SMBbrd != 0)
        status = neighbours::devices().smb3PositionStatus(position.SMBbrd, position.SMBpos);
    // Copied even when the channel has no SMB3 position: the zeros then wipe out the status of the
    // channel filled before.
    std::ranges::copy(status, platform::writableBytesOf(block).last(status.size()).begin());
}

void fillLoad(TDebugData &block)
{
    const auto disk = platform::diskSpace("C:\\").value_or(platform::DiskSpace{});
    block.DiskAvailable = disk.available;
    block.DiskTotal = disk.total;
    block.DiskFree = disk.free;

    const platform::MemoryStatus memory = platform::memoryStatus();
    // The load is the used share in percent: with 8,000 in all and 2,000 available, 100 - 25 = 75.
    // A total of 0 would divide by zero and gives 0 instead. The page file members hold memory and
    // swap together, so 8 GB and 2 GB make 10 GB.
    block.Memory = {.Length = sizeof block.Memory,
                    .MemoryLoad = quint32(memory.total > 0 ? 100 - memory.available * 100 / memory.total : 0),
                    .TotalPhys = memory.total,
                    .AvailPhys = memory.available,
                    .TotalPageFile = memory.total + memory.swapTotal,
                    .AvailPageFile = memory.available + memory.swapFree,
                    .TotalVirtual = memory.addressSpace,
                    .AvailVirtual = memory.addressSpaceFree,
                    .AvailExtendedVirtual = 0};

    const auto history = PerfCounterHistory();
    // The history goes over as raw bytes, so its layout must match the member's; the assertion
    // guards only the size.
    static_assert(sizeof history == sizeof block.PerfCounterHistory);
    std::ranges::copy(platform::bytesOf(history),
                      platform::writableBytesOf(block).begin() + offsetof(TDebugData, PerfCounterHistory));
}

QString adapterDescription()
{
    const auto ini = platform::IniFile::load(systemFile(u"System.ini"));
    const QString name = ini ? ini->readString(u"System_Settings", u"Net_Adapter_Name") : QString();
    return name.isEmpty() ? QString() : platform::adapterDescription(name);
}

void fillFixedPart(TDebugData &block)
{
    block.BlockVersion = 1;
    block.FrontEndVersion = GetFrontEndVersion();
    block.EngineVersion = GetEngineVersion();
    block.FrontEndBuildTime = TvkTest32ExeDT_DLL();
    block.EngineBuildTime = TvkTest32DLLDT_DLL();

    // PlatformId stays 0, so that nobody reads these numbers as a Windows version.
    const platform::SystemVersion system = platform::systemVersion();
    block.MajorVersion = system.major;
    block.MinorVersion = system.minor;
    block.BuildNumber = system.build;
    platform::setField(block.ServicePack, system.kernel);
    platform::setField(block.AdapterDescription, adapterDescription());
}

} // namespace

Unit &testInfoUnit()
{
    return state;
}

TDebugData &TestInfoBlock()
{
    return *state;
}

void FillTestInfoBlock(int channel)
{
    TDebugData &block = *state;
    // This call leaves the channel part and FillTime as they were, just as the calls for a channel
    // leave the versions and the adapter.
    if (channel < 0)
        return fillFixedPart(block);
    block.FillTime = platform::now();
    fillFooters(block, channel);
    fillSmartBatteryStatus(block, channel);
    fillLoad(block);
    block.DecimalSeparator = '.';
}

void ReadBinFooter(const QString &path, TBinFooter &footer)
{
    const auto file = platform::File::open(path, platform::File::Mode::Read);
    // The footer is the file's last bytes. A file that can't be opened counts as size 0, which
    // makes the offset negative, so the check below also keeps the unopened file from being used.
    const qint64 offset = (file ? file->size().value_or(0) : 0) - qint64(sizeof footer);
    // Set before the read, so a date of 0 tells the caller that no footer was found; the other
    // members then keep what the caller passed in.
    footer.TimeDate = 0;
    if (offset >= 0)
        footer = file->recordAt<TBinFooter>(offset).value_or(footer);
}

quint32 GetFrontEndVersion()
{
    const auto version = platform::programVersion(frontEndName);
    // Major goes into the top byte, minor into the next and build into the low 16 bits, so later
    // versions compare greater: 5.2 build 1034 becomes 84,018,186. An unknown version gives 0.
    return version ? quint32(version->major) << 24 | quint32(version->minor) << 16 | version->build : 0;
}

records::DateTime GetFrontEndFileDate()
{
    // A date of 0 means that the file's time could not be read.
    return platform::fileTime(platform::programPath(frontEndName)).value_or(0);
}

// Both are read once, when the engine is bound: an update may replace the files of a running program.
extern "C" double TvkTest32ExeDT_DLL()
{
    static const records::DateTime date = GetFrontEndFileDate();
    return date;
}

extern "C" double TvkTest32DLLDT_DLL()
{
    static const records::DateTime date = platform::fileTime(platform::libraryPath("TvkTest32")).value_or(0);
    return date;
}

} // namespace engine::base
