#pragma once

#include "records/forward.h"

namespace engine::start {

// What the PC does for an end or a report, since its board can't. The compiler leaves it out of the board's
// table, and the program takes it up while the step runs: both ask here.
enum class PcTask {
    None,
    CanSignal,
    BatteryTemperature,
    BatteryRegister,
    AuxInput,
    DigitalInputs,
    Formula,
    Action,  // of a report
    Reading, // a peak, a slope, or what the first current of a smart charge would meet
};

// Of that EndKind, as an end and as a report.
PcTask pcTaskOf(int kind);
// Of such an end, in that step and with that operator.
PcTask pcTaskOf(const records::TSystemRecord &settings, const records::StepParam &step, int endKind,
                int oper);

inline bool isAuxInput(int kind)
{
    return pcTaskOf(kind) == PcTask::AuxInput;
}

// Digital inputs or outputs, with the setting that has the PC serve them.
bool pcServesLines(const records::TSystemRecord &settings, int softwareBoards);

} // namespace engine::start
