#pragma once

#include "engine/base/unit.h"
#include "records/runningstep.h"

// RunningStep.dat: what only the program knows of the step that each channel is running. The boards go on
// when the program ends, and its next run takes the step up whole.
//
// What the procedure, the data file or a device can tell is asked again. Variables and a parallel resistor's
// sums are stored in PositionEXT.dat; what a step has assigned also goes through here (`storeAssignments` in
// positions.h). All else belongs here, in the part of the record that is cleared when it no longer holds:
//
//                  start, jump, call, return   another step or visit   suspension
//     procedure    cleared                     stays                   stays
//     visit        cleared                     cleared                 stays
//     run          cleared                     cleared                 cleared
//
// `limitSignals` stay until the channel's test is put away.
//
// Whoever knows something of a step writes it into `runningStep(channel)` and reads it there after a restart
// or a resume; the loading of the step has cleared what does not hold for it. What has changed reaches the
// file within a second, all channels in one go; what somebody has set is stored at once.
namespace engine::base {

Unit &runningStepsUnit();

records::RunningStep &runningStep(int channel);

void LoadRunningSteps();
void storeRunningStep(int channel);
void storeChangedRunningSteps(); // once a second

// The channel has got another procedure.
void clearRunningStep(int channel, const records::RunningStep::Procedure &kept = {});

} // namespace engine::base
