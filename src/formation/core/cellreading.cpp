#include "formation/core/cellreading.h"

#include "formats/datafile/modecodes.h"
#include "formats/waveform/zeropoint.h"
#include "platform/texts/numbers.h"
#include "records/status.h"

namespace formation {
namespace {

using namespace formats;

constexpr double fullScale = 65535;
constexpr int cycleModulus = 1 << 24;

struct RangeRatios {
    double current = 1, counters = 1;
};

RangeRatios ratiosOf(const records::CdParm &charge, quint8 MRBstate)
{
    RangeRatios ratios;
    switch (MRBstate & 0x33) {
    case 0x00:
        ratios = {charge.Ratio4, charge.Ratio1};
        break;
    case 0x11:
        ratios = {charge.Ratio3, charge.Ratio2};
        break;
    case 0x22:
        ratios = {charge.Ratio2, charge.Ratio3};
        break;
    case 0x33:
        ratios = {charge.Ratio1, charge.Ratio4};
        break;
    }
    return {ratios.current == 0 ? 1 : ratios.current, ratios.counters == 0 ? 1 : ratios.counters};
}

// Nothing while no current can flow: the counters then belong to what ran before.
std::optional<double> maximumOf(const ChannelConfig &config, int code, const RangeRatios &ratios)
{
    switch (code) {
    case mode::charge:
    case mode::pulseCharge:
    case mode::scanCharge:
        return config.parm.chg.Imax / ratios.current;
    case mode::discharge:
    case mode::pulseDischarge:
    case mode::scanDischarge:
    case mode::suspended:
        return config.parm.dis.Imax / ratios.current;
    case mode::externalCharge:
        return config.ECCmax;
    case mode::externalDischarge:
        return config.ELCmax;
    default:
        return std::nullopt;
    }
}

QString modeText(int code, quint8 endCode)
{
    switch (code) {
    case mode::charge:
        return "Charge";
    case mode::discharge:
        return "Discharge";
    case mode::rest:
        return "Rest";
    case mode::externalCharge:
        return "ECC";
    case mode::externalDischarge:
        return "ELC";
    case mode::pulseCharge:
        return "Pulse Ch";
    case mode::pulseDischarge:
        return "Pulse Dis";
    case mode::scanCharge:
        return "Sweep Ch";
    case mode::scanDischarge:
        return "Sweep Dis";
    default:
        return endCode == endcode::suspended   ? "Suspended"
               : endCode == endcode::endOfTest ? "Completed"
                                               : "Paused";
    }
}

QString stateText(ChannelState state, quint8 endCode)
{
    static constexpr std::array texts{"Available", "Selected", "Active ",  "Suspended", "Completed",
                                      "Prbl ",     "Not/Avl",  "Reset",    "Start",     "PWR Fail",
                                      "No Cntllr", "ShutDown", "Starting", "Blocked",   "Waiting"};
    if (size_t(state) >= texts.size())
        return "Unknown state";
    const QString text = texts[size_t(state)];
    return state == ChannelState::Problem ? text + QString::number(endCode) : text;
}

QString faultText(const Cell &cell, const QString &state)
{
    if (cell.MarkBad)
        return "Bad";
    switch (cell.CellState) {
    case 0:
        return "OK";
    case Empty:
        return "Empty";
    case Negative:
        return "Negative";
    case AboveVSafeHi:
        return "V max";
    case BelowVSafeLo:
        return "V min";
    case FaultEnd:
        return "Cell fault";
    case ChannelProblem:
        return state;
    default:
        return "Multiple";
    }
}

} // namespace

bool CellReading::isConnected() const
{
    return modeClassOf(BMode) != TModeType::E;
}

void update(CellReading &reading, const ChannelConfig &config, const records::chInfoType &info,
            const Cell &cell)
{
    reading.BMode = info.RF1 & records::modeCodeMask;
    reading.BState = cell.state;
    reading.Step = info.Step + 1;
    reading.Cycle = info.cycle % cycleModulus;
    reading.Voltage = config.voltageOf(info.voltage);
    const RangeRatios ratios = ratiosOf(config.parm.chg, info.MRBstate);
    const std::optional<double> maximum = maximumOf(config, reading.BMode, ratios);
    reading.Current = maximum && reading.BMode != mode::suspended ? info.current / fullScale * *maximum : 0;
    const double tickHours = config.timeFactor / 100 / 3600;
    if (maximum) {
        const double ampHours = *maximum / fullScale * tickHours / ratios.counters;
        const double span = double(config.parm.maxV) - config.parm.minV;
        const ChargeAndEnergy total = withoutZeroPoint(countersOf(info));
        reading.Capacity = double(total.amp_ticks) * ampHours;
        const auto [low, high] = energyIn(total, config.systemType);
        reading.Energy = Int80PartsToDouble(low, high) * ampHours * span / fullScale;
    }
    reading.StepTime = double(info.step_time) * config.timeFactor / 100;
    reading.TestTime = double(info.test_time) * config.timeFactor / 100;
    reading.Mode = modeText(reading.BMode, info.RF2);
    reading.State = stateText(cell.state, info.RF2);
    reading.FaultState = faultText(cell, reading.State);
}

QString FormatDuration(double seconds)
{
    const qint64 whole = std::llround(std::clamp(seconds, 0.0, 1e12));
    const qint64 days = whole / 86400;
    return (days > 0 ? QString("%1d ").arg(days) : QString())
           + QString::asprintf("%02d:%02d:%02d", int(whole / 3600 % 24), int(whole / 60 % 60),
                               int(whole % 60));
}

QString formatReading(std::optional<double> value)
{
    constexpr int digits = 4;
    return value ? platform::shownNumber(QString::number(*value, 'g', digits).toDouble(), digits) : "-";
}

} // namespace formation
