/*
 * Writes the step to the board with a current limit of 0 while its function still waits for CAN
 * set points. mustHoldCurrent decides, holdCurrent sends, and data.isHeld remembers a successful
 * send, from which getsNoCurrent answers. Only a copy of data.dlAlg is altered, so the loaded
 * limits stay ready for the first real set points.
 */
#include "engine/exec/supervision/limits/heldcurrent.h"

#include "engine/base/stores/procstore.h"
#include "engine/exec/supervision/cansignals.h"
#include "engine/exec/supervision/limits/limitwords.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/compiler/kinds.h"

namespace engine::exec {
namespace {

using records::dlAlgParam;
using records::dlERParam;

// The number counts from 0. A pulse sets only itself.
std::optional<int> otherStepSetBy(const THandleProcData &data)
{
    // The formula counts steps from 1: step 4 gives 3 here, and 0 gives -1, which means no other
    // step.
    const int step = data.StepFormula.setStep() - 1;
    const bool isOther = step >= 0 && step != data.Step && !start::isPulse(data.ActiveStep.StepType);
    return isOther ? std::optional(step) : std::nullopt;
}

// A step's reports follow the record that closes the list of its ends. The board takes the range from the
// first record that it finds.
void leaveOutEnds(const Pass &pass, dlAlgParam &step)
{
    const int count = base::GetEndCondCount(pass.channel, pass.data.Step);
    dlERParam first{}, end{};
    base::GetCompiledEndCond(pass.channel, pass.data.Step, 0, first);
    for (int number = 0; number < count; ++number) {
        base::GetCompiledEndCond(pass.channel, pass.data.Step, number, end);
        if (end.SType != 0)
            continue;
        // Moves EndPtr past the ends to the closing record: if that is number 2, by two records.
        // With a fixed range this is done only if the closing record has the same range as the
        // first, as the board would otherwise switch.
        if (end.Range == first.Range && !(step.SType & records::autoRangeBit))
            step.EndPtr = quint16(step.EndPtr + number * int(sizeof end));
        return;
    }
}

bool sendWithoutCurrent(const Pass &pass)
{
    const THandleProcData &data = pass.data;
    if (start::isPulse(data.ActiveStep.StepType))
        return link::SetActivePulse(pass.channel, data.Step, pulseLevelsOf(data.dlAlg), 0, 0);
    dlAlgParam step = data.dlAlg;
    step.ILim = 0;
    // The other step's entry is overwritten, and its two current words become 0. The first write
    // that fails ends the chain, so isHeld stays false.
    if (const std::optional<int> other = otherStepSetBy(data))
        return writeEntry(pass.channel, start::firstStepAddress, *other, step)
               && writeEntry(pass.channel, rawCurrentTable, *other, quint16())
               && writeEntry(pass.channel, calibratedCurrentTable, *other, quint16());
    leaveOutEnds(pass, step);
    return writeEntry(pass.channel, start::firstStepAddress, data.Step, step);
}

} // namespace

bool mustHoldCurrent(const Pass &pass)
{
    const THandleProcData &data = pass.data;
    // LastdlAlg is filled once limits have been sent in this step, and from then on nothing is
    // held.
    return !data.StepFormula.isEmpty() && !data.LastdlAlg && !data.isHeld && !data.keepsSetPoints
           && awaitsCanSetPoint(pass.channel);
}

bool getsNoCurrent(const THandleProcData &data)
{
    return data.isHeld && !otherStepSetBy(data);
}

void holdCurrent(Pass &pass)
{
    if (pass.data.isHeld || pass.data.keepsSetPoints)
        return;
    // Set before sending, so that a failed attempt ends the turn too.
    pass.EndFired = true;
    pass.data.isHeld = sendWithoutCurrent(pass);
}

} // namespace engine::exec
