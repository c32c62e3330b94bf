#pragma once

#include "records/forward.h"

#include <optional>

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

// Whose auxiliary input its value names, as a place in CompileTarget::auxInputs. Nothing without such a
// value.
std::optional<int> auxKindOf(int kind);

// Digital inputs or outputs, with the setting that has the PC serve them.
bool pcServesLines(const records::TSystemRecord &settings, int softwareBoards);

} // namespace engine::start
