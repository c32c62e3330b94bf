/*
 * Sorts the kinds of ends and reports by who must serve them while a step runs: None leaves a
 * condition to the board, and another task gives it to the PC. The overload for ends looks first
 * at what depends on the settings, the step and the operator, and falls back on the overload that
 * knows only the kind. Nothing is kept here between calls.
 */
#include "engine/start/compiler/pctasks.h"

#include "engine/link/vocabulary.h"
#include "engine/start/compiler/kinds.h"
#include "records/procedures/endkinds.h"
#include "records/system.h"

// A kind that is in neither group would be left to a board that doesn't know it.
#pragma GCC diagnostic error "-Wswitch"

namespace engine::start {

using link::isOneOf;

PcTask pcTaskOf(int kind)
{
    using namespace records::EndKind;
    // Without a default label, an enumerator that is missing here stops the build; a number
    // outside the enumeration still ends up as None.
    switch (Code(kind)) {
    case Can:
        return PcTask::CanSignal;
    case SmbTemperature:
        return PcTask::BatteryTemperature;
    case SmbValue:
        return PcTask::BatteryRegister;
    case AuxVoltage:
    case Thermocouple:
    case Thermistor:
    case Pressure:
        return PcTask::AuxInput;
    case UserDefined:
        return PcTask::Formula;
    case SetVariable:
    case SendCan:
    case SendMail:
    case SetSmb:
    case SmbExtended:
    case SetChamberTemperature:
        return PcTask::Action;
    // clang-format off
    case Unknown: case None: case StepTime: case TestTime: case CycleNumber: case Current: case Voltage:
    case Power: case Resistance: case AmpHours: case WattHours: case HalfCycleAmpHours:
    case HalfCycleWattHours: case PreviousAmpHours: case PreviousWattHours: case FirstHalfCycleAmpHours:
    case FirstHalfCycleWattHours: case LastHalfCycleAmpHours: case LastHalfCycleWattHours: case External:
    case LoopCount: case NoReport: case PulseLow: case VoltsPerHour: case AmpHoursPrevious:
    case HalfCycleTime: case OldHalfCycleAmpHours: case CurrentChange: case VoltageFall: case DegreesC:
    case NoInitialRecord: case Humidity: case MilliampsPerHour: case ThermocoupleT: case DigitalInput:
    case AutoRangeCurrent: case Repetitions: case Impedance: case MaxRate: case ChamberOutput:
    case ChamberProcedure: case SampleTime: case FinishTime: case Tolerance:
        // clang-format on
        break;
    }
    return PcTask::None;
}

std::optional<int> auxKindOf(int kind)
{
    using namespace records::EndKind;
    // The order is the result: AuxVoltage gives 0 and Pressure 3, so a reordered list would point
    // to the wrong inputs.
    constexpr std::array kinds{AuxVoltage, Thermocouple, Thermistor, Pressure};
    const auto found = std::ranges::find(kinds, kind);
    return found == kinds.end() ? std::nullopt : std::optional(int(found - kinds.begin()));
}

PcTask pcTaskOf(const records::TSystemRecord &settings, const records::StepParam &step, int endKind, int oper)
{
    namespace EndKind = records::EndKind;
    // Asked first because the kind alone yields None for DigitalInput, which leaves the line to
    // the board.
    if (endKind == EndKind::DigitalInput && pcServesLines(settings, settings.SW_DIG_IN_Boards))
        return PcTask::DigitalInputs;
    // A current, voltage or power becomes a Reading when its operator needs history; otherwise,
    // unless the battery's current decides, the kind alone gives None.
    const bool isElectrical = isOneOf(endKind, EndKind::Current, EndKind::Voltage, EndKind::Power);
    return (isElectrical && needsHistory(oper)) || endsByBatterysCurrent(step, endKind, oper)
               ? PcTask::Reading
               : pcTaskOf(endKind);
}

bool pcServesLines(const records::TSystemRecord &settings, int softwareBoards)
{
    return softwareBoards != 0 || settings.Special_GUI == records::DigitalIoVariant;
}

} // namespace engine::start
