/*
 * Times the compiling of a procedure of 127 equal steps for a channel of ten amperes. The work is
 * the two checks of pulses and then the compiling itself, each with its result kept so that the
 * optimiser can't drop it.
 */
#include "benchmarks/figures.h"
#include "engine/start/pulses/pulsesteps.h"
#include "engine/start/tests/compiler/compilerfixture.h"

using namespace engine::start;

// A start compiles on the polling thread.
TEST(Compiler, CompilesAProcedureThatFillsTheBoard)
{
    const Step step = charge("0.5C")
                          .limit("Voltage ", "4.2")
                          .end("Current ", "<= ", "0.05C")
                          .end("Amp Hour", ">= ", "2.4")
                          .end("StepTime", " = ", "10:0:0")
                          .report("StepTime", "::10")
                          .report("Voltage ", "0.01");
    const auto rows = rowsOf(std::vector(127, step));
    const CompileTarget target = tenAmpereChannel();
    const auto work = [&] {
        // Each check gets a step image of its own, made from the rows within the timed work, so
        // making it counts too.
        bench::keep(CheckMultiLevelPulses(target, StepImage(rows)));
        bench::keep(CheckPulseSteps(target, StepImage(rows)));
        bench::keep(compileProcedure(target, rows).value());
    };
    bench::report("compiling a procedure of 127 steps", bench::secondsOf(work, 21) * 1000, 5, "ms");
}
