/*
 * Finds the channels that a start would act on, puts them into words for messages and checks the
 * operator's right to each. The sets are sorted and free of duplicates, on which namesOf relies to
 * find its runs.
 */
#include "frontend/start/rules/startrights.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/startup/state/state.h"

namespace frontend::start {

std::set<int> selectedChannels()
{
    std::set<int> channels;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (stateOf(channel) == ChannelState::Selected)
            channels.insert(channel);
    }
    return channels;
}

QString namesOf(const std::set<int> &channels)
{
    if (channels.empty())
        return "no channel";
    QStringList runs;
    for (auto channel = channels.begin(); channel != channels.end(); ++channel) {
        const int first = *channel;
        // Moves on to the last channel of the run, and the outer loop then steps to the next one.
        // Shown numbers 1, 2, 3 and 7 become "1-3" and "7".
        while (std::next(channel) != channels.end() && *std::next(channel) == *channel + 1)
            ++channel;
        const QString run = QString::number(shownNumber(first));
        runs << (*channel == first ? run : run + u'-' + QString::number(shownNumber(*channel)));
    }
    // The channels are counted, not the runs: "1-3" is one run, but takes the plural.
    return (channels.size() == 1 ? "channel " : "channels ") + runs.join(", ");
}

std::set<int> channelsStartedBy(const StartEntries &entries)
{
    std::set<int> named;
    if (entries.advanced.AdvStart)
        named.insert(entries.advanced.AdvChannel);
    if (entries.options.suspendedChannel)
        named.insert(entries.aim.channel);
    // A channel that the entries name takes precedence over the selection, which counts only where
    // none is named.
    return named.empty() ? selectedChannels() : named;
}

Result<void> checkStartRights(const std::set<int> &channels)
{
    // One object serves the whole loop, so that a login holds for the channels behind it. The
    // first refusal aborts the start for all.
    RightsOfCommand rights(Right::StartTests);
    for (const int channel : channels) {
        if (!rights.IsAllowed(channel))
            return failure(QString("You are not allowed to start channel  %1. Start aborted.")
                               .arg(shownNumber(channel)));
    }
    return {};
}

} // namespace frontend::start
