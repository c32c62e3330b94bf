#pragma once

#include "fralib/settings.h"
#include "platform/result.h"
#include "records/fields.h"
#include "records/numbers.h"

#include <optional>
#include <span>

// The work table of a unit: a slot for each multiplexer channel, and the queue over them.
namespace fralib {

enum class SlotState : records::u8 {
    Free = 0,
    Selected = 1, // by the station, for the next StartTest
    Queued = 2,
    Held = 3,
    Complete = 4,
    Problem = 5,
    Running = 8,
};

#pragma pack(push, 1)
struct TFRAWork {
    records::i32 QueuePos; // 1 is next, 0 not queued
    records::DateTime RequestTime;
    SlotState Stat;
    records::Text8<25> ProcName, TestName;
    records::Text8<256> Comment;
    records::DateTime FRAEndTime;
    records::i32 Problem, OldProblem;
    records::u8 InFCal;
    std::array<records::u8, 50> Spare;
};
#pragma pack(pop)
static_assert(sizeof(TFRAWork) == 386 && offsetof(TFRAWork, FRAEndTime) == 319);

using WorkTable = std::vector<TFRAWork>;

// The low byte of each character, cut to the field or padded with blanks.
void setText(std::span<char> field, QStringView text);
QString textOf(std::span<const char> field); // trimmed
TFRAWork freeSlot();

// By the times of the requests.
void numberQueue(WorkTable &table);
std::optional<int> queuedAt(const WorkTable &table, int position);
// Held and running slots.
void queueAgain(WorkTable &table);
records::DateTime UniqueRequestTime(const WorkTable &table, int Slot, records::DateTime now);

Result<void> saveWorkFile(const TSystemSettings &settings, int FRANum, const WorkTable &table);
// What was running is queued again. Slots that the file lacks are free.
Result<WorkTable> loadWorkFile(const TSystemSettings &settings, int FRANum);

} // namespace fralib
