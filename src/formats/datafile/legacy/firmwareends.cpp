/*
 * Decodes the end and report conditions of one compiled step into its row. The constructor settles
 * the spans and full scales by which codes become physical values, then decodeLists walks the
 * condition table: the ends up to a None entry, and the reports straight after it. valueText
 * converts a condition according to its type and hands those that also fill other fields of the
 * row to sideEffects. Pulse steps pack timing and amplitude into one condition, from which
 * decodePulse fills further ends and the report fields.
 */
#include "formats/datafile/legacy/firmwareends.h"

#include "formats/datafile/modecodes.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/endkinds.h"
#include "records/procedures/stepparam.h"

namespace formats::firmware {

using records::dlERParam;
using records::StepParam;
using namespace records::EndKind;

namespace {

// By code.
// clang-format off
constexpr QStringView XOper[] = {
    u"", u" = ", u">= ", u"<= ", u" + ", u" - ", u"<pk", u">vy", u"+d1", u"-d1", u">* ", u"<* ", u"+d2", u"-d2",
    u"   ", u" < ", u">d1", u"<d1"};
// clang-format on

constexpr int lastAbsoluteOperator = 3; // the ones above compare a difference
constexpr int multiLevelPulse = 5;
constexpr double secondsPerHour = 3600;
constexpr double slopeTicksPerHour = 36e8 / 8192;
constexpr qint64 slopeCodeScale = 10000;

// A code beyond the table of names is shown as UNKNOWN.
QStringView nameOf(int kind)
{
    if (kind == NoInitialRecord)
        return u"  pRate ";
    const bool isKnown = kind < std::ssize(records::endTypeNames) && kind != SetChamberTemperature; // the PC's
    return isKnown ? records::endTypeNames[kind] : u"UNKNOWN ";
}

// Hours, minutes and seconds: 3725 gives 1, 2 and 5. Short times keep decimals, four below one
// second and two below a minute.
QString timeText(double seconds)
{
    const int decimals = seconds < 1 ? 4 : seconds < 60 ? 2 : 0;
    if (decimals == 0)
        seconds = std::round(seconds); // or 119.7 would have 60 seconds
    return platform::formatFixed(std::trunc(seconds / secondsPerHour), 0) + ':'
           + platform::formatFixed(std::trunc(std::fmod(seconds, secondsPerHour) / 60), 0) + ':'
           + platform::formatFixed(std::fmod(seconds, 60), decimals);
}

// Lives for one step. It keeps references to the step, its section and the row, so these must
// outlast it.
class EndDecoder
{
public:
    EndDecoder(const Step &step, StepParam &row);
    void decodeLists();

private:
    void decodeEnd(const dlERParam &end, records::EndParam &out);
    QString valueText(const dlERParam &end, bool report);
    QString sideEffects(const dlERParam &end);
    double voltageOf(const dlERParam &end, bool report) const;
    double wattHoursOf(const dlERParam &end) const;
    double rangeOneCurrentOf(const dlERParam &end) const;
    double resistanceOf(quint32 code, double fullScale) const;
    QString decodePulse(const dlERParam &end);
    void putPulseReports(int kind, bool fixedPeriod);

    const Step &m_step;
    const LegacySection &m_section;
    StepParam &m_row;
    bool m_externalPower;
    bool m_countsInOwnRange;
    double m_endSpan;      // of the voltage, in power, resistance and energy
    double m_endScale;     // the full scale of the step's range
    double m_counterScale; // the one in which the board counts charge and energy
};

EndDecoder::EndDecoder(const Step &step, StepParam &row) : m_step(step), m_section(step.section), m_row(row)
{
    // An external step is scaled by the limits of the external device and by Ratio4, others by the
    // channel's own limits and Ratio1.
    const records::ChParm &channel = m_section.ChData;
    double maximum = step.charge ? +channel.chg.Imax : +channel.dis.Imax, ratio = channel.chg.Ratio1;
    const bool external = step.type == mode::externalCharge || step.type == mode::externalDischarge;
    if (external) {
        maximum = step.charge ? +m_section.EXT.ECCmax : +m_section.EXT.ELCmax;
        ratio = channel.chg.Ratio4;
    }
    m_externalPower = step.type == mode::externalCharge && m_section.hasExternalPowerControl();
    m_countsInOwnRange = m_section.BrdInfo.brdType == 0 || m_section.BrdInfo.brdType == 4;
    m_endSpan = m_externalPower ? m_section.externalVspan() : m_section.Vspan;
    // External steps have no range ratio to apply, and a factor of 0 means that no step has set
    // one yet; both use the undivided maximum.
    m_endScale = external || step.factor == 0 ? maximum : maximum / step.factor;
    // Other boards count charge and energy in one fixed scale, whatever range the step runs in.
    m_counterScale = m_countsInOwnRange               ? m_endScale
                     : step.factor == 0 || ratio == 0 ? maximum
                                                      : maximum / ratio;
}

void EndDecoder::decodeLists()
{
    const int type = m_step.type;
    const bool pulse = type == mode::pulseCharge || type == mode::pulseDischarge;
    const bool flows = modeClassOf(type) == TModeType::C || modeClassOf(type) == TModeType::D;
    size_t index = m_section.firstEndOf(m_step.compiled);
    if (m_row.Range == 'A' && flows && !pulse)
        index += 2; // the pair that switches the range

    dlERParam end;
    // Runs on to None even when the row has no more ends to fill, since the reports start right
    // behind it. A Repetitions condition is not decoded but still uses up its place in the row.
    for (size_t k = 0; (end = m_section.endCondition(index++)).SType != None; ++k) {
        if (k < m_row.Ends.size() && end.SType != Repetitions)
            decodeEnd(end, m_row.Ends[k]);
    }
    // The report fields of a pulse were filled by decodePulse; reading on would overwrite them.
    if (pulse || type == mode::acImpedance)
        return;
    for (records::ReportParam &report : m_row.Report) {
        if ((end = m_section.endCondition(index++)).SType == None)
            break;
        put(report.SType, nameOf(end.SType));
        put(report.Value, valueText(end, true));
    }
}

void EndDecoder::decodeEnd(const dlERParam &end, records::EndParam &out)
{
    put(out.SType, nameOf(end.SType));
    put(out.Oper, end.SType == ChamberProcedure ? u"n/a" : XOper[end.Oper < std::size(XOper) ? end.Oper : 0]);
    // Written before the value, because decodePulse copies the step of the first end to the ends
    // it adds. Step 7 is written as 007.
    put(out.Step, QString("%1").arg(int(end.SGoto), 3, 10, QChar('0')));
    put(out.Value, valueText(end, false));
}

QString EndDecoder::valueText(const dlERParam &end, bool report)
{
    const double t = m_section.TickTime, Vspan = m_section.Vspan;
    if (m_step.type == mode::scanCharge && m_step.control() == VoltageControl
        && (end.WorkArea[6] || end.WorkArea[7])) {
        // The scan rate is a fixed-point number, the whole part in word 6 without its top bit,
        // 65535ths in word 7. With 1 and 0, a Vspan of 10 and ticks of 0.01 s it is 1 * 10 / 0.01
        // / 65535, about 0.015259 volts per second.
        const double codesPerTick = end.WorkArea[7] / wordFullScale + (end.WorkArea[6] & 0x7FFF);
        put(m_row.Value, fixedText(codesPerTick * Vspan / t / wordFullScale, 6, 10));
    }
    // The compiler stores codes of 16 and 32 bits with their top bit as a sign.
    const double v = double(quint64(end.Value));
    // Slope codes are stored multiplied by slopeCodeScale: 250000 stands for code 25.
    const auto slopeCode = quint16(end.Value / slopeCodeScale);
    // clang-format off
    switch (end.SType) {
    case StepTime: case TestTime: case HalfCycleTime:
        return timeText(v * t);
    case CycleNumber:
        return QString::number(end.Value);
    case Current:
        // The cast to 16 bits undoes the sign: a stored -1 is code 65535, the full scale.
        return currentText(m_externalPower ? rangeOneCurrentOf(end) : quint16(end.Value) / wordFullScale * m_endScale);
    case Voltage:
        return fixedText(voltageOf(end, report), 6, 10);
    case Power:
        return fixedText(quint32(end.Value) / longFullScale * m_endSpan * m_endScale);
    case Resistance:
        if (const double ohms = resistanceOf(quint32(end.Value), m_endScale); ohms != 0)
            return fixedText(ohms);
        return "0.000000";
    case AmpHours: case HalfCycleAmpHours: case FirstHalfCycleAmpHours: case OldHalfCycleAmpHours:
        // The counter adds up a current code per tick. Full scale for one hour at ticks of 0.01 s
        // is 65535 * 360000, which with a counter scale of 5 comes out as 5 Ah.
        return fixedText(v * t * m_counterScale / (wordFullScale * secondsPerHour));
    case WattHours: case HalfCycleWattHours: case FirstHalfCycleWattHours:
        return fixedText(wattHoursOf(end));
    case PreviousAmpHours: case PreviousWattHours: case LastHalfCycleAmpHours: case LastHalfCycleWattHours: case AmpHoursPrevious:
        // Counted in 256ths and independent of any range: 384 gives 1.5.
        return fixedText(v / 256);
    case VoltsPerHour:
        return fixedText(m_section.voltageOf(slopeCode) * slopeTicksPerHour, 6, 10);
    case MilliampsPerHour:
        return fixedText(slopeCode / wordFullScale * m_endScale * slopeTicksPerHour / 10, 6, 10);
    case AutoRangeCurrent:
        return fixedText(rangeOneCurrentOf(end), 6, 10);
    default:
        return sideEffects(end);
    }
    // clang-format on
}

// The conditions that fill other fields of the row than their own value.
QString EndDecoder::sideEffects(const dlERParam &end)
{
    if (end.SType == PulseLow)
        return decodePulse(end);
    // The number of loops is in the step's VLim, not in the condition. A count in ILim goes to the
    // first report, where it stays unless the step has a report list, which is decoded later and
    // starts at the same field.
    if (end.SType == LoopCount) {
        if (m_step.compiled.ILim != 0) {
            put(m_row.Report[0].SType, nameOf(LoopCount));
            put(m_row.Report[0].Value, QString::number(m_step.compiled.ILim));
        }
        return QString::number(m_step.compiled.VLim);
    }
    if (end.SType == External || (end.SType >= AuxVoltage && end.SType <= Pressure))
        put(m_row.Listing, u"AUX info cannot be extracted from data file");
    else if (end.SType >= SmbTemperature && end.SType <= NoInitialRecord)
        put(m_row.Listing, u"This information cannot be extracted from data file");
    else if (end.SType == DigitalInput)
        put(m_row.Value, digitalText(quint16(end.Value)));
    // The end's own value stays empty for these; what can be told is elsewhere in the row.
    return {};
}

double EndDecoder::voltageOf(const dlERParam &end, bool report) const
{
    const auto code = quint16(end.Value);
    if (m_externalPower)
        return m_section.externalVoltageOf(code);
    // A report or a difference is a distance between voltages, so it is scaled by the span alone:
    // code 13107 of a 5 V span is 1 V. An absolute limit is a point on the channel's scale and
    // goes through voltageOf.
    return report || end.Oper > lastAbsoluteOperator ? code / wordFullScale * m_section.Vspan
                                                     : m_section.voltageOf(code);
}

double EndDecoder::wattHoursOf(const dlERParam &end) const
{
    // The unsigned conversion keeps a set top bit from making the energy negative.
    const double low = double(quint64(end.Value)), hours = m_section.TickTime / secondsPerHour;
    if (m_externalPower || m_countsInOwnRange)
        return low / longFullScale * hours * m_endScale * m_endSpan;
    // This counter is wider than 64 bits, with WorkArea[7] on top. It sums products of two 16-bit
    // codes, hence the squared full scale.
    return (std::ldexp(end.WorkArea[7], 64) + low) / (wordFullScale * wordFullScale) * hours * m_counterScale
           * m_section.Vspan;
}

// The code counts in the smallest range, so a larger current takes more than 16 bits.
double EndDecoder::rangeOneCurrentOf(const dlERParam &end) const
{
    // A ratio of 0 counts as 1. Value 131070 with an end scale of 5 and a ratio of 100 gives 2 * 5
    // / 100 = 0.1 A.
    const double ratio = m_section.ChData.chg.Ratio1;
    return double(end.Value) / wordFullScale * m_endScale / (ratio == 0 ? 1 : ratio);
}

// 0 when there is none.
double EndDecoder::resistanceOf(quint32 code, double fullScale) const
{
    // A zero code divides by zero, and the infinite result is turned into 0 below. Code 0x00020000
    // with a span of 5 and a full scale of 5 gives 5 / (2 * 5) = 0.5 ohms.
    const double ohms = m_endSpan / (conductanceOf(code) * fullScale);
    return std::isfinite(ohms) ? ohms : 0;
}

// The operator tells the kind of pulse; its timing becomes ends 1 to 4. Returns its amplitude.
QString EndDecoder::decodePulse(const dlERParam &end)
{
    // Reads the work area as unsigned words, whatever type its elements are declared with.
    const auto w =
        platform::valueAt<std::array<quint16, 8>>(platform::bytesOf(end), offsetof(dlERParam, WorkArea));
    const double t = m_section.TickTime;
    const int kind = end.Oper;
    // These kinds have no timing to spread over further ends, and only the multi-level one has a
    // value.
    if (kind > 3)
        return kind == multiLevelPulse ? fixedText(w[1] * 4 / 10000.0) : QString();

    // Such a pulse shows its on time a million times larger than the plain kind 2 does, and leaves
    // the period blank: w[1] = 800 gives 200 here and 0.0002 there.
    const bool fixedPeriod =
        kind == 2 && std::abs(t - 0.0046) < 0.00001 && w[2] == 1 && w[1] > 299 && w[1] < 4800;
    QString onTime, period;
    if (fixedPeriod) {
        onTime = fixedText((w[1] + 200) / 5.0);
        period = QString(16, ' ');
    } else if (kind < 3) {
        // Indexed by kind, which is 0 to 2 here. For kind 1 with w[1] = 100, ticks of 0.01 s and
        // activeChan 1 the on time is 1 / (5 * 2) = 0.1 s.
        const double times[] = {w[1] * t, w[1] * t / (5 * (m_section.BrdInfo.activeChan + 1)),
                                (w[1] + 200) / 5e6};
        onTime = fixedText(times[kind]);
        // Kind 0 stores the off time, so the on time is added: 10 and 30 ticks of 0.01 s make a
        // period of 0.4 s.
        period = fixedText(w[2] * t + (kind == 0 ? times[0] : 0));
    }
    const std::pair<QStringView, QString> timing[] = {
        {u"PulseOn ", onTime},
        {u"Period  ", period},
        {u"Rprt/Stp", QString::number(w[3])},
        {u"Puls/Rpt", QString::number(w[4] + (kind < 2 ? 1 : 0))}};
    for (size_t i = 0; i < std::size(timing); ++i) {
        records::EndParam &out = m_row.Ends[i + 1];
        put(out.SType, timing[i].first);
        put(out.Oper, u" = ");
        // Taken from the first end, whose step decodeEnd has already written when the pulse is the
        // first condition.
        out.Step = m_row.Ends[0].Step;
        put(out.Value, timing[i].second);
    }
    if (kind < 3)
        putPulseReports(kind, fixedPeriod);

    // Power and resistance amplitudes need 32 bits, of which w[6] is the upper half; a current
    // fits in w[0].
    const quint32 code = quint32(w[6]) << 16 | w[5];
    if (m_step.control() == PowerControl)
        return fixedText(code / longFullScale * m_section.Vspan * m_endScale);
    return fixedText(m_step.control() == ResistanceControl ? resistanceOf(code, m_endScale)
                                                           : w[0] / wordFullScale * m_endScale);
}

// Uses the report fields as plain storage for pulse settings, with blank types in the first three.
// The second value is the tick time in microseconds.
void EndDecoder::putPulseReports(int kind, bool fixedPeriod)
{
    for (size_t i = 0; i < 3; ++i)
        m_row.Report[i].SType.fill(' ');
    put(m_row.Report[0].Value, QString::number(fixedPeriod ? 4 : kind + 1));
    put(m_row.Report[1].Value, platform::formatFixed(m_section.TickTime * 1e6, 0));
    put(m_row.Report[2].Value, fixedPeriod ? u"1" : m_section.BrdInfo.activeChan == 7 ? u"3" : u"2");
    put(m_row.Report[3].Value, u"0");
}

} // namespace

void put(std::span<char> field, QStringView text)
{
    platform::setField(field, text, '\0');
}

QString fixedText(double value, int digits, int decimals)
{
    // Rounding to significant digits comes first, so that the fixed decimals show no false
    // precision: 1234.56789 with 6 digits and 10 decimals becomes 1234.5700000000. Text that does
    // not parse counts as 0.
    const double rounded = platform::parseFloat(platform::formatGeneral(value, digits)).value_or(0);
    return platform::formatFixed(rounded, decimals);
}

QString currentText(double value)
{
    // A resistance from a zero code arrives here as infinity and is written as 0.
    return platform::formatMask(u".0000000", std::isfinite(value) ? value : 0);
}

double conductanceOf(quint32 code)
{
    // 0x00018000 is 1 + 32768 / 65535, just over 1.5.
    return (code >> 16) + (code & 0xFFFF) / wordFullScale;
}

QString digitalText(quint16 pattern)
{
    QString text(8, '0');
    for (int bit = 0; bit < 8; ++bit) {
        const bool set = pattern >> bit & 1, masked = pattern >> (8 + bit) & 1;
        text[7 - bit] = set ? u'1' : u'0';
        if (set && !masked)
            text[bit] = u'X';
    }
    return text;
}

void decodeEnds(const Step &step, StepParam &row)
{
    EndDecoder(step, row).decodeLists();
}

} // namespace formats::firmware
