/*
 * Decides from the states of the channels whether a change to them may go on. A first pass refuses
 * outright if a channel is in a state nobody can override; a second pass finds the first channel
 * that needs a question and takes its answer for all.
 */
#include "calibration/windows/boards/statequestions.h"

#include "calibration/windows/messages.h"
#include "platform/oneof.h"
#include "records/channel.h"
#include "records/channelstate.h"

namespace calibration {
namespace {

using records::ChannelState;

// Nothing when there is nothing to ask.
std::optional<bool> askAbout(const Tester &tester, int channel, bool isSilent, const StateTexts &texts)
{
    const ChannelState state = tester.stateOf(channel);
    const QString name = QString("Channel %1 ").arg(tester.shownNumber(channel));
    // Silence of the board outweighs the state, so even an Available channel gets a question here.
    if (isSilent) {
        const records::ExtParam &place = tester.ExtParams[channel];
        return platform::confirmCarefully(
            name + QString("at Board %1, Position %2 has Status ").arg(place.BrdNr).arg(place.BrdPos)
                + texts.ofSilence,
            platform::Severity::Warning, platform::Button::Cancel);
    }
    // The other states that pass the first loop of mayChange, such as Blocked, need no question.
    if (!platform::isOneOf(state, ChannelState::Suspended, ChannelState::Completed))
        return std::nullopt;
    return platform::confirmCarefully(
        name + (state == ChannelState::Suspended ? "is Suspended. " : "is Completed. ")
        + "All channels must normally have Available status for " + texts.ofState);
}

} // namespace

bool mayChange(const Tester &tester, const std::vector<int> &channels, const std::set<int> &silentBoards,
               const StateTexts &texts)
{
    // Nobody can agree to these, so they come before the first question.
    for (const int channel : channels) {
        using enum ChannelState;
        if (!platform::isOneOf(tester.stateOf(channel), Available, Blocked, NotApplicable, Suspended,
                               Completed)) {
            warn(QString("Channel %1 is not available. ").arg(tester.shownNumber(channel)) + texts.ofRefusal);
            return false;
        }
    }
    for (const int channel : channels) {
        // With channels that are Available, Suspended and Completed, the question is about the
        // second, and its answer also covers the third.
        if (const auto agreed =
                askAbout(tester, channel, silentBoards.contains(tester.boardOf(channel)), texts))
            return *agreed; // once is enough
    }
    // Reached when no channel needed a question, and also for an empty list.
    return true;
}

} // namespace calibration
