/*
 * Serves the records in which the shell asks something of a channel: a request to stop, resume,
 * reset or clear it, and a command to select it, start it, set a maintenance output or send its
 * safety values. HandleRemoteCommands answers the pending stops first, then takes each channel's
 * request before its command. Their handlers give an Outcome, which enter turns into a cleared or
 * kept field and the mark of refusal. serveRecord reads the record before this and answers it
 * afterwards.
 */
#include "frontend/startup/remote/shellrequests.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/remote/channelactions.h"
#include "frontend/startup/remote/maintenanceoutput.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/state.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace frontend {
namespace {

using memshare::RemoteCommand;
using memshare::RemoteRequest;
using memshare::ShellRemoteRequest;

// An empty optional of this means that there is nothing to enter: field and mark stay as they are.
enum class Outcome { Done, NotNow, Malformed };

constexpr QStringView resetMarker = u"Maintenance\tMaintenance\tMaintenance\tMaintenance";

// Nothing when it has no end.
std::optional<QString> textOf(const char (&field)[256])
{
    // A text that fills all 256 bytes has no terminator, so 255 characters are the most that
    // count.
    const char *end = std::ranges::find(field, '\0');
    return end == std::end(field) ? std::nullopt : std::optional(platform::fromAnsi({field, end}));
}

bool isAvailable(int channel)
{
    return stateOf(channel) == ChannelState::Available;
}

bool holdsNoTest(int channel)
{
    return isAvailable(channel) || stateOf(channel) == ChannelState::RemoteMaintenance;
}

ShellRemoteRequest requestOf(int channel)
{
    ShellRemoteRequest request{};
    memshare::GetRemoteInfo(&shellMemHandle(), channel + 1, &request);
    return request;
}

void serveRecord(int channel, auto serve)
{
    // The untouched copy goes back beside the edited one, so that both can be compared.
    const ShellRemoteRequest read = requestOf(channel);
    ShellRemoteRequest served = read;
    serve(served);
    memshare::AnswerRemoteInfo(&shellMemHandle(), channel + 1, &read, &served);
}

// A board takes its time for it.
void resetBehindStops(int channel)
{
    serveShellStops([](int) { return false; });
    dll::ResetChan(channel);
}

Outcome reset(int channel, ShellRemoteRequest &record)
{
    // Both texts are decoded before they are wiped, and wiped before the checks, so that a
    // malformed reset leaves none behind.
    const std::optional<QString> first = textOf(record.Text1), second = textOf(record.Text2);
    std::ranges::fill(record.Text1, '\0');
    std::ranges::fill(record.Text2, '\0');
    if (!first || !second)
        return Outcome::Malformed;
    // With the marker in both texts, a channel that holds a test is not reset. The outcome is
    // still Done, so the request is dropped, while the mark set here stays.
    if (*first == resetMarker && *second == resetMarker && !holdsNoTest(channel))
        record.Refused = 1;
    else
        resetBehindStops(channel);
    return Outcome::Done;
}

// Nothing for a request that is none.
std::optional<Outcome> serveRequest(int channel, ShellRemoteRequest &record)
{
    switch (record.Request) {
    case RemoteRequest::Stop:
        suspendChannel(channel);
        return Outcome::Done;
    case RemoteRequest::Resume:
        resumeRemotely(channel);
        return Outcome::Done;
    case RemoteRequest::Reset:
        return reset(channel, record);
    case RemoteRequest::Clear:
        // Clear waits for a channel without a test, while Reset also takes one that has a test.
        if (!holdsNoTest(channel))
            return Outcome::NotNow;
        resetBehindStops(channel);
        return Outcome::Done;
    default:
        return std::nullopt;
    }
}

Outcome start(int channel, const ShellRemoteRequest &record)
{
    if (!isAvailable(channel))
        return Outcome::NotNow;
    const QString procedure = textOf(record.Text1).value_or(QString());
    const QString testName = textOf(record.Text2).value_or(QString());
    if (!platform::isPlainFileName(procedure) || !platform::isPlainFileName(testName))
        return Outcome::Malformed;
    changeState(channel, ChannelState::Selected);
    startRemotely({.subChNr = channel, .StartOption = records::StartKind::NextInRegime, .CANpos = -1},
                  procedure, testName);
    return Outcome::Done;
}

Outcome maintain(int channel, const ShellRemoteRequest &record)
{
    if (!holdsNoTest(channel))
        return Outcome::NotNow;
    const std::optional<MaintenanceOutput> output =
        parseMaintenance(textOf(record.Text2).value_or(QString()));
    if (!output || !setPointOf(channel, *output))
        return Outcome::Malformed;
    // Kept for the way back: if the output can't be applied, the channel returns to Available or
    // RemoteMaintenance, whichever it was.
    const ChannelState before = stateOf(channel);
    changeState(channel, ChannelState::RemoteMaintenance);
    if (ApplyRemoteMaintenance(channel, *output))
        return Outcome::Done;
    changeState(channel, before);
    return Outcome::NotNow;
}

std::optional<Outcome> serveCommand(int channel, const ShellRemoteRequest &record)
{
    switch (record.Command) {
    case RemoteCommand::Select: // stays in the record until its partner takes it away
        if (!isAvailable(channel))
            return Outcome::NotNow;
        changeState(channel, ChannelState::Selected);
        return std::nullopt;
    case RemoteCommand::Start:
        return start(channel, record);
    case RemoteCommand::Maintenance:
        return maintain(channel, record);
    case RemoteCommand::SendCalibration:
        if (!isAvailable(channel))
            return Outcome::NotNow;
        return dll::SendSafetyValues(channel) ? Outcome::Done : Outcome::NotNow;
    default:
        return std::nullopt;
    }
}

// Done clears the field, Malformed clears it and marks the refusal, NotNow marks it and leaves the
// field for the next pass. The mark is not reset here, so a command that succeeds doesn't hide a
// refused request.
void enter(std::optional<Outcome> outcome, auto &field, qint32 &refused)
{
    if (outcome && outcome != Outcome::NotNow)
        field = {};
    if (outcome && outcome != Outcome::Done)
        refused = 1;
}

} // namespace

void serveShellStops(const std::function<bool(int channel)> &heldBack)
{
    std::vector<int> channels, driving;
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (requestOf(channel).Request == RemoteRequest::Stop && !heldBack(channel)) {
            channels.push_back(channel);
            driving.push_back(drivingChannel(channel));
        }
    }
    // The engine gets all driving channels in one call, ahead of the loop that suspends the
    // channels singly and polls in between.
    dll::StopAhead(driving.data(), qint32(driving.size()));
    for (const int channel : channels) {
        serveRecord(channel, [&](ShellRemoteRequest &record) {
            suspendChannel(channel);
            // The record was read anew for this, and may hold another request by now, which must
            // not be wiped.
            if (record.Request == RemoteRequest::Stop)
                record.Request = {};
        });
        pollMeanwhile();
    }
}

void HandleRemoteCommands()
{
    // Otherwise a stop on the last channel would wait for the resets and starts of all channels
    // before it.
    serveShellStops([](int) { return false; });
    for (int channel = 0; channel < channelCount(); ++channel) {
        serveRecord(channel, [channel](ShellRemoteRequest &record) {
            enter(serveRequest(channel, record), record.Request, record.Refused);
            enter(serveCommand(channel, record), record.Command, record.Refused);
        });
        pollMeanwhile();
    }
}

} // namespace frontend
