#include "engine/devices/eda/calibration.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/devices/fra/datapoint.h"
#include "platform/bytes.h"
#include "platform/files/files.h"

#include <numbers>

namespace engine::devices::eda {
namespace {

using base::TCalPoint;

constexpr int calibrationPlace = 1501;

// The rows fall in frequency. Above the first one its value holds.
double interpolate(std::span<const TCalPoint> rows, double frequency, double (*valueOf)(const TCalPoint &))
{
    for (std::size_t index = 0; index < rows.size(); ++index) {
        const TCalPoint &row = rows[index], &above = rows[index > 0 ? index - 1 : 0];
        if (frequency < row.Freq)
            continue;
        const double span = above.Freq - row.Freq;
        if (index > 0 && frequency > row.Freq && span == 0)
            continue;
        const double slope = span == 0 ? 0 : (valueOf(above) - valueOf(row)) / span;
        if (const double value = valueOf(row) + slope * (frequency - row.Freq); value != 0)
            return value;
    }
    return 0;
}

double phaseOf(double im, double re)
{
    return fra::PhaseDeg(im, re) * std::numbers::pi / 180;
}

} // namespace

std::optional<base::TCalInfo> LoadCalibration()
{
    const QString path = base::systemFile(u"FRAData.cfg");
    const bool wasStored = platform::fileExists(path);
    if (!base::guarded(calibrationPlace, false,
                       [] { return base::LoadFRACalInfo(base::shared().paths.SysPath, 1); }))
        return std::nullopt;
    const base::TCalInfo &table = base::fraCalibration().front();
    if (!wasStored) { // this board's file has a flag in front, which says that the table is in use
        base::guarded(calibrationPlace, [&] {
            return platform::replaceFileUnsynced(path, QByteArray(1, 1).append(platform::bytesOf(table)));
        });
    }
    return table;
}

void ApplyCalibration(TEDA_Recv &point, const base::TCalInfo &calibration, int MuxChan)
{
    if (MuxChan < 0 || MuxChan >= std::ssize(calibration.MuxPos))
        return;
    const auto &rows = calibration.MuxPos[std::size_t(MuxChan)];
    if (point.EDAFreq < rows.back().Freq)
        return;
    const double theta = interpolate(rows, point.EDAFreq, [](const TCalPoint &row) { return row.PhaseRad; });
    const double c = interpolate(rows, point.EDAFreq, [](const TCalPoint &row) { return row.InvGain; });

    const double phi = phaseOf(point.fZImag, point.fZreal), z = fra::Magnitude(point.fZImag, point.fZreal);
    const double A = std::cos(phi) / z - c * std::cos(theta), B = std::sin(phi) / z - c * std::sin(theta);
    const double corrected = phaseOf(B, A), y = fra::Magnitude(B, A);
    if (!(1 / y < std::numeric_limits<float>::max()))
        return;
    point.fZreal = float(std::cos(corrected) / y);
    point.fZImag = float(std::sin(corrected) / y);
}

} // namespace engine::devices::eda
