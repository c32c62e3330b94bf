#include "calibration/core/run/choice.h"

#include "calibration/core/channels/saving.h"
#include "calibration/core/session.h"
#include "platform/oneof.h"
#include "platform/texts/namedbynumber.h"

namespace calibration {

RunPlan planOf(const CalibrateOptions &options)
{
    RunPlan plan{.type = CalType(std::clamp(options.type, 0, 4)),
                 .task = Task(std::clamp(options.task, 0, 3)),
                 .isAutomatic = options.input == 1};
    for (int range = 1; range <= fullRange; ++range) {
        if (options.ranges.at(std::size_t(range - 1)))
            plan.ranges.push_back(range);
    }
    if (options.dischargeMode)
        plan.modes.push_back(false);
    if (options.chargeMode)
        plan.modes.push_back(true);
    return plan;
}

ChosenChannels calibratable(const Session &session, const std::vector<int> &channels)
{
    ChosenChannels chosen;
    QStringList leftOut;
    for (const int channel : channels) {
        const auto checked = session.commands.checkChannel(channel);
        if (session.tester.isCombined(channel))
            leftOut << QString("Channel %1 is combined. Uncombine channels before calibrating.")
                           .arg(session.tester.shownNumber(channel));
        else if (!checked)
            leftOut << checked.error();
        else
            chosen.channels.push_back(channel);
    }
    chosen.leftOut = leftOut.join("\r\n");
    return chosen;
}

Result<ChosenChannels> chooseChannels(const Session &session, const QString &list)
{
    const auto channels = channelsIn(session.tester, list);
    if (!channels)
        return failure(channels.error());
    const ChosenChannels chosen = calibratable(session, *channels);
    if (chosen.channels.empty())
        return failure(chosen.leftOut);
    return chosen;
}

std::vector<Target> chosenTargets(const Tester &tester, const RunPlan &plan, const std::vector<int> &channels)
{
    std::vector<Target> targets;
    for (const int channel : channels) {
        const Ranges has = usableRanges(tester.settings.SystemType, tester.boardTypeOf(channel));
        if (plan.type >= CalType::ECC)
            targets.push_back({channel, plan.type == CalType::ECC, externalRange});
        for (const bool charges : plan.modes) {
            for (const int range : plan.hasCurrent() ? plan.ranges : std::vector<int>()) {
                if (range == fullRange || has[std::size_t(range)])
                    targets.push_back({channel, charges, range});
            }
            if (plan.hasVoltage())
                targets.push_back({channel, charges, voltageRange});
        }
    }
    return targets;
}

void setDefaults(Session &session, const std::vector<Target> &targets)
{
    for (const Target &target : targets) {
        if (target.isExternal())
            continue;
        SlopeOffset constants = slopeOffsetOf(session.tester, target); // with its outputs, which stay
        constants.slope = 1;
        constants.offset = 0;
        session.newConstants[target] = constants;
    }
}

namespace {

// The channels whose other direction was calibrated by itself.
std::vector<qint64> calibratedApart(const Run &run)
{
    const Tester &tester = run.session.tester;
    std::set<qint64> numbers;
    for (const Target &target : chosenTargets(tester, run.plan, run.plan.channels)) {
        const SlopeOffset own = slopeOffsetOf(tester, target),
                          other = slopeOffsetOf(tester, {target.channel, !target.charges, target.range});
        const bool isSame = own.slope == other.slope && own.offset == other.offset;
        if (!target.isVoltage() && !isSame && !other.isDefault())
            numbers.insert(tester.shownNumber(target.channel));
    }
    return {numbers.begin(), numbers.end()};
}

} // namespace

void AskCopyCalToOtherMode(Run &run, Take<bool> take)
{
    using platform::Button;
    if (run.plan.modes.size() != 1 || run.plan.task == Task::Verify
        || platform::isOneOf(run.session.tester.settings.SystemType, 0, 6, 7))
        return take(false);
    const bool charges = run.plan.modes.front();
    platform::Message question{.text = QString("Do you want to copy the %1 Current Slope and Offset to %2?")
                                           .arg(ModeName(charges), ModeName(!charges)),
                               .severity = platform::Severity::Question,
                               .buttons = {Button::Yes, Button::No}};
    if (const auto apart = calibratedApart(run); !apart.empty()) {
        question.text +=
            QString("\r\n\r\nThe %1 was calibrated by itself on %2. Its Slope and Offset will be lost.")
                .arg(ModeName(!charges), platform::namedByNumber("channel", apart));
        question.enter = Button::No;
    }
    ask(run.steps, question, [=](const platform::Answer &answer) { take(answer.button == Button::Yes); });
}

} // namespace calibration
