#pragma once

#include "formats/datafile/input.h"
#include "records/channel.h"
#include "records/dataheader.h"
#include "records/numbers.h"
#include "records/procedures/compiled.h"

namespace formats {

inline constexpr double wordFullScale = 65535; // the boards report and take fractions of this

constexpr qint64 offsetOf(records::FilePointer pointer)
{
    return qint64(pointer) - 1;
}

// How many of the equalities that every header satisfies hold in this one.
inline constexpr int headerMarks = 4;
int headerMarksOf(const records::HeaderType &header);
// Whether the bytes begin with a header of the legacy format.
bool isLegacyHeader(QByteArrayView bytes);

// The current range 1 to 4 that the first end condition of a compiled step selects.
int rangeOfCode(quint8 code);
double rangeRatio(const records::CdParm &side, int range);

// One header of a legacy file with the parts that give its raw numbers their meaning.
struct LegacySection {
    static LegacySection read(DataInput &input, qint64 position);

    bool hasExternalPowerControl() const { return (EXT.Flags & 1) != 0; }
    bool runsWaveform() const { return (EXT.Flags & 2) != 0; }
    bool hasDigIO() const;

    double voltageOf(quint16 word) const { return word / wordFullScale * Vspan + Vmin; }
    double externalVspan() const { return double(EXT.ECCmaxV) - EXT.ECCminV; }
    double externalVoltageOf(quint16 word) const
    {
        return word / wordFullScale * externalVspan() + EXT.ECCminV;
    }
    double fullScale(bool charge, int range) const
    {
        return (charge ? MaxChgRangeI : MaxDisRangeI)[size_t(range - 1)];
    }
    // Beyond the table: a terminator.
    records::dlERParam endCondition(size_t index) const
    {
        return index < ERList.size() ? ERList[index] : records::dlERParam{};
    }
    static size_t firstEndOf(const records::dlAlgParam &step)
    {
        return step.EndPtr / sizeof(records::dlERParam);
    }

    records::HeaderType FileHeader{};
    records::ChParm ChData{};
    records::BrdTypeStruct BrdInfo{};
    records::ExtParam EXT{};
    std::array<records::dlAlgParam, 128> AlgList{};
    std::vector<records::dlERParam> ERList;

    double TickTime = 0; // s
    double Vmin = 0, Vspan = 0;
    std::array<double, 4> MaxChgRangeI{}, MaxDisRangeI{};
    bool fullRangeRatioRepaired = false;
};

} // namespace formats
