#pragma once

#include "engine/api/base.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/recording/datarecords.h"
#include "engine/base/unit.h"
#include "platform/time/datetime.h"
#include "platform/time/moment.h"

// Appends data points to the files of running tests; it never creates a file or touches a header.
// An outage is reported as one system event for all channels; if it lasts, a further one a minute names those
// that it has reached since. Points that a file does not take are held in memory, 64 MB in all, until it
// does.
namespace engine::base {

// The modes of the export FlushCloseDataFile. Close a channel's file before you open, move or replace it.
inline constexpr qint16 flushDataFile = 1;
inline constexpr qint16 closeDataFile = 2;

// One point or a batch; the extension belongs to the first. With `ReplaceLast` they take the place of the
// file's last data point. Returns the file's size before the write, 0 without a file.
qint64 WriteDataRecord(int channel, std::span<const records::dtType> points,
                       const DataExtension &extension = {}, bool ReplaceLast = false) noexcept;

qint64 WriteStatusDataRecord(int channel, const records::VBchInfoType &status,
                             platform::DateTime time = platform::now(), const DataExtension &extension = {},
                             bool ReplaceLast = false) noexcept;

// To be called before a header goes into the channel's file, and before the file is cut or moved: the points
// that are held for it belong there first. Fails while the disk doesn't take them.
Result<void> writeHeldPoints(int channel);

bool holdsDataPoints(int channel);

// Cheap enough for every tick: a file that was found counts until it is closed or a point misses it.
bool hasActiveDataFile(int channel);

// Closes the writer's handle and opens the channel's data file for reading; nothing when it has none.
Result<std::optional<platform::File>> openActiveDataFile(int channel);

// For a look at its header: leaves the writer's handle open, and what waits to be written where it is.
Result<std::optional<platform::File>> lookIntoActiveDataFile(int channel);

// Only system type 0 holds a file open between writes. The stamps are counts of platform::counter().
struct TDataFileSlot {
    static constexpr qint64 never = std::numeric_limits<qint64>::min();

    std::shared_ptr<platform::File> Handle; // shared with a disk sync under way
    qint64 LastWriteStamp = never;
    qint64 LastFlushStamp = never;
    QString FilePath;
};

Unit &dataFilesUnit();
void InitDataFileSlots();
void mendInterruptedWrites(); // in the files that a crash left in mid-write; needs the positions
const TDataFileSlot &dataFileSlot(int channel);

// What the export ManageDataFiles does when the counter reads `now`.
void manageDataFilesAt(qint64 now);

} // namespace engine::base
