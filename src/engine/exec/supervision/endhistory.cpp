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
    end.lastSampleTime = history.lastSampleTime;
    end.X = {history.X[0], history.X[1]};
    end.MaxVal = history.MaxVal;
    // A difference over more than its window would pass for a faster change.
    end.DiffStep = comparesWithFirst(end) || !windowHasPassed(end, now) ? history.DiffStep : 0;
}

} // namespace

void takeUpEndHistories(Pass &pass)
{
    const double seconds = link::ChannelTestTime(pass.channel, pass.status);
    const qint64 now = platform::roundTo(seconds * start::timeUnitsPerSecond).value_or(0);
    const auto &histories = base::runningStep(pass.channel).run.ends;
    for (std::size_t i = 0; i < pass.data.ActiveEnd.size(); ++i) {
        if (histories[i].isKnown)
            takeUp(pass.data.ActiveEnd[i], histories[i], now);
    }
}

void keepEndHistories(const Pass &pass)
{
    records::RunningStep &known = recordOfLook(pass);
    for (std::size_t i = 0; i < pass.data.ActiveEnd.size(); ++i) {
        const TActiveEnd &end = pass.data.ActiveEnd[i];
        if (start::needsHistory(end.EndOperator) || comparesWithFirst(end))
            known.run.ends[i] = historyOf(end);
    }
}

} // namespace engine::exec
