#pragma once

#include "engine/base/unit.h"

// When the program was away, or the link was, a board first hands out what it has stored meanwhile. For
// hundreds of cells that takes some seconds, or minutes.
namespace engine::link {

Unit &storedReadingsUnit();

// Whether what is known of the channel is from such a time. Its data is recorded, limits act by it, and peaks
// and variables take it up. But its board may long have gone on: no step is ended by it, no function sets
// anything, and no stop is repeated.
bool isOfThePast(int channel);

// Whether the board hands out data points of such a time, and gets closer to the present. To fetch the rest
// at once would hold up everybody for seconds, also who wants to stop a cell: what needs an empty store waits
// for a later look. A board that records as fast as it is asked counts for some ten seconds.
bool isCatchingUp(int board);

// Both are called before anybody looks at the reading.
void noteDataPoint(int channel, double testSeconds);
void noteStatus(int channel);
// The channel starts from a standstill: what its board tells from now on is from behind that.
void noteStart(int channel);
// For the samples that a channel sends at the maximum rate, in place of data points.
void noteSamples(int board);
// The board is being set up, and may have been reset.
void noteSetUp(int board);

} // namespace engine::link
