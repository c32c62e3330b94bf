/*
 * Takes a start request and sends it down one of three paths: preset channels, new tests on the
 * selected channels, or a single channel that gets an advanced start, a jump or a restart. The
 * advanced start record is taken out of the shared state first, because it decides which checks
 * and which path apply. The common checks run before anything is prepared, and the first that
 * objects ends the request. On the single channel path the channel is prepared before the start is
 * confirmed.
 */
#include "engine/start/request/request.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/channel/underway.h"
#include "engine/start/events.h"
#include "engine/start/request/confirmation.h"
#include "engine/start/request/names.h"
#include "engine/start/request/options.h"
#include "engine/start/request/selectedchannels.h"
#include "engine/start/request/singlechannel.h"
#include "platform/texts/text.h"
#include "records/position.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using link::isOneOf;

enum Event : int { ModifiedAndResumed = 525, Jumped = 526, ArchivedTestContinued = 527 };

bool movesBetweenLevels(const StartRequest &request)
{
    // The sign is tested first, so that a request with a negative channel number doesn't index the
    // positions. Example: channel 3 at SubLvl 1 gives true with kind LeaveSubroutine, but false
    // with SuspendModifyResume.
    return request.channel >= 0 && request.kind != StartKind::SuspendModifyResume
           && shared().positions[request.channel].SubLvl != 0;
}

// The record belongs to this request alone: the dialog may be opened again before the channel is loaded.
// What the engine starts by itself never has one.
TAdvancedStartData takeAdvancedStart(const StartRequest &request)
{
    // In these cases the record stays in the shared state, so what an operator has entered isn't
    // used up by a start that has nothing to do with it.
    if (request.kind == StartKind::NextInRegime || movesBetweenLevels(request)
        || !shared().advancedStart->AdvStart)
        return {};
    const TAdvancedStartData advanced = *shared().advancedStart;
    // The copy has to be made before this; with AdvStart cleared, the next request finds no
    // advanced start.
    shared().advancedStart->AdvStart = 0;
    base::frontEnd().ClearAdvancedStartDataVB();
    return advanced;
}

void logRequest(const StartRequest &request, const TAdvancedStartData &advanced)
{
    const auto log = [](int channel, Event event) {
        reportChannelEvent(channel, {.SysEventType = EventType::Normal,
                                     .SysEventID = event,
                                     .isCausedOutside = neighbours::remote().isServingRequest()});
    };
    if (request.kind == StartKind::SuspendModifyResume)
        log(addressedChannel(request), ModifiedAndResumed);
    // An advanced start or jump names its channel in its own record, which need not be the one
    // that the request addresses.
    if (advanced.JumpStart)
        log(advanced.AdvChannel, Jumped);
    if (advanced.AppendToArchive)
        log(advanced.AdvChannel, ArchivedTestContinued);
}

Checked checkRegime(const StartRequest &request, const TAdvancedStartData &advanced)
{
    if (request.RegimeName.isEmpty())
        return {};
    // Counts the channels in state Selected over all positions, whatever channel the request
    // names: one is allowed, two are refused.
    if (std::ranges::count(shared().positions, ChannelState::Selected, [](const auto &p) { return p.Stat; })
        > 1)
        return objection(StartResult::RegimeOnManyChannels,
                         "Cannot start regimes with more than one channel selected.");
    if (advanced.AdvStart)
        return objection(StartResult::AdvancedRegime, "Advanced start is not compatible with regimes.");
    return checkRegimeName(request.RegimeName);
}

bool hasSomethingToRun(const StartRequest &request)
{
    // A move between levels may come without a procedure name, since the restart can take the name
    // from the position.
    return !request.PName.isEmpty() || !regimeSlotOf(request).entryName.isEmpty()
           || movesBetweenLevels(request);
}

StartResult refuseWithoutProcedure(const StartRequest &request)
{
    const int screen = base::settings().Initialization_Screen;
    // With screen 9, 12 or higher the request ends as accepted and without a message. Any other
    // value, such as 10, leads to the report below.
    if (screen == 9 || screen > 11)
        return StartResult::Accepted;
    return ReportStartError(request, {StartResult::NoProcedure,
                                      "No test procedure was selected, please select a test procedure"});
}

Checked prepareOneChannel(const StartRequest &request, const TAdvancedStartData &advanced)
{
    using enum ChannelState;
    const int channel = advanced.AdvStart ? advanced.AdvChannel : addressedChannel(request);
    // A number outside the positions counts as NotAvailable, so that a jump or an advanced start
    // is refused by its state.
    const ChannelState state =
        shared().positions.has(channel) ? shared().positions[channel].Stat : NotAvailable;
    if (base::isUnderMaintenance(channel))
        return objection(StartResult::ChannelInUse,
                         QString("Channel %1 is in use.").arg(base::shownNumber(channel)));
    // Tested before AdvStart because a jump can carry both marks, and it needs a test under way
    // where an advanced start needs a channel that is only selected.
    if (advanced.JumpStart) {
        return isOneOf(state, Active, Suspended, EDA)
                   ? prepareJumpStart(request, advanced)
                   : objection(StartResult::NotActive, "Channel not Active. Jump start impossible");
    }
    if (advanced.AdvStart) {
        return state == Selected
                   ? prepareAdvancedStart(request, advanced)
                   : objection(StartResult::NotSelected, "Channel not Selected. Advanced start impossible");
    }
    // A move between levels is let through in whatever state the channel is; prepareRestart looks
    // at the state again.
    return state == Suspended || movesBetweenLevels(request)
               ? prepareRestart(request)
               : objection(StartResult::NotSuspended, "Channel not Suspended, Cannot Restart");
}

bool isSelected(int channel)
{
    return shared().positions.has(channel) && shared().positions[channel].Stat == ChannelState::Selected;
}

StartRequest unpack(const TStartTestParams &params)
{
    using platform::fieldText;
    // AbsTRepAlign and UseSpecCap are numbers in the record and become true for anything but 0.
    return {.channel = params.subChNr,
            .kind = params.StartOption,
            .subName = fieldText(params.subName),
            .TestComment = fieldText(params.TestComment),
            .CANprof = fieldText(params.CANprof),
            .CANpos = params.CANpos,
            .VDivLoR = params.VDivLoR,
            .VDivHiR = params.VDivHiR,
            .ParallelR = params.ParallelR,
            .RegimeProcName = fieldText(params.RegimeProcName),
            .RegimeName = fieldText(params.RegimeName),
            .AbsTRepAlign = params.AbsTRepAlign != 0,
            .Lost2ndBoardsFlags = params.Lost2ndBoardsFlags,
            .VGain = params.VGain,
            .ChamberNum = params.ChamberNum,
            .UseSpecCap = params.UseSpecCap != 0,
            .Mass = params.Mass,
            .Crate = params.Crate,
            .TotCycles = params.TotCycles,
            .StartCycle = params.StartCycle,
            .PName = fieldText(params.PName),
            .TName = fieldText(params.TName)};
}

Checked checkBoardCount()
{
    const Result<void> fits = link::checkBoardCount();
    return fits ? Checked() : objection(StartResult::Unsupported, fits.error());
}

} // namespace

StartResult StartTestOnChannels(StartRequest request)
{
    const UnderWay underWay;
    for (QString *text : {&request.subName, &request.TestComment, &request.CANprof, &request.RegimeProcName,
                          &request.RegimeName, &request.PName, &request.TName})
        *text = platform::trim(*text);
    const TAdvancedStartData advanced = takeAdvancedStart(request);
    logRequest(request, advanced);

    // Tells the CAN profile check whether the test is already under way or a new one begins.
    const bool goesOn = request.kind == StartKind::SuspendModifyResume || advanced.JumpStart;
    if (const Checked checked =
            checkRegime(request, advanced)
                .and_then([&] { return checkCANProfile(request.CANprof, request.CANpos, goesOn); })
                .and_then([&] { return checkCycles(request.StartCycle, request.TotCycles); })
                .and_then(checkBoardCount);
        !checked)
        return ReportStartError(request, checked.error());
    // Relies on the trimming above: a name that consists of blanks counts as empty here.
    if (!hasSomethingToRun(request))
        return refuseWithoutProcedure(request);
    if (request.kind == StartKind::Preset)
        return startPresetChannels(request);
    // What gets past this line concerns a single channel: an advanced start, a jump, a modified
    // test or a move between levels.
    if (!advanced.AdvStart && request.kind != StartKind::SuspendModifyResume && !movesBetweenLevels(request))
        return startSelectedChannels(request);

    // A test that goes on keeps its mass. The channel is checked as it is behind the question.
    if (advanced.AdvStart && !advanced.JumpStart && !advanced.AppendToArchive
        && isSelected(advanced.AdvChannel)) {
        const tl::expected<float, Objection> mass = askMass(request, advanced.AdvChannel);
        if (!mass)
            return ReportStartError(request, mass.error());
        // The preparation reads the mass from the request, so the answer is put there.
        request.Mass = *mass;
    }
    if (const Checked prepared = prepareOneChannel(request, advanced); !prepared)
        return ReportStartError(request, prepared.error());
    confirmStart(request, true);
    return StartResult::Accepted;
}

extern "C" void StartTestDLL(const TStartTestParams *params)
{
    base::guarded(Place::StartTestDLL, [&]() -> Result<void> {
        if (!params)
            return failure("StartTestDLL was called without a start record.");
        StartTestOnChannels(unpack(*params));
        return {};
    });
}

} // namespace engine::start
