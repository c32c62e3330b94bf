/*
 * Carries out what clients ask about starts: starting a test, checking one beforehand, restarting,
 * and running a channel in direct mode. A StartTest request goes either to the channels the client
 * has selected or to a single one. Restart and direct mode both go through
 * startInPlaceOfSelection, which takes the other selected channels out of the way and afterwards
 * decides which of them return. refuseCommand gives the answers for the same requests when they
 * are turned down, in the form each client expects.
 */
#include "engine/api/start.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/remote/direct/directmode.h"
#include "engine/remote/requests/commands/choice.h"
#include "engine/remote/requests/commands/startrecords.h"
#include "engine/remote/requests/commands/startscope.h"
#include "engine/remote/requests/handlers.h"
#include "engine/start/remote/remotecheck.h"
#include "records/remote/commands.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using base::shared;
using link::isOneOf;
using enum records::ChannelState;

// The channel must be available: one that is selected is part of somebody's next start.
StartResult startOneChannel(Exchange &exchange, const StartRequest &request)
{
    const int channel = exchange.channel();
    // Sets the verdict in addition to the NoChannels returned below.
    if (!exchange.mayChange(channel))
        exchange.reply.verdict = Verdict::ReadOnly;
    if (!exchange.mayChange(channel) || !shared().positions.has(channel)
        || base::stateOf(channel) != Available)
        return StartResult::NoChannels;
    // startAlone selects its channel and gives no list to limit the start, so other channels still
    // selected could be started along with it. They are all brought back afterwards, whatever the
    // result.
    const std::vector<int> selection = setSelectionAside();
    const StartResult result = startAlone(channel, request, exchange.client);
    NewSentStartMsg();
    restoreSelection(selection, [](int) { return true; });
    return result;
}

// The other forms get an answer of length 0.
bool tellsResult(const Exchange &exchange)
{
    return isOneOf(exchange.request.get<StartForm>(), StartForm::Single, StartForm::LongNames);
}

// Forms that get no result are always for the selection; the other two only if sent to all
// channels. LongNames for channel 5 starts channel 5 alone.
bool takesSelection(const Exchange &exchange)
{
    return !tellsResult(exchange) || exchange.channel() == allChannels;
}

void answerStart(Exchange &exchange, StartResult result)
{
    // The code is written first and then cut off again for the forms that aren't told a result.
    exchange.answer(wireCodeOf(result));
    if (!tellsResult(exchange))
        exchange.setLength(0);
}

void startTest(Exchange &exchange)
{
    using enum StartForm;
    const auto form = exchange.request.get<StartForm>();
    // An unknown form starts nothing and gets no code from here, but the client's choice is closed
    // as after a start.
    if (!isOneOf(form, Selection, Single, LongNames, SelectionMass))
        return refuseSelection(exchange.client);
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (base::stateOf(channel) == Selected)
            TouchDirectMode(channel);
    }
    // Remains the result if the record can't be turned into a request.
    StartResult result = StartResult::InvalidName;
    if (const std::optional<StartRequest> request = startRequestIn(exchange.request, exchange.size)) {
        result = takesSelection(exchange) ? startSelection(*request, exchange.client)
                                          : startOneChannel(exchange, *request);
    } else if (takesSelection(exchange)) {
        refuseSelection(exchange.client);
    }
    answerStart(exchange, result);
}

// Single and SelectionMass are left out: restart and check know only these two forms.
bool hasKnownForm(const Exchange &exchange)
{
    return isOneOf(exchange.request.get<StartForm>(), StartForm::Selection, StartForm::LongNames);
}

void checkStart(Exchange &exchange)
{
    if (!hasKnownForm(exchange))
        return;
    const StartQuestion asked = startQuestionIn(exchange.request);
    exchange.answer(start::CheckRemoteStartFile(exchange.channel(), asked.testName, asked.procedure,
                                                asked.chamber, asked.Crate));
}

// Such a start ends the selection, but for the channels that are not the client's.
void startInPlaceOfSelection(Exchange &exchange, const std::function<u16()> &start)
{
    // The channel to be started is spared and keeps its state; the list holds only the others.
    const std::vector<int> selection = setSelectionAside(exchange.channel());
    const u16 code = start();
    // Code 0 means started. Say 1, 2 and 3 are selected, 3 isn't the client's, and 2 is started: 1
    // becomes available and 3 is selected again. With any other code both 1 and 3 are selected
    // again.
    restoreSelection(selection, [&](int channel) { return code != 0 || !exchange.mayChange(channel); });
    if (code == 0) {
        noteStart(exchange.client, {exchange.channel()});
        dismissLostChoices();
    }
    exchange.answer(code);
}

void restart(Exchange &exchange)
{
    // The answer keeps the length of a result code, though none is set here.
    if (!hasKnownForm(exchange))
        return exchange.setLength(sizeof(u16));
    startInPlaceOfSelection(exchange, [&] {
        const std::optional<start::RemoteStart> request = restartIn(exchange.request);
        // Must live until the start has returned, since it tells the start routine for whom it
        // works. It ends with this function, before the selection is restored.
        const OnBehalfOf scope(exchange.client);
        return wireCodeOf(request ? StartResult(start::StartTestFromRemote(*request))
                                  : StartResult::InvalidName);
    });
}

void startDirect(Exchange &exchange)
{
    const auto data = exchange.request.get<TAsStartDirectMode>();
    // A mark in the first character says that the name stands behind the record, where there is
    // room for a longer one. Otherwise it is read from the field at the front.
    const QString name = data.TestName[0] == longDirectNameMark
                             ? exchange.text(sizeof data, sizeof(LongDirectName))
                             : exchange.text(0, sizeof data.TestName);
    startInPlaceOfSelection(exchange, [&] {
        return StartDirectMode(
            exchange.channel(), name,
            {data.Current, data.Voltage, data.Power, data.Resistance, data.CurrentRange, data.ChMode},
            {data.DataTime, data.DataV, data.DataI}, exchange.client);
    });
}

void setDirectOutput(Exchange &exchange)
{
    const SetPointResult result = SetDirectModeSetPoint(exchange.channel(), exchange.request.get<SetPoint>());
    exchange.answer(u16(u8(result))); // the high byte tells only how it was taken
}

// StartTest is entered without access flags; for a single channel startOneChannel asks for the
// right itself.
constexpr Handler handlers[] = {
    {Request::StartTest, startTest},
    {Request::CheckStart, checkStart, FeedsWatchdog},
    {Request::Restart, restart, FullAccess | FeedsWatchdog},
    {Request::StartDirectMode, startDirect, changesChannel},
    {Request::SetDirectOutput, setDirectOutput, changesChannel},
};

} // namespace

void refuseCommand(Exchange &exchange)
{
    constexpr u16 notAvailable = 2;
    const Request request = exchange.request.request();
    // A refused start of the selection closes the client's choice too, just as startTest does when
    // it can't read the request.
    if (request == Request::StartTest && takesSelection(exchange))
        refuseSelection(exchange.client);
    // These two have a code of their own for a refusal. A refused StartTest gets NoChannels, or an
    // empty answer if its form isn't told results; other requests get only the verdict.
    if (isOneOf(request, Request::Restart, Request::StartDirectMode))
        exchange.answer(notAvailable);
    else if (request == Request::StartTest)
        answerStart(exchange, StartResult::NoChannels);
    else
        exchange.reply.verdict = Verdict::NotDone;
}

Handlers startHandlers()
{
    return handlers;
}

} // namespace engine::remote
