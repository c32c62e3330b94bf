/*
 * Runs a sweep from connection to rest for the set-ups derived from Solartron. open() finds the
 * converter's address on the network and connects; sweep() reads and checks the sweep file, calls
 * start(), and then step() once per tick until it reports an end. bringToRest() follows before the
 * links are closed. Derived classes call startClock() when measuring begins and record() for each
 * point, which turns the times between those calls into the times of the data.
 */
#include "engine/instruments/drivers/solartron/solartron.h"

#include "engine/instruments/drivers/solartron/events.h"
#include "net/addresses.h"
#include "platform/time/clock.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

} // namespace

std::optional<SweepOutcome> Solartron::open()
{
    if (OpenSolartron())
        return std::nullopt;
    CloseSolartron();
    return failed(FraProblem::CannotConnectSolartron, FraEvent::OpenFailed);
}

// A sweep that was cancelled leaves its links to StopIT.
SweepOutcome Solartron::sweep()
{
    const SweepOutcome outcome = follow();
    if (!thread.isCancelled())
        CloseSolartron();
    return outcome;
}

SweepOutcome Solartron::follow()
{
    if (!RunFRATest())
        return failed(FraProblem::StartFailed, FraEvent::StartFailed);

    rests = false;
    Progress progress = Progress::Running;
    // A false awaitTick() leaves progress at Running, which below counts as a failed run, not a
    // complete one.
    while (progress == Progress::Running && thread.awaitTick())
        progress = step();
    rests = bringToRest();
    return progress == Progress::Complete ? SweepOutcome()
                                          : failed(FraProblem::CannotConnect, FraEvent::RunFailed);
}

void Solartron::StopIT()
{
    if (m_gpib.isInUse()) {
        rests = bringToRest();
        // Leaves time between the last commands and the closing of the link.
        thread.pause(1s);
    }
    CloseSolartron();
}

// Waits for the network's answer. Both callers take 0 to mean that no converter was found.
quint32 Solartron::converterAddress() const
{
    return askNetwork([mac = m_unit.MacAddress](IpLink &link) { return link.GetIPfromMAC(mac); }).get();
}

// A tester with one unit finds a converter that is new, or was replaced.
void Solartron::CheckPrologixMAC()
{
    if (!m_isOnlyUnit)
        return;
    // The default MAC address counts as none set. Otherwise the stored converter is kept as long
    // as it has an address and answers a ping.
    const quint32 address = m_unit.MacAddress == TFRASettings().MacAddress ? 0 : converterAddress();
    if (address != 0 && net::PingHost(platform::addressText(address)))
        return;
    if (const QString found = askNetwork(&IpLink::FirstPrologixMAC).get(); !found.isEmpty())
        storeSetting(&TFRASettings::MacAddress, "Mac_Address", found);
}

bool Solartron::OpenSolartron()
{
    CheckPrologixMAC();
    const quint32 address = converterAddress();
    if (address == 0)
        return false;
    if (!m_gpib.open(address)) {
        report(SolartronEvent::CannotConnect);
        return false;
    }
    show(&InstrumentDisplay::ClearDataPoint);
    return true;
}

bool Solartron::RunFRATest()
{
    const QString path = m_measurement.setUpPath;
    const std::optional<SweepFile> file = readSweepFile(m_measurement);
    if (!file || file->FRAType != m_unit.FRAType) {
        // The lambda copies the path, unit number and event, so it needs nothing of this sweep
        // when it runs.
        thread.onUi(
            [path, unit = FRANum, event = file ? SolartronEvent::WrongFileType : SolartronEvent::NoFile] {
                Measurement{.FRANum = unit}.report(event, 0, path);
            });
        return false;
    }
    if (const Result<void> checked = checkSweep(file->values, path); !checked) {
        explain(checked.error());
        return false;
    }
    show([unit = FRANum](InstrumentDisplay &window) { window.select(unit); });
    return start(*file);
}

void Solartron::startClock()
{
    // Both start equal, so the first point's step time is counted from here.
    StartTime = LastTime = platform::tick64();
}

void Solartron::record(const TSolartron1470Data &data)
{
    const quint64 now = platform::tick64();
    const double TestTime = double(now - StartTime) / 1000;
    // LastTime moves on with each point. Points at 4000 and 6500 ms after the start give the
    // second one a TestTime of 6.5 s and a StepTime of 2.5 s.
    const double StepTime = double(now - std::exchange(LastTime, now)) / 1000;
    WriteDataPoint({.stored = {.TestTime = wholeTime(TestTime),
                               .StepTime = wholeTime(StepTime),
                               .TestVoltage = float(data.PolarVolt),
                               .FRAFreq = data.Freq,
                               .fZreal = float(data.impedance.real()),
                               .fZImag = float(data.impedance.imag()),
                               .fIRangeShunt = float(data.shuntval),
                               .fVSenseGain = 1,
                               .fISenseGain = 1,
                               .fVoltMag = data.VoltMag,
                               .fCurrMag = data.CurrMag},
                    .stepSeconds = StepTime,
                    .volts = data.PolarVolt,
                    .amperes = data.DCcur,
                    .range = ampereText(data.CurrRange)});
}

} // namespace engine::instruments
