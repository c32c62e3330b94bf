#pragma once

#include "formats/datafile/legacy/section.h"
#include "records/forward.h"
#include "records/procedures/compiled.h"

// Inside DecodeFWProcedure: the end and report conditions of one compiled step.
namespace formats::firmware {

enum Control : int {
    NoControl,
    CurrentControl,
    VoltageControl,
    PowerControl,
    ResistanceControl,
    PulseCountControl
};

inline constexpr double longFullScale = 4294967295;

struct Step {
    const LegacySection &section;
    records::dlAlgParam compiled;
    int type;
    bool charge = false; // which side's limits and ratios apply
    double factor = 0;   // the ratio of the step's current range; 0 when no step has had one yet

    Control control() const { return Control(compiled.SType >> 8 & 0xF); }
};

// Cut to the field, the rest zeros.
void put(std::span<char> field, QStringView text);
// With at most `digits` significant digits.
QString fixedText(double value, int digits = 8, int decimals = 8);
QString currentText(double value);
// A conductance as the boards hold it: the high word counts whole, the low word 65535ths.
double conductanceOf(quint32 code);
// The low byte of `pattern` holds eight digital lines, the high byte their mask.
QString digitalText(quint16 pattern);

void decodeEnds(const Step &step, records::StepParam &row);

} // namespace formats::firmware
