#pragma once

#include "procedure_editor/core/steps/stepinfo.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

// A number with all that belongs to it, in as many characters as the engine reads of its field.
namespace editor {

inline constexpr int shortField = 8; // a set point, limit or report
inline constexpr int endField = 16;

// "3 / 0.5C / 60"
struct FittedNumber {
    int width = shortField;
    float value = 0;
    ValueMarker marker = plainValue;
    QString mask;               // empty: FloatFormatFor
    bool isTime = false;        // "hours:minutes:seconds"
    std::optional<int> input;   // stands in front
    std::optional<float> dtime; // follows

    // With as many decimals as fit; with all of them when it can't fit.
    QString text(TextFor use) const;
    // With the numbers that its text says. Nothing when it can't fit, or only by becoming 0.
    std::optional<FittedNumber> rounded() const;
};

// Nothing for a value that is a text, a bit pattern or none at all.
std::optional<FittedNumber> modeNumber(const TStepInfo &step);
std::optional<FittedNumber> limitNumber(const TStepInfo &step, int slot);
std::optional<FittedNumber> endNumber(const TStepInfo &step, int slot);
std::optional<FittedNumber> reportNumber(const TStepInfo &step, int slot);

// The ends by the form of their value.
inline constexpr EndKinds timeEnds{EndKind::StepTime, EndKind::SampleTime, EndKind::FinishTime};
inline constexpr EndKinds wholeNumberEnds{EndKind::LoopCount, EndKind::Phase,  EndKind::PulseOn,
                                          EndKind::RptStep,   EndKind::Period, EndKind::FirstSend};
inline constexpr auto decimalEnds =
    EndKinds::range(EndKind::Current, EndKind::LhcTime) | EndKinds::range(EndKind::Imp, EndKind::Can)
    | auxiliaryEnds | EndKinds{EndKind::PRate, EndKind::DegreesC, EndKind::TimeHigh, EndKind::TimeLow,
                               EndKind::Joule, EndKind::Humidity, EndKind::RampRate, EndKind::Tolerance};
inline constexpr auto textEnds =
    EndKinds::range(EndKind::InitAddress, EndKind::PeriodicValues)
    | EndKinds{EndKind::Function, EndKind::InitI2cOption, EndKind::PeriodicI2cOption};

inline constexpr auto decimalReports =
    ReportKinds::range(ReportKind::Current, ReportKind::WattHour) | auxiliaryReports;
inline constexpr auto countingReports =
    ReportKinds::range(ReportKind::LoopCount, ReportKind::PulsesPerReport);

inline constexpr int portBits = 8, chamberOutputBits = 16;

} // namespace editor
