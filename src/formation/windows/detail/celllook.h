#pragma once

#include "formation/core/cellreading.h"
#include "formation/core/settings.h"

#include <QColor>

// What a cell's tile shows.
namespace formation {

enum class ShownValue {
    Voltage,
    Current,
    Charge,
    Energy,
    Step,
    Mode,
    StepTime,
    TestTime,
    Status,
    FaultStatus
};
QStringList shownValues();
enum class ColorScheme { Voltage, Mode, FaultStatus };
QStringList colorSchemes();

// The voltage at the terminals of a cell that isn't connected says nothing, unless it is wanted.
QString textOf(const CellReading &reading, ShownValue value, bool ShowDiscontV);
QColor colorOf(const CellReading &reading, const Cell &cell, ColorScheme scheme,
               const TSafetySettings &settings);

QString textOf(TrayStatus status);
// What the status doesn't tell; mostly empty.
QString noteOn(const SystemState &state, const Tray &tray);
QString textOf(TrayLock lock);

} // namespace formation
