#pragma once

#include "engine/base/unit.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/frame.h"
#include "records/forward.h"

// Replies carry no number, so no answer proves that a stop has arrived. It stays pending, and is sent again,
// until the channel's own status shows that it has stopped.
namespace engine::link {

enum class StopKind { Stop, SafetyStop, Terminate };

Unit &pendingStopsUnit();

// The operator is told, once, when the board doesn't answer or the channel goes on running.
void sendStop(int channel, StopKind kind);
// Waits neither for the board's turn nor for its answer. sendStop has to follow.
void sendBareStop(int channel);
// The mode in which its stop met the channel, also when its board has told of a bare one since.
Mode modeBeforeStop(int channel);
bool isStopPending(int channel);
bool hasAnsweredStop(int channel);

// For a channel that is meant to run again.
void cancelPendingStop(int channel);
// Whether the channel was started in this run of the program, and since its last stop.
bool wasOrderedToRun(int channel);
// For a channel whose memory was written to: a repeated terminate would wipe that out.
void cancelPendingTerminate(int channel);

// To be called before a standing channel gets the status with which its test is to go on: from then on it
// reads as running. A stop that somebody wished meanwhile stays pending.
void concludePendingStop(int channel);

// To be called with every status and data point, as the board sent it.
void checkPendingStop(int channel, const records::VBchInfoType &reading, Outcome kindOfReading);
enum class OfBoards { All, Ready };
// Repeats the stops that running boards have yet to carry out. Other boards are polled while one rests; in
// the middle of other work that can't be, and only those that are ready get their stops.
void repeatPendingStops(OfBoards boards);

} // namespace engine::link
