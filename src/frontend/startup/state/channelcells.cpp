/*
 * Turns a channel's state into the text and colours of its cell in the status grid. UpdateMsGrd
 * builds the cell from the look of the state and the marks behind it, and SetActiveColors lays the
 * ground of the running mode over an active one. Both compare with the stored cell and tell the
 * main window only of a difference. changeState writes no cell itself, but passes the new state to
 * the engine.
 */
#include "frontend/startup/state/channelcells.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/mainwindow.h"
#include "records/position.h"

namespace frontend {
namespace {

using records::Color;

// Red is the low byte and blue the high one: brown, 0x0040C0, is red 0xC0, green 0x40 and no blue.
constexpr Color black = 0x000000, white = 0xFFFFFF, grey = 0x808080, red = 0x0000FF, green = 0x00FF00,
                blue = 0xFF0000, yellow = 0x00FFFF, cyan = 0xFFFF00, lightCyan = 0xFFFF80, violet = 0xEE82EE,
                pink = 0xFF80FF, brown = 0x0040C0;

enum ProfilingSlot { AllCells = 87, OneCell = 88, ActiveColors = 89 };
// The values index the suffixes in addFraStatus, so both must keep the same order.
enum FraStatus { NotQueued, Queued, Measuring, Interrupted, Measured, Failed };

// The padding behind the name goes first, so that channel 12 reads "12 FRA Run" while Measuring. A
// code above Failed shows as its number, say 7, in the colours of the state. A negative one reads
// like Failed, on red, but keeps its text colour.
void addFraStatus(ChannelCell &cell, int status)
{
    static const QStringList suffixes = {"", " in Q", " Run", " Susp", " Cmpl", " Prbl"};
    cell.text =
        cell.text.trimmed() + suffixes.value(status < 0 ? Failed : status, QString(" %1").arg(status));
    if (status == Interrupted) {
        cell.textColor = stateLook(ChannelState::Suspended).textColor;
        cell.backColor = stateLook(ChannelState::Suspended).backColor;
    } else if (status == Failed || status < 0) {
        cell.backColor = red;
        if (status == Failed)
            cell.textColor = black;
    }
}

void updateCell(int channel)
{
    const records::VBPositionData &position = state().positions[channel];
    if (position.Stat > ChannelState::SMBRefresh)
        return;
    const StateLook &look = stateLook(position.Stat);
    // Built from the state alone, so an active channel loses its mode's ground until
    // SetActiveColors sets it again.
    ChannelCell cell{QString::number(shownNumber(channel)) + u' ' + look.name, look.textColor,
                     look.backColor};
    addStateMarks(cell, channel);
    if (std::exchange(state().cells[channel], cell) != cell)
        mainWindow().cellChanged(channel);
}

} // namespace

const StateLook &stateLook(ChannelState state)
{
    static const StateLook StateNames[] = {
        {"Available", black, white},  {"Selected ", green, white}, {"Active   ", blue, white},
        {"Suspended", violet, white}, {"Completed", green, white}, {"Problem  ", white, red},
        {"Not/Avl  ", cyan, white},   {"Reset    ", green, white}, {"Start    ", yellow, white},
        {"PWR Fail ", red, white},    {"No Cntllr", white, red},   {"ShutDown ", violet, white},
        {"Starting ", yellow, white}, {"Blocked  ", black, grey},  {"Waiting  ", black, pink},
        {"FRA      ", green, white},  {"Rem Maint", blue, white},  {"Not USED ", black, grey},
        {"N/A      ", black, grey},   {"No Access", black, grey},  {"SMB Refre", violet, white},
        {"         ", black, black},
    };
    // Values past the table take its last row, the blank one: with 22 rows, 500 becomes 21.
    return StateNames[std::min(std::size_t(state), std::size(StateNames) - 1)];
}

Color modeColor(records::Mode mode)
{
    switch (mode) {
        using enum records::Mode;
    case Charge:
    case PulseCharge:
    case ScanCharge:
        return green;
    case Discharge:
    case PulseDischarge:
    case ScanDischarge:
        return lightCyan;
    case Rest:
        return yellow;
    case WaitingForChamber:
        return pink;
    case ExternalCharge:
    case ExternalDischarge:
        return brown;
    default:
        return black;
    }
}

void addStateMarks(ChannelCell &cell, int channel)
{
    if (state().positions[channel].SMBbrd != 0 && settings().hasSmartBatteryBoards())
        cell.text += u'*';
    if (stateOf(channel) == ChannelState::EDA)
        addFraStatus(cell, dll::FRATestChanStat(channel));
}

void UpdateMsGrd(int channel)
{
    if (!state().GridReady || channel >= channelCount())
        return;
    const Profiled profiled(channel < 0 ? AllCells : OneCell);
    if (channel >= 0)
        return updateCell(channel);
    for (int each = 0; each < channelCount(); ++each)
        updateCell(each);
}

void SetActiveColors(int channel, int modeCode)
{
    // The index is checked first, since stateOf throws on a wrong one.
    if (!state().cells.has(channel) || stateOf(channel) != ChannelState::Active)
        return;
    const Profiled profiled(ActiveColors);
    // Only the low byte is the mode: 0x0103 counts as 3.
    const Color color = modeColor(records::Mode(modeCode & 0xFF));
    if (std::exchange(state().cells[channel].backColor, color) != color)
        mainWindow().cellChanged(channel);
}

void changeState(int channel, ChannelState next)
{
    dll::PublishState(channel, quint16(next));
}

} // namespace frontend
