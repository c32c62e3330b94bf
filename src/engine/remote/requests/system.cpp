/*
 * Answers the requests that concern the whole system instead of one channel: versions, hardware
 * layout, global flags and the session of a client. Most handlers copy engine state into a reply
 * record. Setting the global flags is the one that changes the state of the channels, and it also
 * stores the flags. Logging in and out hand the client to the user functions and send their result
 * as one byte.
 */
#include "records/remote/system.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/configstores.h"
#include "engine/remote/direct/directmode.h"
#include "engine/remote/events.h"
#include "engine/remote/requests/handlers.h"
#include "platform/texts/text.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/remote/payload.h"
#include "records/testinfo.h"

namespace engine::remote {
namespace {

using namespace records::remote;

void versionInfo(Exchange &exchange)
{
    constexpr u16 apiVersion = 1;
    // The block is filled before it is read, as the reference below is to the engine's own block
    // and not to a result of this call.
    base::FillTestInfoBlock(0);
    const records::TDebugData &block = base::TestInfoBlock();
    exchange.answer(TVersionInfo{apiVersion, block.FrontEndVersion, block.EngineVersion,
                                 toUnixTime(block.FrontEndBuildTime), toUnixTime(block.EngineBuildTime)});
}

void systemInfo(Exchange &exchange)
{
    const records::TSystemRecord &system = base::settings();
    TSystemInfo info{.SystemType = u8(system.SystemType),
                     .ControllerBoards = u16(system.Channel_Controller_Boards),
                     .TestChannels = u16(system.Max_Channels),
                     .AuxBoards = u16(system.Auxiliary_Input_Boards),
                     .AuxChannels = u16(system.Auxiliary_Input_Boards * records::auxInputsPerBoard),
                     .SMB1Pos = u16(system.Smart_Battery_Boards),
                     .SMB3Pos = u16(system.SMB3_Boards),
                     .ChannelOffset = system.ChannelNumberOffset,
                     .SMB4Pos = u16(system.SMB4_Boards)};
    platform::setField(info.SystemID, base::shared().paths.SystemID, '\0');
    exchange.answer(info);
}

void setGlobalFlags(Exchange &exchange)
{
    // A request that comes while live values aren't taken changes nothing, neither in memory nor
    // in the store.
    if (!takesLiveValues())
        return;
    base::arrays().globalFlags = exchange.request.get<u32>();
    // Every position is marked, whether or not it runs a test, since the flags belong to all
    // channels.
    for (records::VBPositionData &position : base::shared().positions)
        position.Flags |= records::variablesChangedFlag;
    // Storing comes last and has a guard of its own, so the new flags and the marks already stand
    // if it fails.
    base::guarded(Place::Request, base::StoreGlobalFlags);
}

void logIn(Exchange &exchange)
{
    // The block holds two texts, the user first. The hexDump of protocol.cpp finds the second one
    // by the same layout to mask it in the log, so a change of the order or the layout must be
    // made in both places.
    const QList<QByteArray> texts = nameBlock(exchange.request, 0, 2);
    exchange.answer(
        u8(LogInUser(exchange.client, platform::fromAnsi(texts[0]), platform::fromAnsi(texts[1]))));
}

void logOut(Exchange &exchange)
{
    exchange.answer(u8(LogOutUser(exchange.client)));
}

// No row has a third value, because none of these handlers reads the channel of its request.
constexpr Handler handlers[] = {
    {Request::VersionInfo, versionInfo},
    {Request::SystemInfo, systemInfo},
    {Request::SetGlobalFlags, setGlobalFlags},
    {Request::LogIn, logIn},
    {Request::LogOut, logOut},
};

} // namespace

Handlers systemHandlers()
{
    return handlers;
}

} // namespace engine::remote
