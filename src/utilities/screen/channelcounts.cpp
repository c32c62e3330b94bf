/*
 * Sorts channel states, one byte per channel, into the lines of the screen. Each line with states
 * of its own is counted by the same lambda, which also adds to a running sum; the channels that no
 * line has claimed are the total less that sum.
 */
#include "utilities/screen/channelcounts.h"

#include "records/position.h"

namespace screen {

std::vector<ChannelCount> countChannels(const std::vector<quint8> &states)
{
    using enum records::ChannelState;
    int known = 0;
    const auto count = [&](const char *name, const char *caption,
                           std::initializer_list<records::ChannelState> counted) {
        const auto isCounted = [&](quint8 state) {
            return std::ranges::find(counted, records::ChannelState(state)) != counted.end();
        };
        const int channels = int(std::ranges::count_if(states, isCounted));
        known += channels;
        return ChannelCount{name, caption, channels};
    };
    std::vector<ChannelCount> counts{
        {"TotChanLabel", "Total Channels", int(states.size())},
        count("ActChanLabel", "Active channels", {Active}),
        count("SuspChanLabel", "Suspended channels", {Suspended}),
        count("ComplChanLabel", "Completed channels", {Completed}),
        count("ProbChanLabel", "Problem channels", {Problem, PowerFail, NoController}),
        count("ShutDownChanLabel", "Shut down channels", {ShutDown}),
        count("WaitingChanLabel", "Waiting channels", {Waiting}),
    };
    // Counted before the other channels are worked out, though shown below them, because this call
    // adds to known as well. With 96 states, 18 of them in the lines above and 76 available, 2 are
    // left as other.
    const ChannelCount available = count("AvailChanLabel", "Available channels", {Available});
    counts.push_back({"OtherChanLabel", "Other channels", int(states.size()) - known});
    counts.push_back(available);
    return counts;
}

} // namespace screen
