#pragma once

#include "engine/base/state/shared.h"

// Where an auxiliary input lies, and what the fields of its panel mean.
namespace engine::link::auxinput {

enum PanelKind { Thermocouples = 2, Thermistors = 3, Hundredths = 7, HighPowerThermistors = 8 };
enum ThermistorMode { Standard = 0, LastWithParallelResistor = 3, FourTerms = 5 }; // a panel's SubType
enum Equation { BetaEquation = 0, SteinhartHart = 1 };                             // its Linearisation
enum Constant { ParallelR = 2, Beta, T0, R0, A, B, C, D };

// Of an input that is counted from 0 over all boards.
struct Place {
    explicit Place(int number)
        : board(number / records::auxInputsPerBoard),
          onBoard(number % records::auxInputsPerBoard),
          panel(onBoard / records::auxInputsPerPanel),
          onPanel(onBoard % records::auxInputsPerPanel)
    {}

    records::VBAiPanelParam &panelParameters() const { return base::shared().auxBoards[board].Panel[panel]; }
    records::VBAiParam &parameters() const { return panelParameters().Input[onPanel]; }
    int raw() const { return base::shared().rawAuxReadings[board].Input[onBoard + 1]; }

    int board, onBoard, panel, onPanel;
};

// What a raw reading stands for in the standard thermistor mode, in ohms.
inline double standardResistance(int raw)
{
    return 1 / (1.3107 / raw - 0.000005);
}

} // namespace engine::link::auxinput
