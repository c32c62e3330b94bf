#pragma once

#include "engine/base/unit.h"
#include "engine/start/procedures/calltree.h"
#include "engine/start/pulses/emlpprofile.h"

// The profile files of the installation, and the profile that each channel's board holds.
namespace engine::start {

// Checks the first EMLP step that the procedure or one that it calls has.
Refusable<void> CheckEmlpSteps(const CompileTarget &target, const ProcedureFile &procedure);

// Sends the profile of the first EMLP step in the channel's procedure rows to its board. Without such a step
// or its file the board keeps what it has.
Result<void> LoadEmlpProfile(int channel);

// The same for a board that has the profile already, and may be playing it.
Result<void> takeUpEmlpProfile(int channel);

// As it was last loaded or taken up.
const EmlpProfile &emlpProfileOf(int channel);

Unit &emlpProfilesUnit();

} // namespace engine::start
