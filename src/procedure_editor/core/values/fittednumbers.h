#pragma once

#include "procedure_editor/core/steps/stepinfo.h"
#include "procedure_editor/core/values/numbertexts.h"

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

inline constexpr auto decimalReports =
    ReportKinds::range(ReportKind::Current, ReportKind::WattHour) | auxiliaryReports;
inline constexpr auto countingReports =
    ReportKinds::range(ReportKind::LoopCount, ReportKind::PulsesPerReport);

inline constexpr int portBits = 8, chamberOutputBits = 16;

} // namespace editor
