/*
 * Measures the report of a cell group from reading to PDF: the time against bare passes, the
 * memory at its peak and the size of the output. One file of 1 GB is written and then stands for
 * all ten cells, since the report gets its path ten times. The measured cells of the last timed
 * run go on into the printed report, so the peak covers reading and printing together.
 */
#include "benchmarks/datafile/largefile.h"
#include "datamgmt/reports/cellgroup/grouppages.h"
#include "platform/files/files.h"
#include "platform/sidebyside.h"
#include "printing/tests/support/printing.h"

#include <QFile>

#include <random>

using namespace datamgmt;
using namespace test::legacy;

namespace {

constexpr int cells = 10;

// A rest and months of discharge with a noisy voltage.
void writeDischarge()
{
    constexpr int blockSize = 4000;
    // About 4.07 million, so `done` below goes from 0 to 1 over the file.
    constexpr double records = double(gigabyte) / 264;
    int number = 0;
    // The zeros merely give the block its size; each call replaces them with the next 4,000
    // records, and `number` runs on from block to block.
    writeLargeFile(QByteArray(blockSize * 264, 0), gigabyte, [&](QByteArray &block) {
        block.clear();
        for (int i = 0; i < blockSize; ++i, ++number) {
            // Falls evenly and then steeply at the end: 4.1 V at 0, 3.6 V at 0.5 and 2.1 V at 1,
            // with up to 0.06 V of noise. So all the cut-off voltages of the test, down to 2.5,
            // are passed.
            const double done = number / records;
            block += bytesOf({.number = number + 1,
                              .mode = number < 1000 ? 4 : 2,
                              .step = number < 1000 ? 2 : 3,
                              .seconds = number * 2.0,
                              .volts = 4.1 - done - std::pow(done, 20) + number % 7 * 0.01,
                              .amps = 1,
                              .ampHours = done * 2.5});
        }
    });
}

// Of the program's memory, since the last call of resetPeak().
double peakMegabytes()
{
    QFile status("/proc/self/status");
    EXPECT_TRUE(status.open(QIODevice::ReadOnly));
    const QByteArray text = status.readAll();
    // Linux gives the highest resident size after this six-character tag, in kB: 300000 becomes
    // 300.
    return text.sliced(text.indexOf("VmHWM:") + 6).trimmed().split(' ').first().toDouble() / 1000;
}

void resetPeak()
{
    QFile references("/proc/self/clear_refs");
    EXPECT_TRUE(references.open(QIODevice::WriteOnly));
    // On Linux, writing 5 here sets the peak back to the present resident size. The text reaches
    // the kernel at the latest when `references` is closed at the end of the function.
    references.write("5");
}

} // namespace

class GroupReportOfLargeFiles : public test::Printing
{
};

TEST_F(GroupReportOfLargeFiles, ReadsEachOnce)
{
    writeDischarge();
    const GroupOptions options{.VCOs = {3.9, 3.6, 3.3, 3.0, 2.5}};
    const QStringList files(cells, dataFilePath);
    std::vector<std::optional<MeasuredCell>> measured;
    const auto readAll = [&] {
        ReportReading reading(files);
        measured = readGroup(reading, options);
    };
    // Three curves and the way to each cut-off voltage take half as long as reading the points.
    constexpr double mostPasses = 1.7;
    const auto passSideBySide = [] { platform::forEachOf(cells, [](size_t) { readEachPoint(); }); };
    bench::report("report of a group, a file of 1 GB",
                  bench::timesOf(
                      [&] {
                          ReportReading reading({dataFilePath});
                          measured = readGroup(reading, options);
                      },
                      readEachPoint),
                  mostPasses, "times a bare pass");
    // Frees the cell of the first measurement, then resets the peak, so that `before` is the level
    // from which the ten files start.
    measured.clear();
    resetPeak();
    const double before = peakMegabytes();
    bench::report("report of a group, ten files of 1 GB", bench::timesOf(readAll, passSideBySide, 3),
                  mostPasses, "times bare passes side by side");

    GroupReport group{.VCOs = options.VCOs, .logo = QImage(300, 100, QImage::Format_RGB32)};
    std::minstd_rand noise;
    // Random pixels hardly compress, so the logo adds about as much to the PDF as one of its size
    // can.
    for (int y = 0; y < group.logo.height(); ++y) {
        for (int x = 0; x < group.logo.width(); ++x)
            group.logo.setPixel(x, y, QRgb(noise()));
    }
    for (int i = 0; i < cells; ++i) {
        group.settings.cells.push_back({"1", "Cell"});
        // Moved and not copied, since a second set of curves would count in the peak.
        group.cells.push_back({.Serial = i, .measured = std::move(measured[size_t(i)])});
        ASSERT_TRUE(group.cells.back().measured);
    }
    ASSERT_TRUE(report.Start());
    printGroupReport(group, report);
    printed();
    // Read after the printing, so that the pages count in the peak as well.
    bench::report("report of a group, ten files of 1 GB: memory", peakMegabytes() - before, 300, "MB");
    bench::report("report of a group, ten files of 1 GB: PDF",
                  double(test::must(platform::fileSize(test::outputPath))) / 1e6, 5, "MB");
}
