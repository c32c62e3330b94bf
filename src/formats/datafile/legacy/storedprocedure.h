#pragma once

#include "formats/datafile/cycles/halfcycles.h"
#include "formats/datafile/legacy/section.h"

namespace formats {

// What the decoding of a record has to know of its step.
struct StepTraits {
    bool waveform = false;
    bool emlp = false;
    bool rest = false;
    bool chargesForImpedance = false;
};

// The copy of the procedure in one section: as binary rows, as the XML file, or both.
struct StoredProcedure {
    QByteArray WBProcedure;
    TTestProcedure procedure; // without its name and its firmware rows
    std::vector<CycleStep> cycleSteps;
    std::array<StepTraits, 257> traits{}; // by StepNum
};

// A test that calls subroutines stores the same few procedures in thousands of sections: each is parsed once.
class StoredProcedures
{
public:
    // Makes `current` the procedure of `header`, and keeps the one that it was.
    void load(DataInput &input, const records::HeaderType &header, StoredProcedure &current);

private:
    std::vector<StoredProcedure> m_earlier; // the one used last at the back
};

} // namespace formats
