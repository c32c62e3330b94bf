/*
 * Measures reading impedance spectra from a large file and drawing thousands of them in a chart.
 * Both tests build their data from the same synthetic spectrum. The reading test compares a fresh
 * reader with a bare pass over the file, then times a reader that has already read everything and
 * only has to take in appended records. The drawing test switches the unit, loads the plot and
 * lets Qt paint it.
 */
#include "benchmarks/datafile/largefile.h"
#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/cycles/files/filespectra.h"
#include "datamgmt/impedancechart/impedancechart.h"
#include "formats/datafile/headerdata.h"

#include <QApplication>

using namespace datamgmt;
using namespace test::legacy;

namespace {

constexpr int points = 60;

// The tester begins a spectrum with a record without a frequency; a rest ends it.
QByteArray oneSpectrum()
{
    QByteArray block;
    // Record 0 is the start without a frequency, so 61 records carry 60 points, ten to a decade: i
    // = 10 gives 1,000 Hz and i = 60 gives 0.01 Hz.
    for (int i = 0; i <= points; ++i)
        block += bytesOf({.number = i + 1, .mode = 26, .step = 4, .kind = 4, .edit = [i](QByteArray &record) {
                              const float hertz = i == 0 ? 0 : float(10'000 / std::pow(10, i / 10.0));
                              putText(record, 77 + 12, packed(hertz, 0.0f, 0.02f + 1e-3f * i, -0.01f * i));
                          }});
    return block + bytesOf({.number = points + 2, .mode = 4, .step = 2});
}

} // namespace

TEST(SpectraOfAFile, AGigabyteIsReadOnce)
{
    // The count of blocks written is also the count of spectra, as each block holds exactly one.
    const qint64 spectra = writeLargeFile(oneCycle() + oneSpectrum(), gigabyte);
    const double bare = bench::secondsOf(readEachPoint);
    const auto readOn = [&](FileSpectraReader &reader) {
        ASSERT_TRUE(reader.readOn([](int) { return true; }).value());
        ASSERT_EQ(reader.spectra().size(), size_t(spectra));
    };
    bench::report("spectra of a file of 1 GB", bench::secondsOf([&] {
                                                   FileSpectraReader fresh(dataFilePath);
                                                   readOn(fresh);
                                               }) / bare,
                  1.5, "times a bare pass");
    FileSpectraReader reader(dataFilePath);
    readOn(reader);
    bench::report("spectra of a file of 1 GB, 100 new records",
                  bench::secondsOf([&] {
                      // These are rests, so readOn still expects the old number of spectra.
                      addRecords(100, {.number = 1, .mode = 4, .step = 4});
                      readOn(reader);
                  }) * 1000,
                  100, "ms");
}

TEST(ImpedanceChart, FiveThousandSpectraAreDrawnAtOnce)
{
    constexpr int spectra = 5000;
    FileBuilder content;
    content.append(oneSpectrum().repeated(spectra));
    const ImpedanceChartKind kind;
    ChartContent chart{.settings = kind.newSettings()};
    AutoColors colors;
    TDataFileRec file{.id = 1, .DataFileName = content.save()};
    formats::TReadDataFile reader(file.DataFileName);
    kind.makeCurves(file, reader, headerOf(reader), nullptr, chart.settings, colors);
    chart.files.push_back(std::move(file));

    ChartView view(chart, kind);
    view.resize(1600, 900);
    view.show();
    const std::unique_ptr<ChartReader> chartReader = kind.makeReader();
    const auto draw = [&] {
        chart.settings.Y[LeftAxis].Data ^= 1; // mohm and ohm: other values
        view.setPlot(chartReader->load(chart, view.shownRanges(), {}).plot);
        view.contentChanged();
        QApplication::processEvents(); // draws
        QApplication::processEvents(); // shows
    };
    // The first draw stays outside the timing and provides the plot checked next.
    draw();
    // 5,000 spectra of 60 points and one entry between neighbours make 300,000 + 4,999 = 304,999.
    ASSERT_EQ(view.plot()->series.front().x->size(), spectra * (points + 1) - 1);
    bench::report("impedance chart of 5,000 spectra of 60 points, another unit", bench::secondsOf(draw), 0.2,
                  "s");
}
