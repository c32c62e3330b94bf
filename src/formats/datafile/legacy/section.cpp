/*
 * Loads a header with the parts it points to and derives the scales for its raw numbers: seconds
 * per tick, the voltage span and the largest current of each range. The marks counted here also
 * serve the record walk, which uses them to tell headers from other bytes.
 */
#include "formats/datafile/legacy/section.h"

#include "records/status.h"

namespace formats {

using namespace records;

namespace {

constexpr qint64 bytesBeforeCompiledSteps = 64;
constexpr qint64 mostEndConditions = 4096; // no step's 16-bit EndPtr leads that far

double tickTimeOf(int SystemType, const BrdTypeStruct &board)
{
    switch (SystemType) {
    case 1:
    case 2:
        return std::nearbyint(board.minorTic / 10000.0 * 256) / 100;
    case 3:
        return std::nearbyint(board.minorTic / 10000.0 * 32) / 100;
    default:
        return (board.activeChan + 1) / 8.0 * board.minorTic / 125000;
    }
}

// A channel without the lower ranges may hold 0 as their ratios.
std::array<double, 4> rangeMaxima(CdParm side, bool hasRatios)
{
    std::array<double, 4> maxima{};
    for (int range = 1; range <= 4; ++range) {
        // An Imax of 5 with a ratio of 10 gives 0.5. Without ratios all four ranges get Imax
        // itself.
        const double ratio = hasRatios ? rangeRatio(side, range) : 0;
        maxima[size_t(range - 1)] = side.Imax / (ratio == 0 ? 1 : ratio);
    }
    return maxima;
}

} // namespace

int headerMarksOf(const HeaderType &header)
{
    // Each equality that holds adds one; a further one here needs headerMarks raised as well. The
    // subtractions are done in 64 bits, so pointers in the wrong order match no size.
    return (header.revision == 0) + (header.datalen == sizeof(dtType))
           + (qint64(header.ChPosPtr) - header.ChDataPtr == sizeof(ChParm))
           + (qint64(header.testNamePtr) - header.brdPtr == sizeof(BrdTypeStruct));
}

bool isLegacyHeader(QByteArrayView bytes)
{
    const auto header = platform::valueAt<HeaderType>(bytes);
    return bytes.size() >= qsizetype(sizeof header) && headerMarksOf(header) == headerMarks
           && header.SystemType >= 0 && header.SystemType <= 7 && header.SystemType != 2;
}

int rangeOfCode(quint8 code)
{
    // Any other code means range 4, which keeps the result a valid range for fullScale.
    return code == 0x33 ? 1 : code == 0x22 ? 2 : code == 0x11 ? 3 : 4;
}

double rangeRatio(const CdParm &side, int range)
{
    return range == 1 ? +side.Ratio1 : range == 2 ? +side.Ratio2 : range == 3 ? +side.Ratio3 : +side.Ratio4;
}

LegacySection LegacySection::read(DataInput &input, qint64 position)
{
    LegacySection s;
    const HeaderType &header = s.FileHeader = input.record<HeaderType>(position);
    s.ChData = input.record<ChParm>(offsetOf(header.ChDataPtr));
    s.BrdInfo = input.record<BrdTypeStruct>(offsetOf(header.brdPtr));
    // File pointers count from 1, and 0 leaves the steps zeroed. A pointer of 1001 leads to offset
    // 1000, and the steps begin at 1064.
    if (header.testAlgPtr >= 1)
        s.AlgList = input.record<decltype(AlgList)>(offsetOf(header.testAlgPtr) + bytesBeforeCompiledSteps);
    s.ERList = input.records<dlERParam>(offsetOf(header.testEndPtr),
                                        std::min(qint64(header.testEndRec), mostEndConditions));
    s.EXT = input.record<ExtParam>(offsetOf(header.ExtPtr));

    s.TickTime = tickTimeOf(header.SystemType, s.BrdInfo);
    s.Vmin = s.ChData.minV;
    s.Vspan = s.ChData.maxV - s.Vmin;
    const bool hasRatios = qint64(header.ChPosPtr) - header.ChDataPtr >= qint64(sizeof(ChParm));
    // A zero on either side resets both, and this has to come before the maxima are worked out
    // from the ratios.
    s.fullRangeRatioRepaired = hasRatios && (s.ChData.chg.Ratio4 == 0 || s.ChData.dis.Ratio4 == 0);
    if (s.fullRangeRatioRepaired)
        s.ChData.chg.Ratio4 = s.ChData.dis.Ratio4 = 1;
    s.MaxChgRangeI = rangeMaxima(s.ChData.chg, hasRatios);
    s.MaxDisRangeI = rangeMaxima(s.ChData.dis, hasRatios);
    return s;
}

bool LegacySection::hasDigIO() const
{
    // The position comes from the file and is checked before it serves as an index.
    const int position = EXT.BrdPos;
    return position >= 0 && position < std::ssize(BrdInfo.SpecialDevice)
           && BrdInfo.SpecialDevice[size_t(position)] == '2' && FileHeader.SMBhdrPtr == 0;
}

} // namespace formats
