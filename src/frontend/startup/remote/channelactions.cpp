/*
 * Resumes and starts channels for other programs through the engine's usual commands. Around each
 * call it sets shared state that the engine reads, and puts it back afterwards, so that a later
 * command by the operator doesn't find it.
 */
#include "frontend/startup/remote/channelactions.h"

#include "frontend/startup/state/channelcells.h"
#include "platform/texts/text.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace frontend {
namespace {

void setStartNames(int channel, const QString &procedure, const QString &testName)
{
    platform::setField(state().RemoteStartNames[channel].RegimeEntryName, procedure);
    platform::setField(state().RemoteStartNames[channel].RegimeDataName, testName);
}

} // namespace

void resumeRemotely(int channel)
{
    const QScopedValueRollback together(state().BatchResume, true);
    // Asked of the driving channel, though the resume itself goes to the channel named.
    if (!needsReset(drivingChannel(channel)))
        ResumeChannel(channel);
}

void startRemotely(const StartRequest &request, const QString &procedure, const QString &testName)
{
    const int channel = request.subChNr;
    // Set up before the names are written, so that they are blanked on every way out.
    const auto blankNames = qScopeGuard([&] { setStartNames(channel, {}, {}); });
    setStartNames(channel, procedure, testName);
    StartTest(request);
    // A channel that is still selected after StartTest was not started.
    if (stateOf(channel) == ChannelState::Selected)
        changeState(channel, ChannelState::Available);
}

} // namespace frontend
