/*
 * Sweeps a cell with a 1260 or 1255 analyzer and a 1287 on one GPIB bus. start() resets and checks
 * both instruments, polarises the cell and begins the first frequency; each step() then polls for
 * a result, checks both for errors, and either measures again in a better range or records the
 * point and goes on. Commands reach the instrument addressed last, so each part addresses its own,
 * and step() must end with the analyzer addressed for the next poll. Range is the 1287's range in
 * use, while FixedRange tells whether it may change.
 */
#include "engine/instruments/drivers/solartron/solartron1260.h"

#include "engine/instruments/drivers/solartron/events.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <numbers>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using platform::parseInt;

constexpr int mostStepsWithoutData = 50; // once the measurement should be over

// What is no number counts as an error too.
int errorIn(const QString &answer)
{
    return parseInt(answer).value_or(1);
}

bool isMendedByRestart(int error)
{
    return platform::isOneOf(error, 31, 32, 33, 37, 38, 39);
}

double integrationTimeOf(const SweepFile &file)
{
    return numberOf(file.IntegrationTime).value_or(2);
}

} // namespace

WindowLook TSolartronSocket::look()
{
    return {"SolartronForm", "Solartron", "Solartron Active",
            setupBoxes({{"IntegrationEdit", "Integration Time"}, {"DCBiasEDit", "Bias vs. Open Circuit"}})};
}

bool TSolartronSocket::start(const SweepFile &file)
{
    // The steps read the file's values for the whole sweep, so it is kept before anything uses
    // m_file.
    m_file = file;
    m_1287.emplace(m_gpib, file);
    ShowTestSetup();
    return InitSolartron();
}

void TSolartronSocket::ShowTestSetup()
{
    BoxTexts texts = sweepTexts(m_file);
    if (!platform::trim(m_file.Comment).isEmpty())
        texts["CommentEdit"] = m_file.Comment;
    texts["RangeEdit"] = QString::number(RangeOf1287Named(m_file.rangeName()));
    texts["BiasLbl"] = m_file.galvanostatic ? "Bias" : "Bias vs. Open Circuit";
    texts["IntegrationEdit"] = platform::formatMask(u"0.0", integrationTimeOf(m_file));
    show([texts](InstrumentDisplay &window) { window.setTexts(texts); });
}

bool TSolartronSocket::InitSolartron()
{
    m_gpib.Set1287();
    m_gpib.SendCMD("BK4");
    m_gpib.Set1260();
    m_gpib.SendCMD("TT1", 1s);
    // The checks stop at the first failure. "TS?" and "ER?" go to the analyzer because
    // identifyAnalyzer() leaves it addressed.
    if (!check1287() || !identifyAnalyzer()
        || !checkUnit("TS?", SolartronEvent::AnalyzerSilent, SolartronEvent::AnalyzerFailsTest, false)
        || !checkUnit("ER?", SolartronEvent::AnalyzerTellsNoError, SolartronEvent::AnalyzerHasError, true))
        return false;

    m_gpib.Set1287();
    // Must come before setUp(), which sets the potentiostat to the voltage measured here.
    if (!m_1287->measureOpenCircuit()) {
        report(SolartronEvent::NoPolarization);
        return false;
    }
    m_1287->setUp(Interface1287::Occasion::Start);
    setUpAnalyzer();
    m_gpib.Set1287();
    m_1287->chooseInput();
    m_1287->polarise();

    NoDataCount = FreqNum = 0;
    Freq = float(m_file.values.InitFreq);
    // The same range that setUp() has sent: 1 when automatic, else the fixed one.
    Range = std::max(m_1287->FixedRange, 1);
    startPoint();
    startClock();
    return true;
}

bool TSolartronSocket::checkUnit(const QString &query, int silentEvent, int errorEvent, bool mayClear)
{
    QString answer = m_gpib.ReadCMD(query);
    if (answer.isEmpty()) {
        report(silentEvent);
        return false;
    }
    // One clearing is allowed, then the second answer decides. Silence at that point counts as
    // error 1, not as a silent instrument.
    if (errorIn(answer) != 0 && mayClear) {
        m_gpib.SendCMD("CE");
        answer = m_gpib.ReadCMD(query);
    }
    if (errorIn(answer) != 0)
        report(errorEvent, errorIn(answer));
    return errorIn(answer) == 0;
}

bool TSolartronSocket::check1287()
{
    m_gpib.Set1287();
    m_gpib.sendAll({"OT3", "OT3"});
    if (!checkUnit("?TS", SolartronEvent::InterfaceSilent, SolartronEvent::InterfaceFailsTest, true))
        return false;
    m_gpib.ReadCMD("?VN");
    m_gpib.SendCMD("EB1");
    return true;
}

bool TSolartronSocket::identifyAnalyzer()
{
    m_gpib.Set1260();
    m_gpib.sendAll({"OT1", "OT1"});
    const QString identity = m_gpib.ReadCMD("*IDN?");
    if (!identity.contains("1260") && !identity.contains("1255")) {
        report(SolartronEvent::WrongIdentity);
        return false;
    }
    // setUpAnalyzer() uses this to keep some commands from a 1255.
    FRAType = identity.contains("1260") ? Model::S1260 : Model::S1255;
    return true;
}

void TSolartronSocket::setUpAnalyzer()
{
    m_gpib.Set1260();
    m_gpib.sendAll({"OT1", "OP3,0", "OP2,0", "VI0", "SW0", "CV0", "UW0"});
    if (FRAType == Model::S1260)
        m_gpib.sendAll({"GT0", "IA0", "IB0", "ME0", "RA3,5", "DC3,0", "FV0", "CI0", "CZ0", "CY0"});
    m_gpib.sendAll(
        {"VA0", "VB0.0000E+00", "AU0", "IS" + levelText(integrationTimeOf(m_file)), "MS1.0000E+00"});
    m_gpib.sendAll({"RA1,0", "RA2,0", "DC1,0", "DC2,0", "IP1,0", "IP2,0", "OU1,1", "OU2,1", "SO2,1"});
    m_gpib.sendAll({"BP0", "CE", "OP2,1", "VA0", "VB0.0000E+00"});
}

// Also serves to repeat the start for each frequency. The amplitude is sent anew because the
// set-up leaves it at 0; "SI" must come last, as it begins the measurement with what was set
// before.
void TSolartronSocket::startPoint()
{
    m_gpib.Set1260();
    m_gpib.sendAll({"FR" + frequencyText(Freq), "MS1.0000E+00", "VA" + levelText(m_1287->generatorVolts())});
    m_gpib.SendCMD("VB0.0000E+00", 1s);
    m_gpib.SendCMD("SI", 10ms);
}

// In seconds, of which each is a step. The analyzer integrates over whole periods, and may wait for the next
// one to begin.
double TSolartronSocket::longestMeasurement() const
{
    return integrationTimeOf(m_file) + 2 / Freq;
}

Solartron::Progress TSolartronSocket::step()
{
    const std::optional<QString> result = m_gpib.PollData();
    // An empty result sets the count back to 0 as well, though the step then goes on waiting.
    NoDataCount = result ? 0 : NoDataCount + 1;
    // The count is in steps and the time in seconds, at one step a second. With 2 s of integration
    // at 0.1 Hz the limit is 50 + 2 + 20 = 72 steps without data.
    if (NoDataCount >= mostStepsWithoutData + longestMeasurement()) {
        report(SolartronEvent::NoData);
        return Progress::Failed;
    }
    if (!result || result->isEmpty())
        return Progress::Running;
    if (!analyzerIsWell() || !interfaceIsWell())
        return Progress::Failed;
    // interfaceIsWell() has left the 1287 addressed, and the next poll must go to the analyzer.
    m_gpib.Set1260();
    const auto reading = readingIn(*result, Freq);
    return reading ? takeReading(*reading) : Progress::Running;
}

// Reads the error and clears it, up to three times. Each error found is reported, even if a later
// attempt comes out well.
bool TSolartronSocket::analyzerIsWell()
{
    constexpr int attempts = 3;
    m_gpib.Set1260();
    for (int attempt = 0; attempt < attempts; ++attempt) {
        const int error = errorIn(m_gpib.ReadCMD("ER?"));
        m_gpib.SendCMD("CE");
        if (error == 0)
            return true;
        report(SolartronEvent::AnalyzerErrorInSweep, error);
    }
    return false;
}

// The first two attempts clear an error and ask again. The third restarts the 1287 if the error is
// of the listed kind, and does not clear it otherwise. The fourth reports what is left. So an
// error 31 that stays is cleared twice, then leads to a restart, and the fourth answer decides
// whether the sweep goes on.
bool TSolartronSocket::interfaceIsWell()
{
    constexpr int restartingAttempt = 2, lastAttempt = 3;
    m_gpib.Set1287();
    for (int attempt = 0; attempt <= lastAttempt; ++attempt) {
        const std::optional<int> error = parseInt(m_gpib.ReadCMD("?ER"));
        if (error == 0 || attempt != restartingAttempt)
            m_gpib.SendCMD("CE");
        if (error == 0)
            return true;
        // An answer that is no number becomes 0, which is not on the list, so error holds a value
        // where it is dereferenced below.
        if (attempt == restartingAttempt && isMendedByRestart(error.value_or(0))) {
            m_gpib.Set1287();
            m_1287->Restart1287();
            report(SolartronEvent::InterfaceRestarted, *error);
        } else if (attempt == lastAttempt) {
            report(SolartronEvent::InterfaceErrorInSweep, error.value_or(0));
        }
    }
    return false;
}

Solartron::Progress TSolartronSocket::takeReading(std::complex<double> reading)
{
    using std::numbers::sqrt2;
    // The reading is relative to the shunt: 50 in range 1, with 0.1 ohm, is an impedance of 5
    // ohms.
    const std::complex impedance = reading * ShuntOf1287Range(Range);
    const double amplitude = m_file.values.Amplitude, ohms = std::abs(impedance);
    const auto Iac = float(m_file.galvanostatic ? amplitude : sqrt2 * amplitude / ohms);
    const auto Vac = float(m_file.galvanostatic ? sqrt2 * amplitude * ohms : amplitude);

    // At 10 mV and 5 ohms, Iac is about 2.8 mA, which asks for range 3. If range 1 was in use, the
    // reading is thrown away and the same frequency is measured again; FreqNum has not moved.
    if (const int best = RangeOf1287ForCurrent(Iac);
        m_1287->FixedRange == automatic1287Range && best != Range) {
        m_gpib.Set1287();
        m_1287->changeRange(Range = best);
        m_gpib.Set1260();
        m_gpib.SendCMD("MS0");
        m_gpib.SendCMD("SI", 10ms);
        return Progress::Running;
    }
    record({.PolarVolt = m_1287->Vpol,
            .CurrRange = FullScaleOf1287Range(Range),
            .Freq = Freq,
            .impedance = impedance,
            .shuntval = ShuntOf1287Range(Range),
            .VoltMag = float(Vac / sqrt2),
            .CurrMag = std::isfinite(Iac) ? float(Iac / sqrt2) : 0});

    // InitFreq was point 0, so the count goes up before the next frequency is worked out.
    Freq = m_file.values.frequencyAt(++FreqNum);
    if (!m_file.values.reaches(Freq))
        return Progress::Complete;
    if (!m_file.galvanostatic) {
        m_gpib.Set1287();
        m_1287->chooseInput();
    }
    startPoint();
    return Progress::Running;
}

bool TSolartronSocket::bringToRest()
{
    // The result can be ignored, since the question on the next line shows whether the converter
    // can be reached.
    m_gpib.reopenIfBroken();
    const bool wasHeard = m_gpib.askWhetherHeard(); // or the first commands may be lost
    m_gpib.Set1287();
    // Uses the static function because m_1287 is empty until start() has run.
    Interface1287::switchOff(m_gpib);
    m_gpib.Set1260();
    m_gpib.sendAll({"OP2,0", "VA0", "IA0"});
    m_gpib.SendCMD("BK", 220ms);
    m_gpib.SendCMD("OT1");
    m_gpib.Set1287();
    m_gpib.SendCMD("BY0");
    // An answer after the last command shows that the converter has taken those before it. Both
    // questions must be answered for the instruments to count as at rest, but the commands are
    // sent in either case.
    return m_gpib.askWhetherHeard() && wasHeard;
}

} // namespace engine::instruments
