#pragma once

#include "formats/datafile/cycles/halfcycles.h"
#include "formats/datafile/reader.h"

namespace formats {

class JsonObjectReader;
class JsonObjectWriter;

// The steps from which the running subroutines were called, outermost first: "3.7.".
class SubLevels
{
public:
    // With every header: its nesting level, and the step (from 0) of the record read last.
    void enter(int level, int lastStep);

    // The levels followed by the step's number (from 1). Made once for each step, not for each record.
    const QString &textOf(quint16 StepNum);

private:
    static constexpr int deepestLevel = 50;

    std::array<quint8, deepestLevel + 1> SubRoutInfo{};
    int LastSubLevel = 0;
    QString SubLevelStr;
    std::vector<QString> m_texts;
};

// The board counts its loops down; people count them up.
struct LoopCounters {
    void take(const TLoop &remaining);

    TLoop MaxLoopCount{}, FWLoopCount{}, ActLoopCount{};
};

// What the legacy and the NG reader share: their files hold the board's raw records, from which half-cycles,
// loop counts and subroutine levels are derived while reading.
class DerivingReader : public DataFileReader
{
public:
    DerivingReader(DataInput &input, FileType format);

    ReadCode LoadNextHalfCycleData() final;
    void LoadCycleNum(qint32 &HalfCycleNumCalc) final;
    TLoop GetLoopCount(bool ShowFWLoopCount) const final;

protected:
    void InitData() override;                    // an override calls this one too
    virtual RecordFacts recordFacts() const = 0; // of the record read last

    // The members "DCIRData" to "VarData" of a stored position.
    void storeCarriedValues(JsonObjectWriter &position) const;
    void restoreCarriedValues(JsonObjectReader &position);

    // LoadNextTimeData() for the walk over the spectra, which counts the half-cycles.
    bool readOnForSpectra();

    HalfCycles m_halfCycles;
    qint32 m_halfCycle = 1; // at the data point that the walk over the spectra read last
    LoopCounters m_loops;
    SubLevels m_subLevels;

private:
    double fullScaleOf(const TTimeData &point) const;
};

} // namespace formats
