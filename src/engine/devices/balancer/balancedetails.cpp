/*
 * Answers what can be shown of, and done with, the balancer boards of a channel. The channel
 * functions find their way through firstBoardOf, which searches the board table on each call, so
 * nothing is cached here. The text functions turn one board into a table row whose columns have to
 * match the captions.
 */
#include "engine/devices/balancer/balancedetails.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/devices/balancer/cellbalance.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/programs.h"
#include "records/channelstate.h"

namespace engine::devices {
namespace {

// Finds the board that leads the channel's group or works alone; group members are passed over.
// Boards without a channel carry a negative TestChan, so a negative channel could match one, and
// the check in the return discards it.
const TBalancerBoard *firstBoardOf(int channel)
{
    const auto boards = BalanceData();
    const auto first = std::ranges::find_if(boards, [&](const TBalancerBoard &board) {
        return board.TestChan == channel && board.GroupOrder != TBalancerBoard::Member;
    });
    return channel < 0 || first == boards.end() ? nullptr : &*first;
}

QString errorText(int error)
{
    // Each row holds the last code its text covers, so the rows must stay ascending: 9 passes 6
    // and stops at 14, "Unexpected V", while 38 passes them all and becomes "Error 38".
    static constexpr std::pair<int, const char *> textsUpTo[] = {
        {0, "OK"},          {1, "Timeout"},       {2, "Network issue"},
        {3, "Cancelled"},   {4, "Bad info"},      {5, "V too high"},
        {6, "Too hot"},     {14, "Unexpected V"}, {22, "Open Cell Conn."},
        {30, "V too high"}, {37, "Over V on C/D"}};
    for (const auto &[last, text] : textsUpTo) {
        if (error <= last)
            return text;
    }
    return QString("Error %1").arg(error);
}

QString statusText(BalancerState status)
{
    static constexpr std::array texts = {"Available",    "Starting ",          "Active",
                                         "Complete",     "Board Error",        "Comm Error",
                                         "Slave errors", "Slaves out of sync", "Failed Start"};
    return std::size_t(status) < texts.size() ? texts[std::size_t(status)] : "???";
}

QString chartProgram()
{
    const QString program = "Trevik\\PackTrendPane.exe", &folder = base::shared().paths.SysPath;
    // Looks for the program beside the system folder's own tree, by cutting the path where the
    // root folder's name begins. It falls back to drive C if that name is absent or the file does
    // not exist there.
    const qsizetype root = folder.indexOf("Trevik");
    return root >= 0 && platform::fileExists(folder.left(root) + program) ? folder.left(root) + program
                                                                          : "C:\\" + program;
}

} // namespace

std::vector<int> balancedChannels()
{
    std::vector<int> channels;
    for (const TBalancerBoard &board : BalanceData()) {
        // Comparing addresses lists a channel once, at its first board, and leaves out group
        // members and boards without a channel.
        if (&board == firstBoardOf(board.TestChan))
            channels.push_back(board.TestChan);
    }
    return channels;
}

std::vector<int> balancersOf(int channel)
{
    const TBalancerBoard *first = firstBoardOf(channel);
    if (!first)
        return {};
    std::vector boards = first->SlaveList;
    // The index comes from pointer subtraction, so firstBoardOf must point into the same table.
    // SlaveList already holds indexes.
    boards.insert(boards.begin(), int(first - BalanceData().data()));
    return boards;
}

QStringList balancerCaptions()
{
    QStringList captions{"Address", "Active", "Error", "Status"};
    for (int cell = 1; cell <= cellsPerBalancer; ++cell)
        captions << QString("Cell %1").arg(cell);
    return captions;
}

QStringList balancerTexts(const TBalancerBoard &board)
{
    const QString status = statusText(board.Status);
    QStringList texts{board.IPAddress};
    if (board.Status == BalancerState::CommError)
        texts << status << status;
    else
        texts << (board.Active ? "ON" : "OFF") << errorText(board.ReportedError);
    texts << status;
    for (const float volts : board.Voltage)
        texts << (board.Active ? QString::asprintf("%.3f V", double(volts)) : " - ");
    return texts;
}

bool mayClearBalancerErrors(int channel)
{
    return firstBoardOf(channel) && base::stateOf(channel) != records::ChannelState::Active;
}

void clearBalancerErrors(int channel)
{
    if (!mayClearBalancerErrors(channel))
        return;
    StopAndClearBalancing(channel);
    // Without this reset a count above the limit would bring FailedStart back at the next state
    // update.
    for (TBalancerBoard &board : BalanceData()) {
        board.FailedStartCount = 0;
        board.BalanceStarting = false;
    }
}

bool mayChartBalancing(int channel)
{
    const TBalancerBoard *first = firstBoardOf(channel);
    return first && first->Status != BalancerState::CommError && first->ReportedError == 0;
}

Result<void> startBalancerChart(int channel)
{
    const TBalancerBoard *first = firstBoardOf(channel);
    const QString program = chartProgram();
    const QString record = first ? FindActiveBalancerTest(first->IPAddress) : QString();
    // A channel without a board ends here too, because its record name stays empty.
    if (record.isEmpty() || !platform::fileExists(record))
        return failure("The balancers record nothing at the moment. Start a test with a balancing step on "
                       "this channel.");
    return platform::startProgram(program, {platform::nativePath(record)}).map([](qint64) {});
}

} // namespace engine::devices
