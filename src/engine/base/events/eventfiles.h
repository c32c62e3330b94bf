#pragma once

#include "platform/result.h"
#include "records/forward.h"

// The files of the system event log. None stays open: other programs read, move and delete them.
namespace engine::base {

// Returns the slot of SysEvent.log that the record went to.
Result<int> appendToEventLog(const records::TSysEventStruct &record);
Result<void> appendFreeText(const records::TSysEventStruct &record, const QString &freeText);
Result<void> appendToTextLog(const records::TSysEventStruct &record, const QString &freeText);

// The present readings of the event's channel, if it has one, for the notification service. Those of the last
// 5,000 events are kept.
Result<void> WriteSysEventDetailFile(int slot, const records::TSysEventStruct &record);
Result<void> emptyDetailFolder();

} // namespace engine::base
