#pragma once

#include "engine/dialogs/firing/controller.h"
#include "engine/dialogs/firing/supplies.h"

namespace engine::dialogs::firing {

// The controller and the supplies. All talk with them is one sequence, which never holds up the polling.
struct Rig {
    TSET_TWO_EXT_PS settings;
    Sequence sequence;
    FiringController controller{sequence};
    Supplies supplies{sequence, settings};

    // Drops what was still to be done, and leaves nothing half set up.
    void halt()
    {
        sequence.clear();
        controller.SendPICStop();
        controller.SendPICStop(); // the reply to a poll may have passed for the answer to the first
        supplies.withdrawOutput();
    }
};

} // namespace engine::dialogs::firing
