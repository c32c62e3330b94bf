/*
 * Runs an impedance sweep on two instruments at once: a 1470 on a TCP line holds the cell while an
 * analyzer on the GPIB link goes through the frequencies. start() loads and starts the programme;
 * each step() then reads the 1470's reports first and makes at most one move from the stage in
 * FRAProgress. BetweenPoints and Measuring alternate for each frequency until the sweep is past
 * its end. The normal end is the 1470's report that its programme has ended, not the last recorded
 * point.
 */
#include "engine/instruments/drivers/solartron/solartron1470.h"

#include "net/addresses.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using Complex = std::complex<float>;

constexpr milliseconds afterCommand = 50ms, longTimeOut = 1s, shortTimeOut = 100ms;
constexpr char stateRequest[] = "GR01,25000;";
constexpr float leakagePerHertz = 1.34E-10f; // siemens

int rangeNamed(const QString &name)
{
    // An unknown name gives -1 + 1 = 0, which is lifted to 1, the same as "5A"; "50UA" gives 6.
    // The result less one is used as an index into the calibration, so it must not fall below 1.
    return std::max(int(QStringList{"5A", "500MA", "50MA", "5MA", "500UA", "50UA"}.indexOf(name)) + 1, 1);
}

Complex constantAt(Complex constant, float hertz)
{
    // The imaginary part is stored per hertz: a constant of (2, 0.001) becomes (2, 1) at 1000 Hz.
    return {constant.real(), constant.imag() * hertz};
}

} // namespace

WindowLook TSolartron1470Socket::look()
{
    return {"Solartron1470Form", "Solartron 1470", "Solartron Active"};
}

bool TSolartron1470Socket::OpenSolartron()
{
    if (!Solartron::OpenSolartron())
        return false;
    m_gpib.Set1260();
    net::NamedEndpoint unit;
    // The line is connected only after both the address and the port have been accepted.
    return unit.setAddress(m_unit.IPAddrOf1470) && unit.setPort(m_unit.PortOf1470)
           && m_line.connect(unit.endpoint);
}

void TSolartron1470Socket::CloseSolartron()
{
    m_line.close();
    Solartron::CloseSolartron();
}

// The frames that came after the command, up to its answer.
QByteArrayList TSolartron1470Socket::Query1470(const QString &command, milliseconds TimeOut,
                                               const IsAnswer &isAnswer)
{
    // Frames left from earlier commands are taken out and dropped here, so that none of them can
    // pass for the answer to this one.
    m_line.gatherWaiting();
    takeFramesOf1470(m_line.received);
    m_line.send(frameOf1470(command));
    thread.pause(GpibLink::usualPause);
    QByteArrayList frames;
    // Each look tests only the frames that are new, but all are kept. After a time-out the caller
    // still gets what came, so an empty list means that no frame arrived at all.
    m_line.gather(
        [&] {
            const QByteArrayList fresh = takeFramesOf1470(m_line.received);
            frames += fresh;
            return std::ranges::any_of(fresh, isAnswer);
        },
        TimeOut);
    return frames;
}

// The answer to the last one.
QByteArrayList TSolartron1470Socket::tell1470(const QStringList &commands, milliseconds TimeOut)
{
    QByteArrayList frames;
    for (const QString &command : commands) {
        // A command without an answer costs the whole TimeOut, and the next one is sent all the
        // same.
        frames = Query1470(command, TimeOut);
        thread.pause(afterCommand);
    }
    return frames;
}

bool TSolartron1470Socket::start(const SweepFile &file)
{
    m_values = {float(file.values.InitFreq), float(file.values.EndFreq), float(file.values.Amplitude),
                file.StepPerDec};
    m_isGalvanostatic = file.galvanostatic;
    FixedRange = rangeNamed(file.rangeName());

    tell1470({"CH0;ID;", "CH0;VN;", "CH0;HS;"}, longTimeOut);
    // Without these constants no reading could be turned into volts and amperes, so the sweep ends
    // before the programme is sent.
    if (!readCalibration()) {
        explain("The Solartron 1470 has not sent its calibration.");
        return false;
    }
    setUpAnalyzer();
    tell1470({"CH1;", "CS;", "CB;", "AV1;", programme(), "CH1;CC;"}, longTimeOut);
    m_state = {};
    // The stage stays here until followReports() hears that the measuring step has begun.
    FRAProgress = Stage::AwaitingStep;
    m_stepsWithoutProgress = 0;
    startClock();
    return true;
}

// It may answer each of the two commands.
bool TSolartron1470Socket::readCalibration()
{
    std::optional<TComplexCalData> calibration;
    // The test for an answer also stores what it has parsed, so a frame without calibration data
    // doesn't end the wait. It isn't called again after the first match, so a later frame can't
    // overwrite the result.
    Query1470("CH1;YR;", longTimeOut, [&](const QByteArray &frame) {
        calibration = calibrationIn(frame);
        return calibration.has_value();
    });
    thread.pause(afterCommand);
    ComplexCalData = calibration.value_or(TComplexCalData());
    return calibration.has_value();
}

void TSolartron1470Socket::setUpAnalyzer()
{
    m_gpib.SendCMD("TT1", 1s);
    m_gpib.SendCMD("OT3");
    for (const char *query : {"*IDN?", "TS?", "ER?"})
        m_gpib.ReadCMD(query);
    m_gpib.sendAll({"CE", "OT1", "OP3,0", "OP2,0", "VI0", "CV0", "UW0", "FV0", "CI0", "CZ0", "CY0", "SO1,2"});
    m_gpib.sendAll({"BP0", "CE", "OP2,1", "VA0", "VB0.0000E+00"});
}

QString TSolartron1470Socket::programme() const
{
    const QString rest = "PO6;AE0;MM0;MI2;QA0;SD5;";
    // Only the middle step depends on the mode and the range. With galvanostatic control and range
    // 3 it begins "PO1;PM0;AE0;BW1;RV1;RI3;".
    const QString hold = QString("%1AE0;BW1;RV1;RI%2;MM0;MI2;QA0;QB0;QC0;QD0;QE0;QF0;QG0;SD3.1536E+07;")
                             .arg(m_isGalvanostatic ? "PO1;PM0;" : "PO0;PM2;")
                             .arg(FixedRange);
    return "UB;US1;LV10;SN1;" + rest + "SN2;" + hold + "SN3;" + rest + "UF;";
}

// It tells each change once, so a report that came after its time-out is read too.
bool TSolartron1470Socket::followReports()
{
    m_line.gatherWaiting();
    // These must be taken before the request below, because Query1470() drops the frames that are
    // already waiting.
    QByteArrayList reports = takeFramesOf1470(m_line.received);
    reports += Query1470(stateRequest, longTimeOut);
    for (const QByteArray &report : reports) {
        const StateOf1470::News news = m_state.take(report);
        // Whatever follows in the same batch is left unread, as the programme is over.
        if (news == StateOf1470::News::Ended)
            return false;
        if (news == StateOf1470::News::MeasuringStepBegun) {
            // This starts the settling time that step() waits for before it sets up the sweep.
            FRAStepTime.restart();
            FRAProgress = Stage::InStep;
        }
    }
    return true;
}

bool TSolartron1470Socket::hasEveryPoint() const
{
    // Between points, FreqNum is the last point recorded, so the sweep is whole if the next
    // frequency lies past the end. In the other stages their order decides: Measuring still lacks
    // its point, while Swept and AwaitingEnd lack none.
    return FRAProgress == Stage::BetweenPoints ? !m_values.reaches(m_values.frequencyAt(FreqNum + 1))
                                               : FRAProgress >= Stage::Swept;
}

// After a command that got lost, the units would wait for each other for ever.
bool TSolartron1470Socket::countUntilStuck()
{
    constexpr double longestWait = 120, longestMeasurement = 100; // seconds, and periods
    const std::pair present(FRAProgress, FreqNum);
    // The count goes up while both the stage and the frequency's index stay the same, and any
    // change sets it to 0. A measurement that is repeated at the same frequency changes neither,
    // so endless repeats are caught too.
    m_stepsWithoutProgress = std::exchange(m_lastStep, present) == present ? m_stepsWithoutProgress + 1 : 0;
    // A low frequency gets more time: at 0.1 Hz a measurement may take 120 + 100 / 0.1 = 1120
    // steps, in other stages 120.
    return m_stepsWithoutProgress
           > longestWait + (FRAProgress == Stage::Measuring ? longestMeasurement / Freq : 0);
}

Solartron::Progress TSolartron1470Socket::step()
{
    // The end of the programme is a success only if it came after the last point; an earlier one
    // leaves the sweep incomplete.
    if (!followReports())
        return hasEveryPoint() ? Progress::Complete : Progress::Failed;
    // Silence may pass, but over a connection that has broken nothing comes any more.
    if (m_line.isBroken() || m_gpib.isBroken()) {
        explain("The connection to the Solartron 1470 or to its analyzer has broken.");
        return Progress::Failed;
    }
    if (countUntilStuck()) {
        explain("The Solartron 1470 or its analyzer does not go on with the measurement.");
        return hasEveryPoint() ? Progress::Complete : Progress::Failed;
    }

    // One move at most is made in each call, so the reports are read again before the next. The
    // stopwatch is restarted only by the report of a measuring step, so both waits count from
    // there, and the 4 s no longer delay the later points.
    if (FRAProgress == Stage::InStep && FRAStepTime.hasRun(1s))
        setUpSweep();
    else if (FRAProgress == Stage::BetweenPoints && FRAStepTime.hasRun(4s))
        startNextPoint();
    else if (FRAProgress == Stage::Measuring)
        pollPoint();
    else if (FRAProgress == Stage::Swept)
        endProgramme();
    return Progress::Running;
}

void TSolartron1470Socket::setUpSweep()
{
    constexpr double highestSmallLevel = 0.03, firstShunt = 1.02 / 100;
    // With current control the amplitude is turned into the voltage across the shunt, which grows
    // tenfold with each range. For range 3 and an amplitude of 0.01 that is 100 * 0.0102 * 0.01 =
    // 0.0102, which counts as small and is sent as 1.02.
    const double level =
        m_values.Amplitude * (m_isGalvanostatic ? std::pow(10, FixedRange - 1) * firstShunt : 1);
    const bool isSmall = level <= highestSmallLevel;
    // The choice of FG1 or FG0 belongs with the factor 100 or 10 in the VA command below; changing
    // one without the other would put a wrong level on the cell.
    tell1470({"CH1;", QString("RI%1;").arg(FixedRange), "RV1;", "CH1;", "FV0;", "FI0;", "FB1;",
              isSmall ? "FG1;" : "FG0;", "FX0;", "FY0;", "FP0;", "FM;"},
             shortTimeOut);
    Freq = float(m_values.InitFreq);
    // startNextPoint() counts up before it looks, so the first point gets index 0.
    FreqNum = -1;
    m_gpib.sendAll({"VA" + levelText(level * (isSmall ? 100 : 10)), "FR" + frequencyText(Freq), "SO1,2"});
    FRAProgress = Stage::BetweenPoints;
}

void TSolartron1470Socket::startNextPoint()
{
    Freq = m_values.frequencyAt(++FreqNum);
    // A frequency past the end is never sent to the analyzer; the sweep is then closed in the next
    // step.
    FRAProgress = m_values.reaches(Freq) ? Stage::Measuring : Stage::Swept;
    if (FRAProgress == Stage::Measuring)
        startMeasurement();
}

void TSolartron1470Socket::startMeasurement()
{
    m_gpib.sendAll({"FR" + frequencyText(Freq), "SO1,2"});
    m_gpib.SendCMD("SI", 10ms);
}

void TSolartron1470Socket::pollPoint()
{
    const QString result = m_gpib.PollData().value_or(QString());
    // No result yet: the stage stays at Measuring and the next step asks again.
    if (result.isEmpty())
        return;
    // Only a recorded point leads on. After an unreadable or inconsistent reading the same
    // frequency is measured again, until countUntilStuck() gives up.
    if (const auto ratio = readingIn(result, Freq); ratio && measurePoint(Complex(*ratio)))
        FRAProgress = Stage::BetweenPoints;
    else
        startMeasurement();
}

std::optional<Complex> TSolartron1470Socket::readChannel(const QString &source)
{
    constexpr int attempts = 5;
    m_gpib.SendCMD(source);
    QString answer;
    // An empty answer is asked for again, up to five times. Text that came but can't be read is
    // not, and gives no value.
    for (int attempt = 0; attempt < attempts && answer.isEmpty(); ++attempt) {
        m_gpib.SendCMD("DO", 5ms);
        answer = m_gpib.ReadAnalyzer();
    }
    const auto reading = readingIn(answer, Freq);
    return reading ? std::optional(Complex(*reading)) : std::nullopt;
}

// False unless both channels could be read and have the ratio that was measured: a reading doesn't tell its
// channel, and after a lost command or a late answer it may be the other one's.
bool TSolartron1470Socket::measurePoint(Complex ratio)
{
    constexpr float tolerance = 0.01f;
    const std::optional<Complex> first = readChannel("SO1,0");
    const std::optional<Complex> second = first ? readChannel("SO2,0") : std::nullopt;
    // With a second channel of exactly zero there is no ratio to compare with, so the check is
    // left out.
    const bool isOpen = second == Complex();
    // For a ratio of 2, channels of 1 and 0.5 differ by 0 and pass. Swapped, they give |0.5 - 2 *
    // 1| = 1.5, far above the 0.005 allowed, and the point is refused.
    if (!second || (!isOpen && std::abs(*first - ratio * *second) > tolerance * std::abs(*first)))
        return false;

    const Complex volts = *first * constantAt(ComplexCalData.V_X1, Freq);
    // This current leads the voltage by 90 degrees and grows with frequency: 1 V at 1 MHz gives
    // 0.134 mA, which is taken off the measured current.
    const Complex leakage = Complex(0, leakagePerHertz * Freq) * volts;
    const Complex amperes = *second * constantAt(ComplexCalData.I_X1[FixedRange - 1], Freq) - leakage;
    record({.PolarVolt = m_state.CellV,
            .DCcur = m_state.CellI,
            .CurrRange = 5 * std::pow(10, 1 - FixedRange),
            .Freq = Freq,
            .impedance = amperes == Complex() ? Complex() : volts / amperes,
            .VoltMag = std::abs(volts),
            .CurrMag = std::abs(amperes)});
    return true;
}

void TSolartron1470Socket::endProgramme()
{
    m_gpib.SendCMD("VA 0");
    thread.pause(afterCommand);
    tell1470({"CH1;", "FP1;", "CH0;FM;", "CH1;", "ST;"}, shortTimeOut);
    // No step does anything in this stage but wait for the report of the end. If it doesn't come,
    // countUntilStuck() ends the sweep, which still counts as complete.
    FRAProgress = Stage::AwaitingEnd;
}

bool TSolartron1470Socket::bringToRest()
{
    m_line.reconnect();
    // It need not answer a command, and has heard those between two requests that it answers.
    const bool wasHeard = !Query1470(stateRequest, longTimeOut).isEmpty();
    // The stop commands go out even if the request before them had no answer, for the unit may
    // hear without being heard.
    tell1470({"CH0;FM;"}, shortTimeOut);
    tell1470({"CH1;", "CS;", "CB;"}, longTimeOut);
    // Both requests, before and after the stop commands, must be answered for the 1470 to count as
    // stopped.
    const bool hasStopped = wasHeard && !Query1470(stateRequest, longTimeOut).isEmpty();
    // A reopened link has to be set up for the analyzer again, as in OpenSolartron().
    if (m_gpib.reopenIfBroken())
        m_gpib.Set1260();
    m_gpib.sendAll({"OP2,0", "VA0", "IA0"});
    m_gpib.SendCMD("BK", 220ms);
    m_gpib.SendCMD("TT2", 1s);
    return hasStopped && m_gpib.askWhetherHeard();
}

} // namespace engine::instruments
