#pragma once

#include "engine/base/unit.h"

// Whoever suspends a test or stops it for safety wants its channel to stand until somebody resumes, starts or
// clears it. Until then no call, return, regime, load, forced step or repeat starts the cell. The wish is a
// part of the channel's stored position, so it outlasts the program. A stop that the engine itself follows
// with a start is no such wish.
namespace engine::link {

Unit &standstillUnit();

enum class WishOf { Engine, Operator }; // or of a client
void keepStanding(int channel, WishOf whom = WishOf::Engine);
// Whether the channel, which must stand, was stopped by operators and clients alone: for no alarm and no
// limit.
bool isStoppedByOperatorAlone(int channel);
// How often somebody has wished that the channel stands, in this run of the program. What takes a while and
// ends in a start compares it.
int standstillWishes(int channel);
bool mustStand(int channel);
// Ends the wish, on somebody's word or when the board itself keeps the channel standing.
void letRun(int channel);

// Somebody or a client has suspended this very channel, and may know why. A resume of many asks about it,
// also when others have been stopped since.
void noteSuspendedAlone(int channel);
// Comes with the channel's resume or start. letRun doesn't do it, since that also runs as soon as the board
// stands.
void forgetSuspendedAlone(int channel);

// Whether the channel has been stopped for a power failure, or will be with its next status, as on system
// type 1.
bool standsForPowerFailure(int channel);

// Whether a test runs there or will without anybody's doing, and nobody has stopped it yet.
bool runsOrWillRun(int channel);
// Whether a partner program drives the cell, without a test.
bool isDrivenRemotely(int channel);
// Whether the cell is driven or may be: a board out of reach goes on with what it last told.
bool mayDriveItsCell(int channel);
// Whether a test ran there when its board went out of reach. It may run on, or begin anew after a reset.
bool mayRunOutOfReach(int channel);
// Whether any of these is so, or a test stands but will be resumed automatically. It doesn't know of
// analyzers: suspendWhatGoesOn (commands.h) does, and stops what it finds.
bool goesOnUnlessStopped(int channel);

} // namespace engine::link
