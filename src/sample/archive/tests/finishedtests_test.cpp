/*
 * Reads the first and the last cell of the cycled lot back through the data file reader, and
 * checks the discharges and the spectrum.
 */
#include "formats/datafile/readdatafile.h"
#include "sample/archive/finishedtests.h"
#include "sample/laboratory.h"
#include "testing/support.h"

using namespace formats;

TEST(FinishedTests, HoldTenFadingCyclesAndASpectrum)
{
    test::must(sample::addFinishedTests());
    for (const char *name : {"Lot7-1.001", "Lot7-8.008"}) {
        const QString path = sample::sysPath + "\\Archive\\" + name;
        TReadDataFile file(path);
        ASSERT_EQ(file.Status(), TReadDataFile::Open);
        EXPECT_EQ(file.GetNoBugs(), 0);
        std::vector<double> discharged;
        for (THalfCycleData half; file.LoadNextHalfCycleData(half) == Delivered;) {
            if (half.HCMode == TModeType::D)
                discharged.push_back(half.Capacity);
        }
        ASSERT_EQ(discharged.size(), 10u);
        EXPECT_NEAR(discharged.front(), 1.8, 0.1);
        EXPECT_LT(discharged.back(), discharged.front());

        // The first reader has already gone through the whole file for its half cycles, so the
        // spectrum is read from the start by another.
        TReadDataFile again(path);
        TImpedData spectrum;
        ASSERT_EQ(again.LoadNextImpData(spectrum), Delivered);
        // Five decades with six points each, and the end point: 5 * 6 + 1.
        EXPECT_EQ(spectrum.FRARec.size(), 31u);
        // The last point has the lowest frequency, where both halves of the cell's resistance
        // count.
        EXPECT_NEAR(spectrum.FRARec.back().fZreal, 0.05, 0.005);
    }
}
