/*
 * Works out the current that the simulated power stage drives through the cell, and what the
 * board's converters make of it. regulate() turns the limits of the present step into amperes and
 * ends in measure(), which writes the current and voltage words into the status. count() adds up
 * those words, so they have to be up to date before it runs. Limits go backwards through the
 * correction and the hidden errors, readings go forwards through both, and fullScale() ties words
 * to amperes either way.
 */
#include "platform/bytes.h"
#include "simulator/board/channel.h"

namespace simulator {
namespace {

constexpr double fullCode = 65535;
constexpr quint32 noLimit = 0xFFFFFFFF;

constexpr int currentWords = 0, voltageWords = 2; // of a direction's four in the calibration block

quint16 wordOf(double code)
{
    // Clamping comes before the cast, since converting a double that doesn't fit into quint16 is
    // undefined.
    return code > 0 ? quint16(std::nearbyint(std::min(code, fullCode))) : 0;
}

records::dlAlgParam limitsOf(const Step &step, bool pulseIsLow)
{
    constexpr quint16 noVoltageLimit = 0xFFFF; // in an external load's step, where others have a lower one
    records::dlAlgParam limits = step.head;
    if (step.kind() == StepKind::ExternalDischarge && limits.VLim == noVoltageLimit)
        limits.VLim = 0;
    const records::dlERParam *pulse = step.pulse();
    if (!pulse || !pulseIsLow)
        return limits;
    // The low level replaces the limit that the step regulates by: power if it has one, else
    // resistance, else current. The two words are halves of one code: 0x0001 and 0x8000 make
    // 0x18000.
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

void Channel::regulate()
{
    m_amperes = 0;
    if (isRunning() && m_step.direction()) {
        // Zero set by hand has to mean no current, but the offset of the output error could still
        // let some through.
        const double amperes = m_step.head.ILim == 0 && m_isMaintained ? 0
                               : m_isUnregulated
                                   ? currentErrors().output.apply(m_step.head.ILim) / fullCode * fullScale()
                                   : regulatedAmperes();
        // A cell that is already past the voltage limit yields negative amperes, which become 0 so
        // that the current never reverses. The excess is added even then.
        m_amperes = m_step.direction() * (std::max(amperes, 0.0) + excessAmperes);
    }
    measure();
}

// The largest current that keeps every limit of the step, as far as the board can tell.
double Channel::regulatedAmperes() const
{
    const double span = m_hardware.maxVoltage - m_hardware.minVoltage;
    const double direction = m_step.direction();
    const records::dlAlgParam limits = limitsOf(m_step, m_pulseIsLow);
    const double open = cell.openVoltage();
    // A reading passes the hidden error first and the correction second, so a limit is undone in
    // the opposite order.
    const double voltageCode = errors.voltage.undo(correction(voltageWords).undo(limits.VLim));
    const double currentCode = currentErrors().measuring.undo(correction(currentWords).undo(limits.ILim));
    const double voltageLimit = m_hardware.minVoltage + voltageCode / fullCode * span;
    // With 3.7 V open, a limit of 4.2 V and 0.05 ohm, a charge may take 0.5 / 0.05 = 10 A.
    double amperes =
        std::min(currentCode / fullCode * fullScale(), direction * (voltageLimit - open) / cell.resistance);
    if (limits.PLim != noLimit) {
        const double watts = double(limits.PLim) / noLimit * fullScale() * span;
        // Solves watts = I * (open + direction * I * resistance) for I. At 4 V, 0.1 ohm and 22.5
        // W, a charge has a root of 5 and gets 5 A. If a discharge asks for more than the cell can
        // give, the radicand is negative; as 0 it leaves open / (2 * resistance), the current of
        // greatest power.
        const double root = std::sqrt(std::max(0.0, open * open + direction * 4 * cell.resistance * watts));
        amperes = std::min(amperes, direction * (root - open) / (2 * cell.resistance));
    }
    if (limits.RLim != noLimit) {
        const double siemens = limits.RLim / 65536.0 * fullScale() / span;
        // The voltage in I = siemens * V itself depends on I. On a charge the divisor reaches 0
        // when siemens * resistance is 1; the floor then gives a huge current, so that another
        // limit decides.
        amperes =
            std::min(amperes, open * siemens / std::max(1e-6, 1 - direction * siemens * cell.resistance));
    }
    return amperes;
}

void Channel::measure()
{
    const double span = m_hardware.maxVoltage - m_hardware.minVoltage;
    const double current = std::abs(m_amperes) / fullScale() * fullCode;
    const double ownVolts = shuntOhms > 0 ? std::abs(m_amperes) * shuntOhms : cell.voltageAt(m_amperes);
    const double volts = appliedVolts.value_or(ownVolts);
    const double voltage = (volts - m_hardware.minVoltage) / span * fullCode;
    const int offset = flutters ? m_key % 4 * 10 - 25 : 0; // most read a little less than they were set to
    const int stray = offset + flutter();
    // Without current a negative stray would be cut to 0, so its size is taken instead.
    const quint16 Iin =
        wordOf(m_amperes == 0 ? std::abs(stray) : currentErrors().measuring.apply(current) + stray);
    const quint16 Vin = wordOf(errors.voltage.apply(voltage) + flutter());
    m_status.current = m_amperes == 0 ? Iin : wordOf(correction(currentWords).apply(Iin));
    m_status.voltage = wordOf(correction(voltageWords).apply(Vin));
    // On system type 7 the voltage of a charge is calibrated while the channel is off.
    if (m_isMaintained || (m_hardware.systemType == 7 && mode() == Idle && m_wasMaintained)) {
        const quint16 Iout = m_amperes == 0 ? 0 : wordOf(currentErrors().output.undo(current));
        // The raw words lie side by side, before any correction: the DAC's in bits 0 to 15, the
        // current in 16 to 31, the voltage in 32 to 47.
        m_status.test_time = Iout | quint64(Iin) << 16 | quint64(Vin) << 32;
    }
}

// In steps of the converter
int Channel::flutter()
{
    constexpr int most = 2;
    return flutters ? std::uniform_int_distribution(-most, most)(m_random) : 0;
}

const HiddenErrors::OfRange &Channel::currentErrors() const
{
    const int range = m_hardware.fourRanges ? records::currentRangeOf(m_status.MRBstate) : 4;
    return (mode() != Idle && m_step.direction() > 0 ? errors.charge : errors.discharge)[range - 1];
}

// The pair of the present range and direction that begins at that word.
Scaling Channel::correction(int offsetWord) const
{
    constexpr int wordsOfRange = 8, wordsOfDirection = 4;
    constexpr quint16 signBit = 0x8000;
    const int type = m_hardware.systemType;
    const int range = type == 1 ? 1 : m_hardware.fourRanges ? records::currentRangeOf(m_status.MRBstate) : 4;
    const bool charges = mode() == Idle ? type == 7 : m_step.direction() > 0;
    // The block starts with range 4, and in each range the charge comes first. The voltage of a
    // discharge in range 3 is at 8 + 4 + 2 = word 14.
    const int word = (4 - range) * wordsOfRange + (charges ? 0 : wordsOfDirection) + offsetWord;
    const auto [offset, slope] = platform::valueAt<std::array<quint16, 2>>(
        platform::bytesOf(m_calibration.cal), offsetof(records::MCalsParam, icOffset3) + 2 * word);
    // Returning the identity also keeps undo() from dividing by a gain of 0.
    if (slope == 0 || type == 5) // it has none yet, or leaves correcting to the PC
        return {};
    const double unity = type == 4 && offsetWord == currentWords ? 16384 : 32768;
    // The offset is a sign and a magnitude in units of two codes, not a two's complement: 0x8005
    // is -10.
    return {slope / unity, (offset & signBit ? -2.0 : 2.0) * (offset & ~signBit)};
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
        // The borrow has to be found before the subtraction, while the old value is still there.
        // The carry below is found afterwards: a sum smaller than what was added has wrapped.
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

bool Channel::isExternal() const
{
    return m_step.kind() == StepKind::ExternalCharge || m_step.kind() == StepKind::ExternalDischarge;
}

// The full scale of the present range in units of that of range 1. An external device has one range.
double Channel::rangeGain() const
{
    if (!m_hardware.fourRanges || isExternal())
        return 1;
    constexpr int firstRatio = offsetof(records::MCalsParam, Ratio_Int);
    const int offset = firstRatio + 4 * (4 - records::currentRangeOf(m_status.MRBstate));
    const QByteArrayView words = platform::bytesOf(m_calibration.cal);
    // The ratio is a whole word and a fraction, range 4 first. The floor of 1 keeps an empty
    // calibration from counting nothing.
    return std::max(1.0, platform::valueAt<quint16>(words, offset)
                             + platform::valueAt<quint16>(words, offset + 2) / fullCode);
}

double Channel::fullScale() const
{
    const bool discharges = m_step.direction() < 0;
    if (isExternal())
        return discharges ? m_hardware.loadCurrent : m_hardware.chargerCurrent;
    const double ofStage =
        discharges ? m_hardware.fullDischarge.value_or(m_hardware.fullCurrent) : m_hardware.fullCurrent;
    // A 5 A stage with a status of 2 has a full scale of 15 A.
    const double largest = ofStage * (1 + m_status.status); // with the channels that are joined to it
    if (!m_hardware.fourRanges)
        return largest;
    const double range4 =
        std::max(1.0, m_calibration.cal.Ratio_Int + m_calibration.cal.Ratio_Frac / fullCode);
    // With a gain of 10 in the present range and 1000 in range 4, 5 A become 0.05 A.
    return largest * rangeGain() / range4;
}

} // namespace simulator
