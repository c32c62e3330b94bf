#include "engine/base/stores/procstore.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "records/layouts.h"

namespace engine::base {
namespace {

using namespace records;

constexpr int lookupPlace = 330;
constexpr int found = 0;
constexpr int notFound = 1;

struct TTestStep {
    dlAlgParamVB dlAlg{};
    Array<dlERParamVB> EndCond;
};

struct TChanProc {
    Array<TTestStep> TestStep;
};

struct ProcStore {
    Array<TChanProc> ChanProc;
    Array<ProcRows> rows;
};

constinit UnitOf<ProcStore> state;

// The counts have 16 bits.
void resize(auto &list, int count)
{
    constexpr int limit = std::numeric_limits<u16>::max();
    if (count < 0 || count > limit)
        throwBadIndex(count, limit);
    list.resize(std::size_t(count));
}

auto &grownTo(auto &list, int index)
{
    if (index >= list.count())
        resize(list, index + 1);
    return list[index];
}

TTestStep &stepGrownTo(int channel, int step)
{
    return grownTo(grownTo(state->ChanProc, channel).TestStep, step);
}

const TTestStep *findStep(int channel, int step)
{
    if (!state.isLoaded() || !state->ChanProc.has(channel))
        return nullptr;
    const auto &steps = state->ChanProc[channel].TestStep;
    return steps.has(step) ? &steps[step] : nullptr;
}

} // namespace

Unit &procStoreUnit()
{
    return state;
}

void SetChannelCount(int count)
{
    resize(state->ChanProc, count);
}

void ClearChanProc(int channel)
{
    grownTo(state->ChanProc, channel) = {};
}

void PutCompiledStep(int channel, int step, const dlAlgParam &compiled)
{
    stepGrownTo(channel, step).dlAlg = widened(compiled);
}

void PutCompiledEndCond(int channel, int step, int number, const dlERParam &condition)
{
    grownTo(stepGrownTo(channel, step).EndCond, number) = widened(condition);
}

int GetCompiledStep(int channel, int step, dlAlgParam &to) noexcept
{
    to = {};
    return guarded(lookupPlace, notFound, [&] {
        const TTestStep *stored = findStep(channel, step);
        if (stored)
            to = narrowed(stored->dlAlg);
        return stored ? found : notFound;
    });
}

int GetCompiledEndCond(int channel, int step, int number, dlERParam &to)
{
    const TTestStep *stored = findStep(channel, step);
    const bool exists = stored && stored->EndCond.has(number);
    to = exists ? narrowed(stored->EndCond[number]) : dlERParam{};
    return exists ? found : notFound;
}

int GetEndCondCount(int channel, int step)
{
    const TTestStep *stored = findStep(channel, step);
    return stored ? stored->EndCond.count() : -1;
}

extern "C" qint32 GetStep(qint16 channel, qint16 step, dlAlgParamVB *to)
{
    if (!to)
        return notFound;
    const TTestStep *stored = findStep(channel - 1, step - 1);
    *to = stored ? stored->dlAlg : dlAlgParamVB{};
    return stored ? found : notFound;
}

void SizeProcRowLists()
{
    resize(state->rows, channelCount());
}

ProcRows &procRows(int channel)
{
    return state->rows[channel];
}

} // namespace engine::base
