#include "engine/link/unserved.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/polling.h"
#include "engine/link/wire/boardtable.h"

namespace engine::link {
namespace {

struct Reported {
    bool equipment = false;
};

constinit UnitOf<Reported> state;

} // namespace

Unit &unservedUnit()
{
    return state;
}

Result<void> checkTesterIsServed()
{
    const records::TSystemRecord &system = base::settings();
    const std::pair<bool, const char *> equipment[] = {
        {system.Environmental_Chamber, "environmental chambers"},
        {system.CAN_Channels, "CAN positions"},
    };
    QStringList present;
    for (const auto &[isPresent, name] : equipment) {
        if (isPresent)
            present << name;
    }
    if (present.isEmpty())
        return checkBoardCount();
    return failure("The configuration asks for " + present.join(", ")
                   + ", which this version of the tester neither reads nor watches.");
}

void reportUnservedEquipment()
{
    if (std::exchange(state->equipment, true))
        return;
    if (const auto served = checkTesterIsServed(); !served) {
        base::reportFailure(pollingPlace, served.error());
        base::ShowSafeMessage(served.error());
    }
}

} // namespace engine::link
