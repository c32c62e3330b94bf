/*
 * Carries out maintenance commands that get by with simple questions and messages: resetting
 * boards, printing calibration dates, opening the event log and storing the channel tables. Each
 * works on the shared settings and state, and the first three report their own failures, while
 * storeChannelTables hands its result to the caller. Boards and channels are counted from 0 inside
 * and converted only where text is made for the operator.
 */
#include "frontend/maintenance/menu/commands.h"

#include "formats/typedlist.h"
#include "frontend/startup/config/channelfiles.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "passwords/passwords.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/processes/programs.h"
#include "platform/texts/namedbynumber.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "printing/printer/printer.h"
#include "records/channel.h"
#include "records/holdstest.h"

namespace frontend {
namespace {

// The first page has a title and an empty line above its channels, later pages a single empty
// line. Channels 0 to 51 go on page one, 52 to 102 on page two, and 103 starts page three.
constexpr int channelsOnFirstPage = 52;
constexpr int channelsOnLaterPages = 51;

// Board addresses run from 0 to one less than this sum over all the kinds of board.
int boardCount()
{
    const Settings &s = settings();
    return s.Channel_Controller_Boards + s.Auxiliary_Input_Boards + s.Smart_Battery_Boards + s.SMB2_Boards
           + s.SMB3_Boards + s.SMB4_Boards;
}

bool runsTest(const records::VBPositionData &position)
{
    using enum ChannelState;
    // A position without a controller still counts when it holds a test, so that the operator is
    // warned of that test as well.
    return platform::isOneOf(position.Stat, Active, Starting, Waiting, EDA, SMBRefresh)
           || (position.Stat == NoController && records::holdsTest(position));
}

QString resetQuestion(const std::vector<int> &boards)
{
    std::vector<qint64> numbers, channels;
    for (const int board : boards)
        numbers.push_back(board + 1);
    for (int channel = 0; channel < channelCount(); ++channel) {
        // BrdNr counts from 0 like `boards`, so it is compared with those and not with the raised
        // numbers made for the text.
        if (runsTest(state().positions[channel])
            && std::ranges::count(boards, state().extParams[channel].BrdNr) > 0)
            channels.push_back(shownNumber(channel));
    }
    const QString question = "Reset " + platform::namedByNumber("Board", numbers) + '?';
    if (channels.empty())
        return question;
    return question + (channels.size() == 1 ? " A test runs on " : " Tests run on ")
           + platform::namedByNumber("channel", channels) + '.';
}

// Anew when a test has begun or ended behind the open question.
bool confirmResetOf(const std::vector<int> &boards)
{
    // The question is never empty, so it is asked at least once. After a yes the loop builds it
    // anew: the same text ends the loop, a different one is put to the operator again.
    for (QString asked; asked != resetQuestion(boards);) {
        asked = resetQuestion(boards);
        if (!platform::confirmCarefully(asked))
            return false;
    }
    return true;
}

QString datesLine(int channel)
{
    const records::TVBExtParam &dates = state().extParams[channel];
    // Zero characters in the stored text become spaces, so they don't reach the printer and the
    // columns keep their width.
    const auto text = [](const auto &field) { return platform::fieldText(field).replace(QChar(0), u' '); };
    return QString("%1 : I : ").arg(shownNumber(channel), 3) + text(dates.Idt) + "  V : " + text(dates.Vdt)
           + "  Ext : " + text(dates.extdt);
}

void printDates(printing::TPrinter &printer)
{
    printer.Canvas().Font = {.Name = "Courier New", .Size = 8};
    int line = 0;
    const auto print = [&](const QString &text) {
        // The line number gives the height on the page and then moves on, so each call prints
        // below the one before.
        printer.Canvas().TextOut({0, line++ * printer.Canvas().TextHeight()}, text);
    };
    print("TREVIK   " + platform::formatDateTime(u"M/d/yyyy H:mm", platform::now()));
    print({});
    for (int channel = 0; channel < channelCount(); ++channel) {
        // Must come before the channel is printed, so that the channel becomes the first on the
        // new page.
        if (channel >= channelsOnFirstPage && (channel - channelsOnFirstPage) % channelsOnLaterPages == 0) {
            printer.NewPage();
            line = 1;
        }
        print(datesLine(channel));
    }
}

} // namespace

void resetBoards()
{
    const std::optional<QString> password = platform::askSecret({}, "Enter Customer Service password");
    // A cancelled or empty password gives plain false, not an error. Only a failed check raises a
    // message; a password that doesn't match just ends the command.
    const Result<bool> admitted =
        password && !password->isEmpty()
            ? passwords::matchesSetting(systemFile(u"System.ini"), passwords::customerService, *password)
            : false;
    if (!admitted)
        alert(admitted.error());
    if (!admitted.value_or(false))
        return;

    // An empty range text would mean every board. Its numbers count from 0, those of all messages from 1.
    const QString list = platform::trim(
        platform::askText({}, "Enter board address to reset starting from 0").value_or(QString()));
    if (const Result<void> checked = formats::checkTypedList(list); !checked)
        return alert(checked.error());
    const QByteArray range = platform::toAnsi(list);
    std::vector<int> boards;
    // Goes through the existing addresses and asks the engine whether each is in the typed range,
    // so an address at or above boardCount() has no effect. An empty range selects no board.
    for (qint32 board = 0; !range.isEmpty() && board < boardCount(); ++board) {
        if (dll::IsInRange(range.constData(), &board))
            boards.push_back(board);
    }
    // With no board selected there is neither a question nor a reset.
    if (!boards.empty() && confirmResetOf(boards))
        std::ranges::for_each(boards, dll::ResetBoard);
}

void printCalibrationDates(QWidget *parent)
{
    printing::TPrinter &printer = printing::Printer();
    if (!printer.runPrintDialog(0, parent))
        return;
    printer.Title = "Calibration dates";
    // An error from BeginDoc skips the printing and reaches the alert below. A document that was
    // not begun without an error counts as success, so it ends without a message.
    const Result<void> printed = printer.BeginDoc().and_then([&](bool begun) -> Result<void> {
        if (!begun)
            return {};
        printDates(printer);
        return printer.EndDoc();
    });
    if (!printed)
        alert(printed.error());
}

void showEventsLog()
{
    const Result<qint64> started =
        platform::startProgram(paths().TrevikPath + "\\TvkSysEvents.exe", {systemFile(u"SysEvent.log")});
    if (!started)
        alert(started.error());
}

Result<void> storeChannelTables()
{
    // Every entry gets its own index as its number before the tables are written, so the files
    // agree with the positions in the array.
    for (int channel = 0; channel < channelCount(); ++channel)
        state().chParms[channel].number = qint16(channel);
    const Result<void> stored = storeAllChannels();
    // The positions are stored even if the channel tables failed; the result returned tells of the
    // tables alone.
    dll::StorePosXX(-1);
    return stored;
}

} // namespace frontend
