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
    if (files.value_or(0) > mostArchiveFiles) {
        alert("There are too many files in the Archive folder.\r\n"
              "This will slow down the performance and ultimately cause loss of data.\r\n"
              "Please move some of these files to a save location immediately.");
    }
}

Result<void> checkIsShown(int channel)
{
    const std::set<int> selected = start::selectedChannels();
    if (selected.contains(channel) || stateOf(channel) == Suspended)
        return {};
    return failure(QString("Channel %1 is shown, but \"Start test\" would start %2. Correct the selection on "
                           "the tab \"Normal\".")
                       .arg(shownNumber(channel))
                       .arg(start::namesOf(selected)));
}

// A refusal without words is not shown.
Result<void> checkChannels(const StartCommand &command)
{
    if (isOneOf(settings().SystemType, 4, 5) && CountSelected() > 1)
        return failure("You can only start one channel at the time");
    if (command.fromChartTab)
        return failure("Cannot start tests from this tab.");
    if (!command.channel)
        return failure({});

    const ChannelState inFocus = stateOf(*command.channel);
    const bool any =
        CountSelected() > 0 || inFocus == Suspended || (command.AllowJumpStart && inFocus == Active);
    if (command.AllowJumpStart && any
        && ProcUsesEnvChamber(platform::trimmedText(state().positions[*command.channel].ProcName)))
        return failure("EV chambers and Jump To are not compatible");
    if (const Result<void> checked = start::checkIsInMainProcedure(*command.channel);
        command.AllowJumpStart && !checked)
        return checked;
    if (settings().AutoSMBheader && CountSMBSelected() > 1)
        return failure("Automatic SMB header read is not compatiple with multi-start.");
    if (!any)
        return failure("No channels selected.");
    return command.fromDetailedTab ? checkIsShown(*command.channel) : Result<void>();
}

Result<bool> openScreen(QWidget &mainWindow, const StartCommand &command)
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
    return openStartDialog(
        mainWindow,
        {.channel = *command.channel, .jump = command.AllowJumpStart, .fromBarcode = command.fromBarcode});
}

} // namespace

bool RunStartDialogs(QWidget &mainWindow, const StartCommand &command)
{
    Result<bool> opened = false;
    const std::optional<RuntimeError> error = trapped([&] {
        opened = start::checkStartRights(start::selectedChannels()).and_then([&] {
            if (!command.AllowJumpStart)
                warnOfFullArchive(mainWindow);
            return checkChannels(command).and_then([&] { return openScreen(mainWindow, command); });
        });
    });
    if (error)
        alert("General start error. " + error->text());
    else if (!opened && !opened.error().isEmpty())
        alert(opened.error());
    return opened.value_or(false);
}

void startWithFile()
{
    dll::SetMayStartCallBack([](const qint32 *channels, qint32 count) {
        const Result<void> allowed = start::checkStartRights({channels, channels + count});
        if (!allowed)
            alert(allowed.error());
        return allowed.has_value();
    });
    dll::ShowFileStartForm();
}

void jumpCommand(QWidget &mainWindow, int channel)
{
    if (IsAllowed(Right::StartTests, channel) && dll::T5STFLAG(channel) == 0
        && isOneOf(stateOf(channel), Active, Suspended))
        RunStartDialogs(mainWindow, {.channel = channel, .AllowJumpStart = true});
}

} // namespace frontend
