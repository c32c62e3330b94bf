/*
 * Carries what the ends of a step have sampled between the active list and the stored record of
 * the running step. keepEndHistories writes samples and peaks by position in ActiveEnd, and
 * takeUpEndHistories reads them back by the same position, so the list must be loaded alike both
 * times. The flag hasStood stops the writing from forgetEndHistories until beginEndHistoriesAnew.
 */
#include "engine/base/stores/runningsteps.h"
#include "engine/exec/supervision/ends.h"
#include "engine/link/readings/conversions.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/compiler/steptext.h"
#include "platform/texts/numbers.h"

namespace engine::exec {
namespace {

using records::EndHistory;

bool comparesWithFirst(const TActiveEnd &end)
{
    return link::isOneOf(end.EndOperator, start::Operator::Plus, start::Operator::Minus);
}

EndHistory historyOf(const TActiveEnd &end)
{
    return {.lastSampleTime = end.lastSampleTime,
            .X = {end.X[0], end.X[1]},
            .MaxVal = end.MaxVal,
            .isKnown = true,
            .DiffStep = quint8(end.DiffStep)};
}

void takeUp(TActiveEnd &end, const EndHistory &history, qint64 now)
{
    // Has to be set before windowHasPassed is asked below, which measures from this time.
    end.lastSampleTime = history.lastSampleTime;
    end.X = {history.X[0], history.X[1]};
    end.MaxVal = history.MaxVal;
    // A difference over more than its window would pass for a faster change.
    end.DiffStep = comparesWithFirst(end) || !windowHasPassed(end, now) ? history.DiffStep : 0;
}

bool isFirstKnown(const records::RunningStep::Visit &visit, std::size_t end)
{
    // The shift binds tighter than the mask, so end 3 tests bit 8.
    return visit.areFirstKnown & 1u << end;
}

// Counts as valueEndsStep does, whose samples these times are compared with.
qint64 timeOf(const Pass &pass)
{
    const double seconds = link::ChannelTestTime(pass.channel, pass.status);
    return platform::roundTo(seconds * start::timeUnitsPerSecond).value_or(0);
}

} // namespace

void takeUpEndHistories(Pass &pass)
{
    const qint64 now = timeOf(pass);
    const records::RunningStep &known = base::runningStep(pass.channel);
    for (std::size_t i = 0; i < pass.data.ActiveEnd.size(); ++i) {
        TActiveEnd &end = pass.data.ActiveEnd[i];
        if (known.run.ends[i].isKnown)
            takeUp(end, known.run.ends[i], now);
        if (isFirstKnown(known.visit, i))
            end.firstInStep = known.visit.firstValues[i];
    }
}

void forgetEndHistories(int channel)
{
    // Only the first call of a standstill clears the run. The first values belong to the visit and
    // outlast it.
    if (!std::exchange(procData(channel).hasStood, true))
        base::runningStep(channel).run = {}; // the program may end right behind the resume
}

void beginEndHistoriesAnew(Pass &pass)
{
    pass.data.hasStood = false;
    pass.data.settlingSince = pass.status.test_time;
    // Loading empties and refills ActiveEnd, so histories can be taken up only afterwards.
    loadEndConditions(pass);
    takeUpEndHistories(pass);
}

void forgetOldSamples(Pass &pass)
{
    const qint64 now = timeOf(pass);
    for (TActiveEnd &end : pass.data.ActiveEnd) {
        // A first value holds for the whole step and has no window that could run out.
        if (!comparesWithFirst(end) && windowHasPassed(end, now))
            end.DiffStep = 0;
    }
}

void keepEndHistories(const Pass &pass)
{
    records::RunningStep &known = recordOfLook(pass);
    if (pass.data.hasStood)
        return;
    for (std::size_t i = 0; i < pass.data.ActiveEnd.size(); ++i) {
        const TActiveEnd &end = pass.data.ActiveEnd[i];
        if (start::needsHistory(end.EndOperator) || comparesWithFirst(end))
            known.run.ends[i] = historyOf(end);
        // A current comes back slowly behind a resume, and would pass for a change.
        if (comparesWithFirst(end) && end.DiffStep > 0 && !end.goesByCurrent) {
            known.visit.firstValues[i] = end.X[0];
            // One bit for each end, in 16 bits.
            known.visit.areFirstKnown |= quint16(1u << i);
        }
    }
}

} // namespace engine::exec
