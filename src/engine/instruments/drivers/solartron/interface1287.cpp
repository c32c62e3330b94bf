/*
 * Drives the 1287 by sending short commands over the GpibLink it is given. The order is
 * measureOpenCircuit(), setUp(), chooseInput(), polarise(), since the potentiostat is set to the
 * voltage that the first of them stores in Vpol. Potentiostatic and galvanostatic sweeps part ways
 * in the set-up and in how the generator's amplitude is worked out. The table of current ranges
 * serves both, and also turns readings into impedance for the caller.
 */
#include "engine/instruments/drivers/solartron/interface1287.h"

#include "platform/texts/numbers.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

struct CurrentRange {
    const char *name;
    double shunt, fullScale;
    long double chosenAbove;
};

// The place in the table plus 1 is the number sent with "RR". Shunt times full scale is 0.2 V in
// each row. A range is chosen above 15 % of the next finer one's full scale, as 0.03 A is of 200
// mA, so the rows must stay in falling order for the first match to be right.
constexpr std::array<CurrentRange, 8> ranges{{{"2A", 0.1, 2, 0.03L},
                                              {"200MA", 1, 0.2, 0.003L},
                                              {"20MA", 10, 0.02, 3E-4L},
                                              {"2MA", 100, 0.002, 3E-5L},
                                              {"200UA", 1000, 2E-4, 3E-6L},
                                              {"20UA", 1E4, 2E-5, 3E-7L},
                                              {"2UA", 1E5, 2E-6, 3E-8L},
                                              {"200NA", 1E6, 2E-7, 0}}};
constexpr int rangeCount = ranges.size();
constexpr double inputDivider = 100;

int firstRange(const std::function<bool(const CurrentRange &)> &fits, int fallback)
{
    const auto found = std::ranges::find_if(ranges, fits);
    return found == ranges.end() ? fallback : int(found - ranges.begin()) + 1;
}

QString rangeCommand(int range)
{
    return "RR" + QString::number(range);
}

} // namespace

int RangeOf1287Named(const QString &name)
{
    return firstRange([&](const CurrentRange &each) { return name == each.name; }, automatic1287Range);
}

// 5 mA is not above 0.03 but above 0.003, which gives range 2. Zero, negative and NaN currents
// match no row and get the finest range, 8.
int RangeOf1287ForCurrent(float amperes)
{
    return firstRange([&](const CurrentRange &each) { return amperes > each.chosenAbove; }, rangeCount);
}

// Gives 0 for a number outside the table, automatic1287Range included, so callers pass the range
// in use.
double ShuntOf1287Range(int range)
{
    return range >= 1 && range <= rangeCount ? ranges[range - 1].shunt : 0;
}

double FullScaleOf1287Range(int range)
{
    return range >= 1 && range <= rangeCount ? ranges[range - 1].fullScale : 0;
}

Interface1287::Interface1287(GpibLink &link, const SweepFile &file)
    : FixedRange(RangeOf1287Named(file.rangeName())),
      m_link(link),
      m_isGalvanostatic(file.galvanostatic),
      AmplitudeI(file.values.Amplitude),
      DCBiasI(float(-std::nearbyint(file.dcLevel * 1E4) / 1E4)),
      m_bandwidth(QString::number((file.BandWidth + u'C').front().unicode() - 'A'))
{
    // The current is known beforehand here, so the range is settled now and does not change during
    // the sweep.
    if (m_isGalvanostatic && FixedRange == automatic1287Range)
        FixedRange = RangeOf1287ForCurrent(float(AmplitudeI));
}

// Vpol becomes the mean of three readings. If one of them is missing or no number, Vpol keeps its
// old value.
bool Interface1287::measureOpenCircuit()
{
    constexpr int readings = 3;
    m_link.sendAll({"PI1", "VX0", "IX0", "BR0", "VR0", "IR0", "CC0", "IC0", "RP0", "CC0", "CC0"});
    m_link.sendAll(m_isGalvanostatic ? QStringList{"VT0", "IT1"} : QStringList{"VT1", "IT0"});
    m_link.sendAll({"FL0", "PX3", "PY5", "CE", "FD0", "EB1", "BY1", "DG0", "TR0", "GP2"});

    double sum = 0;
    for (int reading = 0; reading < readings; ++reading) {
        const auto volts = platform::parseFloat(m_link.ReadCMD("RU1", 5s).section(u',', 0, 0));
        if (!volts)
            return false;
        sum += *volts;
    }
    Vpol = float(sum / readings);
    return true;
}

void Interface1287::setUp(Occasion occasion)
{
    m_link.sendAll({"GP0", "CE"});
    if (m_isGalvanostatic)
        setUpGalvanostat();
    else
        setUpPotentiostat(occasion);
}

void Interface1287::setUpPotentiostat(Occasion occasion)
{
    constexpr auto levelPause = 20ms;
    const auto pauseAtStart = occasion == Occasion::Start ? levelPause : GpibLink::usualPause;
    m_link.SendCMD("PO0");
    m_link.SendCMD("PV0", pauseAtStart);
    m_link.SendCMD("PC0");
    // An automatic range begins at 1, the widest. The caller must start its own record of the
    // range at the same number.
    m_link.SendCMD(rangeCommand(std::max(FixedRange, 1)), 1s);
    m_link.sendAll({"IL6", "OL2"});
    if (occasion == Occasion::Restart)
        m_link.SendCMD("SY0");
    m_link.sendAll({"PB" + m_bandwidth, "RG0", "DG0", "ON0", "BY1", "FI0"});
    m_link.sendAll({"PV" + levelText(Vpol), "VR" + levelText(Vpol)}, levelPause);
    // Subtracting the negated bias adds the file's: 3.7 V with a level of 0.01 gives 3.7 + 0.01
    // and sends "PV3.7100E+00".
    if (const QString biased = levelText(double(Vpol) - DCBiasI); DCBiasI != 0)
        m_link.sendAll({"PV" + biased, "VR" + biased}, pauseAtStart);
}

void Interface1287::setUpGalvanostat()
{
    m_link.sendAll({"PO1", "PV0", "PC0"});
    if (DCBiasI != 0)
        m_link.SendCMD("PC" + levelText(-DCBiasI));
    m_link.SendCMD("RR1", 1s);
    m_link.sendAll(
        {"RG0", "DG0", "CC0", "ON0", "BY1", "PI1", "FI0", "IL6", "OL2", "GB" + m_bandwidth, "IR0"});
    if (DCBiasI != 0)
        m_link.SendCMD("IR" + levelText(-DCBiasI));
    m_link.sendAll({"VX0", "IX0", "BR0", "FI0"});
    m_link.SendCMD(rangeCommand(FixedRange), 1s);
}

bool Interface1287::hasLargeAmplitude() const
{
    constexpr double leastLargeVolts = 0.03;
    return !m_isGalvanostatic && AmplitudeI >= leastLargeVolts;
}

void Interface1287::chooseInput()
{
    m_link.SendCMD(hasLargeAmplitude() ? "PI0" : "PI1", 1s);
}

// Makes up for the divider that chooseInput() selects, so both must judge the amplitude alike. 10
// mV needs 1 V from the generator, while 30 mV goes in directly as 0.03 V. A galvanostat is driven
// by the voltage over its shunt: 5 mA in range 2 needs 1 * 0.005 * 100 = 0.5 V.
double Interface1287::generatorVolts() const
{
    if (m_isGalvanostatic)
        return ShuntOf1287Range(FixedRange) * AmplitudeI * inputDivider;
    return hasLargeAmplitude() ? AmplitudeI : AmplitudeI * inputDivider;
}

void Interface1287::polarise()
{
    m_link.SendCMD("PW1", 500ms);
    m_link.SendCMD("TR1");
    m_link.SendCMD("RU1", 300ms);
    m_link.sendAll({"BR1", "VX1", "IX1"});
}

// FixedRange stays as it is, because it tells whether the range is automatic. The caller keeps the
// range in use.
void Interface1287::changeRange(int range)
{
    m_link.sendAll({"CE", "VX0", "IX0", "BR0", "FI0"});
    m_link.SendCMD(rangeCommand(range), 1s);
    m_link.sendAll({"BR1", "VX1"});
    m_link.SendCMD("IX1", 200ms);
}

// Goes through the start again after "BK4", with a new open circuit voltage. It gives up if the
// self test does not answer 0 or no voltage comes; the caller finds out by asking for the error
// again.
void Interface1287::Restart1287()
{
    m_link.sendAll({"BK4", "OT3", "OT3"});
    if (platform::parseInt(m_link.ReadCMD("?TS")) != 0)
        return;
    m_link.ReadCMD("?VN");
    m_link.SendCMD("EB1");
    if (!measureOpenCircuit())
        return;
    setUp(Occasion::Restart);
    m_link.SendCMD("PI1", 1s);
    polarise();
}

// Static, so that the cell can be switched off even when no Interface1287 has been made.
void Interface1287::switchOff(GpibLink &link)
{
    link.sendAll({"CE", "PW0", "BY0", "RU0", "PI1", "VX0", "IX0", "BR0", "FI0", "VR0", "IR0"}, 30ms);
}

} // namespace engine::instruments
