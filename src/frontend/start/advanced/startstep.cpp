#include "frontend/start/advanced/startstep.h"

#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/procedures/stepkind.h"
#include "records/starttest.h"
#include "records/vocabulary.h"

namespace frontend::start {
namespace {

using namespace records::StepKind;

bool canBeginIn(int kind, const records::StepParam &step)
{
    if (kind == ChargeFunction || kind == DischargeFunction)
        return !platform::fieldText(step.Value).contains(u"|EXTERN");
    return (kind < Do1 || kind > Loop4)
           && !platform::isOneOf(kind, AdvanceCycle, Pause, GsmDischarge, End, ExternalCharge,
                                 ExternalDischarge, PulseCharge, PulseDischarge, Scan, Subroutine, Analyzer,
                                 Impedance, SetSmb, GetSmb, BoardWaveform, Waveform, ChargeImpedance,
                                 SmbCharge);
}

} // namespace

void describeStartStep(records::TAdvancedStartData &record, const StepTable &table)
{
    constexpr records::u8 automaticRange = 0, fullRange = 4;
    record.Range = fullRange;
    if (!table.hasStep(record.Step))
        return;
    const char range = table.record(record.Step).Range;
    record.Range = range >= '0' && range <= '9' ? records::u8(range - '0') : automaticRange;
    record.StepTypeIndex = records::u8(std::max<int>(table.kindOf(record.Step), None));
}

Result<void> checkStepType(const StepTable &table, int step)
{
    const int kind = table.kindOf(step);
    if (kind == Unknown || canBeginIn(kind, table.record(step)))
        return {};
    if (kind == Analyzer)
        return failure("You can not start into an FRA step");
    return failure("You can not start into a " + platform::trim(records::stepTypeNames.at(kind)) + " step");
}

} // namespace frontend::start
