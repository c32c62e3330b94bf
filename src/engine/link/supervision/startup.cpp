/*
 * Brings the engine's services to their starting state in one fixed sequence: set-up files are
 * read, state in memory is reset, then links, servers and windows are started. The helpers handle
 * steps that depend on a setting or belong together. Most steps that can fail pass their outcome
 * to a collector and the sequence goes on, so that one unreadable file doesn't hold up the rest.
 * The caller gets all collected errors as one failure at the end.
 */
#include "engine/link/supervision/startup.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/powerfailboards.h"
#include "engine/base/stores/remoteusers.h"
#include "engine/link/commands/doors.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/userfunctions.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "records/channel.h"
#include "records/system.h"

namespace engine::link {
namespace {

// Without digital boards of either kind nothing is read, and that counts as success. Otherwise
// LoadMaintDIO runs only if the cross-reference could be loaded, and the first error is the one
// returned.
Result<void> loadDigitalLines()
{
    if (!base::settings().SW_DIG_OUT_Boards && !base::settings().SW_DIG_IN_Boards)
        return {};
    return base::LoadSWDigXref().and_then(base::LoadMaintDIO);
}

// The set-up is stored again with its offsets worked out, but never over a file that could not be read.
Result<void> loadSmartBatterySetup()
{
    return base::LoadSMBSetup().and_then([] { return base::StoreSMBSetup(false); });
}

Result<void> prepareRawLog()
{
    // The folder is needed only while raw data is logged, so with the switch off a disk problem
    // here can't spoil the start.
    if (!base::shared().debugSwitches->LogRawData)
        return {};
    return platform::makeFolders(base::systemFile(u"active\\RawLog"));
}

void idleSmartBatteryPositions()
{
    constexpr quint8 idle = 250;
    for (records::TSMBstatus &board : base::arrays().smbStatus) {
        // The time-out is reckoned from now on, not from a tick of 0 that would lie far back.
        board.TimeOut = platform::tick32();
        for (records::TSMBPosStatus &position : board.Pos) {
            position.State = idle;
            // No data has come in yet. The flag is set to 0 for places that positions refer to by
            // the pass that periodic.cpp makes every second.
            position.DataSuspect = 1;
        }
    }
}

void startLinksAndServers()
{
    neighbours::instruments().InitFRA();
    neighbours::devices().StartCAN();
    neighbours::remote().StartTvkNet();
    neighbours::watchdogs().InitAudit();
    neighbours::watchdogs().InitStackLight();
    neighbours::remote().InitDirectMode();
}

void startWindows()
{
    if (base::shared().debugSwitches->ShowDebugButtons)
        neighbours::dialogs().ShowDebugForm();
    neighbours::dialogs().StartT4Details();
    neighbours::dialogs().InitCommStats();
}

} // namespace

Result<void> StartEngineServices()
{
    constexpr quint16 noEndRecordPosition = 10000;
    QStringList failures;
    // Collects the error and carries on. A step whose outcome doesn't go through here has no
    // influence on the result of the whole start.
    const auto note = [&](const Result<void> &outcome) {
        if (!outcome)
            failures << outcome.error();
    };

    CleanUpAddDetailFiles();
    *base::shared().startPending = 0;
    *base::shared().windowRequest = 0;
    base::InitDataFileSlots();
    note(LoadIPBoardConfig());
    // Shown to the operator at once and then dropped: a wrong number of boards is no failure of
    // the start.
    std::ignore = checkBoardCount().map_error(base::ShowSafeMessage);
    note(LoadUserFunctions());
    neighbours::devices().InitCellBalance();
    note(base::checkBoardsWereRead());
    std::ignore = base::checkPlacesWereRead(); // the front end has told it
    note(base::LoadPowerFailBoards());
    for (records::TVBBrdTypeStruct &board : base::shared().boards)
        board.LastERsetPos = noEndRecordPosition;
    note(base::LoadBinFooters());
    note(base::LoadGlobalFlags());
    note(loadDigitalLines());
    note(LoadDigitalOutputs());
    note(LoadDoors());
    note(LoadAlarmInputs());
    base::settings().HasIP = records::wordBool(neighbours::instruments().HasIP());
    neighbours::instruments().StartDHCP(true);
    note(base::LoadAuxAssignment());
    neighbours::devices().InitEVChambers();
    note(loadSmartBatterySetup());
    // Runs over every board and place in the list, whatever came of loading the set-up just
    // before.
    idleSmartBatteryPositions();
    note(base::LoadEVStatus());
    note(base::LoadRemoteUsers()); // before the server lets anybody in
    startLinksAndServers();
    neighbours::dialogs().StartCustomerScreen(base::settings().Special_GUI);
    note(prepareRawLog());
    base::FillTestInfoBlock(-1);
    // The windows come last, when the loading and the links above have had their turn, even if
    // some of them failed.
    startWindows();

    // The errors are joined by spaces into one text, so each should be a sentence that can stand
    // alone.
    if (!failures.isEmpty())
        return failure(failures.join(u' '));
    return {};
}

} // namespace engine::link
