#pragma once

#include "engine/exec/expressions/channelitems.h"
#include "engine/exec/supervision/pass.h"

// The end conditions that a board can't judge: those on values it doesn't have, on formulas, on rates of
// change and peaks, and on some system types the ordinary ones too.
namespace engine::exec {

// Fills ActiveEnd for the step that is being loaded.
void loadEndConditions(Pass &pass);

// The earlier values that conditions compare with, as a run of the program that has ended knew them.
void takeUpEndHistories(Pass &pass);
void keepEndHistories(const Pass &pass);
// For a channel that stands or gets its test anew. Until it runs, none of its ends is judged.
void forgetEndHistories(int channel);
void beginEndHistoriesAnew(Pass &pass);

// Behind a time without readings, a difference over more than its window would pass for a faster change.
void forgetOldSamples(Pass &pass);

// Ends the step at the first condition that is met.
void checkEndConditions(Pass &pass, ChannelItems &items);

// Whether `value` meets the entry's operator; moves its samples on. `now` is the test time in 0.1 ms.
bool sampleUntilMet(TActiveEnd &end, float value, qint64 now);

// The position among all of the channel's auxiliary inputs of the `number`th of that end or report type.
// Both count from 1.
int auxInputOf(int channel, int type, double number);

// Whether the sample that a difference is taken from is a window old. `now` is the test time in 0.1 ms.
bool windowHasPassed(const TActiveEnd &end, qint64 now);

} // namespace engine::exec
