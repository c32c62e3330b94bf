#include "engine/devices/smb4/service.h"

#include "engine/api/devices.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/clocks.h"
#include "engine/devices/refresh/refresh.h"
#include "engine/devices/smb4/communication.h"
#include "engine/devices/smb4/firmware/check.h"
#include "engine/devices/smb4/firmware/loader.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/plugins.h"
#include "engine/devices/smb4/setup/assignment.h"
#include "engine/devices/smb4/windows/setupwindow.h"
#include "platform/files/inichange.h"
#include "records/system.h"
#include "widgets/windows/windowslot.h"

namespace engine::devices::smb4 {
namespace {

constexpr int setupPlace = 1220, setupVisiblePlace = 1230, linkPlace = 1223;
constexpr quint16 defaultListenPort = 57521;
constexpr int generation = 4;
constexpr int ticksPerSecond = 10;

struct Service {
    widgets::WindowSlot setupWindow;
    qint64 ticks = 0;
    quint16 portInUse = 0; // tried again every second: any program may hold it for a while, without knowing
};

constinit UnitOf<Service> state;

// Lets `read` complete the file. One that can't be read gives the defaults, and stays as it is.
template<typename Read>
auto readAndComplete(QStringView name, Read read)
{
    const QString path = base::systemFile(name);
    const Result<platform::IniFile> loaded = platform::IniFile::load(path);
    platform::IniFile file = loaded.value_or(platform::IniFile());
    const QByteArray before = file.toBytes();
    auto settings = read(file);
    if (!loaded)
        base::ShowSafeMessage("The SMB4 link starts with its default addresses. " + loaded.error());
    else if (file.toBytes() != before)
        base::guarded(linkPlace, [&] { return file.save(path); });
    return settings;
}

quint16 readListenPort(platform::IniFile &file)
{
    quint16 port = defaultListenPort;
    platform::settle(file, u"SMB4", u"ListenPortSMB4", port);
    return port;
}

void createBoards(int count)
{
    const auto addresses = readAndComplete(
        u"SMB4BoardAddresses.cfg", [&](platform::IniFile &file) { return readBoardAddresses(file, count); });
    loadTables(count);
    for (const TBoardAddressSettings &address : addresses)
        linkState().boards.emplace_back(address);
    for (int row = 0; row < count * positionsPerBoard; ++row) {
        const PositionSetup &setup = setupOf(placeOfRow(row));
        TSMB4PosStatus &status = *positionStatus(placeOfRow(row));
        status.setSetup(setup);
        if (setup.plugin.QSCI_NeedToLoad)
            status.loadPluginAtFirstScan();
        linkState().pluginsAtStart += setup.plugin.QSCI_NeedToLoad;
    }
}

// Without the check of the start: a board in its boot loader is served all the same.
void openLate()
{
    LinkState &link = linkState();
    auto transport = Transport::open(state->portInUse, link.boards);
    if (!transport)
        return;
    state->portInUse = 0;
    link.transport = std::move(*transport);
    link.transport->FirmwareCheckActive = false;
    link.startTime_us = base::PerfCounterUs();
}

std::optional<QByteArray> scanForDataFile(int board, int position)
{
    const std::optional<TSMB4ScanData> scan = NewDataSinceLastFileWrite(board, position, true);
    if (!scan)
        return std::nullopt;
    const int size = std::min(+setupOf({board, position}).SMB4Setup.SWSettings.storage_size, rawScanBytes);
    return QByteArrayView(scan->RawData.data(), size).toByteArray();
}

void enterDeviceCalls(neighbours::Devices &calls)
{
    calls.InitSMB4Link = InitSMB4Link;
    calls.SMB4Timer100msTick = SMB4Timer100msTick;
    calls.CheckSmbCommunication = CheckSmbCommunication;
    calls.NewDataSinceLastFileWrite = scanForDataFile;
    calls.SMB4Setup = [](int board, int position) { return setupOf({board, position}).SMB4Setup; };
    calls.SMB4HeaderSetup = [](int board, int position) {
        return setupOf({board, position}).SMB4HeaderSetup;
    };
    calls.GetPosStatus = [](int board, int position) {
        return neighbours::SMB4Scan{setupOf({board, position}).SMB4Setup.Settings,
                                    GetPosStatus(board, position).scan};
    };
    calls.GetPosHdrStatus = [](int board, int position) {
        return neighbours::SMB4Scan{setupOf({board, position}).SMB4HeaderSetup.Settings,
                                    GetPosHdrStatus(board, position)};
    };
    calls.DelayResume = refresh::DelayResume;
    calls.loadRefreshSettings = refresh::LoadSettingsFromFile;
    calls.stopRefresh = refresh::StopTest;
    calls.refreshSettingsForFile = refresh::CreateInDataFileHeader;
}

void enterBatteryCalls(neighbours::Batteries &calls)
{
    calls.SmbLinkVersion = [] { return serverBoard(0) ? generation : 0; };
    // Programming a board can take minutes: no battery is charged unread for so long.
    calls.isCheckingFirmware = [] { return isCheckingFirmware() && BoardDownloading() < 0; };
    calls.awaitBattery = awaitBattery;
    calls.setUpsUnderWay = downloadsUnderWay;
    calls.ChanHasNewSMB4Data = ChanHasNewSMB4Data;
    calls.GetSMB4WordVal = GetSMB4WordVal;
    calls.GetSMB4ValChanAddr = GetSMB4ValChanAddr;
    calls.GetTimeSinceLastReadAllData_us = [](int board, int position) {
        return serverBoard(board) ? std::optional(GetTimeSinceLastReadAllData_us(board, position))
                                  : std::nullopt;
    };
    calls.GetClientDataStat = GetClientDataStat;
    calls.WriteGeneric = WriteGeneric;
    calls.ReadGeneric = ReadGeneric;
    calls.StartScanning = StartScanning;
    calls.StopScanning = StopScanning;
    calls.ReadReplyGeneric = ReadReplyGeneric;
    calls.GetWriteStatGeneric = GetWriteStatGeneric;
    calls.InitializeSmbRefresh = refresh::Initialize;
    calls.SmbRefreshStepStart = refresh::StepStart;
}

} // namespace

Subsystem subsystem()
{
    return {.units = {&tablesUnit(), &linkUnit(), &pluginsUnit(), &loaderUnit(), &refresh::unit(),
                      &communicationUnit(), &state},
            .enterCalls = [] {
                enterDeviceCalls(neighbours::devices());
                enterBatteryCalls(neighbours::batteries());
            }};
}

void InitSMB4Link()
{
    LinkState &link = linkState();
    if (!link.boards.empty() || base::settings().SMB4_Boards <= 0)
        return;
    const quint16 port = readAndComplete(u"System.ini", readListenPort);
    createBoards(base::settings().SMB4_Boards);
    Result<std::unique_ptr<Transport>> transport = Transport::open(port, link.boards);
    if (!transport) {
        link.startTime_us = base::PerfCounterUs();
        state->portInUse = port;
        return base::ShowSafeMessage(transport.error());
    }
    link.transport = std::move(*transport);
    link.startTime_us = base::PerfCounterUs();
    runFirmwareCheck([] { base::guarded(linkPlace, SMB4Timer100msTick); });
    if (link.transport) // or it was closed meanwhile
        link.transport->FirmwareCheckActive = false;
}

void SMB4Timer100msTick()
{
    const bool isNewSecond = state->ticks++ % ticksPerSecond == 0;
    if (isNewSecond && state->portInUse != 0)
        openLate();
    if (!linkState().transport)
        return;
    if (isNewSecond)
        linkState().transport->logsSender = base::ReadDebugIniBool(u"General", u"smb4threadlogging", false);
    serveBootLoaders();
    supervisePlugins();
    SuperviseScans();
}

extern "C" void CloseSMB4()
{
    base::guarded(linkPlace, [] {
        state->setupWindow.close();
        discardPluginTasks();
        closeLoader();
        linkState().transport.reset();
        linkState().startTime_us = 0;
        state->portInUse = 0;
        waitUntilSetupIsStored();
    });
}

extern "C" void SetupSMB4()
{
    base::guarded(setupPlace, []() -> Result<void> {
        if (boardCount() == 0)
            return failure("The SMB4 link has not been started.");
        state->setupWindow.open([] { return new TSetupSMB4Form; }, Qt::NonModal);
        return {};
    });
}

extern "C" qint16 SetupSMB4Visible()
{
    return records::wordBool(
        base::guarded(setupVisiblePlace, false, [] { return state->setupWindow.isVisible(); }));
}

} // namespace engine::devices::smb4
