/*
 * Decides whether an EMLP step may run where it stands, judged by the steps around it, its profile
 * and its channel. checkEmlpStep works out the numbers of the steps that play a part and sends
 * them through a chain of checks, and the first refusal ends the chain. The order matters:
 * checkPlace makes sure of the profile and the range of the voltage end's target before other
 * checks use them.
 */
#include "engine/start/pulses/emlpsteps.h"

#include "engine/start/pulses/emlpprofile.h"
#include "records/procedures/endkinds.h"
#include "records/procedures/stepparam.h"

namespace engine::start {
namespace {

using namespace records;

// checkNeighbour adds 0 to 8 to the first event of a block, so a block's numbers must follow the
// order of its rules. A post step with a limit, for one, gives 1221 + 2 = 1223.
enum Event : int {
    FirstStep = 1201,
    GotoInvalid = 1202,
    GotoItself = 1203,
    NoVoltageEnd = 1204,
    NoProfile = 1205,
    PreStepGoesElsewhere = 1206,
    AutoRange = 1207,
    PreStepKind = 1208,
    PostStepKind = 1209,
    VoltagePostStepKind = 1210,
    WrongOperator = 1211,
    PreStepRules = 1212, // each of the three has nine events, in the order of checkNeighbour
    PostStepRules = 1221,
    VoltagePostStepRules = 1230,
    ForeignGoto = 1239,
    OtherProfile = 1240,
    WrongBoard = 1241,
    VoltageInvalid = 1242,
    NotCalibrated = 1243,
    PreStepTooLong = 1245,
    CountsDown = 1247,
    KeepsStepTime = 1248,
    OtherCounterReset = 1249,
};

struct StepRule {
    bool broken;
    int step;
    int event;
};

// The list is built in full before the search, so a rule's condition is worked out even when an
// earlier one is broken. The order only decides which fault is told.
Refusable<void> firstBroken(std::initializer_list<StepRule> rules)
{
    const auto rule = std::ranges::find(rules, true, &StepRule::broken);
    return rule == rules.end() ? Refusable<void>() : refusalAt(rule->step, rule->event);
}

// Step numbers. Until checkPlace has passed, `pre` can be 0 and `voltagePost` whatever the end
// names.
struct Roles {
    int pulse, pre, post, voltagePost;
};

char upper(char option)
{
    return char(std::toupper(uchar(option)));
}

double secondsIn(std::span<const char> field)
{
    return ParseHmsTime(platform::fieldText(field)) / timeUnitsPerSecond;
}

// With the EMLP step at 1, `pre` is 0 and reads as an empty step, so the other rules can still be
// evaluated. A voltage end whose target is no whole number gives 0 and is refused as GotoInvalid.
Refusable<void> checkPlace(const StepImage &steps, Roles at, bool hasProfile)
{
    constexpr int lastTarget = 126;
    const StepParam &step = steps[at.pulse];
    return firstBroken({{at.pulse == 1, at.pulse, FirstStep},
                        {at.voltagePost < 1 || at.voltagePost > lastTarget, at.pulse, GotoInvalid},
                        {at.voltagePost == at.pulse, at.pulse, GotoItself},
                        {endKindOf(step.Ends[0].SType) != EndKind::Voltage, at.pulse, NoVoltageEnd},
                        {!hasProfile, at.pulse, NoProfile},
                        {gotoStepOf(steps[at.pre].Ends[0]) != at.pulse, at.pre, PreStepGoesElsewhere},
                        {rangeCodeOf(step.Range) == autoRangeCode, at.pulse, AutoRange}});
}

// The step before is bound only by Option1; its Option2 and Option3 aren't looked at. Small
// letters count like capitals.
Refusable<void> checkOptions(const StepImage &steps, Roles at)
{
    for (const int number : {at.pulse, at.post, at.voltagePost}) {
        if (upper(steps[number].Option3) == 'Y')
            return refusalAt(number, CountsDown);
    }
    for (const int number : {at.pulse, at.pre, at.post, at.voltagePost}) {
        if (upper(steps[number].Option1) == 'Y')
            return refusalAt(number, KeepsStepTime);
    }
    for (const int number : {at.voltagePost, at.post}) {
        if (upper(steps[number].Option2) != upper(steps[at.pulse].Option2))
            return refusalAt(number, OtherCounterReset);
    }
    return {};
}

// A voltage that is no number counts as unreachable. Only the limit that the direction runs
// towards is compared: when charging with maxV at 5, an end at 5 passes and one at 5.1 is refused.
Refusable<void> checkDirection(const StepImage &steps, Roles at, const EmlpOutput &output)
{
    const EndParam &end = steps[at.pulse].Ends[0];
    const int kind = output.charges ? StepKind::Charge : StepKind::Discharge;
    const std::optional<float> voltage = platform::parseFloat(platform::trimmedText(end.Value));
    const bool isReachable = voltage && (output.charges ? *voltage <= output.maxV : *voltage >= output.minV);
    return firstBroken({{steps.kind(at.pre) != kind, at.pre, PreStepKind},
                        {steps.kind(at.post) != kind, at.post, PostStepKind},
                        {steps.kind(at.voltagePost) != kind, at.voltagePost, VoltagePostStepKind},
                        {textOf(end.Oper) != (output.charges ? ">= " : "<= "), at.pulse, WrongOperator},
                        {!isReachable, at.pulse, VoltageInvalid}});
}

// `first` is the base of the event numbers and also tells whether this is the step before, which
// has to last 1 to 5 seconds where the others need at least 2. PreStepTooLong has a number of its
// own, so it takes up no offset and the rule behind it goes on with 6.
Refusable<void> checkNeighbour(const StepImage &steps, int number, char range, Event first)
{
    const StepParam &step = steps[number];
    const bool isPre = first == PreStepRules;
    const double seconds = secondsIn(step.Ends[0].Value);
    return firstBroken({{textOf(step.Mode) != "Current ", number, first},
                        {step.Range != range, number, first + 1},
                        {!isBlank(step.Limit[0].Mode), number, first + 2},
                        {endKindOf(step.Ends[0].SType) != EndKind::StepTime, number, first + 3},
                        {!isBlank(step.Ends[1].SType), number, first + 4},
                        {seconds < (isPre ? 1 : 2), number, first + 5},
                        {isPre && seconds > 5, number, PreStepTooLong},
                        {endKindOf(step.Report[0].SType) != EndKind::StepTime, number, first + 6},
                        {!isBlank(step.Report[1].SType), number, first + 7},
                        {secondsIn(step.Report[0].Value) < 0.1, number, first + 8}});
}

// The EMLP step's own ends are searched too, so a further end that leads back to it is refused
// here.
Refusable<void> checkOtherSteps(const StepImage &steps, Roles at)
{
    for (int number = 1; !isBlank(steps[number].SType); ++number) {
        for (const EndParam &end : steps[number].Ends) {
            // The step before has to come here by its first end, and checkNeighbour has already
            // refused a second one.
            if (number == at.pre || isBlank(end.SType))
                break;
            if (gotoStepOf(end) == at.pulse)
                return refusalAt(number, ForeignGoto);
        }
    }
    return {};
}

// The board holds one profile, scaled for one range and direction, and would play that in every EMLP step.
Refusable<void> checkLaterProfiles(const StepImage &steps, int first)
{
    // Steps before `first` aren't compared. Profile names that differ only in case count as the
    // same.
    for (int number = first + 1; number <= steps.count(); ++number) {
        if (isEmlp(steps.kind(number))
            && (steps.kind(number) != steps.kind(first) || steps[number].Range != steps[first].Range
                || steps.profileOf(number).compare(steps.profileOf(first), Qt::CaseInsensitive) != 0))
            return tl::unexpected(Refusal{
                .events = {OtherProfile},
                .step = number,
                .sentence =
                    "All EMLP steps of a procedure must have the same profile, direction and range."});
    }
    return {};
}

} // namespace

Refusable<void> checkEmlpStep(const CompileTarget &target, const StepImage &steps, int number,
                              const std::optional<QStringList> &profile)
{
    const StepParam &step = steps[number];
    const Roles at{number, number - 1, number + 1, gotoStepOf(step.Ends[0])};
    const EmlpOutput output(target.channel, step);
    const bool isOneChannelController = target.isBoard(3, 4, 6, 7) && target.TickGroup() == 1;
    // The profile can be dereferenced further down only because checkPlace has refused a step
    // without one.
    return checkPlace(steps, at, profile.has_value())
        .and_then([&] { return checkOptions(steps, at); })
        .and_then([&] { return checkDirection(steps, at, output); })
        .and_then([&] { return checkNeighbour(steps, at.pre, step.Range, PreStepRules); })
        .and_then([&] { return checkNeighbour(steps, at.post, step.Range, PostStepRules); })
        .and_then([&] { return checkNeighbour(steps, at.voltagePost, step.Range, VoltagePostStepRules); })
        .and_then([&] {
            return firstBroken({{output.offset < 1, number, NotCalibrated}});
        })
        .and_then([&] { return checkOtherSteps(steps, at); })
        .and_then([&] { return ValidateEmlpFile(*profile, output); })
        .and_then([&] {
            // Told with step 0, as the board is at fault and not a step. Asked this late, it shows
            // only when the step and its profile have passed.
            return firstBroken({{!isOneChannelController, 0, WrongBoard}});
        })
        .and_then([&] { return checkLaterProfiles(steps, number); });
}

} // namespace engine::start
