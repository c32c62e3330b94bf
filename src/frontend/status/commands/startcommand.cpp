/*
 * Takes a start or jump order through a chain of checks to the start dialog. The steps return a
 * Result, the first failure skips the rest, and openOrAlert shows its text. A StartOpening carries
 * the aim, the admitted channels and the jump flag along the chain. A start goes through the
 * selection and its confirmation, while a jump concerns one channel and does without both. A start
 * with a file is left to the engine's window, which calls back here for the rights.
 */
#include "frontend/status/commands/startcommand.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/start/dialogs.h"
#include "frontend/start/rules/checks.h"
#include "frontend/start/rules/startrights.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/files/procedurechecks.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "frontend/status/channels/selection.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "widgets/windows/longwork.h"

namespace frontend {
namespace {

using platform::isOneOf;
using enum records::ChannelState;

constexpr int mostArchiveFiles = 10'000;
constexpr int enginesStartScreen = 9, lastStartScreen = 11;

// Counted on another thread: a large archive would hold up the polling.
void warnOfFullArchive(QWidget &mainWindow)
{
    const auto files = widgets::runLongWork(&mainWindow, "Looking at the Archive folder",
                                            [archive = systemFile(u"Archive")](widgets::Progress &) {
                                                return platform::findFiles(archive, "*.*").size();
                                            });
    // No result counts as 0 files and gives no warning. Exactly 10,000 files pass, 10,001 don't,
    // and the start goes on either way.
    if (files.value_or(0) > mostArchiveFiles) {
        alert("There are too many files in the Archive folder.\r\n"
              "This will slow down the performance and ultimately cause loss of data.\r\n"
              "Please move some of these files to a save location immediately.");
    }
}

// A cell's menu and its label mean that cell alone.
bool isForOneCell(const Aim &aim)
{
    return isOneOf(aim.from, Aim::From::CellMenu, Aim::From::Label);
}

// A free channel replaces the whole selection. A suspended one passes but leaves the selection as
// it was, so checkChannels looks at the channel in focus too.
Result<void> selectAlone(int channel)
{
    if (isFree(channel))
        selectOnly(channel);
    else if (stateOf(channel) != Suspended) // which the dialog offers to start
        return failure(
            QString("Channel %1 isn't free. Clear or reset it before you start another test there.")
                .arg(shownNumber(channel)));
    return {};
}

Result<void> checkChannels(const StartOpening &opening)
{
    const int channel = opening.aim.channel;
    // Types 4 and 5 are two of the high power modes that systemModeText lists.
    if (isOneOf(settings().SystemType, 4, 5) && CountSelected() > 1)
        return failure("You can only start one channel at the time");
    if (opening.aim.from == Aim::From::Chart)
        return failure("Cannot start tests from this tab.");

    const ChannelState inFocus = stateOf(channel);
    // Something to start is a selected channel or a suspended one in focus; for a jump, a running
    // one in focus will do as well. That there is nothing is reported last, after the more
    // specific reasons.
    const bool any = CountSelected() > 0 || inFocus == Suspended || (opening.jump && inFocus == Active);
    if (opening.jump && any && ProcUsesEnvChamber(platform::trimmedText(state().positions[channel].ProcName)))
        return failure("EV chambers and Jump To are not compatible");
    // The check also runs for a plain start, but its failure counts just for a jump.
    if (const Result<void> checked = start::checkPlaysNoWaveform(channel); opening.jump && !checked)
        return checked;
    if (settings().AutoSMBheader && CountSMBSelected() > 1)
        return failure("Automatic SMB header read is not compatiple with multi-start.");
    return any ? Result<void>() : failure("No channels selected.");
}

// True when the dialog reports that it opened, and false without an error when the engine shows
// its own window or nothing came of it. Screens 0 to 11 are valid, and 9 is the engine's.
Result<bool> openScreen(QWidget &mainWindow, const StartOpening &opening)
{
    const int screen = settings().Initialization_Screen;
    if (screen == enginesStartScreen) {
        dll::ShowInit9();
        return false;
    }
    if (screen < 0 || screen > lastStartScreen) {
        return failure(QString::asprintf("% d", screen)
                       + " is not a valid initialization screen type. Please check the System.ini file.");
    }
    return openStartDialog(mainWindow, opening);
}

// The opening is taken by value because the confirmed channels are written into its aim.
Result<bool> openForStart(QWidget &mainWindow, StartOpening opening)
{
    Aim &aim = opening.aim;
    // Read once before the question, so the channels that start are those the operator confirmed,
    // even if the selection changes meanwhile.
    const std::set<int> starting = start::selectedChannels();
    // One that is suspended is still to be ticked.
    if (stateOf(aim.channel) != Suspended) {
        if (!confirmStartOf(starting, aim, false))
            return false;
        aim.toStart = starting;
    }
    return openScreen(mainWindow, opening);
}

// Handles two ways to fail: an error that is raised, which leaves opened at false, and a failure
// that is returned. A plain false passes without a message, and the caller gets false in all three
// cases.
bool openOrAlert(const std::function<Result<bool>()> &open)
{
    Result<bool> opened = false;
    const std::optional<RuntimeError> error = trapped([&] { opened = open(); });
    if (error)
        alert("General start error. " + error->text());
    else if (!opened)
        alert(opened.error());
    return opened.value_or(false);
}

} // namespace

bool RunStartDialogs(QWidget &mainWindow, const Aim &aim)
{
    // For a cell's menu or label the right is needed for that cell alone, whatever else is
    // selected.
    const StartOpening opening{
        .aim = aim, .admitted = isForOneCell(aim) ? std::set{aim.channel} : start::selectedChannels()};
    return openOrAlert([&] {
        return start::checkStartRights(opening.admitted)
            .and_then([&] { return isForOneCell(aim) ? selectAlone(aim.channel) : Result<void>(); })
            .and_then([&] {
                // Counting the files can take a while, so it waits until the rights and the cell
                // are settled.
                warnOfFullArchive(mainWindow);
                return checkChannels(opening);
            })
            .and_then([&] { return openForStart(mainWindow, opening); });
    });
}

void jumpCommand(QWidget &mainWindow, const Aim &aim)
{
    const int channel = aim.channel;
    // The right may bring up a login, so whether the channel has stopped is checked after it.
    if (!IsAllowed(Right::StartTests, channel) || dll::T5STFLAG(channel) != 0
        || !isOneOf(stateOf(channel), Active, Suspended) || !requireUnchanged(aim, Needed::NotStopped))
        return;
    const StartOpening opening{.aim = aim, .jump = true, .admitted = {channel}};
    openOrAlert(
        [&] { return checkChannels(opening).and_then([&] { return openScreen(mainWindow, opening); }); });
}

void startWithFile()
{
    // Set before the window opens, so the check is in place when the operator starts something
    // there. The channels are gathered into a set, where one that is listed twice counts once.
    dll::SetMayStartCallBack([](const qint32 *channels, qint32 count) {
        const Result<void> allowed = start::checkStartRights({channels, channels + count});
        if (!allowed)
            alert(allowed.error());
        return allowed.has_value();
    });
    dll::ShowFileStartForm();
}

} // namespace frontend
