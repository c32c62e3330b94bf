/*
 * Scales amperes, volts, watts and ohms to the integer limit words in the loaded step's dlAlg.
 * set() hands each given value to a setter, which computes a raw code, has fitted round it and
 * store write it. store compares with what was last sent, for changed(), and fitted notes misfits,
 * for outOfRange(). Neither flag is ever lowered, so an object sums up all the set points it was
 * given.
 */
#include "engine/exec/supervision/limits/limitwords.h"

#include "engine/base/state/shared.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/compiler/step/codes.h"
#include "metrology/calblock.h"
#include "platform/bytes.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

namespace engine::exec {
namespace {

using records::dlAlgParam;

constexpr double fullScale16 = 0xFFFF;
constexpr double fullScale32 = 0xFFFFFFFF;

struct Calibration {
    double offset, slope;
};

// Range 0 is automatic, and calibrated like range 4.
Calibration outputCalibration(const records::CdParm &side, int range)
{
    const Calibration ranges[] = {{side.IoutOffset4, side.IoutSlope4},
                                  {side.IoutOffset1, side.IoutSlope1},
                                  {side.IoutOffset2, side.IoutSlope2},
                                  {side.IoutOffset3, side.IoutSlope3}};
    return ranges[range % 4];
}

// The field numbers run one behind the ranges: range 1 takes Ioffset and range 2 Ioffset1, while
// ranges 0 and 4 both take Ioffset3.
Calibration readingCalibration(const records::CdParm &side, int range)
{
    const Calibration ranges[] = {{side.Ioffset3, side.Islope3},
                                  {side.Ioffset, side.Islope},
                                  {side.Ioffset1, side.Islope1},
                                  {side.Ioffset2, side.Islope2}};
    return ranges[range % 4];
}

// What is no finite number stays so, and will not fit.
double saturated(double raw)
{
    // Clamping an infinity would make it 0 or 65535, codes that do fit.
    return std::isfinite(raw) ? std::clamp(raw, 0.0, fullScale16) : raw;
}

bool discharges(const dlAlgParam &step)
{
    using namespace start::StepKind;
    return platform::isOneOf(step.SType & records::modeCodeMask, Discharge, GsmDischarge, ExternalDischarge,
                             PulseDischarge, ScanDischarge);
}

bool calibratesOnPc()
{
    return base::settings().SystemType == 5;
}

} // namespace

// A span of 5 V, a scale of 10 A and 2 ohms give 5 / 2 / 10 = 0.25, encoded as 16384. An R of 0 or
// less gives 0.
quint32 EncodeResistanceLimit(double span, double scale, double R)
{
    constexpr double smallestUnlimited = 32768;
    if (R <= 0 || scale == 0)
        return 0;
    const double conductance = std::max(span / R / scale, 0.0);
    // Written as a negation so that NaN ends here as well.
    if (!(conductance < smallestUnlimited))
        return 0xFFFFFFFF;
    const double whole = std::trunc(conductance);
    // A factor of 65535 instead of 65536 keeps the largest fraction within the low 16 bits, so it
    // can't carry into the whole part.
    return (quint32(whole) << 16) + quint32(std::nearbyint((conductance - whole) * fullScale16));
}

LimitWords::LimitWords(int channel)
    : m_channel(channel), m_data(procData(channel)), m_parameters(base::shared().chParms[channel])
{}

// Negative numbers and NaN fail the comparison with 0 and so count as out of range.
template<typename Word>
std::optional<Word> LimitWords::fitted(double raw)
{
    // In single precision 0.15 A is a little more than a full scale of 0.15 A.
    const std::optional<Word> word = raw >= 0 ? platform::roundTo<Word>(raw) : std::nullopt;
    m_outOfRange |= !word;
    return word;
}

// For the boards that the PC calibrates for, the largest code means that there is no limit.
std::optional<quint16> LimitWords::currentCode(double raw)
{
    // The cap comes after the fit, so a current beyond full scale is still refused rather than
    // lowered.
    const std::optional<quint16> code = fitted<quint16>(raw);
    return code && calibratesOnPc() ? std::min<quint16>(*code, start::largestCode16 - 1) : code;
}

template<typename Word>
void LimitWords::store(std::size_t offset, std::optional<Word> word)
{
    if (!word)
        return;
    std::memcpy(platform::writableBytesOf(m_data.dlAlg).data() + offset, &*word, sizeof(Word));
    // If nothing has been sent in this step, any stored word is a change. The flag is only added
    // to, so an equal word can't hide an earlier difference.
    m_changed |=
        !m_data.LastdlAlg || platform::valueAt<Word>(platform::bytesOf(*m_data.LastdlAlg), offset) != *word;
}

// With an Imax of 100 A and an RTO of 10, the range ends at 10 A.
double LimitWords::fullScale() const
{
    return double(sideOf(m_channel).Imax) / m_data.RTO;
}

double LimitWords::rawCurrent(double amperes) const
{
    return amperes / fullScale() * fullScale16;
}

// minV maps to 0 and maxV to 65535: from -5 V to 5 V, 0 V becomes 32767.5 before rounding.
double LimitWords::rawVoltage(double volts) const
{
    return (volts - m_parameters.minV) / (double(m_parameters.maxV) - m_parameters.minV) * fullScale16;
}

// Full scale is the range's current times the whole voltage span: 10 A over 5 V make 50 W the
// largest 32-bit code.
double LimitWords::rawPower(double watts) const
{
    const double span = double(m_parameters.maxV) - m_parameters.minV;
    return watts / (fullScale() * span) * fullScale32;
}

// The channel may be a neighbour, but charge or discharge is decided by this object's own step.
const records::CdParm &LimitWords::sideOf(int channel) const
{
    const records::TVBChParm &parameters = base::shared().chParms[channel];
    return discharges(m_data.dlAlg) ? parameters.dis : parameters.chg;
}

void LimitWords::setCurrent(double amperes)
{
    store(offsetof(dlAlgParam, ILim), currentCode(rawCurrent(amperes)));
}

bool LimitWords::setVoltage(double volts)
{
    const std::optional<quint16> word = fitted<quint16>(rawVoltage(volts));
    store(offsetof(dlAlgParam, VLim), word);
    return word.has_value();
}

float LimitWords::largestCurrent() const
{
    return std::min(float(fullScale()), float(sideOf(m_channel).Ilim));
}

void LimitWords::setFunctionCurrent(double amperes)
{
    double raw = rawCurrent(amperes);
    // The uncalibrated current is tested first; if it doesn't fit, neither currentWords() nor ILim
    // is touched.
    const std::optional<quint16> word = currentCode(raw);
    if (!word)
        return;
    const Calibration output = metrology::hasOutputScales(base::settings().SystemType)
                                   ? Calibration{.offset = 0, .slope = 1}
                                   : outputCalibration(sideOf(m_channel), m_data.Range);
    // Raw 30000 with offset 100 and slope 1.01 gives a calibrated word of 30401. A result that is
    // not finite becomes 0.
    m_currentWords = {
        *word, platform::roundTo<quint16>(saturated((raw + output.offset) * output.slope)).value_or(0)};

    if (calibratesOnPc()) {
        Calibration reading = readingCalibration(sideOf(m_channel), m_data.Range);
        // A combined channel adds the next one's offset and averages the slopes: offsets 100 and
        // 60 with slopes 1 and 1.5 give 160 and 1.25.
        if (base::shared().combinedChannels[m_channel].NumBlocked != 0) {
            const Calibration next = readingCalibration(sideOf(m_channel + 1), m_data.Range);
            reading = {reading.offset + next.offset, (reading.slope + next.slope) / 2};
        }
        // Undoes the reading's calibration, so that the limit is in the units the board measures
        // in: raw 30000 with offset 200 and slope 1.25 gives 23840. A small current below the
        // offset becomes 0 instead of a misfit.
        raw = saturated((raw - reading.offset) / reading.slope);
    }
    store(offsetof(dlAlgParam, ILim), currentCode(raw));
}

void LimitWords::setCalibratedVoltage(double volts)
{
    double raw = rawVoltage(volts);
    // A negative raw value skips this, so that fitted refuses it; only what the offset itself
    // pushes below 0 is lifted to 0.
    if (calibratesOnPc() && raw >= 0)
        raw = std::max((raw - sideOf(m_channel).Voffset) / sideOf(m_channel).Vslope, 0.0);
    store(offsetof(dlAlgParam, VLim), fitted<quint16>(raw));
}

void LimitWords::setLowLevel(double level)
{
    std::optional<quint32> word;
    if (pulseLevelsOf(m_data.dlAlg) == PulseLevels::Currents)
        word = fitted<quint16>(rawCurrent(level));
    else if (pulseLevelsOf(m_data.dlAlg) == PulseLevels::Powers)
        word = fitted<quint32>(rawPower(level));
    if (!word)
        return;
    // ExtraLim lies outside dlAlg, so store can't compare it, and that is done here.
    m_data.ExtraLim = *word;
    m_changed |= !m_data.LastdlAlg || m_data.LastExtraLim != *word;
}

// With a minV of 0, -1 sets nothing; with a minV of -5 it is a voltage like any other.
bool LimitWords::sets(const records::TVBChParm &parameters, std::optional<float> volts)
{
    return volts && !std::isnan(*volts) && (*volts >= 0 || parameters.minV < 0);
}

void LimitWords::set(const formats::SetPointValues &values)
{
    const bool isPulse = start::isPulse(m_data.ActiveStep.StepType);
    // A pulse's current is not calibrated and leaves currentWords() empty.
    if (values.I >= 0)
        isPulse ? setCurrent(values.I) : setFunctionCurrent(values.I);
    if (sets(m_parameters, values.V))
        setCalibratedVoltage(*values.V);
    if (values.P >= 0)
        store(offsetof(dlAlgParam, PLim), fitted<quint32>(rawPower(values.P)));
    if (values.R > 0) {
        const double span = double(m_parameters.maxV) - m_parameters.minV;
        store(offsetof(dlAlgParam, RLim), std::optional(EncodeResistanceLimit(span, fullScale(), values.R)));
    }
    if (isPulse && values.Extra >= 0)
        setLowLevel(values.Extra);
}

} // namespace engine::exec
