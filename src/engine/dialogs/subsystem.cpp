#include "engine/base/subsystem.h"

#include "engine/base/neighbours/dialogs.h"
#include "engine/dialogs/archive/delarchiveform.h"
#include "engine/dialogs/balancer/cellbalancedetailform.h"
#include "engine/dialogs/operator/reportproblem.h"
#include "engine/dialogs/operator/wakefulness.h"
#include "engine/dialogs/setup/setnetform.h"
#include "engine/dialogs/setup/setnotinuseform.h"
#include "engine/dialogs/smartbattery/setupsmbform.h"
#include "engine/dialogs/smartbattery/showsmb4form.h"
#include "engine/dialogs/starts/filestartform.h"
#include "engine/dialogs/starts/init9form.h"
#include "engine/dialogs/starts/initialize1form.h"

namespace engine::dialogs {

Subsystem subsystem()
{
    return {.units = {&wakefulnessUnit(), &initialize1Unit(), &init9Unit(), &fileStartUnit(), &setNetUnit(),
                      &setNotInUseUnit(), &reportProblemUnit(), &delArchiveUnit(), &cellBalanceDetailUnit(),
                      &setupSmbUnit(), &showSmb4Unit()},
            .enterCalls = [] {
                neighbours::Dialogs &calls = neighbours::dialogs();
                calls.showInitialDataWindow = DisplayIt;
                calls.ChanShown = ChanShown;
            }};
}

} // namespace engine::dialogs
