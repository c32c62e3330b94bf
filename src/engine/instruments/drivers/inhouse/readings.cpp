/*
 * Translates the raw status record of the analyzer library into the driver's status, into data
 * points for storage and into the texts of the operator's window. updateStatus first lets commOf
 * judge the link and then derives a problem code from the link or from the unit's own report.
 * ShowStatus works from the raw answer instead, so a unit that commOf takes for stuck still
 * appears with the state it reports. Nothing is kept between calls except what updateStatus leaves
 * in the status passed to it.
 */
#include "engine/instruments/drivers/inhouse/readings.h"

#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/devices/fra.h"
#include "records/devices/fraunit.h"
#include "widgets/fields/controls.h"

namespace engine::instruments {
namespace {

using devices::fra::AnalyzerWindow, devices::fra::Comm;
using platform::formatFixed, platform::isOneOf;
using records::FraInquiry, records::FraState;
using UnitProblem = records::FraProblem;

constexpr quint32 longestFirstStep = 300; // seconds
// A link problem gets 500 plus the number of its Comm value; an unexpected answer has the fixed
// code 515.
constexpr int firstLinkProblem = 500, unexpectedAnswerProblem = 515;
constexpr double milli = 1000, shownInMilliamperes = 0.005;

struct ProblemKind {
    UnitProblem Stat2;
    int code;
    const char *text;
};
// Both None and Normal mean code 0. The same rows serve updateStatus for the code and ShowStatus
// for the text.
constexpr ProblemKind problemKinds[] = {
    {UnitProblem::None, 0, "Normal"},
    {UnitProblem::Normal, 0, "Normal"},
    {UnitProblem::VoltageNotBalanced, 551, "Unable to balance voltage"},
    {UnitProblem::VoltageNotAchieved, 552, "Unable to achieve set voltage"},
    {UnitProblem::OverCurrent, 553, "Over current"},
    {UnitProblem::OverVoltage, 554, "Over voltage"},
    {UnitProblem::TestDebug, 555, "Test Debug"},
};

const ProblemKind *kindOf(UnitProblem Stat2)
{
    // Null for a value without a row, which both callers have to check.
    const auto *kind = std::ranges::find(problemKinds, Stat2, &ProblemKind::Stat2);
    return kind == std::end(problemKinds) ? nullptr : kind;
}

Comm commOf(const records::TFRAStat &FRAStat)
{
    const records::TFRA01_Recv unit = FRAStat.FRA01_Recv;
    // These two answers get a meaning of their own and must be caught before the plain conversion
    // at the end.
    if (FRAStat.CommStat == FraInquiry::WantsSystem)
        return Comm::Download;
    if (FRAStat.CommStat == FraInquiry::WaveformReady)
        return Comm::Error;
    // An active unit that is still in step 0, with step time equal to test time, has not got past
    // its beginning. At 300 s it may still do so; from 301 s on it counts as not confirmed, and
    // outcomeOf asks for the sweep again.
    const bool isStuck = FRAStat.CommStat == FraInquiry::Status && unit.Stat1 == FraState::Active
                         && unit.Stat2 == UnitProblem::None && unit.StepNum == 0
                         && unit.StepTime == unit.TestTime && unit.StepTime > longestFirstStep;
    return isStuck ? Comm::NotConfirmed : Comm(FRAStat.CommStat);
}

QString unknownStatus(int number)
{
    return QString("Unknown status %1").arg(number);
}

std::pair<QString, QColor> lookOf(FraState state)
{
    switch (state) {
    case FraState::Idle:
        return {"Idle", widgets::storedColor(0xFFFF80)};
    case FraState::Active:
        return {"Active", Qt::green};
    case FraState::Suspended:
        return {"Suspended", widgets::storedColor(0xFF8080)};
    case FraState::Complete:
        return {"Complete", Qt::white};
    case FraState::Problem:
        return {"Problem", Qt::red};
    case FraState::DataPointReceived:
        return {"Data_Point_Recved", {}};
    case FraState::Starting:
        return {"Starting", Qt::yellow};
    case FraState::BoardTest:
        return {"Board_test", Qt::white};
    }
    // Reached by numbers outside the enumeration, which a unit can send because the state is taken
    // over unchecked.
    return {unknownStatus(int(state)), Qt::red};
}

QString linkText(FraInquiry answer)
{
    // The position in the list is the number of the answer, so the order must not change. A number
    // beyond the list gets the fallback text.
    static const QStringList texts{"Normal",   "Data point",        "N/A", "Set system",
                                   "Download", "No reply from FRA", "Busy"};
    if (answer == FraInquiry::Unexpected)
        return "Error";
    return texts.value(int(answer), QString("Unknown problem no. %1").arg(int(answer)));
}

void showPoint(AnalyzerWindow &window, const records::TFRA01_Recv &point)
{
    // Outside measurement mode only the frequency is shown, and the other boxes keep their
    // contents.
    if (point.Testermode != records::FraMode::Measurement)
        return window.point->showFrequency(point.Freq);
    window.point->show(dataPointOf(point));
    window.VSenseGainEdit->setText(formatFixed(point.CurGain, 3));
    window.IRangeEdit->setText(point.isIn30mARange() ? "30 mA" : "3 A");
}

QString currentText(double amperes)
{
    // The sign does not matter for the choice of unit: -0.0049 becomes "-4.9000 mA", while 0.005
    // is already shown as "0.0050 A".
    return std::abs(amperes) < shownInMilliamperes ? formatFixed(amperes * milli, 4) + " mA"
                                                   : formatFixed(amperes, 4) + " A";
}

} // namespace

void updateStatus(devices::fra::TFRAStatus &status, const records::TFRAStat &FRAStat)
{
    status.CommStatus = commOf(FRAStat);
    status.MachineStatus = devices::fra::Machine(FRAStat.FRA01_Recv.Stat1);
    // The link is judged before the unit, because the unit's own problem means little when the
    // answer did not come through properly.
    if (status.CommStatus == Comm::Error)
        status.MachineProblemCode = unexpectedAnswerProblem;
    else if (!isOneOf(status.CommStatus, Comm::Ok, Comm::DataPoint, Comm::NotConfirmed))
        status.MachineProblemCode = firstLinkProblem + int(status.CommStatus);
    else if (const ProblemKind *kind = kindOf(FRAStat.FRA01_Recv.Stat2))
        status.MachineProblemCode = kind->code;
}

records::TFRADataPoint dataPointOf(const records::TFRA01_Recv &point)
{
    // Copies the values without scaling; only the two times change their type.
    return {
        .TestTime = qint32(point.TestTime),
        .StepTime = qint32(point.StepTime),
        .TestVoltage = point.PolarVolt,
        .FRAFreq = point.Freq,
        .fZreal = point.RImped,
        .fZImag = point.IImped,
        .fIRangeShunt = point.ShuntVal,
        .fVSenseGain = point.VoltGain,
        .fISenseGain = point.CurGain,
        .fVoltMag = point.AmpRead,
        .fCurrMag = point.ACcur,
    };
}

void ClearDisplay(AnalyzerWindow &window)
{
    // The search goes through nested widgets too, so boxes inside groups are emptied as well.
    for (QLineEdit *box : window.findChildren<QLineEdit *>())
        box->clear();
    window.CommentEdit->setText("Starting....");
}

void ShowStatus(AnalyzerWindow &window, const records::TFRAStat &FRAStat)
{
    const records::TFRA01_Recv unit = FRAStat.FRA01_Recv;
    const bool measures = unit.Testermode == records::FraMode::Measurement;
    const bool hasProblem = unit.Stat1 == FraState::Problem;
    window.blink(FRAStat.CommStat == FraInquiry::Status);
    // In other modes the times and the voltage are left as they were.
    if (measures) {
        window.TestTimeEdit->setText(devices::fra::clockText(unit.TestTime));
        window.StepTimeEdit->setText(devices::fra::clockText(unit.StepTime));
        window.OCPEdit->setText(formatFixed(unit.PolarVolt, 4) + " V");
    }
    // During a problem the window shows zero amplitude and current, whatever the record still
    // holds. Otherwise volts become millivolts: 0.01 is shown as "10.00 mV".
    window.ACVCmdEdit->setText(formatFixed(hasProblem ? 0 : FRAStat.CommandedAmp * milli, 2) + " mV");
    window.CurrentEdit->setText(hasProblem ? "0.0000 A" : currentText(unit.DCcur));

    // Three cases: a data point fills the point's boxes, any other answer than a plain status is a
    // communication problem, and only a plain status shows the unit's state.
    if (FRAStat.CommStat == FraInquiry::DataPoint) {
        showPoint(window, unit);
    } else if (FRAStat.CommStat != FraInquiry::Status) {
        window.showState("Communication problem", Qt::red);
        window.CommentEdit->setText(linkText(FRAStat.CommStat));
    } else {
        const auto [text, color] = lookOf(unit.Stat1);
        window.showState(text, color);
        // The comment is replaced only in measurement mode, and NotShown leaves the previous text
        // standing.
        if (const ProblemKind *kind = kindOf(unit.Stat2); measures && unit.Stat2 != UnitProblem::NotShown)
            window.CommentEdit->setText(kind ? kind->text : unknownStatus(int(unit.Stat2)));
    }
}

} // namespace engine::instruments
