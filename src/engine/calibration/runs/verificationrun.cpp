#include "engine/calibration/runs/verificationrun.h"

#include "engine/base/state/shared.h"
#include "metrology/twopoint.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace engine::calibration {
namespace {

using namespace std::chrono_literals;
using metrology::Statistics;
using platform::formatMask;

Statistics scaled(Statistics words, double zero, double span)
{
    const double unit = span / metrology::fullWord;
    return {zero + words.average * unit, words.deviation * unit, words.count};
}

std::array<QString, 5> textsOf(Statistics meter, Statistics tester, std::optional<double> uncertainty,
                               QStringView mask)
{
    return {formatMask(u"0.00#", meter.average), formatMask(mask, meter.deviation),
            formatMask(u"0.00#", tester.average), formatMask(mask, tester.deviation),
            uncertainty ? formatMask(mask, *uncertainty) : QString("-")};
}

} // namespace

AcalRun::AcalRun(Station &station, Acal &acal) : Run(station, "Verification aborted."), m_acal(acal) {}

AcalRun::AcalRun(Station &station, Acal &acal, const QString &meterAddress) : AcalRun(station, acal)
{
    if (!station.meter.isConnected())
        connectMeter(meterAddress, false);
    adjustMeter();
    then([this] { cancel(); });
}

AcalRun::~AcalRun()
{
    if (m_acal.state == Acal::UnderWay)
        m_acal.state = Acal::NotPerformed;
}

void AcalRun::adjustMeter()
{
    constexpr int halfSecondsAtLeast = 15;
    metrology::MeterLink &meter = m_station.meter;
    then([this, &meter] {
        m_acal = {.state = Acal::UnderWay, .seconds = 1};
        meter.query("*CAL?", 12500ms);
    });
    for (int half = 1; half <= halfSecondsAtLeast; ++half) {
        pause(500ms);
        then([this, half] { m_acal.seconds = 1 + half / 2; });
    }
    until([&meter] { return !meter.isWaiting(); });
    then([&meter, this] { pause(meter.reply() ? 500ms : 6500ms); });
    then([this, &meter] {
        m_acal.seconds = Acal::expectedSeconds;
        m_acal.state = meter.reply() == "+0" ? Acal::Performed : Acal::NotPerformed;
        if (m_acal.state != Acal::Performed)
            confirm({"ACAL failed; please manually run meter ACAL before verifying calibration."});
    });
    then([&meter] { meter.query("SYST:TEMP?", 1s); });
    until([&meter] { return !meter.isWaiting(); });
    then([this, &meter] {
        m_acal.temperature = metrology::ParseMeterNumber(meter.reply().value_or(QString()));
    });
}

VerificationRun::VerificationRun(Station &station, Acal &acal, VerResults &results, VerRequest request)
    : AcalRun(station, acal), m_results(results), m_request(std::move(request))
{
    connectMeter(m_request.meterAddress, false);
    if (acal.state != Acal::Performed)
        adjustMeter();
    take();
    prepare();
    for (int index = 0; index < std::ssize(m_request.percents); ++index)
        measure(index);
    then([this] {
        end(metrology::areApart(m_lowRaw, rawOf(m_average))
                ? "Done"
                : "Failed: Low- and high-point readings identical");
    });
}

void VerificationRun::measure(int index)
{
    const double percent = m_request.percents[index];
    pause(500ms);
    then([this, percent] {
        m_isDriving = true;
        if (m_request.isVoltage)
            return holdAtZero(channel(), m_request.range, m_request.direction);
        m_station.readings.WVal = metrology::wordOfPercent(percent);
        driveChannel(channel(), m_request.range, m_request.direction, Control::ConstantOutput,
                     m_station.readings.WVal);
    });
    if (index == 0) {
        then([this] { m_results = {}; });
        ConfigureMeter();
    }
    if (m_request.isVoltage)
        askForVoltageSource(percent);
    then([this] { m_station.readings.useMeter(&m_station.meter, m_request.budget.FMeterUnc.NPLC); });
    awaitAverage(
        [this](const Average &average) { return rawOf(average) != 0 && average.meter.average != 0; });
    then([this, index] {
        m_station.readings.useMeter(nullptr);
        m_results[index] = m_request.isVoltage ? voltageResults() : currentResults();
        if (index == 0)
            m_lowRaw = rawOf(m_average);
    });
}

void VerificationRun::ConfigureMeter()
{
    metrology::MeterLink &meter = m_station.meter;
    then([&meter] { meter.SendMeterCommand("CONF:VOLT:DC DEF, DEF"); });
    pause(200ms);
    then([this, &meter] {
        meter.SendMeterCommand(QString("VOLT:DC:NPLC %1").arg(m_request.budget.FMeterUnc.NPLC));
    });
    pause(200ms);
    then([&meter] { meter.SendMeterCommand("VOLT:IMP:AUTO ON"); });
}

std::array<QString, 5> VerificationRun::currentResults() const
{
    const double fullScale =
        metrology::rangeFullScale(base::shared().chParms[channel()], m_request.direction, m_request.range);
    const Statistics &volts = m_average.meter;
    const Statistics meter{std::abs(volts.average / m_request.shunt.ohms),
                           volts.deviation / m_request.shunt.ohms};
    const Statistics tester = scaled(m_average.current, 0, fullScale);
    return textsOf(meter, tester, m_request.budget.GetCombinedCurrUnc(m_request.shunt, volts, tester.average),
                   u"0.000E+00");
}

std::array<QString, 5> VerificationRun::voltageResults() const
{
    const double span = voltageAt(100) - voltageAt(0);
    const Statistics tester = scaled(m_average.voltage, voltageAt(0), span);
    return textsOf(m_average.meter, tester,
                   m_request.budget.GetCombinedVoltUnc(m_average.meter, tester, span), u"0.000E+0");
}

} // namespace engine::calibration
