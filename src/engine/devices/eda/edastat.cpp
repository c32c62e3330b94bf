#include "engine/devices/eda/edastat.h"

#include "engine/devices/fra/analyzerwindow.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/devices/fra.h"
#include "widgets/fields/controls.h"

namespace engine::devices::eda {
namespace {

using fra::Comm, fra::Machine;
using platform::formatMask, platform::isOneOf;

constexpr int normal = 0, muxChannelNotAvailable = 57;
constexpr int testProblemBase = 400, commProblemBase = 600;

struct TestStatus {
    int TestSts;
    Machine meaning;
    const char *comment;
};

constexpr TestStatus testStatuses[] = {
    {normal, Machine::Idle, "Normal"},
    {10, Machine::Starting, "waiting to sync the 188 to the Sharc on reset"},
    {20, Machine::Starting, "Software control current auto zeroing"},
    {21, Machine::Starting, "Software control amplitude adjustment"},
    {22, Machine::Starting, "Applying polarization"},
    {23, Machine::Starting, "Delay between polarization and measurements"},
    {24, Machine::Starting, "Start of impedance measurements"},
    {50, Machine::Problem, "Over Voltage over 5V"},
    {51, Machine::Starting, "Adjusting Voltage  current is out of adjustment range. Readjusting"},
    {52, Machine::Problem, "Current range too low"},
    {53, Machine::Problem, "Current range too high"},
    {54, Machine::Problem, "Min Current reading range to low"},
    {55, Machine::Problem, "Current range too high"},
    {56, Machine::Problem, "The desired MUX channel cannot be selected"},
    {muxChannelNotAvailable, Machine::Problem, "MUX CHANNEL DESIRED NOT AVAILABLE"},
    {58, Machine::Problem, "voltage too high for shunt selected"},
    {60, Machine::Starting, "Channel selected"},
};

const TestStatus *findTestStatus(int TestSts)
{
    const auto *found = std::ranges::find(testStatuses, TestSts, &TestStatus::TestSts);
    return found != std::end(testStatuses) ? found : nullptr;
}

std::pair<const char *, QColor> lookOf(BoardState state)
{
    using enum BoardState;
    switch (state) {
    case None:
        return {"", {}};
    case Active:
        return {"Active", Qt::green};
    case Suspended:
        return {"Suspended", widgets::storedColor(0xFF8080)};
    case Complete:
        return {"Complete", Qt::white};
    case Idle:
        return {"Idle", widgets::storedColor(0xFFFF80)};
    case DataPointReceived:
        return {"Data Point Recved", Qt::darkGreen};
    case Terminated:
        return {"Terminated", widgets::storedColor(0xFF80FF)};
    case DspProblem:
        return {"Problem on the DSP", Qt::red};
    case Calibration:
        return {"Calibration", Qt::red};
    case SoftReset:
        return {"Soft reset", Qt::red};
    }
    return {"FRA status", Qt::red};
}

const char *rangeOf(float shunt)
{
    return shunt < 1.1     ? "3 A"
           : shunt < 10.1  ? "300 mA"
           : shunt < 100.1 ? "30 mA"
           : shunt < 1001  ? "3 mA"
                           : "";
}

} // namespace

void updateMachineStatus(fra::TFRAStatus &status, const TEDA_Recv &reply)
{
    if (!isOneOf(status.CommStatus, Comm::Ok, Comm::DataPoint)) {
        status.MachineStatus = Machine::Problem;
        status.MachineProblemCode =
            int(status.CommStatus) + (status.CommStatus == Comm::Error ? 0 : commProblemBase);
    } else if (reply.TestSts == normal) {
        status.MachineStatus = reply.stat3 == BoardState::Complete ? Machine::Finished : Machine::Idle;
    } else if (reply.TestSts == muxChannelNotAvailable && reply.stat3 == BoardState::Idle) {
        status.MachineStatus = Machine::Idle;
    } else if (const TestStatus *known = findTestStatus(reply.TestSts)) {
        status.MachineStatus = known->meaning;
        status.MachineProblemCode = reply.TestSts + testProblemBase;
    }
}

records::TFRADataPoint pointOf(const TEDA_Recv &reply)
{
    return {.TestTime = reply.TestTime,
            .StepTime = reply.StepTime,
            .TestVoltage = reply.TestVoltage,
            .FRAFreq = reply.EDAFreq,
            .fZreal = reply.fZreal,
            .fZImag = reply.fZImag,
            .fIRangeShunt = reply.fIRangeShunt,
            .fVSenseGain = reply.fVSenseGain,
            .fISenseGain = reply.fISenseGain,
            .fVoltMag = reply.fVoltMag,
            .fCurrMag = reply.fCurrMag};
}

bool hasReplies(Comm CommStatus)
{
    return isOneOf(CommStatus, Comm::Ok, Comm::DataPoint, Comm::Download);
}

void showReadings(fra::AnalyzerWindow &window, const TEDAStat &stat, Comm CommStatus)
{
    const TEDA_Recv &reply = stat.EDA_Recv;
    const bool isIdle = reply.stat3 == BoardState::Idle;
    window.TestTimeEdit->setText(fra::clockText(reply.TestTime / 10.0));
    window.StepTimeEdit->setText(fra::clockText(reply.StepTime / 10.0));
    window.OCPEdit->setText(formatMask(u"0.0000", reply.TestVoltage) + " V");
    window.ACVCmdEdit->setText(formatMask(u"0.00", isIdle ? 0 : stat.CommandedAmp * 1000.0) + " mV");
    window.CurrentEdit->setText(formatMask(u"0.0000", isIdle ? 0 : reply.TestCur) + " A");

    if (!hasReplies(CommStatus)) {
        window.showState("Communication problem", Qt::red);
        window.CommentEdit->setText(CommStatus == Comm::NoReply ? "Lost Controller" : "Unknown problem");
    } else if (stat.DataPoint) {
        window.point->show(pointOf(reply), u"0.000");
        window.VSenseGainEdit->setText(formatMask(u"0.000", reply.fVSenseGain));
        window.IRangeEdit->setText(rangeOf(reply.fIRangeShunt));
    } else {
        const auto [text, color] = lookOf(reply.stat3);
        window.showState(text, color);
        const TestStatus *known = findTestStatus(reply.TestSts);
        window.CommentEdit->setText(known ? known->comment : "FRA_status");
    }
}

} // namespace engine::devices::eda
