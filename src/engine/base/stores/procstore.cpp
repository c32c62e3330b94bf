/*
 * Holds compiled steps and end conditions in nested lists, by channel, step and condition, and
 * beside them each channel's procedure rows. The functions that count from 1 do the work;
 * PutCompiledStep and the others that count from 0 add 1 to their indexes and convert records with
 * widened and narrowed. Puts reach their place through grownTo, which lengthens lists as needed,
 * while lookups use findStep, which changes nothing. SizeProcRowLists must run before procRows,
 * which does not grow its list.
 */
#include "engine/base/stores/procstore.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "records/layouts.h"
#include "records/procedures/compiled.h"
#include "records/procedures/stepparam.h"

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
    // A count of 0 empties the list and 65535 is the highest allowed; 65536 throws before the list
    // is touched.
    if (count < 0 || count > limit)
        throwBadIndex(count, limit);
    list.resize(std::size_t(count));
}

// The number counts from 1: in a list of 3, number 5 resizes to 5, leaves item 4 at its defaults
// and returns the item at index 4. It does not shrink a list. Growing may move the items, so keep
// no reference to one across another put.
auto &grownTo(auto &list, int number)
{
    if (number > list.count())
        resize(list, number);
    return list[number - 1];
}

TTestStep &stepGrownTo(int channel, int step)
{
    return grownTo(grownTo(state->ChanProc, channel).TestStep, step);
}

// Null while the unit is not loaded, and for a channel or step outside the lists. The pointer
// leads into the store itself, so use it before anything resizes or clears the lists.
const TTestStep *findStep(int channel, int step)
{
    if (!state.isLoaded() || !state->ChanProc.has(channel - 1))
        return nullptr;
    const auto &steps = state->ChanProc[channel - 1].TestStep;
    return steps.has(step - 1) ? &steps[step - 1] : nullptr;
}

} // namespace

Unit &procStoreUnit()
{
    return state;
}

void SetChannelCount(int count)
{
    // A smaller count drops the procedures of the channels beyond it.
    resize(state->ChanProc, count);
}

int SetStepCount(int channel, int count)
{
    // Unlike a put, this does not grow the outer list: the channel must already be there. The same
    // holds for the step in SetEndCondCount.
    resize(state->ChanProc[channel - 1].TestStep, count);
    return 0;
}

int SetEndCondCount(int channel, int step, int count)
{
    resize(state->ChanProc[channel - 1].TestStep[step - 1].EndCond, count);
    return 0;
}

int ClearChanProcVB(int channel)
{
    // Adds the channel if it is missing; otherwise its steps go, along with their end conditions.
    grownTo(state->ChanProc, channel) = {};
    return 0;
}

int PutStepVB(int channel, int step, const dlAlgParamVB &compiled)
{
    stepGrownTo(channel, step).dlAlg = compiled;
    return 0;
}

int PutEndCondVB(int channel, int step, int number, const dlERParamVB &condition)
{
    // A condition may arrive before its step: the step is then created with a zeroed dlAlg, which
    // a later PutStepVB fills without touching the conditions.
    grownTo(stepGrownTo(channel, step).EndCond, number) = condition;
    return 1;
}

extern "C" qint32 GetStep(qint16 channel, qint16 step, dlAlgParamVB *to)
{
    // The one case in which nothing is written; otherwise a missing step overwrites the
    // destination with zeros.
    if (!to)
        return notFound;
    const TTestStep *stored = findStep(channel, step);
    *to = stored ? stored->dlAlg : dlAlgParamVB{};
    return stored ? found : notFound;
}

int GetEndCondVB(int channel, int step, int number, dlERParamVB &to)
{
    const TTestStep *stored = findStep(channel, step);
    const bool exists = stored && stored->EndCond.has(number - 1);
    to = exists ? stored->EndCond[number - 1] : dlERParamVB{};
    return exists ? found : notFound;
}

int GetEndCondCountVB(int channel, int step)
{
    const TTestStep *stored = findStep(channel, step);
    return stored ? stored->EndCond.count() : -1;
}

void ClearChanProc(int channel)
{
    ClearChanProcVB(channel + 1);
}

int PutCompiledStep(int channel, int step, const dlAlgParam &compiled)
{
    return PutStepVB(channel + 1, step + 1, widened(compiled));
}

int GetCompiledStep(int channel, int step, dlAlgParam &to) noexcept
{
    // Cleared ahead of the guarded part, so the destination holds zeros even when the lookup is
    // cut short and notFound comes back.
    to = {};
    return guarded(lookupPlace, notFound, [&] {
        const TTestStep *stored = findStep(channel + 1, step + 1);
        if (stored)
            to = narrowed(stored->dlAlg);
        return stored ? found : notFound;
    });
}

int PutCompiledEndCond(int channel, int step, int number, const dlERParam &condition)
{
    return PutEndCondVB(channel + 1, step + 1, number + 1, widened(condition));
}

int GetCompiledEndCond(int channel, int step, int number, dlERParam &to)
{
    dlERParamVB stored;
    const int result = GetEndCondVB(channel + 1, step + 1, number + 1, stored);
    // A missing condition has left zeros in the wide record, so narrowing needs no separate case.
    to = narrowed(stored);
    return result;
}

int GetEndCondCount(int channel, int step)
{
    return GetEndCondCountVB(channel + 1, step + 1);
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
