/*
 * Compares the time for grading a tray with the time for merely reading its cells' records. One
 * generated file stands for all 256 cells, so both sides read the same data equally often.
 */
#include "benchmarks/figures.h"
#include "formation/core/results/trayresults.h"
#include "formats/tests/legacy/legacyfile.h"

using namespace formation;
using namespace test::legacy;

TEST(TrayResults, CostLittleMoreThanReadingTheData)
{
    constexpr int cells = 256, records = 20000;
    FileBuilder data;
    for (int number = 1; number <= records; ++number) {
        // Spreads the records over four steps: 5000 * 4 / 20001 is 0, 5001 gives 1 and the last
        // record 3. Without the + 1 the last would give 4, past the end of the modes.
        const int step = number * 4 / (records + 1);
        data.add({.number = number,
                  .mode = std::array{1, 4, 2, 4}[size_t(step)],
                  .step = step + 1,
                  .seconds = double(number),
                  .amps = 1,
                  .ampHours = number * 1e-4});
    }
    const QString path = data.save();
    formats::FormationFile tray{.gradeLimits = {2, 1}};
    tray.header.GradeStep = 3;
    tray.cellStatus.resize(cells);
    const QStringList files(cells, path);
    const std::vector<CellPlace> places(cells);

    const double times = bench::timesOf(
        [&] { bench::keep(gradeTray(tray, files, places, [] { return true; })); },
        [&] {
            // The baseline opens the file once for each cell and reads until no further record is
            // delivered.
            for (int cell = 0; cell < cells; ++cell) {
                formats::TReadDataFile file(path);
                for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
                    bench::keep(point);
            }
        },
        3);
    bench::report("Results of 256 cells with 20,000 records each", times, 1.5, "times reading the data");
}
