/*
 * Turns readings, cell states and tray states into the words and colours that the windows show.
 * For a cell, a blocked channel is settled first; then the chosen value or colour scheme decides
 * which part of the reading or of the cell counts. The lists of names and their enums must keep
 * the same order, as a choice box's index is cast straight to the enum. Nothing is stored here, so
 * the result depends on the arguments alone.
 */
#include "formation/windows/detail/celllook.h"

#include "formats/datafile/modecodes.h"
#include "widgets/fields/controls.h"

namespace formation {
namespace {

using formats::TModeType;
namespace mode = formats::mode;

constexpr int noMode = 0;
const QColor lime(0, 255, 0), aqua(0, 255, 255), navy(0, 0, 128), purple(128, 0, 128), maroon(128, 0, 0),
    silver(192, 192, 192);

QColor voltageColor(const CellReading &reading, const TSafetySettings &settings)
{
    // A cell that isn't connected gets a voltage colour only if ShowDiscontV is set and its mode
    // code is 0.
    if (!reading.isConnected() && (reading.BMode != noMode || !settings.ShowDiscontV))
        return Qt::white;
    const auto V = float(reading.Voltage);
    // The first limit that V exceeds decides, so the limits must fall from VSafeHi to VSafeLo. A
    // voltage equal to a limit belongs to the band below: with VHi at 4.0 and VL at 3.5, 4.0 gets
    // VL1Color. NaN exceeds no limit and ends at VSLoColor.
    const quint32 band = V > settings.VSafeHi   ? settings.VSHiColor
                         : V > settings.VHi     ? settings.VHiColor
                         : V > settings.VL      ? settings.VL1Color
                         : V > settings.VLo     ? settings.VL2Color
                         : V > settings.VSafeLo ? settings.VLoColor
                                                : settings.VSLoColor;
    return widgets::storedColor(band);
}

QColor modeColor(int code)
{
    // Asked before the class, so that these two are maroon whatever class modeClassOf() puts them
    // in.
    if (code == mode::externalCharge || code == mode::externalDischarge)
        return maroon;
    switch (formats::modeClassOf(code)) {
    case TModeType::C:
        return lime;
    case TModeType::D:
        return aqua;
    case TModeType::R:
        return Qt::yellow;
    default:
        return Qt::white;
    }
}

QColor faultColor(const Cell &cell)
{
    // The mark outranks the state: a bad cell is red even if its CellState is 0.
    if (cell.MarkBad)
        return Qt::red;
    switch (cell.CellState) {
    case 0:
        return Qt::white;
    case Negative:
        return navy;
    case AboveVSafeHi:
        return purple;
    case BelowVSafeLo:
        return Qt::blue;
    case FaultEnd:
        return Qt::red;
    case ChannelProblem:
        return aqua;
    // Other states that aren't 0 share their colour with blocked channels.
    default:
        return silver;
    }
}

} // namespace

QStringList shownValues()
{
    // In the order of ShownValue: "Status" stands at index 8, which is the value of
    // ShownValue::Status.
    return {"Voltage [V]", "Current [A]", "Charge [Ah]", "Energy [Wh]", "Step",
            "Mode",        "Step time",   "Test time",   "Status",      "Fault status"};
}

QStringList colorSchemes()
{
    return {"Voltage", "Mode", "Fault status"};
}

QString textOf(const CellReading &reading, ShownValue value, bool ShowDiscontV)
{
    if (reading.BState == ChannelState::Blocked)
        return "Blocked";
    switch (value) {
    case ShownValue::Voltage:
        // Of all the values only the voltage is withheld while the cell isn't connected.
        return reading.isConnected() || ShowDiscontV ? formatReading(reading.Voltage) : "Discon't";
    case ShownValue::Current:
        return formatReading(reading.Current);
    case ShownValue::Charge:
        return formatReading(reading.Capacity);
    case ShownValue::Energy:
        return formatReading(reading.Energy);
    case ShownValue::Step:
        return QString::number(reading.Step);
    case ShownValue::Mode:
        return reading.Mode;
    case ShownValue::StepTime:
        return FormatDuration(reading.StepTime);
    case ShownValue::TestTime:
        return FormatDuration(reading.TestTime);
    case ShownValue::Status:
        return reading.State;
    case ShownValue::FaultStatus:
        return reading.FaultState;
    }
    // Reached by a number that is no enumerator, such as the index -1 of a box without a choice.
    return {};
}

QColor colorOf(const CellReading &reading, const Cell &cell, ColorScheme scheme,
               const TSafetySettings &settings)
{
    if (reading.BState == ChannelState::Blocked)
        return silver;
    switch (scheme) {
    case ColorScheme::Voltage:
        return voltageColor(reading, settings);
    case ColorScheme::Mode:
        return modeColor(reading.BMode);
    case ColorScheme::FaultStatus:
        return faultColor(cell);
    }
    return Qt::white;
}

QString textOf(TrayStatus status)
{
    switch (status) {
    case TrayStatus::Available:
        return "Available";
    case TrayStatus::Active:
        return "Active";
    case TrayStatus::Suspended:
        return "Suspended";
    case TrayStatus::Complete:
        return "Complete";
    case TrayStatus::Problem:
        return "Problem";
    case TrayStatus::PowerFail:
        return "PowerFail";
    case TrayStatus::NoController:
        return "No Controller";
    case TrayStatus::CompleteWithFaults:
    // Reads like a tray that has ended with faults, but noteOn() adds no count of waiting cells to
    // it.
    case TrayStatus::Stopping:
        return "Compl. w. faults";
    default:
        return "Mixed/unknown";
    }
}

QString noteOn(const SystemState &state, const Tray &tray)
{
    // Concerns the whole system, and so comes before anything about this tray.
    if (state.TvkTest32Hanging)
        return "Tester not responding";
    // It looks ended.
    const int waiting = tray.GenStatus == TrayStatus::CompleteWithFaults ? state.interruptedCells(tray) : 0;
    if (waiting == 0)
        return {};
    return waiting == 1 ? "1 cell waits for Resume" : QString("%1 cells wait for Resume").arg(waiting);
}

QString textOf(TrayLock lock)
{
    switch (lock) {
    case TrayLock::SwitchSet:
        return "Available";
    case TrayLock::Ready:
        return "Ready";
    // Any other lock state leaves its field blank.
    default:
        return {};
    }
}

} // namespace formation
