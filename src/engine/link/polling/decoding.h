#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

#include <QtGlobal>

#include <optional>

// What the last reply of a channel board means for its channels.
namespace engine::link {

Unit &decodingUnit();

// Counted over one call of PollTester.
struct ReplyCounts {
    int statusReplies = 0;
    int dataPoints = 0;
};

// The readings of a channel arrive in three ways. A status says what the channel looks like now: it is
// stored, and the running step goes by it. While the board's replies are `beingFollowed` nothing else is sent
// to it.
void actOnStatus(int board, bool beingFollowed);
// When the channel's last status arrived, by base::PerfCounterUs(). A board tells of its channels in turn,
// after the data points of all of them.
qint64 timeOfLastStatusUs(int channel);

// A data point also goes to the channel's data file. Returns the channel, if the reply names one.
std::optional<int> actOnDataPoint(int board, const ReplyCounts &counts);

// Samples at the maximum rate go only to the data file.
void recordHighSpeedBlock(int board);

// A block that was made here or read from a file becomes the channel's status. What its inputs measure, and
// those of its board, stays as it was told last.
void enterStatus(int channel, const records::chInfoType &block);

void noteBoardInformation(int board);

// To be called when records were written to the channel's data file.
void stopIfFileIsTooLarge(int channel, qint64 fileSize);

} // namespace engine::link
