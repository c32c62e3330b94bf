/*
 * Turns status records and data files into the texts, colours and chart points that a station
 * shows. UnitReadout::update is fed one status at a time and overwrites only what that status
 * tells, so the other fields keep their earlier text. fCalRow and chartOf build their results from
 * scratch and share the same formatting helpers. Values come in volts, amperes and ohms, and milli
 * scales those shown in thousandths.
 */
#include "fralib/station/readouts.h"

#include "fralib/complex.h"
#include "platform/texts/numbers.h"

namespace fralib {
namespace {

using platform::formatFixed;
using records::FraMode;
using records::FraProblem;
using records::FraState;

constexpr double milli = 1000;

QString clockText(quint32 seconds)
{
    // Hours are not wrapped at a day: 3725 gives 01:02:05 and 360000 gives 100:00:00.
    return QString::asprintf("%02u:%02u:%02u", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

// Five digits.
QString frequencyText(double hertz)
{
    int decimals = 0;
    // One decimal for each bound that the value lies below: 12345.6 gets none, 50 gets three
    // (50.000) and 0.5 gets five. Smaller values stay at five decimals.
    for (double bound = 10000; bound >= 1 && hertz < bound; bound /= 10)
        ++decimals;
    return formatFixed(hertz, decimals) + " Hz";
}

QString ohmText(double ohms)
{
    return formatFixed(ohms, 6) + " Ohm";
}

QString currentText(double amperes)
{
    constexpr double shownInMilliamperes = 0.005;
    // The sign does not matter for the choice: -0.004 becomes -4.0000 mA, while 0.005 is already
    // 0.0050 A.
    return std::abs(amperes) < shownInMilliamperes ? formatFixed(amperes * milli, 4) + " mA"
                                                   : formatFixed(amperes, 4) + " A";
}

std::pair<QString, StateColor> stateLook(FraState state)
{
    switch (state) {
    case FraState::Idle:
        return {"Idle", StateColor::LightCyan};
    case FraState::Active:
        return {"Active", StateColor::Lime};
    case FraState::Suspended:
        return {"Suspended", StateColor::LightBlue};
    case FraState::Complete:
        return {"Complete", StateColor::White};
    case FraState::Problem:
        return {"Problem", StateColor::Red};
    case FraState::DataPointReceived:
        return {"Data Point Recved", StateColor::White};
    case FraState::Starting:
        return {"Starting", StateColor::Yellow};
    case FraState::BoardTest:
        return {"Board Tst Mode", StateColor::White};
    }
    // Reached by a number that matches no enumerator, which is shown as it came.
    return {QString("FRA status %1").arg(int(state)), StateColor::Red};
}

QString problemText(FraProblem problem)
{
    switch (problem) {
    case FraProblem::None:
    case FraProblem::Normal:
        return "Normal";
    case FraProblem::VoltageNotBalanced:
        return "Unable to balance voltage";
    case FraProblem::VoltageNotAchieved:
        return "Unable to achieve set voltage";
    case FraProblem::OverCurrent:
        return "Over current";
    case FraProblem::OverVoltage:
        return "Over voltage";
    case FraProblem::TestDebug:
        return "Test Debug Mode";
    default:
        return QString("FRA status %1").arg(int(problem));
    }
}

QString linkProblemText(int CommStat)
{
    return QStringList{"Normal", "Lost Controller", "Transmit failed", "TimeOut"}.value(
        CommStat, QString("Unknown problem %1").arg(CommStat));
}

void showPoint(UnitReadout &readout, const records::TFRA01_Recv &point)
{
    readout.frequency = frequencyText(point.Freq);
    // In the other modes the frequency alone is renewed and the impedance fields stay as they
    // were.
    if (point.Testermode != FraMode::Measurement)
        return;
    readout.acVoltage = formatFixed(point.AmpRead * milli, 2) + " mV";
    readout.acCurrent = formatFixed(point.ACcur * milli, 2) + " mA";
    readout.real = ohmText(point.RImped);
    readout.imaginary = ohmText(point.IImped);
    readout.magnitude = ohmText(ComplexMag(point.RImped, point.IImped));
    readout.phase = formatFixed(ComplexPhase(point.RImped, point.IImped), 2);
    readout.gain = formatFixed(point.CurGain, 3);
    readout.range = point.isIn30mARange() ? "30 mA" : "3 A";
}

QRectF squareAround(const std::vector<QPointF> &points)
{
    constexpr double margin = 1.1;
    // minmax needs at least one element.
    if (points.empty())
        return {};
    const auto [left, right] = std::ranges::minmax(points, {}, &QPointF::x);
    const auto [low, high] = std::ranges::minmax(points, {}, &QPointF::y);
    // The longer extent sets both sides, so an ohm is equally long on both axes. With x from 0 to
    // 10 and y from 0 to 4 the side is 11, starting at -0.5 and -3.5, which centres the points.
    const double side = margin * std::max(right.x() - left.x(), high.y() - low.y());
    return {(left.x() + right.x() - side) / 2, (low.y() + high.y() - side) / 2, side, side};
}

} // namespace

void UnitReadout::update(const records::TFRAStat &status)
{
    const records::TFRA01_Recv unit = status.FRA01_Recv;
    const bool measures = unit.Testermode == FraMode::Measurement;
    if (measures) {
        testTime = clockText(unit.TestTime);
        stepTime = clockText(unit.StepTime);
        voltage = formatFixed(unit.PolarVolt, 4) + " V";
    }
    const bool hasProblem = unit.Stat1 == FraState::Problem;
    // In a problem both amplitude and current read zero, whatever was last commanded or measured.
    amplitude = formatFixed(hasProblem ? 0 : status.CommandedAmp * milli, 2) + " mV";
    current = hasProblem ? "0.0000 A" : currentText(unit.DCcur);

    // A data point comes first and leaves state, colour and problem alone. Otherwise a link
    // problem hides the unit's own state, which would be out of date.
    if (status.DataPoint) {
        showPoint(*this, unit);
    } else if (status.CommStat != records::FraInquiry::Status) {
        state = "Comm problem";
        color = StateColor::Red;
        problem = linkProblemText(int(status.CommStat));
    } else {
        std::tie(state, color) = stateLook(unit.Stat1);
        // NotShown leaves the earlier problem text standing.
        if (measures && unit.Stat2 != FraProblem::NotShown)
            problem = problemText(unit.Stat2);
    }
}

QSize workGridSize(int MUXChans)
{
    constexpr int rows = 8;
    // Columns are rounded up: 8 channels give 1 column, 9 give 2, always of 8 rows. A single
    // channel, or none, gets one cell.
    return MUXChans <= 1 ? QSize(1, 1) : QSize((MUXChans - 1) / rows + 1, rows);
}

Result<QStringList> fCalRow(const records::TFRA01_Recv &point)
{
    // Written as a negation so that NaN is refused along with zero and negative values.
    if (!(point.Freq > 0))
        return failure("Bad frequency");
    return QStringList{frequencyText(point.Freq), ohmText(point.RImped), ohmText(point.IImped),
                       ohmText(ComplexMag(point.RImped, point.IImped)),
                       formatFixed(ComplexPhase(point.RImped, point.IImped), 2)};
}

SpectrumChart chartOf(const DataFile &file)
{
    SpectrumChart chart;
    // Without a procedure these texts stay empty, but the points are still charted; a range other
    // than the two known ones is left empty too.
    if (const auto &procedure = file.procedure) {
        chart.amplitude = formatFixed(procedure->Amplitude * milli, 5) + " mV";
        chart.stepsPerDecade = QString::number(procedure->StepsPerDecade);
        if (procedure->CurrentRange == formats::fraRange3A)
            chart.range = "3 A";
        if (procedure->CurrentRange == formats::fraRange30mA)
            chart.range = "30 mA";
    }
    for (const StoredPoint &stored : file.points) {
        const double hertz = stored.point.Freq, real = stored.point.RImped, imaginary = stored.point.IImped;
        // The imaginary part is negated, as usual in a Nyquist plot, so capacitive behaviour
        // points upwards.
        chart.impedance.emplace_back(real, -imaginary);
        chart.magnitude.emplace_back(hertz, ComplexMag(real, imaginary));
        chart.phase.emplace_back(hertz, ComplexPhase(real, imaginary));
    }
    // Needs all the points, with their signs already turned, so it follows the loop.
    chart.impedanceAxes = squareAround(chart.impedance);
    return chart;
}

} // namespace fralib
