/*
 * Keeps a RunningStep record for each channel and writes to RunningStep.dat what differs from the
 * last known content of the file. Callers change the record that runningStep returns, and a store
 * function then compares present with stored. A write that works copies present into stored, while
 * a failed one leaves the difference for the next attempt. After a failed load the old file is
 * copied aside first, and the next store covers every channel.
 */
#include "engine/base/stores/runningsteps.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/recordfiles.h"

namespace engine::base {
namespace {

using records::RunningStep;

constexpr int runningStepsPlace = 1240; // the positions'
constexpr QStringView stepsFile = u"RunningStep.dat";

struct RunningSteps {
    Array<RunningStep> present, stored;
    UnreadFiles unread;
    bool behind = false;    // the last store failed
    bool isUnknown = false; // what the file holds
};

constinit UnitOf<RunningSteps> state;

void sizeRecords()
{
    state->present.assign(std::size_t(channelCount()), {.Version = RunningStep::presentVersion});
    // Both lists start out equal, so a fresh record does not count as changed.
    state->stored = state->present;
}

RunningSteps &sized()
{
    // Another channel count rebuilds both lists and drops their content, so do not hold a
    // reference from runningStep across such a change.
    if (state->present.count() != channelCount())
        sizeRecords();
    return *state;
}

// The time at which the program last looked is news only along with something else, such as another visit. A
// time that has gone back is another test's, and 0 tells of no look.
bool hasChanged(int channel)
{
    // Fields from procedure on are compared byte by byte. Those before it count only if visitOf
    // lists them, so a new field there must be added to it.
    constexpr std::size_t head = offsetof(RunningStep, procedure);
    const RunningStep &present = state->present[channel], &stored = state->stored[channel];
    const auto visitOf = [](const RunningStep &record) {
        // The difference of the two times is when the step began. Going from 100 and 20 to 105 and
        // 25 leaves it at 80, the same visit; 105 and 3 give 102, a new one.
        return std::tuple(record.Step, record.hasYetToBegin, record.givenStep, record.forcedTo,
                          record.forcedCode, record.test_time > 0, record.test_time - record.step_time);
    };
    return visitOf(present) != visitOf(stored) || present.test_time < stored.test_time
           || platform::bytesOf(present).sliced(head) != platform::bytesOf(stored).sliced(head);
}

Result<void> storeChanged(RecordRange range)
{
    // Runs for each record of the range. Unchanged ones between changed ones are left as they are,
    // unless the file's content is unknown; then each is replaced.
    const auto update = [](int channel, RunningStep &record) {
        if (state->isUnknown || hasChanged(channel))
            record = state->present[channel];
    };
    // If the copy fails, nothing is written and the unread file keeps its content.
    return state->unread.copy()
        .and_then([&] { return updateRecords<RunningStep>(stepsFile, range, update); })
        .map([&] {
            for (int channel = range.first; channel < range.first + range.count; ++channel) {
                if (hasChanged(channel))
                    state->stored[channel] = state->present[channel];
            }
            state->isUnknown = false;
        });
}

// An outage is reported once. What it has kept from the disk has still changed when it ends.
Result<void> store(RecordRange range)
{
    const Result<void> stored = storeChanged(state->isUnknown ? RecordRange{0, channelCount()} : range);
    // The exchange notes the new outcome and yields the previous one. Failure, failure, success,
    // failure returns an error, nothing, nothing, and an error again.
    return std::exchange(state->behind, !stored) ? Result<void>() : stored;
}

} // namespace

Unit &runningStepsUnit()
{
    return state;
}

RunningStep &runningStep(int channel)
{
    return sized().present[channel];
}

void LoadRunningSteps()
{
    guarded(runningStepsPlace, [] {
        sizeRecords();
        const auto take = [](int channel, const RunningStep &record) {
            // A record of another version is noted as the file's content, but present keeps its
            // default, so its fields are not taken for the current layout.
            state->stored[channel] = record;
            if (record.Version == RunningStep::presentVersion)
                state->present[channel] = record;
        };
        const Result<void> loaded = readRecords<RunningStep>(stepsFile, channelCount(), take);
        state->unread = loaded ? UnreadFiles() : UnreadFiles({stepsFile});
        state->isUnknown = !loaded;
        return loaded;
    });
}

void storeRunningStep(int channel)
{
    guarded(runningStepsPlace, [&] {
        // A channel outside the list is passed over without an error.
        return sized().present.has(channel) && hasChanged(channel) ? store({channel, 1}) : Result<void>();
    });
}

void storeChangedRunningSteps()
{
    guarded(runningStepsPlace, [] {
        int first = 0, end = sized().present.count();
        // Narrows the range to the first and last changed channel: with changes in 2 and 5 it
        // becomes {2, 4}, one write for channels 2 to 5.
        while (first < end && !hasChanged(first))
            ++first;
        while (end > first && !hasChanged(end - 1))
            --end;
        return first < end ? store({first, end - first}) : Result<void>();
    });
}

void clearRunningStep(int channel, const RunningStep::Procedure &kept)
{
    RunningStep &step = runningStep(channel);
    // The new record is complete before it is assigned, so limitSignals and assigned are still
    // read from the old one. Fields not named here return to their defaults.
    step = {.Version = RunningStep::presentVersion,
            .hasYetToBegin = true,
            .procedure = kept,
            .limitSignals = step.limitSignals,
            .assigned = step.assigned};
    storeRunningStep(channel);
}

} // namespace engine::base
