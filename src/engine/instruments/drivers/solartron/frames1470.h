#pragma once

#include <QByteArrayList>

#include <array>
#include <complex>
#include <optional>

// What a 1470 is sent and what it answers. Offsets count from a frame's first byte.
namespace engine::instruments {

QByteArray frameOf1470(const QString &command);
// Takes the whole frames off the front of `received`, with whatever else stood before them.
QByteArrayList takeFramesOf1470(QByteArray &received);

// Its current ranges count from 1 (5 A) to 6 (50 uA).
inline constexpr int rangesOf1470 = 6;

// Each constant stands for a + j b f.
struct TComplexCalData {
    std::complex<float> V_X1, V_FRONT;
    std::array<std::complex<float>, rangesOf1470> I_X1, I_FRONT;
};
static_assert(sizeof(TComplexCalData) == 112);

std::optional<TComplexCalData> calibrationIn(QByteArrayView frame);

// What its state reports have told so far.
struct StateOf1470 {
    enum class News { None, MeasuringStepBegun, Ended };

    // The last news of the report.
    News take(QByteArrayView frame);

    qint8 VRangeExponent = 0, IRangeExponent = 0;
    int Step1470 = 0;
    float CellV = 0, CellI = 0;
};

} // namespace engine::instruments
