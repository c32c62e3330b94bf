#include "engine/base/subsystem.h"

#include "engine/remote/direct/directmode.h"
#include "engine/remote/requests/commands/choice.h"
#include "engine/remote/requests/commands/startdata.h"
#include "engine/remote/requests/commands/startscope.h"
#include "engine/remote/requests/files/listing.h"
#include "engine/remote/requests/files/transfers.h"
#include "engine/remote/server/log.h"
#include "engine/remote/server/server.h"
#include "engine/remote/users/setupform.h"

namespace engine::remote {

Subsystem subsystem()
{
    return {.units = {&logUnit(), &directModeUnit(), &startDataUnit(), &choiceUnit(), &requesterUnit(),
                      &listingUnit(), &transfersUnit(), &serverUnit(), &setupFormUnit()},
            .enterCalls = [] {
                neighbours::Remote &calls = neighbours::remote();
                calls.isServingRequest = isServingRequest;
                calls.mayStart = requesterMayStart;
                calls.startDataFor = startDataFor;
                calls.dropStartData = [](int channel) {
                    dropStartData(channel);
                    followChosen(channel);
                };
                calls.ClearDirectMode = [](int channel) {
                    ClearDirectMode(channel);
                    useUpStartData(channel);
                };
                calls.RestoreDirectModeSetPoint = RestoreDirectModeSetPoint;
                calls.noteChannelReloaded = noteDirectModeReloaded;
                calls.StartTvkNet = StartTvkNet;
                calls.InitDirectMode = InitDirectMode;
            }};
}

} // namespace engine::remote
