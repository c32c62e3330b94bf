/*
 * Builds sample test procedures out of steps and turns them into the contents of files. Small
 * helpers make one step each, three functions combine these into lists of procedures, and filesOf
 * passes a list through contentOf, which hands the rows to the writer. A step doesn't know its row
 * while a list is being built, so it can be copied and used at several places; contentOf fills in
 * where its ends lead. cityDrive stands apart and makes the text of the waveform that
 * CityDrive.000 names.
 */
#include "sample/procedures.h"

#include "formats/procedure/writer.h"
#include "sample/analyzers.h"

namespace sample {
namespace {

using formats::EndParamStr;
using Step = formats::StepParamStr;

// Every end leads to the next step.
struct Procedure {
    const char *file;
    const char *description;
    std::vector<Step> steps;
};

// The row that this end leads to is left open here; contentOf sets it once the step has its place.
EndParamStr after(const char *time)
{
    return {"StepTime", " = ", time};
}

// Replaces the whole report, so the outermost call decides: recorded(discharge("2", "02:00:00"),
// "00:00:10") reports every ten seconds, although discharge itself had asked for every second.
Step recorded(Step step, const char *interval = "00:00:01")
{
    step.Report = {{{"StepTime", interval}}};
    return step;
}

Step rest(const char *time)
{
    return recorded({.SType = "  Rest  ", .Range = '4', .Ends = {after(time)}});
}

// The time must stay the first end and the voltage the second, because formationProcedures changes
// the voltage through Ends[1].
Step charge(const char *amperes, const char *time, char range = '4')
{
    return recorded({.SType = " Charge ",
                     .Mode = "Current ",
                     .Value = amperes,
                     .Range = range,
                     .Ends = {after(time), {"Voltage ", ">= ", "4.2"}}});
}

// The same order of ends as in charge; deviceProcedures lowers the voltage through Ends[1].
Step discharge(const char *amperes, const char *time)
{
    return recorded({.SType = "Dischrge",
                     .Mode = "Current ",
                     .Value = amperes,
                     .Range = '4',
                     .Ends = {after(time), {"Voltage ", "<= ", "3.0"}}});
}

Step plain(const char *type)
{
    return {.SType = type, .Range = '4'};
}

Step loop(const char *count)
{
    return {.SType = " Loop 1 ", .Range = '4', .Ends = {{{"Loop Cnt", " = ", count}}}};
}

// Here 4.2 V is a limit and no end, so the charge goes on at that voltage until its current has
// fallen to 0.1 A. Unlike charge, it has no end by time.
Step fullCharge()
{
    return recorded({.SType = " Charge ",
                     .Mode = "Current ",
                     .Value = "2",
                     .Range = '4',
                     .Limit = {{{"Voltage ", "4.2"}}},
                     .Ends = {{{"Current ", "<= ", "0.1"}}}},
                    "00:00:10");
}

// On register 0x0D of the device at 0x16
Step restUntilHalfCharged()
{
    // rest uses only the first end, so the second is free for the battery's value. The minute
    // stays as the other way out.
    Step step = rest("00:01:00");
    step.Ends[1] = {"SMB Val ", ">= ", "5645/50"};
    return step;
}

std::vector<Procedure> procedures()
{
    const Step end = plain("  End   ");
    // The times in the descriptions are sums of the steps and have to change with them: QuickCheck
    // takes 3 + 12 + 3 + 12 = 30 seconds, and a cycle of ShortCycles 20 + 5 + 20 = 45.
    return {
        {"QuickCheck.000",
         "Half a minute: rest, charge, rest and discharge",
         {rest("00:00:03"), charge("2", "00:00:12"), rest("00:00:03"), discharge("2", "00:00:12"), end}},
        {"ShortCycles.000",
         "A hundred cycles of 45 seconds at 4 A",
         {plain("  Do 1  "), plain("AdvCycle"), charge("4", "00:00:20"), rest("00:00:05"),
          discharge("4", "00:00:20"), loop("100"), end}},
        {"FourRanges.000",
         "Ten seconds of charge in each current range",
         {charge("0.0001", "00:00:10", '1'), charge("0.004", "00:00:10", '2'), charge("0.1", "00:00:10", '3'),
          charge("3", "00:00:10"), end}},
        {"SmartBattery.000",
         "Channels 9 to 12: charge, rest until half charged",
         {charge("2", "00:00:10"), restUntilHalfCharged(), end}},
        {"Capacity.000",
         "Full charge to 4.2 V, then discharge at 1 C to 3.0 V",
         {fullCharge(), rest("00:01:00"), recorded(discharge("2", "02:00:00"), "00:00:10"), end}},
    };
}

std::vector<Procedure> formationProcedures()
{
    const Step end = plain("  End   ");
    // Takes the place of the interval of one second that the helpers set.
    const auto inMinutes = [](Step step) { return recorded(std::move(step), "00:01:00"); };
    const Step pause = inMinutes(rest("00:01:00"));
    // A copy, so that the plain pause between charge and discharge names no grade profile. It has
    // to follow the discharge whose result is graded.
    Step afterGraded = pause;
    afterGraded.Listing = "Grade profile:CELLS.QGF";
    const Step charged = inMinutes(charge("2", "01:00:00")),
               discharged = inMinutes(discharge("2", "01:00:00"));
    Step forStorage = charged;
    // The second end of charge is its voltage, so this copy stops at 3.7 V on the way to 4.2.
    forStorage.Ends[1].Value = "3.7";
    return {
        {"FirstCharge.000",
         "Six minutes: rest, full charge, rest and the graded discharge",
         {pause, charged, pause, discharged, afterGraded, end}},
        {"Formation.000",
         "Two cycles between 3.0 and 4.2 V, the last one graded, and a charge for storage",
         {plain("  Do 1  "), plain("AdvCycle"), charged, pause, discharged, afterGraded, loop("2"),
          forStorage, end}},
    };
}

std::vector<Procedure> deviceProcedures()
{
    const Step end = plain("  End   ");
    const auto slowly = [](Step step) { return recorded(std::move(step), "00:02:00"); };
    Step untilHalfFull = rest("00:02:00");
    // The free second end of a rest again; its two minutes still apply.
    untilHalfFull.Ends[1] = {"SOC", ">= ", "50"};
    untilHalfFull.Ends[1].aiId = "CAN";
    const Step balance = recorded({.SType = "Cell Bal",
                                   .Mode = "Cells   ",
                                   .Value = "20",
                                   .Range = '4',
                                   .Limit = {{{"Voltage ", "3.7"}, {"Current ", "0.5"}}},
                                   .Ends = {after("00:10:00")}});
    Step drain = slowly(discharge("0.25", "20:00:00"));
    // Only the value changes: the comparison remains "<= ", and the 20 hours remain the first end.
    drain.Ends[1].Value = "0.9";
    const Step warm{.SType = "EnvChmbr", .Range = '4', .Ends = {{{"DegreesC", " = ", "30"}}}};
    // The cycling procedure takes its sweep from the first analyzer use, so that list must not be
    // empty.
    std::vector<Procedure> all{
        {"CanSignal.000",
         "CAN profile Pack.CAN: rest until half full",
         {rest("00:00:03"), untilHalfFull, end}},
        {"Balance.000", "Channel 1: balance 20 cells to 3.7 V", {rest("00:00:03"), balance, end}},
        {cyclingProcedure,
         "Channels 1 to 8: ten cycles, then a spectrum",
         {plain("  Do 1  "),
          plain("AdvCycle"),
          slowly(fullCharge()),
          slowly(rest("00:10:00")),
          slowly(discharge("2", "02:00:00")),
          slowly(rest("00:10:00")),
          loop("10"),
          {.SType = "  FRA   ", .Value = analyzerUses().front().sweep, .Range = '4'},
          end}},
        {drainingProcedure, "Primary cells: discharge to 0.9 V", {slowly(rest("00:10:00")), drain, end}},
        {"Warm.000", "Bring the chamber to 30 degrees C, then charge", {warm, charge("2", "00:00:10"), end}},
        {"CityDrive.000",
         "The waveform CityDrive.QWF: forty seconds of driving",
         {rest("00:00:05"), {.SType = "ZodeZaro", .Value = "CityDrive"}, rest("00:00:05"), end}},
    };
    // These procedures differ only in name, description and sweep. The sweep stands between five
    // seconds of charge and five of discharge.
    for (const AnalyzerUse &use : analyzerUses()) {
        const Step sweep{.SType = "  FRA   ", .Value = use.sweep, .Range = '4'};
        all.push_back({use.procedure,
                       use.description,
                       {charge("2", "00:00:05"), sweep, discharge("2", "00:00:05"), end}});
    }
    return all;
}

// Takes a copy, because the rows are written into its ends while the caller's list stays constant.
Result<QByteArray> contentOf(Procedure procedure)
{
    formats::TWriteXMLProcFile writer;
    writer.Description = procedure.description;
    // Rows count from 1, so nothing is put into element 0 of the writer's array.
    for (std::size_t row = 1; Step & step : procedure.steps) {
        for (EndParamStr &end : step.Ends) {
            // Unused ends have no type and get no row. The step in row 1 leads to "002", the one
            // in row 12 to "013". The last step of each procedure has no ends, so none leads past
            // the last row.
            if (!end.SType.isEmpty())
                end.Step = QString::asprintf("%03zu", row + 1);
        }
        writer.ProcArrayStr[row++] = step;
    }
    return writer.content();
}

// Gives either the whole list or the first error; contents made before a failure are dropped.
Result<std::vector<std::pair<QString, QByteArray>>> filesOf(const std::vector<Procedure> &list)
{
    std::vector<std::pair<QString, QByteArray>> files;
    for (const Procedure &procedure : list) {
        const auto content = contentOf(procedure);
        if (!content)
            return failure(content.error());
        files.emplace_back(procedure.file, *content);
    }
    return files;
}

} // namespace

Result<std::vector<std::pair<QString, QByteArray>>> procedureFiles()
{
    return filesOf(procedures());
}

Result<std::vector<std::pair<QString, QByteArray>>> formationProcedureFiles()
{
    return filesOf(formationProcedures());
}

Result<std::vector<std::pair<QString, QByteArray>>> deviceProcedureFiles()
{
    return filesOf(deviceProcedures());
}

QByteArray cityDrive()
{
    struct Level {
        char type;
        double amperes;
        int seconds;
    };
    // The seconds add up to 40, which the description of CityDrive.000 repeats.
    constexpr Level levels[] = {{'D', 0.5, 4}, {'D', 3, 3}, {'D', 4.5, 2}, {'D', 2, 6},   {'C', 1.5, 3},
                                {'D', 1, 5},   {'D', 4, 3}, {'D', 2.5, 6}, {'C', 2.5, 4}, {'D', 0.2, 4}};
    QString lines;
    // The tabs also stand for columns without a value, so their number matters. The first level
    // becomes D, I, 0.5, two empty columns, 4, three empty columns, then T, 1 and 4.
    for (const auto &[type, amperes, seconds] : levels)
        lines += QString("%1\tI\t%2\t\t\t%3\t\t\t\tT\t1\t4\r\n").arg(type).arg(amperes).arg(seconds);
    return lines.toLatin1();
}

} // namespace sample
