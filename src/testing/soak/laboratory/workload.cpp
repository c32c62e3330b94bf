/*
 * Decides what each channel does and writes the files for it. workOf() gives a channel its kind of
 * work, and procedureOf() names the procedure that the client asks for when it starts a test.
 * install() lays out the sample laboratory and then adds one procedure for each kind of work, the
 * devices and the chart template. The procedures share one cycle and differ mainly in its middle
 * step.
 */
#include "testing/soak/laboratory/workload.h"

#include "formats/fra/frafile.h"
#include "sample/devices.h"
#include "sample/laboratory.h"
#include "testing/bench/procedure.h"
#include "testing/bench/waveform.h"

namespace soak {
namespace {

using namespace test;

constexpr int mostBoards = 64;
// Charge, rest and discharge take 60 + 10 + 60 = 130 simulated seconds, which is 13 real ones at a
// speed of 10.
constexpr int cycleSeconds = 13; // real ones

sample::Laboratory laboratoryOf(const Plan &plan, bool temperatures)
{
    return {.channels = plan.channels, .temperatures = temperatures, .smb4Boards = 1, .smartBatteries = true};
}

Step recorded(Step step)
{
    return step.report("StepTime", "0:0:10");
}

Step timed(Step step, const char *time, const char *next)
{
    return recorded(step.end("StepTime", " = ", time, next));
}

Step chamberAt(const QByteArray &celsius, const char *next)
{
    return Step("EnvChmbr").end("DegreesC", " = ", celsius, next);
}

// The step in the middle is number 4 and leads to number 5.
std::vector<Step> cyclesAround(const Step &middle, Work work, const Plan &plan)
{
    // So that most channels see the end of a test and the start of another. The others' tests begin before
    // the run's time does, and have to outlast it.
    const qint64 testSeconds = work == Work::Calls ? 2 * plan.length.count() : plan.length.count() / 2;
    // In a run of 3600 s most tests get 1800 / 13 = 138 cycles, and those with calls 7200 / 13 =
    // 553. A very short run still gets one.
    const QByteArray cycles = QByteArray::number(std::max<qint64>(testSeconds / cycleSeconds, 1));
    // The position in this list is the step's number, which the targets such as "004" refer to, so
    // a step put in between shifts them. A chamber test goes to 20 °C instead of charging, so that
    // the middle step has to bring it back to the discharge temperature in each cycle.
    return {Step("  Do 1  "),
            Step("AdvCycle"),
            work == Work::Chamber ? chamberAt("20", "004") : timed(charge("2"), "0:1:0", "004"),
            middle,
            timed(discharge("2"), "0:1:0", "006"),
            Step(" Loop 1 ").end("Loop Cnt", " = ", cycles, "007"),
            endStep()};
}

// Whatever the work, the step has to lead on to step 5. The names "Called", "Drive" and "Sweep"
// must match the files that putProcedures() and putDevices() write.
Step middleOf(Work work, const Plan &plan)
{
    switch (work) {
    case Work::Formulas:
        // Without auxiliary inputs there is no AUXT1 to compare, so the formula uses the voltage
        // instead.
        return recorded(
            rest().end("User Def", "", hasAuxInputs(plan) ? "STIME>10 & AUXT1<60" : "STIME>10 & V<5", "005"));
    case Work::Calls:
        return Step("SubRout ", "", "Called").end("StepTime", " = ", "0:0:1", "005");
    case Work::Waveform:
        return {"ZodeZaro", "", "Drive"};
    case Work::SmartBattery:
        return recorded(rest().end("SMB Val ", ">= ", "5645/1", "005"));
    case Work::Can: {
        Step step = recorded(rest().end("SOC", ">= ", "50", "005"));
        // Set afterwards, on the one end condition that the step has.
        step.Ends[0].aiId = "CAN";
        return step;
    }
    case Work::Chamber:
        return chamberAt(QByteArray::number(dischargeCelsius), "005");
    case Work::Impedance:
        return {"  FRA   ", "", "Sweep"};
    default:
        return timed(rest(), "0:0:10", "005");
    }
}

void putProcedures(const Plan &plan)
{
    const auto put = [](const QString &name, const std::vector<Step> &steps) {
        putProcedure(sample::rootPath + "\\Procedur\\" + name + ".000", name, steps);
    };
    for (const Work work : allWork)
        put(procedureOf(work), cyclesAround(middleOf(work, plan), work, plan));
    // The subroutine that the middle step of the Calls procedure enters. It isn't in allWork,
    // since no channel starts it directly.
    put("Called", {timed(charge("1"), "0:0:30", "002"), timed(discharge("1"), "0:0:30", "003"), endStep()});
    putFile(sample::rootPath + "\\Waveforms\\Drive.QWF",
            (levels("C|I|1|||2||||T|1|4") + levels("D|I|1|||2||||T|1|4")).repeated(40));
}

void putDevices()
{
    const QString path = sample::sysPath + "\\System.ini";
    // Loaded and written back whole, so that the settings of the laid out laboratory stay. The
    // file must therefore exist already.
    platform::IniFile ini = must(platform::IniFile::load(path));
    sample::addChambers(ini);
    ini.writeBool(u"System_Settings", u"CreateTextEventLog", true);
    ini.writeInt(u"CAN", u"Channels", 1);
    ini.writeInt(u"FRA_Settings", u"MaxFRA", 1);
    ini.writeInt(u"FRA_000", u"FRA_Type", 2);
    ini.writeInt(u"FRA_000", u"MuxSettlingTime", 10);
    ini.writeBool(u"Misc_Options", u"AutoRestartAfterBrdReset", true);
    ini.writeBool(u"Misc_Options", u"FileRemCtrl", false);
    putFile(path, ini.toBytes());
    putFile(sample::sysPath + u'\\' + sample::chamberFile, sample::chamberIni());

    // The client gives this file's name when it starts a CAN test.
    putFile(sample::rootPath + "\\CAN\\Pack.CAN", sample::packProfile());
    putFile(sample::rootPath + "\\cexp01", "experiment");
    putFile(sample::rootPath + "\\trevikcmd", "commands");
    putFile(sample::rootPath + "\\FRA\\Sweep.FRA",
            formats::fraFileContent(formats::InHouseFraFile{
                .load = {.Amplitude = 0.01f, .InitFreq = 1000, .FinalFreq = 1, .StepsPerDecade = 2}}));
}

// Both charts, one over time and one over cycles, hold the same curve.
void putCharts()
{
    constexpr char curves[] = "\tChart settings\r\n\tCurve\t1\r\n\t\tDataFileName\tTEMPLATE\r\n\r\n";
    putFile(chartTemplate,
            "*********Trevik Template File*********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\nTime Chart\t1\r\n"
                + QByteArray(curves) + "Cycle Chart\t2\r\n" + curves);
}

} // namespace

// The first match wins, so the channels with a device of their own come before the patterns that
// count from the last channel. With 128 channels, channel 127 makes calls, 118 and 54 run
// waveforms, and 125 and 109 end by formula, unless a device has claimed them.
Work workOf(int channel, const Plan &plan)
{
    if (channel == 2 || channel == 3)
        return Work::Impedance;
    if (channel == 4)
        return Work::Can;
    if (channel >= firstChamberChannel && channel < firstChamberChannel + chambers)
        return Work::Chamber;
    if (channel == sample::firstSmartBatteryChannel || channel == sample::firstSmartBatteryChannel + 1)
        return Work::SmartBattery;
    const int fromEnd = plan.channels - 1 - channel;
    if (fromEnd % 128 == 0)
        return Work::Calls;
    if (fromEnd % 64 == 9)
        return Work::Waveform;
    // Each end by formula costs its board a pause of 0.1 s, and the PC serves one at a time.
    return fromEnd % 16 == 2 ? Work::Formulas : Work::Cycling;
}

const char *procedureOf(Work work)
{
    // In the order of Work, whose value is the index. The client also puts the name into the
    // test's name, and lastingFiles looks for "Calls", so that one can't be changed alone.
    constexpr std::array names{"Cycling", "Formulas", "Calls",   "Waveform",
                               "Battery", "Can",      "Chamber", "Impedance"};
    return names.at(std::size_t(work));
}

bool hasAuxInputs(const Plan &plan)
{
    // Counted as if the inputs were there, because the question is whether their boards would
    // still fit.
    const sample::Laboratory laboratory = laboratoryOf(plan, true);
    return laboratory.controllerBoards() + laboratory.auxBoards() <= mostBoards;
}

void install(const Plan &plan)
{
    // Comes first, since putDevices() changes the System.ini that lies in the laboratory.
    must(sample::layOut(laboratoryOf(plan, hasAuxInputs(plan))));
    putProcedures(plan);
    putDevices();
    putCharts();
}

} // namespace soak
