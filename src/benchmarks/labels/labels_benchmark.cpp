/*
 * Times the printing of many labels and the search for a scanned tray in crowded folders. The tray
 * tests make their thousands of files as links to one small file, which is quick and takes little
 * room. Each then times two searches: one for a tray that is found by its name, and one for a tray
 * that isn't.
 */
#include "benchmarks/figures.h"
#include "labels/sheets/labelrun.h"
#include "labels/trayloader/core/cellloading.h"
#include "labels/vocabulary/labeltexts.h"
#include "printing/tests/support/printing.h"
#include "utilities/statustray/core/traysearch.h"

#include <QElapsedTimer>
#include <QFile>

TEST(LabelRun, LaysOutAThousandQRLabels)
{
    test::printToFile();
    const QStringList texts = labels::serialLabels(463'830'041'234, 1000, labels::trayEnding);
    QElapsedTimer sinceStart;
    // Set before the printing, which opens the preview. It reads the clock and closes the preview,
    // so that PrintQRLabels() can return.
    test::onceOpen("PreviewForm", [&](QWidget &preview) {
        bench::report("1,000 QR labels until their preview", double(sinceStart.elapsed()) / 1000, 2, "s");
        preview.close();
    });
    sinceStart.start();
    labels::PrintQRLabels(texts, labels::fallbackSheet(labels::Symbol::QR), 4, nullptr);
}

TEST(CellLoading, FindsItsTrayAmongManyFiles)
{
    using namespace trayloader;
    constexpr int files = 20'000;
    const QString first = test::putFile("C:\\Share\\Trays\\463830000000.TRAY", "Cell\tCol\tRow\tBarcode\r\n");
    const QString native = platform::nativePath("C:\\Share\\Trays") + u'/';
    // Starts at 1, because the file that the links point to is number 0; together they make
    // 20,000.
    for (int file = 1; file < files; ++file)
        EXPECT_TRUE(QFile::link(platform::nativePath(first),
                                native + QString::number(463'830'000'000 + file) + ".TRAY"));
    const SystemSettings settings{.ServerPath = "C:\\Share", .TrayLayout = FlatPacks8};
    CellLoading loading(settings, test::must(trayPlaces(settings)));
    test::Operator person;
    // One answer for each of the five runs with an unknown tray. A known tray must not ask, or the
    // count of questions below would be more than 5.
    for (int scan = 0; scan < 5; ++scan)
        person.willAnswer(platform::Button::No);
    int serial = 0;
    // The runs scan 463830019991 to 463830019995, near the end of the files, and each time another
    // tray, so that none repeats an earlier scan.
    const double known = bench::secondsOf(
        [&] { EXPECT_EQ(loading.ProcessScan(QString::number(463'830'019'990 + ++serial) + ".TRAY"), 2); });
    // The serial goes on counting, so these are NEW6 to NEW10, for which there are no files.
    const double unknown =
        bench::secondsOf([&] { EXPECT_EQ(loading.ProcessScan(QString("NEW%1.TRAY").arg(++serial)), 2); });
    EXPECT_EQ(person.seen().size(), 5);
    bench::report("a scanned tray among 20,000 files", known * 1000, 200, "ms");
    bench::report("a new tray beside 20,000 files", unknown * 1000, 200, "ms");
}

TEST(TrayViewer, FindsAScannedTrayAmongManyFiles)
{
    constexpr int trays = 10'000;
    const QString first = test::putFile("C:\\Archive\\463830000000.Tray.001", "");
    // No file in the archive bears the name NEW. Only the text of this barcode file leads to the
    // result, RUN.Tray.001.XML.
    test::putFile("C:\\Share\\Trays\\NEW.0.TRAY_BC", "FileName:\tRUN.Tray.001.XML\r\n");
    test::putFile("C:\\Archive\\RUN.Tray.001.XML", "");
    const QString archive = platform::nativePath("C:\\Archive") + u'/';
    const QString barcodes = platform::nativePath("C:\\Share\\Trays") + u'/';
    // Each tray adds two links to either folder, so both come to about 20,000 files.
    for (int tray = 1; tray < trays; ++tray) {
        const QString name = QString::number(463'830'000'000 + tray);
        for (const QString &path : {archive + name + ".Tray.001", archive + name + ".Tray.001.XML",
                                    barcodes + name + ".TRAY", barcodes + name + ".0.TRAY_BC"})
            EXPECT_TRUE(QFile::link(platform::nativePath(first), path));
    }
    const statustray::TrayFolders folders{"C:\\Archive", "C:\\Archive\\", "C:\\Share\\Trays\\"};
    // The last tray of all. Its barcode file is a link to an empty one and names no result, so the
    // tray has to be found by its name in the archive.
    const double local = bench::secondsOf([&] {
        EXPECT_EQ(statustray::findScannedTray(folders, "463830009999.TRAY").value_or(""),
                  "C:\\Archive\\463830009999.Tray.001.XML");
    });
    const double global = bench::secondsOf([&] {
        EXPECT_EQ(statustray::findScannedTray(folders, "NEW.TRAY").value_or(""),
                  "C:\\Archive\\RUN.Tray.001.XML");
    });
    bench::report("the result of a scanned tray among 20,000 files", local * 1000, 200, "ms");
    bench::report("the same by its barcode file", global * 1000, 200, "ms");
}
