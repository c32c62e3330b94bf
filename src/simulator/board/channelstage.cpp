#include "platform/bytes.h"
#include "simulator/board/channel.h"

namespace simulator {
namespace {

constexpr double fullCode = 65535;
constexpr quint32 noLimit = 0xFFFFFFFF;

quint16 codeOf(double fraction)
{
    return fraction > 0 ? quint16(std::nearbyint(std::min(fraction, 1.0) * fullCode)) : 0;
}

records::dlAlgParam limitsOf(const Step &step, bool pulseIsLow)
{
    records::dlAlgParam limits = step.head;
    const records::dlERParam *pulse = step.pulse();
    if (!pulse || !pulseIsLow)
        return limits;
    const quint32 wideCode = quint32(pulse->WorkArea[6]) << 16 | pulse->WorkArea[5];
    if (limits.PLim != noLimit)
        limits.PLim = wideCode;
    else if (limits.RLim != noLimit)
        limits.RLim = wideCode;
    else
        limits.ILim = pulse->WorkArea[0];
    return limits;
}

} // namespace

// The largest current that keeps every limit of the step.
void Channel::regulate()
{
    const double span = m_hardware.maxVoltage - m_hardware.minVoltage;
    m_amperes = 0;
    if (isRunning() && m_step.direction()) {
        const double direction = m_step.direction();
        const records::dlAlgParam limits = limitsOf(m_step, m_pulseIsLow);
        const double open = cell.openVoltage();
        const double voltageLimit = m_hardware.minVoltage + limits.VLim / fullCode * span;
        double amperes = std::min(limits.ILim / fullCode * fullScale(),
                                  direction * (voltageLimit - open) / cell.resistance);
        if (limits.PLim != noLimit) {
            const double watts = double(limits.PLim) / noLimit * fullScale() * span;
            const double root =
                std::sqrt(std::max(0.0, open * open + direction * 4 * cell.resistance * watts));
            amperes = std::min(amperes, direction * (root - open) / (2 * cell.resistance));
        }
        if (limits.RLim != noLimit) {
            const double siemens = limits.RLim / 65536.0 * fullScale() / span;
            amperes =
                std::min(amperes, open * siemens / std::max(1e-6, 1 - direction * siemens * cell.resistance));
        }
        m_amperes = direction * (std::max(amperes, 0.0) + excessAmperes);
    }
    m_status.current = codeOf(std::abs(m_amperes) / fullScale());
    m_status.voltage = codeOf((cell.voltageAt(m_amperes) - m_hardware.minVoltage) / span);
}

// Charge and energy are counted in codes of range 1, whatever the range.
void Channel::count()
{
    cell.pass(m_amperes, m_hardware.tickSeconds);
    ++m_status.test_time;
    ++m_status.step_time;
    ++m_status.hc_time;

    const auto charge = quint64(std::llround(m_status.current * rangeGain()));
    const quint64 energy = charge * quint64(std::max(0, m_status.voltage - quint16(m_calibration.V_Zero)));
    if (m_step.countsDown()) {
        m_status.amp_ticks = qint64(quint64(m_status.amp_ticks) - charge);
        m_status.EXT_WATT_TICKS -= m_status.watt_ticks < energy;
        m_status.watt_ticks -= energy;
    } else {
        m_status.amp_ticks = qint64(quint64(m_status.amp_ticks) + charge);
        m_status.watt_ticks += energy;
        m_status.EXT_WATT_TICKS += m_status.watt_ticks < energy;
    }
    m_status.hc_amp_ticks += charge;
    m_status.hc_watt_ticks += energy;
    m_status.EXT_HC_WATT_TICKS += m_status.hc_watt_ticks < energy;
}

// The full scale of the present range in units of that of range 1.
double Channel::rangeGain() const
{
    if (!m_hardware.fourRanges)
        return 1;
    constexpr int firstRatio = offsetof(records::MCalsParam, Ratio_Int);
    const int offset = firstRatio + 4 * (4 - records::currentRangeOf(m_status.MRBstate));
    const QByteArrayView words = platform::bytesOf(m_calibration.cal);
    return std::max(1.0, platform::valueAt<quint16>(words, offset)
                             + platform::valueAt<quint16>(words, offset + 2) / fullCode);
}

double Channel::fullScale() const
{
    if (!m_hardware.fourRanges)
        return m_hardware.fullCurrent;
    const double range4 =
        std::max(1.0, m_calibration.cal.Ratio_Int + m_calibration.cal.Ratio_Frac / fullCode);
    return m_hardware.fullCurrent * rangeGain() / range4;
}

} // namespace simulator
