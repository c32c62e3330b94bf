#include "labels/trayloader/core/cellloading.h"

#include "formation/core/start/scannedtray.h"
#include "formats/formation/trayload.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "testing/fulldisk.h"
#include "testing/support.h"

#include <QFile>

using namespace trayloader;
using platform::Button;

namespace {

constexpr char trays[] = "C:\\Share\\Trays\\";

class TrayUnderTheScanner : public testing::Test
{
protected:
    TrayUnderTheScanner() { test::must(platform::makeFolders("C:\\Share")); }

    CellLoading begin(SystemSettings changed = {})
    {
        changed.ServerPath = "C:\\Share\\";
        changed.RegimeFolder = "C:\\Regimes";
        if (changed.TrayLayout < 0)
            changed.TrayLayout = FlatPacks8;
        return {changed, test::must(trayPlaces(changed))};
    }

    static QStringList barcodesOf(const CellLoading &loading)
    {
        QStringList names;
        for (const CellData &cell : loading.places().cells)
            names << cell.CellName;
        return names;
    }

    static void scan(CellLoading &loading, const QStringList &codes)
    {
        for (const QString &code : codes)
            loading.ProcessScan(code);
    }

    // The places 2 and 5 stay free.
    static void storeWithGaps(CellLoading &loading, const QString &trayName)
    {
        scan(loading, {trayName + ".TRAY", "CELL-1"});
        loading.setCurrent(2);
        scan(loading, {"CELL-3", "CELL-4"});
        loading.setCurrent(5);
        scan(loading, {"CELL-6", "CELL-7", "CELL-8"});
        ASSERT_TRUE(loading.SaveTray());
    }

    test::Operator person;
};

} // namespace

TEST_F(TrayUnderTheScanner, IsStoredForTheShell)
{
    test::putFile("C:\\Regimes\\Both.QRF", "First.000\r\nSecond.000\r\n");
    CellLoading loading = begin({.TrayLayout = RoundCells128, .RegimeFN = "Both.QRF"});
    QStringList cells;
    for (int cell = 1; cell <= 128; ++cell)
        cells << QString("C-%1").arg(cell);
    scan(loading, QStringList{"stray", "T17.TRAY"} + cells);
    EXPECT_EQ(loading.places().cells[size_t(loading.current())].CellNum, 128);
    ASSERT_TRUE(loading.SaveTray());

    const QByteArray content = test::contentOf(QString(trays) + "T17.TRAY");
    EXPECT_TRUE(content.startsWith("Tray name\tT17\r\nTray type\t0\r\nTray load DateTime\t"));
    EXPECT_TRUE(content.contains("\r\nRegime file name\tBoth.QRF\r\nRegimeProc\tFirst.000\r\n"
                                 "RegimeProc\tSecond.000\r\n\r\nOptions\r\nCell\tCol\tRow\tBarcode\r\n"
                                 "10\t0\t0\tC-10\r\n"));
    EXPECT_TRUE(content.contains("\r\n1\t0\t9\tC-1\r\n"));

    const formation::TShellSettings shell{.BarcodeType = 1, .BarcodePath = "C:\\Share"};
    const auto scanned = test::must(formation::loadScannedTray(
        shell, {}, {.TrayPosNo = 1, .StartChannel = 1, .Channels = 128}, "T17.TRAY"));
    EXPECT_EQ(scanned.cellBarcodes, cells);
    EXPECT_EQ(person.seen(), QStringList());
}

TEST_F(TrayUnderTheScanner, KeepsItsBarcodesWhenTheyCantBeStored)
{
    struct Case {
        const char *message;
        std::function<void()> hinder;
    };
    const QString native = platform::nativePath("C:\\Share");
    const Case cases[] = {
        {"The regime file Gone.QRF does not exist. Data not saved.", [] {}},
        {"The server folder C:\\Share\\ does not exist. Data not saved.",
         [&] {
             test::putFile("C:\\Regimes\\Gone.QRF", "");
             ASSERT_TRUE(QFile::rename(native, native + "2"));
         }},
        {"Data not saved.",
         [&] {
             ASSERT_TRUE(QFile::rename(native + "2", native));
             test::putFile("C:\\Share\\Trays", "a file in the folder's place");
         }},
    };
    CellLoading loading = begin({.RegimeFN = "Gone.QRF"});
    scan(loading, {"T1.TRAY", "CELL-1", "CELL-2"});
    const QStringList barcodes = barcodesOf(loading);
    for (const Case &c : cases) {
        c.hinder();
        // Each would drop the tray, and the operator wants to store it first.
        loading.Clear();
        EXPECT_FALSE(loading.mayClose());
        loading.ProcessScan("T2.TRAY");
        EXPECT_EQ(loading.TrayName(), "T1") << c.message;
        EXPECT_EQ(barcodesOf(loading), barcodes) << c.message;
        ASSERT_GE(person.seen().size(), 2);
        EXPECT_TRUE(person.seen().contains(c.message) || person.seen().last().endsWith(c.message))
            << person.seen().last().toStdString();
    }
    ASSERT_TRUE(QFile::remove(native + "/Trays"));
    {
        const test::FullDisk full(10);
        EXPECT_FALSE(loading.SaveTray());
        EXPECT_TRUE(person.seen().last().endsWith("Data not saved."));
    }
    person.willAnswer(Button::Cancel);
    EXPECT_FALSE(loading.mayClose());
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_TRUE(loading.mayClose());
}

TEST_F(TrayUnderTheScanner, GoesOnWhereItsLoadingStopped)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY  ", "CELL-1", "CELL-2"});
    ASSERT_TRUE(loading.SaveTray());
    person.willAnswer(Button::No);
    scan(loading, {"T1.TRAY", "CELL-3"});
    EXPECT_EQ(person.seen(), QStringList("Data exists for tray \"T1\". Do you want to clear it?"));
    EXPECT_EQ(barcodesOf(loading).first(4), QStringList({"CELL-1", "CELL-2", "CELL-3", ""}));

    scan(loading, {"CELL-4", "CELL-5", "CELL-6", "CELL-7", "CELL-8"});
    ASSERT_TRUE(loading.SaveTray());
    person.willAnswer(Button::No);
    loading.ProcessScan("T1.TRAY");
    EXPECT_EQ(loading.current(), 0);
}

TEST_F(TrayUnderTheScanner, TakesNoLabelOfSomethingElseForACell)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY", "CELL-1", "002.TrayLoc", "Miller.Oper", "Ok.CMD", "17.CARRIER", "5000.LOT"});
    EXPECT_EQ(barcodesOf(loading).first(3), QStringList({"CELL-1", "5000.LOT", ""}));
}

// Whose results would go to the new cells.
TEST_F(TrayUnderTheScanner, TellsOfItsFormationBeforeItIsCleared)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY", "CELL-1"});
    ASSERT_TRUE(loading.SaveTray());
    test::putFile(QString(trays) + "T1.0.TRAY_BC", "x");
    person.willAnswer(Button::No);
    loading.ProcessScan("T1.TRAY");
    EXPECT_TRUE(person.seen().last().contains("formation began")) << person.seen().last().toStdString();
}

// Scanned behind the old ones, new cells would leave them their results.
TEST_F(TrayUnderTheScanner, TakesNewCellsFromTheFirstPlaceOnceItsFormationHasBegun)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY", "OLD-1", "OLD-2", "OLD-3", "OLD-4", "OLD-5"});
    ASSERT_TRUE(loading.SaveTray());
    test::putFile(QString(trays) + "T1.0.TRAY_BC", "x");
    person.willAnswer(Button::No); // to clearing the tray
    loading.ProcessScan("T1.TRAY");
    EXPECT_TRUE(loading.task().startsWith("Scans replace")) << loading.task().toStdString();
    scan(loading, {"NEW-1", "NEW-2", "NEW-3", "NEW-4", "NEW-5"});
    EXPECT_EQ(barcodesOf(loading), QStringList({"NEW-1", "NEW-2", "NEW-3", "NEW-4", "NEW-5", "", "", ""}));
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_EQ(person.seen().size(), 1) << "the old ones had no room beside them";
}

// It was started and stopped again, since two cells were missing. They are scanned like a new lot.
TEST_F(TrayUnderTheScanner, AsksBeforeForgottenCellsReplaceThoseThatWereStarted)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY", "CELL-1", "CELL-2", "CELL-3"});
    ASSERT_TRUE(loading.SaveTray());
    test::putFile(QString(trays) + "T1.0.TRAY_BC", "x");
    person.willAnswer(Button::No); // to clearing the tray
    scan(loading, {"T1.TRAY", "FORGOTTEN-1", "FORGOTTEN-2"});
    person.willAnswer(Button::No); // to storing them over CELL-1 and CELL-2
    EXPECT_FALSE(loading.SaveTray());
    scan(loading, {"FORGOTTEN-1", "FORGOTTEN-2"});
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_EQ(barcodesOf(loading).first(6),
              QStringList({"CELL-1", "CELL-2", "CELL-3", "FORGOTTEN-1", "FORGOTTEN-2", ""}));
    EXPECT_EQ(person.seen().size(), 2);
}

TEST_F(TrayUnderTheScanner, TakesForgottenCellsBetweenThoseThatWereStarted)
{
    CellLoading loading = begin();
    storeWithGaps(loading, "T1");
    test::putFile(QString(trays) + "T1.0.TRAY_BC", "x");
    person.willAnswer(Button::No); // to clearing the tray
    scan(loading, {"T1.TRAY", "FORGOTTEN-2", "FORGOTTEN-5"});
    person.willAnswer(Button::No); // to storing them over CELL-1
    EXPECT_FALSE(loading.SaveTray());
    scan(loading, {"FORGOTTEN-2", "FORGOTTEN-5"});
    EXPECT_EQ(barcodesOf(loading), QStringList({"CELL-1", "FORGOTTEN-2", "CELL-3", "CELL-4", "FORGOTTEN-5",
                                                "CELL-6", "CELL-7", "CELL-8"}));
}

// Also where nothing tells that it was started, as on barcode type 1.
TEST_F(TrayUnderTheScanner, TakesForgottenCellsFromTheFreePlaceThatIsClicked)
{
    CellLoading loading = begin();
    for (const QString name : {"T1", "T2"}) {
        storeWithGaps(loading, name);
        test::putFile(QString(trays) + "T2.0.TRAY_BC", "x");
        person.willAnswer(Button::No); // to clearing the tray
        loading.ProcessScan(name + ".TRAY");
        EXPECT_NE(loading.taskAt(0), loading.taskAt(1)) << "it says where scans replace cells";
        loading.setCurrent(1);
        scan(loading, {"FORGOTTEN-2", "FORGOTTEN-5"});
        EXPECT_TRUE(loading.SaveTray());
        EXPECT_EQ(barcodesOf(loading), QStringList({"CELL-1", "FORGOTTEN-2", "CELL-3", "CELL-4",
                                                    "FORGOTTEN-5", "CELL-6", "CELL-7", "CELL-8"}))
            << name.toStdString();
    }
}

// Behind a corrected barcode, and with gaps at other places than the old lot.
TEST_F(TrayUnderTheScanner, TakesANewLotOverOldCellsAndGapsAlike)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY", "CELL-1", "CELL-2", "CELL-3", "CELL-4"});
    loading.setCurrent(6);
    scan(loading, {"CELL-7", "CELL-8"});
    ASSERT_TRUE(loading.SaveTray());
    person.willAnswer(Button::No); // to clearing the tray
    loading.ProcessScan("T1.TRAY");
    loading.setCurrent(7);
    loading.ProcessScan("CORRECTED");
    loading.setCurrent(1);
    scan(loading, {"N002", "N003"});
    loading.setCurrent(4);
    scan(loading, {"N005", "N006", "N007"});
    EXPECT_EQ(barcodesOf(loading),
              QStringList({"CELL-1", "N002", "N003", "CELL-4", "N005", "N006", "N007", "CORRECTED"}));
}

// The frame stands on the free place already, so a click there chooses nothing.
TEST_F(TrayUnderTheScanner, AsksBeforeForgottenCellsReplaceOthersOfATrayThatWasNeverStarted)
{
    CellLoading loading = begin();
    loading.ProcessScan("T1.TRAY");
    loading.setCurrent(1);
    loading.ProcessScan("CELL-2");
    loading.setCurrent(3);
    scan(loading, {"CELL-4", "CELL-5", "CELL-6", "CELL-7", "CELL-8"});
    ASSERT_TRUE(loading.SaveTray());
    person.willAnswer(Button::No); // to clearing the tray
    loading.ProcessScan("T1.TRAY");
    loading.setCurrent(0);
    scan(loading, {"FORGOTTEN-1", "FORGOTTEN-3"});
    person.willAnswer(Button::No); // to storing one over CELL-2
    EXPECT_FALSE(loading.SaveTray());
    scan(loading, {"FORGOTTEN-1", "FORGOTTEN-3"});
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_EQ(barcodesOf(loading), QStringList({"FORGOTTEN-1", "CELL-2", "FORGOTTEN-3", "CELL-4", "CELL-5",
                                                "CELL-6", "CELL-7", "CELL-8"}));
    EXPECT_EQ(person.seen().size(), 2);
}

// A new lot that begins on a free place is taken for them, until none is free any more.
TEST_F(TrayUnderTheScanner, AsksBeforeACellBehindForgottenOnesReplacesAnother)
{
    CellLoading loading = begin();
    loading.ProcessScan("T1.TRAY");
    loading.setCurrent(2);
    scan(loading, {"CELL-3", "CELL-4", "CELL-5", "CELL-6", "CELL-7", "CELL-8"});
    ASSERT_TRUE(loading.SaveTray());
    person.willAnswer(Button::No); // to clearing the tray
    loading.ProcessScan("T1.TRAY");
    loading.setCurrent(1);
    scan(loading, {"N002", "N003"});
    EXPECT_TRUE(loading.task().startsWith("Scans replace")) << loading.task().toStdString();
    person.willAnswer(Button::No);
    loading.ProcessScan("N004");
    loading.setCurrent(2);
    loading.ProcessScan("CORRECTED");
    person.willAnswer(Button::No);
    loading.ProcessScan("N005");
    EXPECT_EQ(barcodesOf(loading).first(4), QStringList({"N003", "N002", "CORRECTED", "CELL-4"}));
    EXPECT_EQ(person.seen().size(), 3);
}

TEST_F(TrayUnderTheScanner, AsksBeforeItStoresACellTwice)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY", "CELL-1", "CELL-2", "CELL-03", "CELL-03", "CELL-4"});
    person.willAnswer(Button::No);
    EXPECT_FALSE(loading.SaveTray());
    EXPECT_FALSE(loading.isSaved());
    EXPECT_EQ(person.seen(), QStringList("CELL-03 stands in places 3 and 4. Store it so?"));
    person.willAnswer(Button::Yes);
    EXPECT_TRUE(loading.SaveTray());

    scan(loading, {"T2.TRAY", "LOT", "LOT", "LOT", "LOT", "LOT", "A", "A", "B"});
    person.willAnswer(Button::Yes);
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_EQ(person.seen().last(), "A stands in places 6 and 7, LOT in 5 places. Store it so?");
}

// The shell goes on behind the last start of the tray, whatever is in it.
TEST_F(TrayUnderTheScanner, AsksWhetherItsCellsAreNewWhenNoBarcodeIsLeft)
{
    test::putFile("C:\\Regimes\\Two.QRF", "First.000\r\nSecond.000\r\n");
    const QString start = QString(trays) + "T1.0.TRAY_BC";
    CellLoading loading = begin({.RegimeFN = "Two.QRF"});
    const auto loadOver = [&](const QStringList &cells) {
        person.willAnswer(Button::No); // to clearing the tray
        loading.ProcessScan("T1.TRAY");
        loading.setCurrent(0);
        scan(loading, cells);
    };
    scan(loading, {"T1.TRAY", "A", "B", "C", "D", "E"});
    ASSERT_TRUE(loading.SaveTray());
    test::putFile(start, "x");
    loadOver({"CORRECTED"});
    EXPECT_TRUE(loading.SaveTray());

    loadOver({"F", "G", "H", "I"});
    const qsizetype before = person.seen().size();
    person.willAnswer(Button::Cancel);
    EXPECT_FALSE(loading.SaveTray());
    EXPECT_TRUE(platform::fileExists(start));
    EXPECT_TRUE(loading.SaveTray()); // they are
    EXPECT_FALSE(platform::fileExists(start));
    EXPECT_EQ(person.seen().size(), before + 2);

    test::putFile(start, "x");
    test::putFile(QString(trays) + "T1.1.TRAY_BC", "x"); // nothing is left to go on with
    loadOver({"J", "K", "L", "M"});
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_EQ(person.seen().size(), before + 3);
}

// Else they would get its first procedure a second time.
TEST_F(TrayUnderTheScanner, GoesOnWithItsRegimeWhereMostBarcodesWereCorrected)
{
    test::putFile("C:\\Regimes\\Two.QRF", "First.000\r\nSecond.000\r\n");
    CellLoading loading = begin({.RegimeFN = "Two.QRF"});
    scan(loading, {"T1.TRAY", "WRONG-1", "WRONG-2"});
    ASSERT_TRUE(loading.SaveTray());
    const QString start = test::putFile(QString(trays) + "T1.0.TRAY_BC", "x");
    person.willAnswer(Button::No); // to clearing the tray
    scan(loading, {"T1.TRAY", "CELL-1", "CELL-2"});
    person.willAnswer(Button::No);  // they are not new
    person.willAnswer(Button::Yes); // but the same
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_EQ(barcodesOf(loading).first(3), QStringList({"CELL-1", "CELL-2", ""}));
    EXPECT_TRUE(platform::fileExists(start));
}

TEST_F(TrayUnderTheScanner, LosesOnlyItsOwnData)
{
    const QStringList others{"T1.5.0.TRAY_BC", "T10.0.TRAY_BC", "T10.TRAY"};
    for (const QString &name : others + QStringList{"T1.TRAY", "T1.0.TRAY_BC", "T1..TRAY_BC"})
        test::putFile(trays + name, "x");
    CellLoading loading = begin();
    EXPECT_EQ(loading.ProcessScan("*.TRAY"), 0);
    EXPECT_EQ(loading.ProcessScan("..\\T1.TRAY"), 0);
    EXPECT_EQ(person.seen().size(), 2);

    person.willAnswer(Button::Yes);
    EXPECT_EQ(loading.ProcessScan("T1.TRAY"), 2);
    loading.Clear(); // it was scanned by mistake
    EXPECT_EQ(platform::findFiles("C:\\Share\\Trays", "*").size(), 6);
    person.willAnswer(Button::Yes);
    scan(loading, {"T1.TRAY", "CELL-1"});
    EXPECT_EQ(platform::findFiles("C:\\Share\\Trays", "*"), others);
    EXPECT_EQ(loading.TrayName(), "T1");
}

TEST_F(TrayUnderTheScanner, KeepsItsRegimeWhenABarcodeIsCorrected)
{
    test::putFile("C:\\Regimes\\LFP.QRF", "LFP-1.000\r\n");
    test::putFile("C:\\Regimes\\NMC.QRF", "NMC-1.000\r\n");
    const auto load = [&](const QString &setup, const QString &cell) {
        CellLoading loading = begin({.RegimeFN = setup});
        scan(loading, {"T1.TRAY", cell});
        EXPECT_TRUE(loading.SaveTray());
        EXPECT_TRUE(loading.SaveTray()); // is not asked again
        return test::must(formats::readTrayLoadFile(QString(trays) + "T1.TRAY"));
    };
    load("LFP.QRF", "CELL-1");
    test::must(platform::removeFile("C:\\Regimes\\LFP.QRF"));
    for (const auto &[answer, regime] : {std::pair(Button::No, "LFP"), {Button::Yes, "NMC"}}) {
        person.willAnswer(Button::No); // to clearing the tray
        person.willAnswer(answer);
        const auto file = load("NMC.QRF", QString("CELL-of-") + regime);
        EXPECT_EQ(file.regimeName, QString(regime) + ".QRF");
        EXPECT_EQ(file.regimeProcedures, QStringList(QString(regime) + "-1.000"));
    }
    EXPECT_EQ(person.seen().size(), 4);
}

TEST_F(TrayUnderTheScanner, FollowsAnImportedLayout)
{
    const QByteArray file = "Trevik Formation Tray Definition File.\r\nVersion\t1\r\n"
                            "\r\nColumns\t3\r\nRows\t2\r\nCombined\t1\r\n\r\nLayout\r\n"
                            "2,0,1,\r\n3,4";
    const QString layout = test::putFile("C:\\Own.QTD", file);
    EXPECT_FALSE(trayPlaces({.TrayLayout = ImportedTrayLayout, .TrayLayoutFN = layout}));
    test::putFile(layout, file + ",\r\n");
    CellLoading loading = begin({.TrayLayout = ImportedTrayLayout, .TrayLayoutFN = layout});
    scan(loading, {"T1.TRAY", "A", "B", "C", "D"});
    EXPECT_EQ(barcodesOf(loading), QStringList({"B", "", "A", "C", "D", ""}));
    EXPECT_TRUE(loading.SaveTray());
    EXPECT_TRUE(test::contentOf(QString(trays) + "T1.TRAY")
                    .contains("Tray type\t2\r\nTray file name\tC:\\Own.QTD\r\n"));
}

// As all other windows and the result have them.
TEST_F(TrayUnderTheScanner, NamesItsPlacesByTheNumbersPrintedOnIt)
{
    const QString layout =
        test::putFile("C:\\Printed.QTD",
                      "Trevik Formation Tray Definition File.\r\nVersion\t1\r\n\r\nColumns\t2\r\nRows\t2\r\n"
                      "Combined\t1\r\n\r\nLayout\r\n1,2,\r\n3,4,\r\n\r\nScramble\r\n1,3,\r\n2,4,\r\n");
    CellLoading loading = begin({.TrayLayout = ImportedTrayLayout, .TrayLayoutFN = layout});
    scan(loading, {"T1.TRAY", "A", "A"});
    person.willAnswer(Button::Yes);
    ASSERT_TRUE(loading.SaveTray());
    EXPECT_EQ(person.seen(), QStringList("A stands in places 1 and 3. Store it so?"));
    EXPECT_TRUE(test::contentOf(QString(trays) + "T1.TRAY").endsWith("\r\n1\t0\t0\tA\r\n2\t1\t0\tA\r\n"));
}

// With two channels each the cells sit on 1, 3, 5 and 7.
TEST_F(TrayUnderTheScanner, GivesEachCellOfCombinedChannelsOneBarcode)
{
    const QByteArray single = "Trevik Formation Tray Definition File.\r\nVersion\t1\r\n\r\nColumns\t4\r\n"
                              "Rows\t2\r\nCombined\t1\r\n\r\nLayout\r\n1,2,3,4,\r\n5,6,7,8,\r\n";
    const SystemSettings settings{.TrayLayout = ImportedTrayLayout,
                                  .TrayLayoutFN = test::putFile("C:\\Pairs.QTD", single)};
    CellLoading older = begin(settings);
    scan(older, {"OLD.TRAY", "A", "B"});
    ASSERT_TRUE(older.SaveTray());

    test::putFile(settings.TrayLayoutFN, QByteArray(single).replace("Combined\t1", "Combined\t2"));
    CellLoading loading = begin(settings);
    scan(loading, {"T1.TRAY", "A", "B"});
    ASSERT_TRUE(loading.SaveTray());
    person.willAnswer(Button::No); // it goes on where its loading stopped
    scan(loading, {"T1.TRAY", "C", "D"});
    ASSERT_TRUE(loading.SaveTray());
    const auto scanned =
        test::must(formation::loadScannedTray({.BarcodeType = 1, .BarcodePath = "C:\\Share"}, {},
                                              {.TrayPosNo = 1, .StartChannel = 1, .Channels = 8}, "T1.TRAY"));
    EXPECT_EQ(scanned.cellBarcodes, QStringList({"A", "", "B", "", "C", "", "D", ""}));

    person.willAnswer(Button::No);
    EXPECT_EQ(loading.ProcessScan("OLD.TRAY"), 0);
    // Cleared data would give its cells their first step again.
    EXPECT_TRUE(person.seen().last().contains("If their formation has not begun"));
}

TEST_F(TrayUnderTheScanner, KeepsBarcodesOfEveryScript)
{
    CellLoading loading = begin();
    scan(loading, {"T1.TRAY", "电芯-0001", "Ogniwo-ż3"});
    EXPECT_EQ(barcodesOf(loading).mid(0, 2), QStringList({"电芯-0001", "Ogniwo-ż3"}));
}
