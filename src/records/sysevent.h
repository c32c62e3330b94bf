#pragma once

#include "records/fields.h"

// SysEvent.log: the 32-bit index of the slot written last, then a ring of records.
namespace records {

inline constexpr int sysEventSlots = 100'000;
inline constexpr u16 noBoardOrChannel = 0xFFFF;
inline constexpr int procedureEvents = 5; // the type of step notes, which always have a text

// Of type 0: why all tests stand, or those of a chamber, and that nothing would stop them. Whoever is told of
// events is always told of these, in the sentences of events/sentences.cpp.
enum StandstillEvent : i32 {
    PowerAwayTooLong = 76,
    ShellStalled = 78,
    InterlockOpen,
    SmokeDetected,
    ChamberFaulty,
    AlarmBoardLost,
};

// Of a code of type 0. A new event that is missing here stops the build.
constexpr bool isStandstill(i32 code)
{
#pragma GCC diagnostic push
#pragma GCC diagnostic error "-Wswitch"
    switch (StandstillEvent(code)) {
    case PowerAwayTooLong:
    case ShellStalled:
    case InterlockOpen:
    case SmokeDetected:
    case ChamberFaulty:
    case AlarmBoardLost:
        return true;
    }
#pragma GCC diagnostic pop
    return false;
}

// Broadcast after each record, with type × sysEventSlots + slot and the event's code.
inline constexpr char sysEventsMessage[] = "TrevikSysEventsMessage";

#pragma pack(push, 1)

struct TSysEventInfo {
    Text8<20> UserID;
    DateTime Dates[2];
    i32 Params[3];
    u16 Brd; // both from 0
    u16 Chan;
};

struct TSysEventStruct {
    DateTime TimeStamp;
    TSysEventInfo Info;
    i32 SysEventType;
    i32 SysEventID;
};

#pragma pack(pop)

static_assert(sizeof(TSysEventStruct) == 68 && offsetof(TSysEventStruct, Info.Params) == 44);
static_assert(offsetof(TSysEventStruct, Info.Brd) == 56 && offsetof(TSysEventStruct, SysEventType) == 60);

inline constexpr i64 sysEventSize = sizeof(TSysEventStruct);

constexpr i64 sysEventOffset(int slot)
{
    return i64(sizeof(i32)) + slot * sysEventSize;
}

// Broadcast instead while the log can't be written, with this number and the event's code.
inline constexpr char unloggedEventsMessage[] = "TrevikUnloggedEventsMessage";

constexpr i64 typeAndPlace(const TSysEventStruct &record)
{
    return i64(record.SysEventType) << 32 | i64(record.Info.Brd) << 16 | record.Info.Chan;
}

constexpr TSysEventStruct unloggedEvent(i64 typeAndPlace, i64 code, DateTime time)
{
    TSysEventStruct record{
        .TimeStamp = time, .SysEventType = i32(typeAndPlace >> 32), .SysEventID = i32(code)};
    record.Info.Brd = u16(typeAndPlace >> 16);
    record.Info.Chan = u16(typeAndPlace);
    return record;
}

} // namespace records
