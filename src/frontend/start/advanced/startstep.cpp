/*
 * Decides whether a test can begin in a given step, enters that step's range and type into the
 * start record, and compares a suspended channel's step with the one in a changed procedure. The
 * first two work on a table they are given; the comparison reads its own, one from the channel's
 * data file and one from the procedure folder.
 */
#include "frontend/start/advanced/startstep.h"

#include "frontend/start/advanced/procedurefile.h"
#include "frontend/start/rules/folders.h"
#include "frontend/startup/state/state.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/procedures/stepkind.h"
#include "records/starttest.h"
#include "records/status.h"
#include "records/vocabulary.h"

namespace frontend::start {
namespace {

using namespace records::StepKind;

// Charge and discharge depend on their value alone: one with "|EXTERN" in it is refused. For the
// others the kind decides, and the range from Do1 to Loop4 relies on the order of the constants.
bool canBeginIn(int kind, const records::StepParam &step)
{
    if (kind == ChargeFunction || kind == DischargeFunction)
        return !platform::fieldText(step.Value).contains(u"|EXTERN");
    return (kind < Do1 || kind > Loop4)
           && !platform::isOneOf(kind, AdvanceCycle, Pause, GsmDischarge, End, ExternalCharge,
                                 ExternalDischarge, PulseCharge, PulseDischarge, Scan, Subroutine, Analyzer,
                                 Impedance, SetSmb, GetSmb, BoardWaveform, Waveform, ChargeImpedance);
}

QString typeOf(const StepTable &table, int step)
{
    return table.hasStep(step) ? platform::trimmedText(table.record(step).SType) : QString();
}

} // namespace

void describeStartStep(records::TAdvancedStartData &record, const StepTable &table)
{
    constexpr records::u8 automaticRange = 0, fullRange = 4;
    record.Range = fullRange;
    // A missing step keeps the full range, and its type index stays as it was.
    if (!table.hasStep(record.Step))
        return;
    const char range = table.record(record.Step).Range;
    // The digit becomes its number, '3' giving 3; any other character means the automatic range.
    record.Range = range >= '0' && range <= '9' ? records::u8(range - '0') : automaticRange;
    record.StepTypeIndex = records::u8(std::max<int>(table.kindOf(record.Step), None));
}

Result<void> checkStepType(const StepTable &table, int step)
{
    const int kind = table.kindOf(step);
    // Unknown must be tested first: it also stands for a missing step, for which record() could
    // throw.
    if (kind == Unknown || canBeginIn(kind, table.record(step)))
        return {};
    if (kind == Analyzer)
        return failure("You can not start into an FRA step");
    return failure("You can not start into a " + platform::trim(records::stepTypeNames.at(kind)) + " step");
}

QString changeOfStepType(int channel, const QString &procedure)
{
    if (state().positions[channel].Flags & records::waveformRunsFlag)
        return {};
    // The status counts steps from 0 and the table from 1, so 4 becomes step 5.
    const int step = state().status[channel].Step + 1;
    const QString own = typeOf(readStepTable({.running = channel}), step);
    const QString changed = typeOf(readStepTable({.path = inProcedureFolder(procedure)}), step);
    if (own.isEmpty() || own == changed)
        return {};
    const QString stands =
        QString("Channel %1 stands in step %2, \"%3\"").arg(shownNumber(channel)).arg(step).arg(own);
    return changed.isEmpty() ? stands + ", which the changed procedure doesn't have."
                             : stands + QString(", and would go on with \"%1\".").arg(changed);
}

} // namespace frontend::start
