#include "engine/start/compiler/compiler.h"

#include "engine/start/compiler/setpoints.h"

namespace engine::start {
namespace {

using namespace records;

constexpr int maxCompiledSteps = 127;

std::vector<dlERParam> endsOf(const CompiledProcedure &procedure, int index)
{
    const dlAlgParam &step = procedure.steps[index];
    const int kind = step.SType & 0xFF;
    qsizetype offset = step.EndPtr;
    if ((step.SType & autoRangeBit) && (kind == StepKind::Charge || kind == StepKind::Discharge))
        offset += sizeof(PerRangeBlock);

    std::vector<dlERParam> ends;
    for (; offset < procedure.steps[index + 1].EndPtr; offset += sizeof(dlERParam)) {
        const auto end = platform::valueAt<dlERParam>(procedure.endArea, offset);
        if (end.SType == EndKind::None)
            break;
        ends.push_back(end);
    }
    return ends;
}

// A step of one tick is over before the relays of another range have settled.
Refusable<void> CheckOneTickRangeChange(const CompiledProcedure &procedure)
{
    const auto lastsOneTick = [](const dlERParam &end) {
        return end.SType == EndKind::StepTime && end.Value == 1;
    };
    for (int index = 0; index < procedure.stepCount; ++index) {
        const std::vector<dlERParam> ends = endsOf(procedure, index);
        if (std::ranges::none_of(ends, lastsOneTick))
            continue;
        const auto changesRange = [&](const dlERParam &end) {
            return end.SGoto == index + 1 && end.Range != ends.front().Range;
        };
        for (int source = 0; source < procedure.stepCount; ++source) {
            if (std::ranges::any_of(endsOf(procedure, source), changesRange))
                return tl::unexpected(
                    Refusal{.events = {CompileEvent::RangeChangeInOneTickStep}, .step = index});
        }
    }
    return {};
}

float highestReportRate(std::span<const StepParam> steps)
{
    float rate = 0;
    for (const StepParam &step : steps) {
        for (const ReportParam &report : step.Report) {
            if (endKindOf(report.SType) != EndKind::StepTime)
                continue;
            if (const double time = ParseHmsTime(platform::fieldText(report.Value)); time > 0)
                rate = std::max(rate, float(timeUnitsPerSecond / time));
        }
    }
    return rate;
}

} // namespace

CompiledProcedure::CompiledProcedure()
{
    std::ranges::fill(platform::writableBytesOf(steps), emptySlotByte);
}

Refusable<CompiledProcedure> compileProcedure(const CompileTarget &target, std::span<const StepParam> steps)
{
    if (steps.empty())
        return refusal(CompileEvent::CouldNotCompile, "The procedure has no steps.");

    CompiledProcedure procedure;
    for (const StepParam &step : steps) {
        if (const Refusable<void> built = BuildBoardStepTable(target, step, ++procedure.stepCount, procedure);
            !built)
            return refusal(built.error(), CompileEvent::CouldNotCompile);
        if (procedure.stepCount > maxCompiledSteps || procedure.endArea.size() > maxEndAreaSize)
            return refusal(CompileEvent::TooLarge);
    }
    procedure.steps[procedure.stepCount].EndPtr = u16(procedure.endArea.size());
    procedure.MaxDataRate = highestReportRate(steps);
    return CheckOneTickRangeChange(procedure).map([&] { return std::move(procedure); });
}

} // namespace engine::start
