#pragma once

#include "engine/base/unit.h"
#include "formats/procedure/steprows.h"
#include "records/channelstate.h"
#include "records/forward.h"

// While a channel waits for a chamber or an analyzer its board stands still, and the PC keeps its clocks and
// takes its data points.
namespace engine::link {

Unit &waitingStepsUnit();

// The step that the board reports, as it was written; an empty one without a procedure.
formats::StepParamStr currentStepRow(int channel);

// Puts the channel into `state`, Waiting or EDA, with its step time at 0 and its first report due at once.
void beginWaiting(int channel, records::ChannelState state);

// Writes a report for every waiting channel whose interval has passed.
void writeWaitingReports();
// To be called before a channel is told to go on. Its board gets the time since the last report.
void countRestOfWait(int channel);
// Whether the channel was told to leave the step that it is shown in. Its status may be older than that,
// until it is seen to run.
bool isToldToGoOn(int channel);
void noteHasGoneOn(int channel);
// The number of the channel's next data point tells whether its board has taken a report that it didn't
// answer.
void recordReportBefore(int channel, const records::VBchInfoType &point);

} // namespace engine::link
