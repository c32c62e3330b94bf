/*
 * Appends the last status heard from a board to the channel's data file, as a record of its own,
 * when its test time lies beyond the file's last record. A file that can't be opened or read
 * passes its error on.
 */
#include "engine/start/channel/lostplace.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/start/files/datafile.h"
#include "platform/time/datetime.h"
#include "platform/time/elapsed.h"
#include "records/position.h"

namespace engine::start {
namespace {

// The test's clock has gone on since the record.
platform::DateTime momentOf(int channel, const records::chInfoType &point, const records::dtType &recorded)
{
    // If the last record is 60 s old and the point came 500 ticks of 0.1 s after it, the point is
    // 10 s old. The floor of 0 keeps it out of the future.
    const double secondsLater =
        double(point.test_time - recorded.chInfo.test_time) * link::ChannelTickSeconds(channel);
    const qint64 msAgo = std::max<qint64>(platform::msSince(recorded.dt) - qint64(secondsLater * 1000), 0);
    return platform::fromQDateTime(QDateTime::currentDateTime().addMSecs(-msAgo));
}

} // namespace

Result<void> recordLostPlace(int channel, const records::chInfoType &heard)
{
    // What a new procedure begins with counts, whatever the board said last.
    if (base::shared().positions[channel].Stat == records::ChannelState::Starting)
        return {};
    return DataFile::ofChannel(channel).and_then(&DataFile::lastRecord).map([&](const PlacedRecord &last) {
        const records::chInfoType &recorded = last.record.chInfo;
        // An equal time adds nothing either.
        if (heard.test_time <= recorded.test_time)
            return;
        records::dtType point{.dt = momentOf(channel, heard, last.record), .chInfo = heard};
        point.chInfo.RF2 = records::StopReason::BoardResetRecorded;
        // Numbered after the file's last record, not by what the board counted.
        point.chInfo.Rec_Number = recorded.Rec_Number + 1;
        point.chInfo.cycle &= link::cycleMask;
        base::WriteDataRecord(channel, {&point, 1});
    });
}

} // namespace engine::start
