#include "benchmarks/figures.h"
#include "formats/procedure/reader.h"
#include "formats/procedure/writer.h"
#include "testing/support.h"

using namespace formats;

// Every test start reads its procedure on the polling thread: that should fit into one tick of the main
// timer.
TEST(Procedures, ALongOneIsReadWithinATick)
{
    StepParamStr step{.SType = " Charge ", .Mode = "Current ", .Value = "0.5C", .Range = '4'};
    step.Limit[0] = {"Voltage ", "4.2"};
    std::fill_n(step.Ends.begin(), 4, EndParamStr{"Voltage ", ">= ", "4.1", "002"});
    std::fill_n(step.Report.begin(), 2, ReportParamStr{"StepTime", "::10"});
    TWriteXMLProcFile writer("C:\\Long.000");
    std::ranges::fill(writer.ProcArrayStr, step);
    test::must(writer.WriteDeactive());

    const auto read = [&] { bench::keep(test::must(TReadProcFile::fromFile(writer.FileName))); };
    bench::report("reading a procedure of 128 steps", bench::secondsOf(read, 21) * 1000, 25, "ms");
}
