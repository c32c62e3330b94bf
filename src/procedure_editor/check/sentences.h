#pragma once

#include "procedure_editor/check/marks.h"
#include "procedure_editor/core/steps/levelrules.h"

// What the user reads for each mark. "%1" is the level of a Do or Loop step, or the name of what the cell
// belongs to.
namespace editor {

struct Sentence {
    ErrorMark code;
    const char *text;
};

inline constexpr Sentence typeSentences[] = {
    {mark::type::Missing, "Missing step TYPE"},
    {mark::type::Invalid, "Not a valid step TYPE"},
    {mark::type::NestedInItself, "DO%1 cannot be nested inside itself"},
    {mark::type::LoopWithoutDo, "LOOP%1 does not have a mathcing corresponding Do%1"},
    {mark::type::DoWithoutLoop, "DO%1 does not have a corresponding Loop%1"},
    {mark::type::NoEndStep, "Last step of procedure must be END."},
    {mark::type::BalanceAfterBalance, "REST step TYPE required between Cell Balance steps"},
    {mark::type::FirstStep, "this step TYPE cannot be first step in procedure"},
    {mark::type::NoRestBefore, "this step TYPE can only follow a REST step"},
    {mark::type::NoRestAfter, "a REST step must follow this step TYPE"},
    {mark::type::NoTimeAfterPulse, "Time must increment between MLP loops"},
    {mark::type::BadPulsePreStep, "This step mode must be preceded by a charge or discharge step that is of "
                                  "the same range and mode as the first level of the pulse. Time ends only."},
    {mark::type::ChamberAfterChamber, "Insert a step of at least 30 seconds between E-Chamber steps"},
    {mark::type::ProfileFirst, "EMLP cannot be first step in procedure"},
    {mark::type::IllegalNumber, "Illegal step number"},
    {mark::type::OnlyDischargeLevels, "Only Pls Dis is legal"},
    {mark::type::EndlessPulse, "Without a Report Interval nothing ends this pulse"},
    {mark::type::PreStepType, "EMLP pre step step type must be the same"},
    {mark::type::PostStepType, "EMLP post step step type must be the same"},
    {mark::type::VoltagePostStepType, "EMLP voltage post step step type must be the same"},
};

inline constexpr Sentence optionSentences[] = {
    {mark::option::Autorange, "EMLP autorange not permitted"},
    {mark::option::PreStepRange, "EMLP pre step range not consistent"},
    {mark::option::PostStepRange, "EMLP post step range not consistent"},
    {mark::option::CountDown, "Ah/Wh count down not permitted"},
    {mark::option::InhibitTimeReset, "Inhibit reset step time not permitted"},
    {mark::option::ResetDiffers,
     "Inhibit Amp-Hr and Watt-Hr reset at change of step option must be the same as the EMLP step"},
    {mark::option::VoltagePostStepRange, "EMLP voltage post step range not consistent"},
    {mark::option::RangeTimeTooShort, pulse::RangeTooShort},
    {mark::option::AutorangeLevel, pulse::Autorange},
    {mark::option::OnlyRange4, "Only range 4 is permitted on this system"},
};

inline constexpr Sentence modeSentences[] = {
    {mark::mode::Missing, "There must be a MODE for %1"},
    {mark::mode::Invalid, "Not a valid MODE for this Step Type"},
    {mark::mode::NoneAllowed, "MODE not allowed for this Step Type"},
    {mark::mode::PreStep, "EMLP pre step mode must be current"},
    {mark::mode::PostStep, "EMLP post step mode must be current"},
    {mark::mode::VoltagePostStep, "EMLP voltage post step mode must be current"},
};

inline constexpr Sentence modeValueSentences[] = {
    {mark::modeValue::Missing, "There must be a Mode VALUE for %1"},
    {mark::modeValue::WithoutMode, "Mode VALUE requires a Mode"},
    {mark::modeValue::Illegal, "Illegal Mode VALUE entered"},
    {mark::modeValue::NoEmlpFile, "EMLP file not found"},
    {mark::modeValue::NoAmlpFile, "AMLP file not found"},
    {mark::modeValue::OtherEmlpFile, "EMLP name is different"},
};

inline constexpr Sentence limitSentences[] = {
    {mark::limit::NoneAllowed, "LIMIT not Allowed for %1"},
    {mark::limit::SameAsMode, "LIMIT cannot be the same as Mode"},
    {mark::limit::Invalid, "Not a valid LIMIT for %1"},
    {mark::limit::Duplicated, "LIMIT duplicated in Step"},
    {mark::limit::NeedsCurrent, "A voltage MODE needs a current LIMIT on this system"},
    {mark::limit::PreStep, "EMLP pre step limits not allowed"},
    {mark::limit::PostStep, "EMLP post step limits not allowed"},
    {mark::limit::VoltagePostStep, "EMLP voltage post step limits not allowed"},
};

inline constexpr Sentence limitValueSentences[] = {
    {mark::limitValue::WithoutLimit, "Limit VALUE must have a Limit"},
    {mark::limitValue::Missing, "There must be a Limit VALUE for %1"},
    {mark::limitValue::Illegal, "Illegal Limit VALUE entered for %1 Limit"},
};

inline constexpr Sentence endSentences[] = {
    {mark::end::Missing, "Minimum of 1 END TYPE required for %1"},
    {mark::end::NoneAllowed, "No END TYPES are allowed for %1"},
    {mark::end::Illegal, "Illegal END TYPE for %1"},
    {mark::end::WaveformPreStep, "Invalid End Type. Waveform pre step must have a single step time end "
                                 "condition of duration greater than 2 sec."},
    {mark::end::WaveformPreStepSecond, "Too many end conditions. Waveform pre step must have a single step "
                                       "time end condition of duration greater than 2 sec."},
    {mark::end::WaveformPostStep,
     "Waveform post step must contain step time end condition or function end with step time included."},
    {mark::end::NotVoltage, "EMLP end condition must be voltage"},
    {mark::end::PreStep, "EMLP pre step end must be step time"},
    {mark::end::PreStepSecond, "EMLP pre step only one end allowed"},
    {mark::end::PostStep, "EMLP post step end must be step time"},
    {mark::end::PostStepSecond, "EMLP post step only one end allowed"},
    {mark::end::VoltagePostStep, "EMLP voltage post step end must be step time"},
    {mark::end::VoltagePostStepSecond, "EMLP voltage post step only one end allowed"},
    {mark::end::TooMany, "Unknown END TYPE Error"},
    {mark::end::StepTooShort, "Steps shorter than 500us are not permitted"},
    {mark::end::ShortTimeNotLast,
     "When step time is shorter than 1.5 ms, the step time end must be the last end condition"},
    {mark::end::ShortStepTooMany, "More than 2 end for steps shorter than 1.5 ms are not permitted"},
};

inline constexpr Sentence operSentences[] = {
    {mark::oper::WithoutEnd, "OP must have an End Type"},
    {mark::oper::Missing, "Must have an End Operator for %1"},
    {mark::oper::Invalid, "Not a valid End Type OPerator for %1"},
    {mark::oper::WrongForProfile, "EMLP incorrect operator"},
};

inline constexpr Sentence endValueSentences[] = {
    {mark::endValue::Missing, "Must have an End VALUE for %1"},
    {mark::endValue::WithoutOper, "End VALUE must have an OP "},
    {mark::endValue::Illegal, "Illegal End VALUE for %1"},
    {mark::endValue::ChambersTooClose, "Must have at least 30 seconds between E-Chamber steps"},
    {mark::endValue::WaveformRestTooShort,
     "Both the WaveForm pre step and post step must be longer than 2 sec."},
    {mark::endValue::FirstStepTooShort, "The first step must last at least 10 sec on this system"},
    {mark::endValue::PulseTooShort, pulse::TooShort},
    {mark::endValue::PulseTooLong, pulse::TooLong},
    {mark::endValue::FirstPulseTooShort, pulse::FirstTooShort},
    {mark::endValue::LastPulseTooShort, pulse::LastTooShort},
    {mark::endValue::PreStep, "EMLP pre step end time must be larger than 1 sec"},
    {mark::endValue::PostStep, "EMLP post step end time must be larger than 2 sec"},
    {mark::endValue::VoltagePostStep, "EMLP voltage post step end time must be larger than 2 sec"},
};

inline constexpr Sentence jumpSentences[] = {
    {mark::jump::Missing, "Must have a valid GOTO for %1"},
    {mark::jump::ToItself, "GOTO must branch to another step"},
    {mark::jump::OutOfRange, "GOTO Value is outside test procedure tolerances"},
    {mark::jump::ToEmptyStep, "GOTO target is not a valid test step"},
    {mark::jump::IntoLoop, "GOTO cannot branch into DO-LOOP"},
    {mark::jump::MustBeNext, "GOTO for this Step Type must be next Step"},
    {mark::jump::ToPulse, "GOTO a pulse step is not permitted"},
    {mark::jump::AfterLoop, "After Loop, GOTO next step only."},
    {mark::jump::IntoWaveform,
     "Cannot jump into Waveform step. Waveform must be entered from preceding step."},
    {mark::jump::ProfileToItself, "EMLP cannot go to itself"},
    {mark::jump::PreStepMissesProfile, "EMLP pre step does not GOTO EMLP step"},
    {mark::jump::ToProfile, "No other steps can GOTO EMLP step"},
    {mark::jump::Moved, "GOTO no longer leads to the step that it did"},
};

inline constexpr Sentence reportSentences[] = {
    {mark::report::NoneAllowed, "REPORT TYPE not allowed for %1"},
    {mark::report::Illegal, "Illegal REPORT TYPE Entered"},
    {mark::report::NoReportInFirstStep, "No Report not allowed in step 1"},
    {mark::report::PreStep, "EMLP pre step report must be step time "},
    {mark::report::PreStepSecond, "EMLP pre step  only one report allowed"},
    {mark::report::PostStep, "EMLP post step report must be step time "},
    {mark::report::PostStepSecond, "EMLP post step  only one report allowed"},
    {mark::report::VoltagePostStep, "EMLP voltage post step report must be step time "},
    {mark::report::VoltagePostStepSecond, "EMLP voltage post step  only one report allowed"},
    {mark::report::ShortStepType, "Only step time report permitted for steps shorter than 1.5 ms"},
    {mark::report::ShortStepSecond, "Only one report type permitted for steps shorter than 1.5 ms"},
};

inline constexpr Sentence reportValueSentences[] = {
    {mark::reportValue::WithoutReport, "VALUE must have a Report Type"},
    {mark::reportValue::Missing, "Must have a VALUE for %1 Report Type"},
    {mark::reportValue::Illegal, "Illegal Report VALUE for %1"},
    {mark::reportValue::PreStep, "EMLP pre step  report time must be larger than 1 sec"},
    {mark::reportValue::PostStep, "EMLP post step  report time must be larger than 1 sec"},
    {mark::reportValue::VoltagePostStep, "EMLP voltage post step  report time must be larger than 1 sec"},
};

} // namespace editor
