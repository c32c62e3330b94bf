/*
 * Turns clicks and dragged blocks into changes between Available and Selected, all made through
 * changeState. Channels in other states keep them; for some, a click shows their problem instead.
 * A block hands exactly one of its channels to clickChannel, so the current channel is set once
 * and at most one message comes up, however large the block is.
 */
#include "frontend/status/channels/selection.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/status/channels/channelmodel.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/position.h"

namespace frontend {

using enum records::ChannelState;

bool isFree(int channel)
{
    return platform::isOneOf(stateOf(channel), Available, Selected);
}

void selectOnly(int channel)
{
    // The others are released first, so that two channels are not selected at once on the way.
    for (int other = 0; other < channelCount(); ++other) {
        if (other != channel && stateOf(other) == Selected)
            changeState(other, Available);
    }
    changeState(channel, Selected);
}

void clickChannel(ChannelModel &channels, int channel)
{
    if (!channels.has(channel))
        return;
    channels.setCurrent(channel);
    switch (stateOf(channel)) {
    case Available:
        return settings().OnlySelectOneChannel ? selectOnly(channel) : changeState(channel, Selected);
    case Selected:
        changeState(channel, Available);
        if (!FindActiveFile(channel).isEmpty()) {
            postAlert(
                "There is data file in the active directory for this channel. Use reset to move this data to "
                "the archive directory");
        }
        return;
    case Problem:
    case Start:
        return dll::DispProblem(channel);
    case EDA:
        if (dll::FRATestChanProblem(channel) > 0)
            postAlert(platform::fromAnsi(dll::FRATestChanProblemTxt(channel)));
        return;
    default:
        return;
    }
}

void toggleBlock(ChannelModel &channels, std::span<const int> block)
{
    if (block.empty())
        return;
    const auto free = std::ranges::find_if(block, isFree);
    // If none is free, the first channel is clicked, which makes it current and may show its
    // problem. For a block 4 to 6 with 4 Active, 5 Available and 6 Selected, channel 5 is clicked
    // and becomes Selected, and 6 becomes Available.
    const int clicked = free == block.end() ? block.front() : *free;
    if (block.size() > 1 && !settings().OnlySelectOneChannel) {
        for (const int channel : block) {
            // Leaves out the clicked channel, or clickChannel below would toggle it back. Each
            // channel flips by its own state, so a mixed block is inverted, not made uniform.
            if (channel != clicked && isFree(channel))
                changeState(channel, stateOf(channel) == Selected ? Available : Selected);
        }
    }
    clickChannel(channels, clicked);
}

int CountSMBSelected()
{
    return int(std::ranges::count_if(state().positions, [](const records::VBPositionData &position) {
        return position.Stat == Selected && position.SMBbrd != 0;
    }));
}

} // namespace frontend
