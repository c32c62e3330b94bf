/*
 * Draws channel readings as curves on the strip chart. AddStripCurve ties a place, one item of one
 * channel, to a chart handle and an axis, and update then samples the channels and hands each
 * curve its next point. An axis holds one kind of quantity at a time and the curves share the x
 * axis, so a change of kind takes curves off and a change of x mode clears the points. Removed
 * curves leave their slot in the map with handle 0.
 */
#include "frontend/status/chart/stripcurves.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "frontend/status/values/peek.h"
#include "records/status.h"
#include "records/vocabulary.h"

namespace frontend {
namespace {

using records::Mode;

constexpr int pointsPerCurve = 1000;
constexpr double milli = 1000;

// Red in the low byte. The thirteenth is orange: in white it would vanish on the plot.
constexpr quint32 curveColors[] = {0xFF0000, 0x0000FF, 0x000000, 0xFF8080, 0x800080, 0xFFFF00,
                                   0xFF00FF, 0x808080, 0xC0C0C0, 0x000080, 0xFF8080, 0x808000,
                                   0x0080FF, 0x800000, 0xFFFF00, 0xC0C0C0, 0x808080};

// Analyzer and Impedance count as charging here. A mode that isn't listed counts as discharging,
// and its values turn negative when signs are shown.
bool IsCharging(Mode mode)
{
    return mode == Mode::Charge || mode == Mode::ExternalCharge || mode == Mode::PulseCharge
           || mode == Mode::ScanCharge || mode == Mode::Analyzer || mode == Mode::Impedance;
}

std::optional<double> times(std::optional<double> value, double factor)
{
    return value ? std::optional(*value * factor) : std::nullopt;
}

} // namespace

struct StripCurves::Sample {
    int channel;
    PeekValues values;
    bool charging;
    double sign; // of current, power and capacity

    // Nothing when the channel can't be peeked. With isSigned, a reading of 2 during a discharge
    // is later drawn as -2; otherwise the factor is 1.
    static std::optional<Sample> of(int channel, bool isSigned)
    {
        const std::optional<PeekValues> peeked = peek_values(channel);
        if (!peeked)
            return std::nullopt;
        const bool charges = IsCharging(modeOf(state().status[channel]));
        return Sample{channel, *peeked, charges, isSigned && !charges ? -1.0 : 1.0};
    }
};

bool StripCurves::AddStripCurve(Place place, const ChartItem &item, Axis axis)
{
    // The exchange stores the new kind and compares it with the old one in one go. The old curves
    // leave before the axis gets its new title, since their values wouldn't fit it.
    if (std::exchange(m_axisKind[axis], item.kind) != item.kind) {
        RemoveAxisCurves(axis);
        m_chart.SetAxis(axis, true, true, 0, 1, axisTitle(item.kind));
    }
    CurveSlot &slot = m_slots[place];
    const QString legend = item.text + " Ch  " + QString::number(shownNumber(place.channel));
    slot.Handle = m_chart.AddCurve(axis, int(NextCurveColor()), legend, pointsPerCurve);
    slot.axis = axis;
    slot.AuxIndex = item.AuxIndex;
    return slot.Handle != 0;
}

quint32 StripCurves::NextCurveColor()
{
    // The 17 colours go round: the eighteenth curve gets 17 % 17 = 0 and is blue again. Removing a
    // curve doesn't give its colour back.
    return curveColors[m_nextColor++ % std::size(curveColors)];
}

void StripCurves::remove(Place place)
{
    // The slot is emptied, not erased, because RemoveAxisCurves calls this while it walks through
    // the map.
    m_chart.RemoveCurve(std::exchange(m_slots[place].Handle, 0));
}

void StripCurves::RemoveAxisCurves(Axis axis)
{
    for (const auto &[place, slot] : m_slots) {
        if (slot.axis == axis)
            remove(place);
    }
}

std::optional<StripCurves::Axis> StripCurves::axisOf(Place place) const
{
    const auto found = m_slots.find(place);
    if (found == m_slots.end() || found->second.Handle == 0)
        return std::nullopt;
    return found->second.axis;
}

void StripCurves::update(int xAxisMode, bool isSigned)
{
    int sampled = -1;
    std::optional<Sample> sample;
    for (auto &[place, slot] : m_slots) {
        if (slot.Handle == 0 || !isChartable(place.channel))
            continue;
        // The map is sorted by channel first, so the curves of one channel follow each other and
        // share one sample. The -1 at the start matches no channel and forces the first one.
        if (std::exchange(sampled, place.channel) != place.channel)
            sample = Sample::of(place.channel, isSigned);
        useXAxis(xAxisMode);
        if (!sample)
            continue;
        const std::optional<double> x = xOf(*sample);
        const std::optional<double> y = yOf(*sample, slot);
        // One test covers both numbers: a sum with an infinity or a NaN in it is never finite.
        if (x && y && std::isfinite(*x + *y))
            m_chart.AddDataPoint(slot.Handle, *x, *y);
    }
}

void StripCurves::clearPoints()
{
    m_chart.ClearAllCurves();
    // The clock starts again with the empty chart, so the next Clock points begin near 0.
    m_start = std::chrono::steady_clock::now();
}

void StripCurves::useXAxis(int mode)
{
    // The initial -1 differs from each index of xAxisModes, so the first update gets past this
    // line, sets the title and starts the clock before xOf reads it.
    if (std::exchange(m_xAxisMode, mode) == mode)
        return;
    m_chart.SetAxis(Axis::BottomAxis, true, true, 0, 1, xAxisModes[mode].title);
    clearPoints();
}

// With unitSeconds at 60, 90 seconds on the clock give 1.5. A capacity of 2500 mAh gives 2.5, or
// -2.5 with a negative sign.
std::optional<double> StripCurves::xOf(const Sample &sample) const
{
    const XAxisMode &mode = xAxisModes[m_xAxisMode];
    switch (mode.quantity) {
    case XAxisMode::Clock:
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - m_start).count()
               / mode.unitSeconds;
    case XAxisMode::TestTime:
        return times(sample.values.peekT, 1 / mode.unitSeconds);
    case XAxisMode::Voltage:
        return sample.values.peekV;
    case XAxisMode::Capacity:
        return times(sample.values.peekMAmpHr, sample.sign / milli);
    }
    return std::nullopt;
}

std::optional<double> StripCurves::yOf(const Sample &sample, CurveSlot &slot) const
{
    if (slot.AuxIndex >= 0)
        return auxValueOf(sample.channel, slot.AuxIndex);
    const PeekValues &values = sample.values;
    // AddStripCurve records the kind before it adds a curve, so at() finds an entry for the axis
    // of a slot with a handle.
    switch (m_axisKind.at(slot.axis)) {
    case CurveKind::Voltage:
        return values.peekV;
    case CurveKind::Current:
        return times(values.peekI, sample.sign);
    case CurveKind::Power:
        return times(values.peekI, sample.sign * values.peekV);
    case CurveKind::Capacity:
        return times(values.peekMAmpHr, sample.sign / milli);
    case CurveKind::Energy:
        return values.PeekMwattHr;
    case CurveKind::Resistance:
        // At zero current the point is 0 instead of a division by zero, and without a current
        // reading there is no point.
        return values.peekI.value_or(0) != 0 ? values.peekV / *values.peekI : values.peekI;
    case CurveKind::DiffCapacity:
        return diffCapacity(sample, slot);
    default:
        return std::nullopt;
    }
}

// The slope of capacity over voltage, in Ah per volt: from 1000 to 1010 mAh while the voltage goes
// from 3.70 to 3.75 V is 10 / 0.05 / 1000 = 0.2.
std::optional<double> StripCurves::diffCapacity(const Sample &sample, CurveSlot &slot)
{
    if (!sample.values.peekMAmpHr)
        return std::nullopt;
    const double capacity = *sample.values.peekMAmpHr;
    const double voltage = sample.values.peekV;
    const bool hasTurned = std::exchange(slot.LastCharging, sample.charging) != sample.charging;
    // Until both have moved, the previous pair stays and the last slope is repeated. Small changes
    // thus add up, and the division never meets a zero.
    if (capacity == slot.PrevCapacity || voltage == slot.PrevVoltage)
        return slot.LastDiffCap;
    const double slope = (capacity - slot.PrevCapacity) / (voltage - slot.PrevVoltage) / milli;
    slot.PrevCapacity = capacity;
    slot.PrevVoltage = voltage;
    // A slope across a change of direction would mix charge and discharge. The pair is already
    // stored, so the next slope starts from this reading.
    if (hasTurned)
        return std::nullopt;
    return slot.LastDiffCap = slope;
}

} // namespace frontend
