/*
 * Keeps the limits that were set for steps while a test runs, and decides which of them survive a
 * new procedure. keepSetPoints notes them in the channel's running step, enterSetPoints writes
 * them over the limits of a procedure that was read from the file, and keptSetPoints sorts out
 * what no longer holds. Each entry belongs to a step and a subroutine level, and only those of the
 * present SubLvl are applied. To find edited steps, the procedures of two sections of the data
 * file are compared as they were compiled, without the kept limits.
 */
#include "engine/start/files/setpoints.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/start/events.h"
#include "engine/start/request/startflags.h"
#include "platform/bytes.h"
#include "records/procedures/compiled.h"

namespace engine::start {
namespace {

using records::dlAlgParam;
using records::StepSetPoints;

// The limits are copied as one run of bytes from ILim up to EndPtr.
constexpr qsizetype limitsOffset = offsetof(dlAlgParam, ILim);
// If a field were added to one of the two layouts, the copy would spill into EndPtr or miss a
// limit; this stops the build instead.
static_assert(limitsOffset + sizeof(StepSetPoints::limits) == offsetof(dlAlgParam, EndPtr));

int levelOf(int channel)
{
    return base::shared().positions[channel].SubLvl;
}

auto &setPointsOf(int channel)
{
    // A reference into the running step: changes made through it last in memory, but must be
    // stored separately.
    return base::runningStep(channel).procedure.setPoints;
}

// Codes of another range or direction would mean another current.
auto compiledLimits(const StoredProcedure &procedure, int step)
{
    // `step` counts from 0 and is looked up behind the prefix.
    const auto compiled = platform::valueAt<dlAlgParam>(procedure.steps(), step * sizeof(dlAlgParam));
    const bool isAutomatic = compiled.SType & records::autoRangeBit;
    const auto firstEnd = platform::valueAt<records::dlERParam>(procedure.endArea, compiled.EndPtr);
    // The unary plus passes plain values rather than references to the record's fields. With
    // automatic range the range of the first end condition doesn't matter, so 0 stands for it and
    // can't cause a difference.
    return std::tuple(compiled.SType & (records::modeCodeMask | records::autoRangeBit), +compiled.ILim,
                      +compiled.VLim, +compiled.PLim, +compiled.RLim,
                      isAutomatic ? 0 : records::currentRangeOf(firstEnd.Range));
}

// A jump may lead out of subroutines.
Result<FileSection> sectionOfLevel(const DataFile &file, int level, records::FilePointer place)
{
    Result<FileSection> section = file.sectionAt(place);
    // Goes back through the sections until one is no deeper than `level`: from level 2 by way of 1
    // to 0 if the channel is now at 0. A pointer that doesn't lead backwards ends the search, so
    // it can't go round in circles, and the last section seen is returned.
    while (section && section->header.SubLvl > level && section->header.LastHdr < section->place)
        section = file.sectionAt(section->header.LastHdr);
    return section;
}

// Before and after a change, as they were compiled.
Result<std::pair<StoredProcedure, StoredProcedure>> changedProcedure(int channel,
                                                                     records::FilePointer headerBefore)
{
    return DataFile::ofChannel(channel).and_then([&](const DataFile &file) {
        const auto procedureIn = [&](const FileSection &section) {
            return readSectionProcedure(file, section);
        };
        // The earlier procedure is read first, then that of the current section. If either fails,
        // the whole result is the error.
        return sectionOfLevel(file, levelOf(channel), headerBefore)
            .and_then(procedureIn)
            .and_then([&](const StoredProcedure &before) {
                return file.currentSection().and_then(procedureIn).map([&](const StoredProcedure &now) {
                    return std::pair(before, now);
                });
            });
    });
}

void dropChangedSteps(int channel, records::FilePointer headerBefore, auto &setPoints)
{
    const auto isOfLevel = [&](const StepSetPoints &each) {
        return each.step != 0 && each.SubLvl == levelOf(channel);
    };
    // Saves reading the data file when no entry could be affected.
    if (std::ranges::none_of(setPoints, isOfLevel))
        return;
    const auto procedures = changedProcedure(channel, headerBefore);
    // Without both procedures no step can be shown to be unchanged, so all entries of this level
    // are dropped below, and the test goes on with the limits in the file.
    if (!procedures)
        qCWarning(lcStart).noquote() << procedures.error();
    for (StepSetPoints &each : setPoints) {
        if (isOfLevel(each)
            && !(procedures
                 && compiledLimits(procedures->first, each.step - 1)
                        == compiledLimits(procedures->second, each.step - 1)))
            each = {};
    }
}

// A return goes on with those of its level. The last place is shared, and others may have counted there.
void dropCountedLoops(int level, bool returns, auto &countedLoops)
{
    // With 4 places, a return to level 1 clears 2 and 3, while any other move at level 1 clears 1
    // to 3. From level 3 on the last place is cleared even on a return.
    const int last = int(countedLoops.size()) - 1;
    const int first = returns && level < last ? level + 1 : std::min(level, last);
    std::fill(countedLoops.begin() + first, countedLoops.end(), std::array<records::u8, 4>{});
}

} // namespace

bool keepSetPoints(int channel, int step, const dlAlgParam &limits)
{
    auto &kept = setPointsOf(channel);
    const auto isOfStep = [&](const StepSetPoints &each) {
        // Stored as step + 1, so that 0 can mark a free place.
        return each.step == step + 1 && each.SubLvl == levelOf(channel);
    };
    // An entry for the same step and level is overwritten; only otherwise is the first free place
    // taken. A step therefore has no second entry that could contradict the first.
    auto place = std::ranges::find_if(kept, isOfStep);
    if (place == kept.end())
        place = std::ranges::find(kept, 0, &StepSetPoints::step);
    // Left before anything is changed, so neither the entry list nor the compiled step is touched.
    if (place == kept.end())
        return false;
    place->step = records::u8(step + 1);
    place->SubLvl = records::u8(levelOf(channel));
    // Only the limits are kept, while PutCompiledStep below gets the whole record. Both are
    // updated, so that the step in use and the one loaded later agree.
    std::ranges::copy(platform::bytesOf(limits).sliced(limitsOffset, sizeof place->limits),
                      place->limits.begin());
    base::storeRunningStep(channel);
    base::PutCompiledStep(channel, step, limits);
    return true;
}

bool hasKeptSetPoints(int channel, int step)
{
    // Entries of callers at a lower level don't count, even with the same step number.
    return std::ranges::any_of(setPointsOf(channel), [&](const StepSetPoints &each) {
        return each.step == step + 1 && each.SubLvl == levelOf(channel);
    });
}

void enterSetPoints(int channel, StoredProcedure &procedure)
{
    for (const StepSetPoints &each : setPointsOf(channel)) {
        // Step 1 is the first slot behind the prefix, hence the 1 taken off. Exactly as many bytes
        // are replaced as are put in, so the table keeps its size and later steps their places.
        if (each.step != 0 && each.SubLvl == levelOf(channel))
            procedure.stepTable.replace((stepTablePrefix + each.step - 1) * sizeof(dlAlgParam) + limitsOffset,
                                        sizeof each.limits, platform::bytesOf(each.limits));
    }
}

records::RunningStep::Procedure keptSetPoints(int channel, SubroutineMove move,
                                              records::FilePointer headerBefore)
{
    // An archived test may go on in a subroutine, on a channel that had another one.
    const StartFlag flag = startFlagOf(base::shared().positions[channel]);
    if (flag == StartFlag::Advanced)
        return {};
    // Works on copies and leaves the running step as it is; the caller gets the result to put in
    // place.
    records::RunningStep::Procedure kept{.setPoints = setPointsOf(channel),
                                         .countedLoops = base::runningStep(channel).procedure.countedLoops};
    const int present = levelOf(channel);
    // A subroutine that is entered begins afresh, even on a restart, so its own level doesn't go
    // on.
    const bool goesOn = flag == StartFlag::Restart && move != SubroutineMove::Entry;
    for (StepSetPoints &each : kept.setPoints) {
        // On entry to level 1 the entries of level 0 stay for the return, and those of 1 and
        // deeper go. On a return to level 0 those of 0 stay too.
        if (each.SubLvl > present || (each.SubLvl == present && !goesOn))
            each = {};
    }
    dropCountedLoops(present, goesOn && move == SubroutineMove::Return, kept.countedLoops);
    // Only here may the steps of the same level have been edited; after a return they aren't
    // compared.
    if (goesOn && move == SubroutineMove::None)
        dropChangedSteps(channel, headerBefore, kept.setPoints);
    return kept;
}

} // namespace engine::start
