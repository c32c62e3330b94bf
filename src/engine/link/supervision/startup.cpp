#include "engine/link/supervision/startup.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/powerfailboards.h"
#include "engine/base/stores/remoteusers.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/files.h"

namespace engine::link {
namespace {

Result<void> loadDigitalLines()
{
    if (!base::settings().SW_DIG_OUT_Boards && !base::settings().SW_DIG_IN_Boards)
        return {};
    return base::LoadSWDigXref().and_then(base::LoadMaintDIO);
}

// Stored again with its offsets worked out, but never over a file that could not be read.
Result<void> loadSmartBatterySetup()
{
    return base::LoadSMBSetup().and_then([] { return base::StoreSMBSetup(false); });
}

Result<void> prepareRawLog()
{
    if (!base::shared().debugSwitches->LogRawData)
        return {};
    return platform::makeFolders(base::systemFile(u"active\\RawLog"));
}

} // namespace

Result<void> StartEngineServices()
{
    constexpr quint16 noEndRecordPosition = 10000;
    QStringList failures;
    const auto note = [&](const Result<void> &outcome) {
        if (!outcome)
            failures << outcome.error();
    };

    CleanUpAddDetailFiles();
    *base::shared().startPending = 0;
    *base::shared().windowRequest = 0;
    note(LoadSavedDigitalOutputs());
    base::InitDataFileSlots();
    note(LoadIPBoardConfig());
    note(base::LoadPowerFailBoards());
    for (records::TVBBrdTypeStruct &board : base::shared().boards)
        board.LastERsetPos = noEndRecordPosition;
    note(base::LoadBinFooters());
    note(base::LoadGlobalFlags());
    note(loadDigitalLines());
    base::settings().HasIP = records::wordBool(neighbours::instruments().HasIP());
    note(base::LoadAuxAssignment());
    note(loadSmartBatterySetup());
    note(base::LoadEVStatus());
    note(base::LoadRemoteUsers());
    note(prepareRawLog());
    base::FillTestInfoBlock(-1);

    if (!failures.isEmpty())
        return failure(failures.join(u' '));
    return {};
}

} // namespace engine::link
