#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/allowed.h"

namespace editor {
namespace {

using enum ReportKind;
using Step = StepKind;

constexpr ReportKinds byTime{NoReport, StepTime};
constexpr ReportKinds ofCurrent{Current, AmpHour, WattHour};
constexpr ReportKinds ofPulses{ReportsPerStep, PulsesPerReport};
constexpr ReportKinds tgInputs{AuxVolt, Thermocouple, Thermistor, Pressure};
constexpr ReportKinds ngInputs{AuxVolt, Thermocouple, Pressure, TempNtc, TempPtc};
constexpr ReportKinds actions = textReports | SendEmail;

ReportKinds onPrimaryCellSystem(StepKind type)
{
    constexpr ReportKinds atRest = byTime | tgInputs | ReportKinds{Voltage, IoIn, SendEmail};
    if (StepKinds{Step::Charge, Step::Discharge, Step::ExtChg, Step::ExtDis, Step::Scan}.contains(type))
        return atRest | ofCurrent;
    if (type == Step::Rest)
        return atRest;
    if (pulseSteps.contains(type))
        return ofPulses | SendEmail;
    return (fraSteps | Step::Chamber).contains(type) ? byTime | SendEmail : ReportKinds();
}

ReportKinds onOtherSystems(StepKind type, int system)
{
    const bool hasAll = system == systems::standard || isNextGeneration();
    const ReportKinds inputs = isNextGeneration() ? ngInputs : tgInputs;
    const ReportKinds atRest = byTime | inputs | actions | Voltage | IoIn;
    const auto only = [](bool offered, ReportKinds reports) { return offered ? reports : ReportKinds(); };
    switch (type) {
    case Step::Charge:
    case Step::Discharge:
    case Step::ExtChg:
    case Step::ExtDis:
    case Step::Scan:
    case Step::ExternalPulseCharge:
    case Step::ChgFunc:
    case Step::DisFunc:
        return atRest | ofCurrent;
    case Step::Rest:
        return atRest;
    case Step::PulseCharge:
    case Step::PulseDischarge:
        return only(system != systems::type7, ofPulses | SetEvTemp) | only(hasAll, {SetVariable, SendEmail});
    case Step::Chamber:
        return byTime | (actions - SetEvTemp);
    case Step::Fra:
        return byTime | actions;
    case Step::Eda:
        return only(!isNextGeneration(), byTime | actions);
    case Step::ZodeZaro:
        return inputs | actions;
    case Step::CellBalance:
        return only(hasAll || system == systems::type7, atRest);
    case Step::SmbCharge:
        return only(hasAll, atRest | ofCurrent);
    case Step::SmbRefresh:
        return only(hasAll, atRest - ReportKinds{SetSmb, SetSmbExt, SetEvTemp});
    default:
        return {};
    }
}

} // namespace

ReportKinds AllowedReports(StepKind type)
{
    const int system = systemSettings().SystemType;
    if (system == systems::type2)
        return {};
    if (loopSteps.contains(type))
        return {LoopCount};
    if (system == systems::formation)
        return StepKinds{Step::Charge, Step::Discharge, Step::Rest}.contains(type) ? byTime : ReportKinds();
    return system == systems::primaryCell ? onPrimaryCellSystem(type) : onOtherSystems(type, system);
}

} // namespace editor
