#include "engine/base/subsystem.h"

#include "engine/base/neighbours/dialogs.h"
#include "engine/dialogs/balancer/cellbalancedetailform.h"
#include "engine/dialogs/starts/initialize1form.h"

namespace engine::dialogs {

Subsystem subsystem()
{
    return {.units = {&cellBalanceDetailUnit(), &initialize1Unit()}, .enterCalls = [] {
                neighbours::Dialogs &calls = neighbours::dialogs();
                calls.showInitialDataWindow = DisplayIt;
                calls.ChanShown = ChanShown;
            }};
}

} // namespace engine::dialogs
