/*
 * Starts new tests on the selected channels. What the channels have in common, the names, the file
 * contents and the description, is gathered once in a Test; then the masses are asked for, and the
 * channels are prepared one after the other and confirmed together. Since the operator's answers
 * take time while the tester goes on, the list of channels is fixed early and each channel is
 * tested again before it is touched. Preparing a channel puts it in state Start and fills its
 * pending start, from which it is loaded later. Preset channels take a shorter path without
 * questions.
 */
#include "engine/start/request/selectedchannels.h"

#include "engine/api/start.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/regimefiles.h"
#include "engine/start/files/section/devices.h"
#include "engine/start/files/section/initialdata.h"
#include "engine/start/procedures/calltree.h"
#include "engine/start/procedures/missingvalues.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/confirmation.h"
#include "engine/start/request/names.h"
#include "engine/start/request/options.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"

#include <QScopeGuard>

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// What all channels of the request have in common.
struct Test {
    // Without the extension, which enterTest adds for each channel. With "Cell" the data file is
    // called "Cell." followed by the formatted channel number.
    QString name;
    QString procedure;
    QString sourcePath;
    QByteArray content; // of the procedure
    CalledFiles calledFiles;
    QString description;
    bool needsNoOperator = false;
};

Test testOf(const StartRequest &request)
{
    const RegimeSlot slot = regimeSlotOf(request);
    // The names of a regime slot go before those of the request. A start that gets its data name
    // from a slot, or that belongs to a regime, goes on without an operator.
    Test test{.name = slot.dataName.isEmpty() ? request.TName : slot.dataName,
              .needsNoOperator = !slot.dataName.isEmpty() || !request.RegimeName.isEmpty()
                                 || !request.RegimeProcName.isEmpty()};
    if (asksForRandomName(test.name))
        test.name = MakeRandomTestName();
    // Added after a random name has been made, so that the suffix marks the regime's first line
    // with such a name too.
    if (!request.RegimeName.isEmpty())
        test.name += firstRegimeSuffix;

    // Without a regime's procedure, the name is also the name of the file in the procedure folder.
    // A regime's line is read from the active regime folder under the slot's entry name, while the
    // channel shows RegimeProcName.
    if (request.RegimeProcName.isEmpty()) {
        test.procedure = slot.entryName.isEmpty() ? request.PName : slot.entryName + procedureExtension;
        test.sourcePath = inProcedureFolder(test.procedure);
    } else {
        test.procedure = request.RegimeProcName;
        test.sourcePath = inActiveRegimeFolder(slot.entryName);
    }
    return test;
}

// A formation shell asks for a new test with the same kind, but without a regime's procedure.
bool isNextInRegime(const StartRequest &request)
{
    // Both conditions are needed: the callers skip the checks and clean-ups of a new test when
    // this is true.
    return request.kind == StartKind::NextInRegime && !request.RegimeProcName.isEmpty();
}

bool isConcerned(const StartRequest &request, int channel)
{
    const VBPositionData &position = shared().positions[channel];
    // A regime that goes back to its first line is at position 0 for the moment, like no regime at all.
    const bool fits = request.kind == StartKind::NextInRegime
                          ? channel == request.channel
                          : request.RegimeProcName.isEmpty() == (position.RegimePos == 0);
    // For other kinds, "fits" is true when request and position agree about being in a regime.
    // With an empty RegimeProcName, a channel at RegimePos 0 fits and one at RegimePos 2 doesn't.
    // State Selected is required in each case, so a channel drops out once it has been prepared.
    return position.Stat == ChannelState::Selected && fits && !base::isUnderMaintenance(channel)
           && neighbours::remote().mayStart(channel);
}

std::vector<int> concernedChannels(const StartRequest &request)
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (isConcerned(request, channel))
            channels.push_back(channel);
    }
    return channels;
}

// An operator's start is refused as the channel is loaded, but by then a client has its answer.
Checked checkIsThere(const Test &test)
{
    if (!neighbours::remote().isServingRequest())
        return {};
    if (!platform::fileExists(test.sourcePath))
        return objection(StartResult::NoProcedure,
                         QString("The procedure \"%1\" does not exist.").arg(test.procedure));
    // Only a file that can be read and has no steps is refused here; a failed reading passes.
    if (const Result<ProcedureFile> file = readProcedureFile(test.sourcePath); file && file->steps().empty())
        return objection(StartResult::NoProcedure,
                         QString("The procedure \"%1\" has no steps.").arg(test.procedure));
    return {};
}

Checked checkTest(const StartRequest &request, const Test &test)
{
    // Another channel's regime of the same name may be ahead, and has archived its data of this line.
    const bool goesOn = isNextInRegime(request);
    // The checks run in this order and the first objection ends the chain. Nothing has been
    // entered for a channel yet, so a refusal leaves the positions as they were.
    return checkTestName(test.name)
        .and_then([&] { return goesOn ? Checked() : checkNameIsUnique(test.name); })
        .and_then([&] { return checkChamberIsFree(request.ChamberNum, StartResult::ChamberInUse); })
        .and_then([&] { return checkCANPositionIsFree(request.CANpos, request.CANprof); })
        .and_then([&] { return checkProcedureName(test.procedure); })
        .and_then([&] { return goesOn ? Checked() : checkIsThere(test); });
}

// The files are read once for all channels: somebody may be editing them. A running regime has what it calls
// since it began.
void takeFiles(const StartRequest &request, Test &test)
{
    // The called files are found from this content and not from a second reading, so both belong
    // to the same state of the procedure.
    test.content = presentContent(test.sourcePath);
    if (!isNextInRegime(request))
        test.calledFiles = presentCalledFiles(test.content);
}

void enterTest(const StartRequest &request, const Test &test, int channel)
{
    VBPositionData &position = shared().positions[channel];
    neighbours::remote().ClearDirectMode(channel);
    position.SMRFlag = u8(StartFlag::NewTest);
    // From here on isConcerned turns the channel down, as it is no longer Selected. The position
    // is stored later, after the confirmation.
    base::publishState(channel, ChannelState::Start, base::Stored::Later);
    // The next line of a regime carries on with the called files and the refresh settings that the
    // channel already has, so they may not be dropped for it.
    if (!isNextInRegime(request)) {
        link::forgetSuspendedAlone(channel);
        link::letRun(channel);
        dropCalledFiles(channel);
        DeleteActiveProcedureCopies(channel);       // of a start that the program's end cut short
        neighbours::devices().stopRefresh(channel); // the dialog may have read that of an archived test
    }
    // The assignment replaces the whole entry, so nothing of an earlier request, such as its
    // advanced record or its stopped test, is carried over.
    pendingStart(channel) = {.kind = request.kind,
                             .procedure = test.content,
                             .calledFiles = test.calledFiles,
                             .initialData = enteredInitialData(initialDataKind(request))};
    enterCycles(channel, request.StartCycle, request.TotCycles);
    SetChannelProcName(channel, test.procedure);
    SetChannelProcDesc(channel, test.description);
    SetChannelDataFileName(channel, test.name + "." + base::FormatChannelNumber(channel));
    SetChannelComment(channel, request.TestComment);
    // Written from the same bytes as the pending start holds, so the copy and the loaded procedure
    // agree even if the source is edited meanwhile.
    keepProcedureCopy(channel, test.content);
}

void beginRegime(const StartRequest &request, const Test &test, int channel)
{
    // The first line has position 1, because 0 stands for a channel without a regime in
    // isConcerned.
    shared().positions[channel].RegimePos = 1;
    // The regime runs up to the line that is missing, and the file may be put there in time.
    if (const Result<void> copied = CopyRegimeProcedures(channel, request.RegimeName, test.name); !copied)
        ReportStartError(request, {StartResult::Accepted, "The regime is not complete. " + copied.error()});
}

void prepareChannel(const StartRequest &request, const Test &test, int channel, float mass)
{
    constexpr int remoteInitialData = 8;
    VBPositionData &position = shared().positions[channel];
    // The mass comes separately and not from the request, since each channel may have been given
    // its own.
    position.Mass = mass;
    position.ID = *shared().userId;
    enterTest(request, test, channel);

    enterOptions(request, channel);
    neighbours::devices().LoadCANProfile(request.CANpos, -1, request.CANprof);
    if (!isNextInRegime(request))
        keepCANProfile(channel);
    // The value 8 is kept only when the request has neither a procedure name nor a test name. In
    // all other cases the kind is worked out from the request.
    if (position.AddInitInfo != remoteInitialData || !request.PName.isEmpty() || !request.TName.isEmpty())
        position.AddInitInfo = initialDataKind(request);
    keepInitialData(channel);
    // RegimeName is set only when a regime begins; its later lines come with RegimeProcName and
    // don't copy the procedures again.
    if (!request.RegimeName.isEmpty())
        beginRegime(request, test, channel);
    assignChamber(channel, request.ChamberNum);
}

void ApplyPresetStartData(const StartRequest &request, const Test &test, int channel)
{
    enterTest(request, test, channel);
    VBPositionData &position = shared().positions[channel];
    // Missing values are replaced and not refused: a mass of 0 or less becomes 1, a negative crate
    // becomes 0.
    position.Mass = request.Mass > 0 ? request.Mass : 1;
    position.Volume = position.Area = 1;
    // A gain above highestGain falls back to 0, as does any gain on a high power system.
    position.VGain = request.VGain <= highestGain && !link::isHighPowerSystem() ? request.VGain : 0;
    position.CrateVal = request.Crate > 0 ? request.Crate : 0;
    position.Prate = position.Vrate = position.Rrate = position.Irate = position.Erate = 0;
    position.PresetData = 1;
    // Stored at once, whereas the channels of startSelectedChannels wait for the confirmation.
    base::storePosition(channel);
}

void storeConfirmed(const std::vector<int> &channels)
{
    for (const int channel : channels) {
        // A channel may have left state Start during the confirmation, and one that is shown in a
        // dialog isn't stored here.
        if (shared().positions[channel].Stat == ChannelState::Start
            && !neighbours::dialogs().ChanShown(channel))
            base::storePosition(channel);
        // Polls between two channels, so that a long list of positions to store doesn't keep the
        // boards waiting.
        link::pollDueBoards();
    }
}

struct Masses {
    std::vector<std::pair<int, float>> entered; // by channel, up to the first that can't be started
    Checked checked;
};

// Asks for all masses before any channel is prepared: a test that calls a subroutine while the operator types
// has every prepared channel started.
Masses askMasses(const StartRequest &request, const std::vector<int> &channels)
{
    Masses masses;
    // Ends at the first objection but keeps the masses entered before it. If the third of three
    // questions is cancelled, two entries remain beside the objection.
    for (const int channel : channels) {
        if (!isConcerned(request, channel))
            continue;
        // prepareChannel puts the user's number into ID, so a value other than 0 means that the
        // channel is already held.
        if (shared().positions[channel].ID != 0)
            masses.checked = objection(StartResult::ChannelInUse,
                                       QString("Channel %1 is in use.").arg(base::shownNumber(channel)));
        else if (const tl::expected<float, Objection> mass = askMass(request, channel))
            masses.entered.emplace_back(channel, *mass);
        else
            masses.checked = tl::unexpected(mass.error());
        if (!masses.checked)
            break;
    }
    return masses;
}

// A board needs a moment between these commands, so the boards take turns.
void setRelays(const std::vector<int> &channels)
{
    constexpr double restSeconds = 0.012;
    // Ordering by boards lets the rest of one board pass while another gets its command; the rest
    // is 0.012 s for each board.
    for (const int channel : link::inTurnsOfBoards(channels)) {
        link::SendRelayDefault(channel);
        link::restBoard(link::boardNumberOf(channel), restSeconds);
        link::pollAndSupervise();
    }
}

} // namespace

tl::expected<float, Objection> askMass(const StartRequest &request, int channel)
{
    // A regime's later line and a silent request must not open a question, so they go on with mass
    // 0.
    if (!request.RegimeProcName.isEmpty() || (request.UseSpecCap && request.silent))
        return 0;
    if (!request.UseSpecCap)
        return request.Mass > 0 ? request.Mass : 0;
    std::optional<QString> answer = platform::askText(
        "Specific capacity",
        QString("Enter Mass in grams for specific capacity of channel %1").arg(base::shownNumber(channel)),
        "1");
    if (!answer)
        return objection(StartResult::Cancelled, {});
    // A decimal comma is accepted: "1,5" is read as 1.5. Text that is no number becomes -1 and is
    // refused together with 0 and negative entries.
    const double mass = platform::parseFloat(answer->replace(u',', u'.')).value_or(-1);
    if (mass <= 0)
        return objection(StartResult::InvalidEntry, "Invalid entry.");
    return float(mass);
}

StartResult startSelectedChannels(const StartRequest &request)
{
    Test test = testOf(request);
    if (const Checked checked = checkTest(request, test); !checked)
        return ReportStartError(request, checked.error());
    // While the operator is being asked, a remote client may select channels for a start of its own.
    const std::vector<int> concerned = concernedChannels(request);
    const std::vector<neighbours::ChannelStartData> clientsData =
        test.needsNoOperator ? std::vector<neighbours::ChannelStartData>() : confirmClientsData(concerned);
    // Read after the confirmation of the clients' data, so that the content is what the files hold
    // when the operator has answered.
    takeFiles(request, test);
    test.description = formats::ReadProcDescFast(test.sourcePath);

    const Masses masses = askMasses(request, concerned);
    std::vector<int> prepared;
    // Works on the list by reference and runs at each return below, so the relays are also set for
    // channels that were prepared before an objection ended the start.
    const auto atEnd = qScopeGuard([&] { setRelays(prepared); });
    for (const auto &[channel, mass] : masses.entered) {
        // The tester went on while the operator was being asked.
        if (!isConcerned(request, channel))
            continue;
        prepareChannel(request, test, channel, mass);
        prepared.push_back(channel);
        // Preparing writes files for each channel; polling in between keeps the supervision of
        // running tests going.
        link::pollAndSupervise();
    }
    // An objection during the questions is reported only now, after the channels with a mass have
    // been prepared.
    const StartResult result =
        masses.checked ? StartResult::Accepted : ReportStartError(request, masses.checked.error());
    if (result == StartResult::ChannelInUse)
        return result;
    // With channels prepared, a cancelled question doesn't end the start: they are confirmed below
    // and the result still tells of the cancelling.
    if (prepared.empty() && result == StartResult::Cancelled)
        return result;
    // Reached without an objection when no channel was concerned, or when all of them changed
    // while the operator was being asked.
    if (prepared.empty())
        return ReportStartError(request,
                                {StartResult::NoChannels, "No Channels were selected to be started."});
    confirmStart(request, test.needsNoOperator, prepared, clientsData);
    if (!isNextInRegime(request)) // whose position is not complete yet
        storeConfirmed(prepared);
    // Takes the content that was read for the start, so the message speaks of what is going to be
    // loaded.
    tellMissingValues(test.procedure, test.content, prepared);
    return result;
}

StartResult startPresetChannels(const StartRequest &request)
{
    // Only the two names are checked. No mass is asked for, and what the request lacks is filled
    // in by ApplyPresetStartData.
    Test test{
        .name = request.TName, .procedure = request.PName, .sourcePath = inProcedureFolder(request.PName)};
    const Checked checked =
        checkTestName(test.name).and_then([&] { return checkProcedureName(test.procedure); });
    if (!checked)
        return ReportStartError(request, checked.error());
    takeFiles(request, test);
    test.description = ProcFileDescription(test.sourcePath);
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        // A negative channel number means all that are concerned; otherwise just the one named is
        // prepared.
        if (isConcerned(request, channel) && (request.channel < 0 || request.channel == channel))
            ApplyPresetStartData(request, test, channel);
    }
    confirmStart(request, true);
    return StartResult::Accepted;
}

} // namespace engine::start
