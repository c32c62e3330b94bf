/*
 * Measures waveforms in three places: compiling a block of levels, what the start, refill and end
 * of a waveform cost the poll of another board, and validating a file of a million levels. The
 * first and the last call the engine's functions directly, the second runs two tests side by side
 * on a switched-on tester. Validation is compared with a minimal reader of the same file, so its
 * goals follow the speed of the machine.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/library/linkedengine.h"
#include "engine/start/waveform/transfer.h"
#include "engine/start/waveform/waveformfile.h"
#include "formats/waveform/levelline.h"
#include "testing/bench/tester.h"
#include "testing/bench/waveform.h"

using namespace engine::start;
using namespace test;

namespace {

// A pair of one charge line and one discharge line. Repeated 500,000 times it makes the million
// levels used below.
const QByteArray twoLevels = levels("C|I|1.234567|V|4.200000|1.000000|V|>=|4.300000|T|0.100000|A")
                             + levels("D|P|7.654321|V|2.500000|0.500000|V|<=|2.400000|T|0.100000|4");

} // namespace

// A refill is compiled inside the poll.
TEST(Waveforms, ARefillIsCompiledAtOnce)
{
    Bench tester(engine::linkedApi());
    tester.initialize();
    putWaveform("Drive", twoLevels.repeated(1000));
    const auto compile = [] { ASSERT_FALSE(compileChannelBlock(0, "Drive", 0).refused); };
    bench::report("compiling 60 waveform levels", bench::secondsOf(compile, 101) * 1000, 2, "ms");
}

TEST(Waveforms, LeaveTimeToPollAnotherBoard)
{
    Tester tester(engine::linkedApi(), {.channels = 16});
    tester.settings.MaxPingRate = 100;
    putWaveform("Drive", staircase(300));
    tester.addBoard(Bench::Transport::Udp, 10);
    tester.addBoard();
    tester.switchOn();
    // Channel 8 is on the second board and rests for nine hours, so that board has a running test
    // for the whole measurement.
    tester.start({rest().end("StepTime", " = ", "9:0:0"), endStep()}, {8});
    // Channel 0, on the first board, rests for ten seconds before its waveform begins, which
    // leaves time to start watching.
    tester.start({rest().end("StepTime", " = ", "0:0:10", "002"), {"ZodeZaro", "", "Drive"}, endStep()}, {0});

    // Watches the last board until the condition holds. The three calls below follow one waveform
    // through its life, each beginning where the one before ended, so their order can't change.
    const auto gapUntil = [&](auto &&condition) {
        return bench::longestPollGapMs(*tester.simulatedBoards.back(),
                                       [&] { EXPECT_TRUE(eventually(condition)); });
    };
    // A reference, because the conditions wait for the engine to change this data; a copy would
    // never change.
    const WaveFormData &waveform = waveFormData(0);
    bench::report("another board's wait at a waveform's start",
                  gapUntil([&] { return waveform.BlockNum > 0; }), 150, "ms");
    bench::report("another board's wait at a refill", gapUntil([&] { return waveform.usedUp; }), 150, "ms");
    bench::report("another board's wait at a waveform's end", gapUntil([] { return !runsWaveform(0); }), 150,
                  "ms");
}

TEST(Waveforms, AMillionLevelsAreValidatedAsFastAsTheyAreRead)
{
    Bench tester(engine::linkedApi());
    tester.initialize();
    const QByteArray body = twoLevels.repeated(500'000);
    const QString path = putWaveform("Drive", body);

    // The least that any reader does: lines, their columns, and the numbers among them.
    const double reading = bench::secondsOf([&] {
        const QByteArray file = contentOf(path);
        double sum = 0;
        // takeLine shortens `rest` by the line it returns, which is what ends the loop.
        for (std::string_view rest(file.data(), file.size()); !rest.empty();) {
            const formats::LevelLine line = formats::splitLevelLine(formats::takeLine(rest));
            // All five columns go through the same number parser, since only the cost matters
            // here. Handing the sum to bench::keep makes the result used, so the parsing can't be
            // dropped.
            for (const std::string_view column :
                 {line.Value, line.LimitValue, line.Duration, line.EndValue, line.ReportValue})
                sum += formats::levelDuration(column);
        }
        bench::keep(sum);
    });
    const auto validate = [&] {
        WaveformRates rates;
        ASSERT_TRUE(ReadWaveformFile(path, 0, rates));
    };
    // Must be a single run of its own: it stamps the file, and every later run finds the stamp.
    const double first = bench::secondsOf(validate, 1);
    // If reading takes 0.4 s, this allows 1.6 s and the stamped file 0.8 s. The last figure also
    // limits the first run to 2 s, however slow the reading is.
    bench::report("validating and stamping a million waveform levels", first / reading, 4,
                  "times reading them");
    bench::report("validating them once they are stamped", bench::secondsOf(validate) / reading, 2,
                  "times reading them");
    bench::report("validating and stamping a million waveform levels", first, 2, "s");
}
