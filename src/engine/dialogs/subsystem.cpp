#include "engine/base/subsystem.h"

#include "engine/api/dialogs.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/dialogs/archive/delarchiveform.h"
#include "engine/dialogs/auxinputs/auxassignform.h"
#include "engine/dialogs/boards/boardconfigform.h"
#include "engine/dialogs/diagnostics/commstats.h"
#include "engine/dialogs/diagnostics/commstatsform.h"
#include "engine/dialogs/diagnostics/debugform.h"
#include "engine/dialogs/diagnostics/t4details.h"
#include "engine/dialogs/diagnostics/t4detailsform.h"
#include "engine/dialogs/digitalio/digitalioform.h"
#include "engine/dialogs/firing/service.h"
#include "engine/dialogs/operator/reportproblem.h"
#include "engine/dialogs/operator/wakefulness.h"
#include "engine/dialogs/setup/setnetform.h"
#include "engine/dialogs/setup/setnotinuseform.h"
#include "engine/dialogs/smartbattery/setupsmbform.h"
#include "engine/dialogs/smartbattery/showsmb4form.h"
#include "engine/dialogs/starts/filestartform.h"
#include "engine/dialogs/starts/init9form.h"
#include "engine/dialogs/starts/initialize1form.h"
#include "engine/dialogs/userfunctions/setupdllform.h"
#include "engine/dialogs/userfunctions/showalgform.h"

namespace engine::dialogs {

Subsystem subsystem()
{
    return {.units = {&wakefulnessUnit(),   &initialize1Unit(),     &init9Unit(),     &fileStartUnit(),
                      &setNetUnit(),        &boardConfigUnit(),     &digitalIoUnit(), &auxAssignUnit(),
                      &setupDllUnit(),      &showAlgUnit(),         &commStatsUnit(), &commStatsWindowUnit(),
                      &t4DetailsUnit(),     &t4DetailsWindowUnit(), &debugFormUnit(), &setNotInUseUnit(),
                      &reportProblemUnit(), &delArchiveUnit(),      &setupSmbUnit(),  &showSmb4Unit(),
                      &firing::firingUnit()},
            .enterCalls = [] {
                neighbours::Dialogs &calls = neighbours::dialogs();
                calls.showInitialDataWindow = DisplayIt;
                calls.ChanShown = ChanShown;
                calls.InitCommStats = InitCommStats;
                calls.AddCommStatsMessage = AddCommStatsMessage;
                calls.StartT4Details = StartT4Details;
                calls.ShowT4Details = ShowT4Details;
                calls.showDownloadStatus = showDownloadStatus;
                calls.ShowDebugForm = ShowDebugForm;
            }};
}

} // namespace engine::dialogs
