/*
 * Computes phase and magnitude from the two parts of a measured value, and stores a measurement
 * point as a status record of its channel.
 */
#include "engine/devices/fra/datapoint.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/devices/fra.h"
#include "records/status.h"

#include <numbers>

namespace engine::devices::fra {

double PhaseDeg(double im, double re)
{
    if (re == 0)
        return im >= 0 ? 90 : 270;
    // atan gives only -90 to 90 degrees, so a value with negative re is turned by 180 towards the
    // sign of im: im 1 and re -1 give -45 + 180 = 135.
    const double turn = re > 0 || im == 0 ? 0 : std::copysign(180, im);
    return std::atan(im / re) * 180 / std::numbers::pi + turn;
}

double Magnitude(double im, double re)
{
    const double magnitude = std::hypot(re, im);
    return std::isfinite(magnitude) ? magnitude : 0;
}

quint16 VoltageToRaw(float Volt, int Chan)
{
    constexpr quint16 fullScale = 0xFFFF;
    const double minV = base::shared().chParms[Chan].minV, maxV = base::shared().chParms[Chan].maxV;
    if (Volt <= minV)
        return 0;
    // With a range of 0 to 5 V, 1 V gives 0.2 * 65535 = 13107.
    return Volt >= maxV ? fullScale
                        : platform::roundTo<quint16>((Volt - minV) / (maxV - minV) * fullScale).value_or(0);
}

void WriteDataPoint(int TestChan, const records::TFRADataPoint &point)
{
    // A copy, so that the channel's live status keeps its own voltage and aux data.
    records::VBchInfoType record = base::shared().status[TestChan];
    std::ranges::copy(platform::bytesOf(point), record.aux_data.AsChars);
    record.voltage = VoltageToRaw(point.TestVoltage, TestChan);
    base::WriteStatusDataRecord(TestChan, record);
}

} // namespace engine::devices::fra
