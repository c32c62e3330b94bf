#include "formation/core/files/startnotes.h"
#include "formation/core/files/trayfiles.h"
#include "formation/core/results/trayresults.h"
#include "formation/core/start/scannedtray.h"
#include "formats/formation/formationfile.h"
#include "formats/formation/traylayout.h"
#include "formats/formation/trayload.h"
#include "formats/formation/trayxml.h"
#include "formats/rootconfig.h"
#include "labels/trayloader/core/cellloading.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "testing/windows/scan.h"
#include "testing/windows/windows.h"
#include "utilities/statustray/windows/statustrayform.h"
#include "widgets/program.h"
#include "widgets/views/tilegrid.h"

#include <QDateTime>
#include <QFile>
#include <QTableView>

#include <sys/stat.h>

using namespace statustray;

namespace {

constexpr char archive[] = "C:\\Trevik\\System\\Lab1\\Archive\\FormFiles\\";

// Cells with these grades, row by row.
void putTray(const QString &path, const std::vector<int> &grades, const QString &barcode = {}, int day = 6)
{
    formats::FormationFile tray{.SystemID = "F1", .MfgCode = "LOT7 Operator: Ann", .ProcName = "First.000"};
    tray.CellType = "NMC 21700";
    tray.TrayBarcode = barcode;
    tray.header.TrayNo = 7;
    constexpr quint16 columns = 4;
    tray.header.TrayRows = quint16((grades.size() + columns - 1) / columns);
    tray.header.TrayColumns = columns;
    tray.header.Cells = quint16(grades.size());
    tray.header.EndDateTime = platform::encodeDateTime(QDate(2024, 5, day), QTime(7, 8, 9));
    test::must(platform::makeFolders(platform::folderOf(path)));
    formats::TXMLTrayFile xml(path.chopped(4));
    xml.WriteHeader(tray, 45000);
    for (quint16 cell = 1; const int grade : grades) {
        formats::FormCellData data{.L1 = {.CellNo = cell, .ChannelNo = cell, .Grade = grade}};
        if (grade == 6)
            data.L6 = {.EndStepNum = 7, .EndStepCode = 3, .EndCount = 2};
        xml.WriteData((cell - 1) % columns + 1, (cell - 1) / columns + 1, data);
        ++cell;
    }
    test::must(xml.WriteAndDeactive());
}

class TrayViewer : public testing::Test
{
protected:
    TrayViewer()
    {
        widgets::applyLook();
        test::must(formats::writeRootConfig({"C:\\Trevik", "Lab1"}));
        test::must(platform::makeFolders(archive));
        test::must(platform::makeFolders("C:\\Share\\Trays"));
        test::must(platform::makeFolders("C:\\Results"));
    }

    void begin()
    {
        window = std::make_unique<TStatusTrayForm>();
        window->show();
    }
    bool shows(const QString &tray)
    {
        return test::eventually(
            [&] { return window->windowTitle() == "Trevik View Formation Tray " + tray; });
    }
    QString info(int row, int column) const
    {
        const auto *model = test::child<QTableView>(*window, "InfoGrid").model();
        return model->index(row, column).data().toString();
    }
    const widgets::Tile &tile(int place) const
    {
        return test::child<widgets::TileGrid>(*window, "Grid").tile(place);
    }

    test::Operator person;
    std::unique_ptr<TStatusTrayForm> window;
};

} // namespace

TEST_F(TrayViewer, ShowsTheLastResultOfAScannedTray)
{
    putTray(QString(archive) + "T1.Tray.006.XML", {1});
    putTray(QString(archive) + "T1.Tray.007.XML", {1, 2, 3, 4, 5, 6, 0, -1, -4, -5, -127});
    putTray(QString(archive) + "T10.Tray.009.XML", {1, 1});
    begin();
    test::lookAt(*window, "waiting");
    test::scan(*window, "T1.TRAY  ");
    ASSERT_TRUE(shows("T1"));
    test::lookAt(*window, "StatusTray");
    EXPECT_EQ(info(0, 1), "F1");
    EXPECT_EQ(info(1, 1), "7");
    EXPECT_EQ(info(1, 3), "Ann");
    EXPECT_EQ(info(2, 1), "05.06.2024 / 07:08");
    EXPECT_EQ(info(2, 3), "LOT7 ");
    EXPECT_EQ(info(4, 3), "Local XML");
    EXPECT_EQ(tile(5).lines[1].text, "End Fail");
    EXPECT_EQ(tile(5).lines[2].text, "7/2/3");
    EXPECT_EQ(tile(5).ground, QColor(Qt::red));
    EXPECT_EQ(tile(8).lines[1].text, "Timeout");
    EXPECT_EQ(tile(10).lines[1].text, "Tray OP");
    EXPECT_EQ(person.seen(), QStringList());
}

TEST_F(TrayViewer, ShowsNoOtherTrayThanTheScannedOne)
{
    putTray(QString(archive) + "T1.Tray.007.XML", {1, 2});
    test::putFile(QString(archive) + "T2.Tray.007.XML", "<TrevikFormFile>");
    begin();
    test::scan(*window, "T1.TRAY  ");
    ASSERT_TRUE(shows("T1"));
    int told = 0;
    for (const auto &[scanned, message] : {std::pair{"T2.TRAY  ", "Could not load T2.Tray.007.XML"},
                                           {"*.TRAY   ", "Could not find *.TRAY"},
                                           {"..\\T1.TRAY", "Could not find ..\\T1.TRAY"},
                                           {"T3.TRAY  ", "Could not find T3.TRAY"}}) {
        test::scan(*window, scanned);
        ++told;
        ASSERT_TRUE(test::eventually([&] { return person.seen().size() == told; })) << scanned;
        EXPECT_TRUE(person.seen().last().startsWith(message)) << person.seen().last().toStdString();
        EXPECT_EQ(window->windowTitle(), "Trevik View Formation Tray");
        EXPECT_TRUE(test::child(*window, "Hint").isVisible());
    }
}

TEST_F(TrayViewer, TakesALabelThatIsTypedByHand)
{
    constexpr int humanMs = 115;
    putTray(QString(archive) + "T1.Tray.007.XML", {1, 2});
    putTray(QString(archive) + "T2.Tray.007.XML", {1, 2});
    begin();
    test::scan(*window, "T1.TRAY\r");
    ASSERT_TRUE(shows("T1"));
    test::scan(*window, "T2.TRAY\r", humanMs);
    ASSERT_TRUE(shows("T2"));
    constexpr int pauseMs = 2000;
    test::scanSeveral(*window, {"T1.", "TRAY\r"}, humanMs, pauseMs);
    EXPECT_TRUE(shows("T1"));
    test::scan(*window, "T2.TRY\r", humanMs);
    EXPECT_TRUE(test::eventually([&] { return person.seen() == QStringList("Could not find T2.TRY"); }));
    EXPECT_EQ(window->windowTitle(), "Trevik View Formation Tray"); // the grades of T1 would pass for its own
}

TEST_F(TrayViewer, FindsTheLastResultOfTheScannedTray)
{
    const auto found = [](const QString &barcode) {
        return platform::fileNameOf(test::must(findScannedTray({.LocalFormFilePath = archive}, barcode)));
    };
    putTray(QString(archive) + "T17.Tray.001.XML", {1}, "T17", 7);
    putTray(QString(archive) + "T17-2.Tray.001.XML", {1}, "t17.tray", 8);
    putTray(QString(archive) + "T17-1.Tray.001.XML", {1}, {}, 7); // not scanned at its start
    putTray(QString(archive) + "T17-5-4638.Tray.001.XML", {1}, "T17-5.TRAY", 9);
    EXPECT_EQ(found("T17.TRAY"), "T17-2.Tray.001.XML");
    EXPECT_EQ(found("T17-5.TRAY"), "T17-5-4638.Tray.001.XML");
    test::putFile(QString(archive) + "T18-5.Tray.001",
                  formats::encodeFormationFile({.TrayBarcode = "T18-5.TRAY"}));
    EXPECT_FALSE(findScannedTray({.LocalFormFilePath = archive}, "T18.TRAY"));
}

// One run's file was only named like the tray, by hand.
TEST_F(TrayViewer, FindsTheLastResultWhateverItsName)
{
    const TrayFolders folders{.LocalFormFilePath = archive,
                              .GlobalFormFilePath = "C:\\Results\\",
                              .GlobalBarcodePath = "C:\\Share\\Trays\\"};
    const auto found = [&] { return platform::fileNameOf(test::must(findScannedTray(folders, "T17.TRAY"))); };
    putTray(QString(archive) + "T17.TRY.Tray.001.XML", {1}, "T17.TRAY", 7);
    test::putFile("C:\\Share\\Trays\\T17.0.TRAY_BC", "FileName:\t4638.Tray.002.XML\r\n");
    EXPECT_EQ(found(), "T17.TRY.Tray.001.XML");
    putTray("C:\\Results\\4638.Tray.002.XML", {1}, "T17.TRAY", 8);
    EXPECT_EQ(found(), "4638.Tray.002.XML");
}

TEST_F(TrayViewer, ShowsTheResultOnThisPcWhileTheServerHangs)
{
    putTray(QString(archive) + "T17.Tray.001.XML", {1});
    test::must(platform::makeFolders("C:\\Share"));
    const QByteArray silent = platform::nativePath("C:\\Share\\T17.0.TRAY_BC").toUtf8();
    ASSERT_EQ(mkfifo(silent, 0600), 0); // nobody writes to it, so whoever reads it waits
    const TrayFolders folders{.LocalFormFilePath = archive, .GlobalBarcodePath = "C:\\Share\\"};
    EXPECT_EQ(platform::fileNameOf(test::must(findScannedTray(folders, "T17.TRAY"))), "T17.Tray.001.XML");
    QFile writer(silent);
    EXPECT_TRUE(writer.open(QFile::WriteOnly)); // the reader ends
}

TEST_F(TrayViewer, FindsResultsByTheirBarcodeFiles)
{
    putTray("C:\\Results\\A.Tray.007.XML", {1}, "ABC123.TRAY");
    const auto putBarcode = [](const QString &name, const QByteArray &result) {
        return test::putFile("C:\\Share\\Trays\\" + name, "SystemID:\tF1\r\nFILENAME:\t" + result + "\r\n");
    };
    const TrayFolders folders{.GlobalFormFilePath = "C:\\Results\\",
                              .GlobalBarcodePath = "C:\\Share\\Trays\\"};
    const auto found = [&] { return findScannedTray(folders, "ABC123.TRAY"); };
    putBarcode("ABC123.5.0.TRAY_BC", "Other.XML"); // tray "ABC123.5"
    EXPECT_EQ(found().error(), "Could not find ABC123.TRAY");
    putBarcode("ABC123..TRAY_BC", "A.Tray.007.XML");
    EXPECT_EQ(found().value_or(""), "C:\\Results\\A.Tray.007.XML");
    putBarcode("ABC123.3.TRAY_BC", "Three.XML");
    putBarcode("ABC123.12.TRAY_BC", "Twelve.XML");
    EXPECT_EQ(found().error(), "Twelve.XML does not exist.");
    const QString file = putBarcode("ABC123.TRAY_BC", "A.Tray.007.XML");
    EXPECT_EQ(found().value_or(""), "C:\\Results\\A.Tray.007.XML");
    putBarcode("ABC.TRAY_BC", "A.Tray.007.XML"); // of a tester that gave its tray the same name
    EXPECT_EQ(findScannedTray(folders, "ABC.TRAY").error(), "A.Tray.007.XML is the result of another tray.");

    begin();
    test::FileAnswers files({file, "C:\\Results\\A.Tray.007.XML", file, file});
    test::click(*window, "OpenTRAYBCfile1");
    EXPECT_EQ(person.seen(), QStringList("No form file path defined"));
    test::click(*window, "Setdefaultfolder1");
    test::click(*window, "SetdefaultTRAYBCfolder1");
    test::click(*window, "OpenTRAYBCfile1");
    EXPECT_TRUE(shows("A"));
    EXPECT_EQ(readFolders().GlobalFormFilePath, folders.GlobalFormFilePath);
    EXPECT_EQ(readFolders().GlobalBarcodePath, folders.GlobalBarcodePath);
}

TEST_F(TrayViewer, FindsTheCellsWhereTheyWereScannedIn)
{
    using namespace trayloader;
    const SystemSettings settings{.ServerPath = "C:\\Share\\", .TrayLayout = RoundCells128};
    CellLoading loading(settings, test::must(trayPlaces(settings)));
    loading.ProcessScan("T17.TRAY");
    for (int cell = 1; cell <= 128; ++cell)
        loading.ProcessScan(QString("CELL-%1").arg(cell));
    ASSERT_TRUE(loading.SaveTray());

    // The shell takes the barcodes, runs the tray and writes its results.
    const formation::TShellSettings shell{
        .SystemPath = "C:\\System", .BarcodeType = 3, .BarcodePath = "C:\\Share"};
    const auto scanned = test::must(formation::loadScannedTray(
        shell, {}, {.TrayPosNo = 7, .StartChannel = 1, .Channels = 128}, "T17.TRAY"));
    const TrayPlaces &loaded = loading.places();
    formats::TrayLayout layout{.columns = quint16(loaded.columns), .rows = quint16(loaded.rows)};
    for (const CellData &cell : loaded.cells)
        layout.cells.push_back(quint16(std::max(cell.CellNum, 0)));
    formats::FormationFile tray{.TrayBarcode = "T17", .trayLayout = formats::layoutText(layout)};
    tray.header.TrayColumns = layout.columns;
    tray.header.TrayRows = layout.rows;
    tray.header.Cells = 128;
    tray.header.TrayNo = 7;
    tray.cellStatus.resize(128);
    formats::TXMLTrayFile xml("C:\\Results\\RUN1.Tray.007");
    xml.WriteHeader(tray, 45000);
    const auto places = test::must(formation::cellPlacesOf(tray));
    for (quint16 cell = 0; cell < 128; ++cell) {
        formats::FormCellData data{.L1 = {.CellNo = places[cell].CellNo, .ChannelNo = cell, .Grade = 1}};
        platform::setField(data.L5.Barcode, scanned.cellBarcodes[cell]);
        xml.WriteData(places[cell].column, places[cell].row, data);
    }
    test::must(xml.WriteAndDeactive());
    EXPECT_EQ(formation::storeNewTray(shell, tray, "RUN1", {}).result, formation::StartResult::Started);
    formation::StartNotes notes(shell, [](const QString &) {});
    notes.send();
    ASSERT_TRUE(test::eventually([] { return platform::fileExists("C:\\Share\\Trays\\T17.TRAY_BC"); }));

    test::must(
        storeFolders({.GlobalFormFilePath = "C:\\Results\\", .GlobalBarcodePath = "C:\\Share\\Trays\\"}));
    begin();
    test::scan(*window, "T17.TRAY ");
    ASSERT_TRUE(shows("RUN1"));
    const TrayResult result = test::must(LoadTrayFile("C:\\Results\\RUN1.Tray.007.XML"));
    const auto file = test::must(formats::readTrayLoadFile("C:\\Share\\Trays\\T17.TRAY"));
    ASSERT_EQ(file.cells.size(), 128U);
    for (const auto &[cell, column, row, barcode] : file.cells) {
        EXPECT_EQ(tile(row * loaded.columns + column).lines[0].text, QString::number(cell));
        EXPECT_EQ(platform::trimmedText(result.cells[size_t(cell)].FormCellData.L5.Barcode), barcode);
    }
}
