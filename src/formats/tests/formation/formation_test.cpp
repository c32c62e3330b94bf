#include "formats/formation/formationfile.h"
#include "formats/formation/gradeprofile.h"
#include "formats/formation/systemlayout.h"
#include "formats/formation/traylayout.h"
#include "formats/formation/trayload.h"
#include "formats/formation/trayxml.h"
#include "platform/files/files.h"
#include "testing/support.h"

namespace formats {
namespace {

const QString systemFolder = "C:\\Lab\\System\\F1";

template<typename T>
T at(QByteArrayView content, qsizetype offset)
{
    return platform::valueAt<T>(content, offset);
}

QByteArray trayLayoutFile(const QByteArray &combined, const QByteArray &rows)
{
    return "Trevik Formation Tray Definition File.\r\nVersion\t1\r\n\r\nColumns\t4\r\nRows\t2\r\n" + combined
           + "\r\nLayout\r\n" + rows;
}

void putTrayLayout(const char *name, int combined = 1)
{
    test::putFile(
        trayLayoutPath(systemFolder, name),
        trayLayoutFile("Combined\t" + QByteArray::number(combined) + "\r\n", "1,2,3,4,\r\n5,6,7,8,\r\n"));
}

TEST(GradeProfile, HasItsLimitsBehindItsDescription)
{
    test::must(platform::makeFolders("C:\\Lab"));
    const QString path = "C:\\Lab\\Cells.QGF";
    test::must(saveGradeProfile(path, {.description = "5 \u20ac.", .limits = {2.0, 1.0}}));
    const QByteArray content = test::contentOf(path);
    ASSERT_EQ(content.size(), 24 + 4 + 16);
    EXPECT_EQ(content.first(8), QByteArray::fromHex("0000010001000000"));
    EXPECT_EQ(at<qint32>(content, 8), 24);
    EXPECT_EQ(at<qint32>(content, 12), 4);
    EXPECT_EQ(at<qint32>(content, 16), 28);
    EXPECT_EQ(at<qint32>(content, 20), 2);
    EXPECT_EQ(at<double>(content, 28), 2.0);
    EXPECT_EQ(test::must(ReadGradeComment(path)), "5 \u20ac.");

    test::must(saveGradeProfile(path, {.description = "New", .limits = {3.0}}));
    test::must(saveGradeProfile(path, {.description = "Newest", .limits = {4.0}}));
    EXPECT_EQ(test::must(readGradeProfile(path + ".BAK")).description, "New");
    EXPECT_THAT(test::must(readGradeProfile(path)).limits, testing::ElementsAre(4.0));
}

TEST(GradeProfile, OfDamagedFilesIsRefused)
{
    QByteArray cut = encodeGradeProfile({.description = "Cells", .limits = {2.0, 1.0}});
    cut.chop(1);
    QByteArray vast = cut;
    vast[23] = 0x7f; // of the number of limits
    for (const QByteArray &content :
         {QByteArray(), QByteArray("text, which is longer than a header"), cut, vast}) {
        test::putFile("C:\\Lab\\Bad.QGF", content);
        EXPECT_FALSE(readGradeProfile("C:\\Lab\\Bad.QGF")) << content.toStdString();
    }
}

TEST(TrayLayout, ReadsWhatTheEditorsWrite)
{
    const TrayLayout layout = test::must(decodeTrayLayout(trayLayoutFile(
        "Combined\t2\r\n", "1,2,0,3,\r\n4,5,6,7,\r\n\r\nScramble\r\n7,6,0,5,\r\n4,3,2,1,\r\n")));
    EXPECT_EQ(layout.combined, 2);
    EXPECT_EQ(layout.cellAt(4, 1), 3);
    EXPECT_EQ(layout.cellAt(3, 1), 0);
    EXPECT_EQ(layout.scrambleAt(1, 2), 4);
    EXPECT_EQ(layout.cellAt(5, 1), 0);
    EXPECT_EQ(layout.cellCount(), 7);
    EXPECT_EQ(layoutText(layout), "1,2,0,3,4,5,6,7,SCRAMBLE7,6,0,5,4,3,2,1,");
    const TrayLayout again = test::must(layoutOfText(layoutText(layout), 4, 2));
    EXPECT_EQ(again.cells, layout.cells);
    EXPECT_EQ(again.scramble, layout.scramble);
    EXPECT_EQ(test::must(decodeTrayLayout(encodeTrayLayout(layout))).scramble, layout.scramble);
}

TEST(TrayLayout, IsReadAsFarAsADamagedFileAllows)
{
    const TrayLayout withoutCombined =
        test::must(decodeTrayLayout(trayLayoutFile("", "1,2,3,4,\r\n5,6\r\n")));
    EXPECT_FALSE(withoutCombined.combined);
    EXPECT_THAT(withoutCombined.cells, testing::ElementsAre(1, 2, 3, 4, 5, 0, 0, 0));
    for (const char *rows : {"1,2,x,4,\r\n", "1,-2,\r\n"})
        EXPECT_FALSE(decodeTrayLayout(trayLayoutFile("", rows))) << rows;
    EXPECT_FALSE(
        decodeTrayLayout("Trevik Formation Tray Definition File.\r\nVersion\t1\r\n\r\nColumns\t70000\r\n"));
    EXPECT_EQ(GetLayoutChannels(systemFolder, "Missing"), 0);
}

TEST(TrayLayout, NumbersItsCellsWithoutGapAndDouble)
{
    EXPECT_TRUE(isNumberedThrough({3, 0, 1, 2}));
    EXPECT_FALSE(isNumberedThrough({2, 2, 2}));
    EXPECT_FALSE(isNumberedThrough({1, 2, 4}));
}

TSystemLayout layoutOf(std::initializer_list<TTrayPos> places)
{
    TSystemLayout layout{.TrayColumns = 4, .TrayRows = 1};
    int column = 0;
    for (const TTrayPos &place : places)
        layout.at(++column, 1) = place;
    return layout;
}

TEST(SystemLayout, KeepsItsLocationsAndTakesTheirCellsFromTheTrayLayouts)
{
    putTrayLayout("Pairs", 2);
    TSystemLayout layout{.TrayColumns = 2,
                         .TrayRows = 3,
                         .TraySwitch = TraySwitchType::Delayed32To256,
                         .DigOutOption = 0x0200};
    layout.at(2, 3) = {.TrayPosNo = 1, .StartChannel = 1, .Channels = 8, .TrayLayoutName = "Pairs"};
    const QByteArray content = encodeSystemLayout(layout);
    EXPECT_EQ(
        content,
        "Formation system layout.\r\nVersion\t1\r\n\r\nTrayColumns\t2\r\nTrayRows\t3\r\nTraySwitch\t3\r\n"
        "DigOutOption\t512\r\n\r\nTrayPos\t1\r\n\tColumn\t2\r\n\tRow\t3\r\n\tStartChannel\t1\r\n"
        "\tChannels\t8\r\n\tTrayLayoutName\tPairs\r\n");
    const QString path = systemLayoutFolder(systemFolder) + "\\Default.QFD";
    test::putFile(path, content);
    const SystemLayoutRead read = test::must(readSystemLayout(systemFolder, path));
    EXPECT_TRUE(read.complete);
    EXPECT_EQ(read.layout.SystemLayoutName, "Default.QFD");
    EXPECT_EQ(read.layout.DigOutOption, 0x0200);
    EXPECT_EQ(read.layout.at(2, 3).Combined, 1);
    EXPECT_EQ(read.layout.at(2, 3).Channels, 8);

    test::putFile(path, content.left(content.indexOf("\tChannels")));
    EXPECT_FALSE(test::must(readSystemLayout(systemFolder, path)).complete);
    test::putFile(path, QByteArray(content).replace("Row\t3", "Row\t17"));
    EXPECT_FALSE(readSystemLayout(systemFolder, path));
}

TEST(SystemLayout, IsCheckedForItsNumbersAndChannels)
{
    putTrayLayout("Eight");
    const auto place = [](quint16 number, quint16 start, quint16 channels, const char *layout = "Eight") {
        return TTrayPos{number, start, channels, 0, layout};
    };
    const auto check = [](std::initializer_list<TTrayPos> places,
                          LayoutCheck when = LayoutCheck::BeforeSaving) {
        return int(CheckSystemLayout(layoutOf(places), systemFolder, when));
    };
    EXPECT_EQ(check({place(2, 1, 8), place(1, 9, 8)}), 0);
    EXPECT_EQ(check({place(1, 1, 8, "Missing")}), IllegalTrayLayout);
    EXPECT_EQ(check({place(1, 1, 8), place(3, 9, 8)}), TrayNumbersWithGaps);
    EXPECT_EQ(check({place(1, 1, 8), place(2, 17, 8)}), UnassignedChannels);
    EXPECT_EQ(check({place(1, 1, 16), place(2, 9, 16)}), ChannelsAssignedTwice);
    const auto doubles = {place(2, 1, 8), place(2, 9, 8), place(2, 17, 8)};
    EXPECT_EQ(check(doubles), TrayNumbersWithGaps);
    EXPECT_EQ(check(doubles, LayoutCheck::Stored), 0);
}

FormationFile sampleTray()
{
    FormationFile file{.CellType = "18650", .SystemID = "F1", .Comment = "\u00b5", .ProcName = "Form.000"};
    file.header.TrayNo = 7;
    file.header.TrayColumns = 2;
    file.header.TrayRows = 1;
    file.header.CellInfoLevel = 3;
    file.procedure.resize(4);
    file.TrayDefName = "Pair";
    file.trayLayout = "1,2,";
    file.cellStatus = {{1, 0, 0}, {3, 1, 4}};
    return file;
}

TEST(FormationFile, HasItsSectionsWhereItsHeaderSays)
{
    FormationFile tray = sampleTray();
    const QByteArray content = encodeFormationFile(tray);
    EXPECT_EQ(at<qint16>(content, 0), 1);
    EXPECT_EQ(content.sliced(at<qint32>(content, 6), at<quint16>(content, 10)), "18650");
    EXPECT_EQ(content.sliced(at<qint32>(content, 70), at<quint16>(content, 74)), "\xb5");
    EXPECT_EQ(at<quint16>(content, 92), 4 * 816);
    EXPECT_EQ(content.sliced(at<qint32>(content, 128), 4), "1,2,");
    EXPECT_EQ(content.sliced(at<qint32>(content, 134)), QByteArray("\1\0\0\3\1\4", 6));
    for (const int absent : {94, 100, 108, 146, 152, 162, 168})
        EXPECT_EQ(content.sliced(absent, 6), QByteArray(6, '\0')) << absent;
    EXPECT_EQ(at<qint32>(content, 158), -1);

    tray.cellData.resize(2);
    tray.cellData[1].L1.Grade = -5;
    const QByteArray processed = encodeFormationFile(tray);
    EXPECT_EQ(processed.size(), content.size() + 2 * 106);
    EXPECT_EQ(at<qint32>(processed, at<qint32>(processed, 138) + 106 + 4), -5);
    EXPECT_EQ(int(test::must(decodeFormationFile(processed)).cellData.at(1).L1.Grade), -5);
}

TEST(FormationFile, HoldsMoreThanItsLengthsCanSay)
{
    FormationFile tray = sampleTray();
    tray.procedure.resize(129);
    tray.procedure.back().SType[0] = 'E';
    tray.TrayBarcode = "T17.TRAY";
    tray.trayLoadFile = QByteArray(70'000, 'b');
    tray.Comment = QString(65535, u'c');
    tray.MfgCode = "批次甲\tOperator: 王伟";
    const QByteArray content = encodeFormationFile(tray);
    EXPECT_EQ(at<quint16>(content, 92), 65280);
    const FormationFile read = test::must(decodeFormationFile(content));
    ASSERT_EQ(read.procedure.size(), 129);
    EXPECT_EQ(read.stepCount(), 127);
    EXPECT_EQ(read.procedure.back().SType[0], 'E');
    EXPECT_EQ(read.trayLoadFile, tray.trayLoadFile);
    EXPECT_EQ(read.Comment, tray.Comment);
    EXPECT_EQ(read.MfgCode, tray.MfgCode);
}

TEST(FormationFile, OutsideItsBoundsIsRefused)
{
    const QByteArray whole = encodeFormationFile(sampleTray());
    EXPECT_FALSE(decodeFormationFile(whole.chopped(1)));
    EXPECT_FALSE(decodeFormationFile(whole.left(100)));
    for (const int pointer : {6, 88, 128, 134, 138}) {
        QByteArray damaged = whole;
        damaged.replace(pointer, 4, "\xf0\xff\xff\xff");
        EXPECT_FALSE(decodeFormationFile(damaged)) << pointer;
    }
}

TEST(FormationFile, TakesNewCellStatesInPlace)
{
    const QString path = "C:\\Lab\\" + formationFileName("CELLS1", 7);
    EXPECT_EQ(path, "C:\\Lab\\CELLS1.Tray.007");
    const QByteArray before = encodeFormationFile(sampleTray());
    test::putFile(path, before);
    test::must(writeCellStatus(path, std::array<TFormCellStatus, 2>{{{0, 0, 1}, {0, 0, 2}}}));
    EXPECT_EQ(test::contentOf(path), before.chopped(6) + QByteArray("\0\0\1\0\0\2", 6));
    EXPECT_FALSE(writeCellStatus(path, std::array<TFormCellStatus, 3>{}));
}

TEST(TrayXml, CarriesTheTrayAndItsCells)
{
    test::must(platform::makeFolders("C:\\Lab"));
    FormationFile tray = sampleTray();
    tray.Comment = "a<b\x02 \u20ac";
    tray.header.CellWeight = 1.1f;
    FormCellData cell;
    cell.L1.Grade = -12;
    cell.L2.GradeCapacity = 2.5f;
    TXMLTrayFile xml("C:\\Lab\\CELLS1.Tray.007");
    xml.WriteHeader(tray, 45000.5);
    xml.WriteData(2, 1, cell);
    test::must(xml.WriteAndDeactive());
    const QByteArray content = test::contentOf("C:\\Lab\\CELLS1.Tray.007.XML");
    EXPECT_TRUE(content.startsWith("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
                                   "<?trevik-application progid=\"Trevik Formation Tray File\"?>\r\n"
                                   "<TrevikFormFile>\r\n  <header>\r\n"));
    for (const char *line :
         {"    <FileTime>2023-03-15  12:00:00.000</FileTime>",
          "    <StartDateTime>1899-12-30  00:00:00.000</StartDateTime>",
          "    <Comment>a&lt;b \xe2\x82\xac</Comment>", "    <CellWeight>1.10000002384186</CellWeight>",
          "    <Cell>", "      <TrayCol>2</TrayCol>", "      <GradeCapacity>2.5</GradeCapacity>",
          "      <Problem>Error -12</Problem>", "      <FadeRate>0</FadeRate>"})
        EXPECT_TRUE(content.contains("\r\n" + QByteArray(line) + "\r\n")) << line;
    EXPECT_TRUE(content.endsWith("  </CellData>\r\n</TrevikFormFile>\r\n"));
    EXPECT_EQ(problemOfGrade(3), "");
    EXPECT_EQ(problemOfGrade(-200), "Tray OP");
}

TEST(TrayXml, TellsTheNextProcedureOfARegime)
{
    test::must(platform::makeFolders("C:\\Lab"));
    const std::pair<int, const char *> cases[] = {
        {0, "A.000\tB.000\tC.000\t"}, {1, "B.000"}, {2, "C.000"}, {3, ""}};
    for (const auto &[step, next] : cases) {
        FormationFile tray = sampleTray();
        tray.RegimeName = "R.QRF";
        tray.regimeProcedures = "A.000\tB.000\tC.000\t";
        tray.header.RegimeStep = step;
        TXMLTrayFile xml("C:\\Lab\\R");
        xml.WriteHeader(tray, 45000);
        test::must(xml.WriteAndDeactive());
        const TrayRegime regime = test::must(ReadXMLRegimeInfo("C:\\Lab\\R.XML"));
        EXPECT_EQ(regime.RegimeName, "R.QRF");
        EXPECT_EQ(regime.RegimeStep, step);
        EXPECT_EQ(regime.nextProcedure, next) << step;
    }
    test::putFile("C:\\Lab\\R.XML", "<TrevikFormFile><TrayData><RegimeStep>x</RegimeStep>");
    EXPECT_FALSE(ReadXMLRegimeInfo("C:\\Lab\\R.XML"));
    EXPECT_FALSE(ReadXMLRegimeInfo("C:\\Lab\\Missing.XML"));
}

TEST(TrayLoadFile, TellsTheCellsAndTheRegimeOfATray)
{
    const TrayLoadFile tray =
        decodeTrayLoadFile("Tray name\tT17\r\nTray type\t1\r\nTray load DateTime\t2024-05-06 "
                           "07:08:09.010\r\nRegime file name\tR.QRF\r\n"
                           "RegimeProc\tA.000\r\nRegimeProc\tB."
                           "000\r\n\r\nOptions\r\nCell\tCol\tRow\tBarcode\r\n1\t0\t0\tCELL1\r\n"
                           "x\t1\t0\tCELL2\textra\r\n3\t2\r\n");
    EXPECT_EQ(tray.trayName, "T17");
    EXPECT_EQ(tray.loadDateTime, "2024-05-06 07:08:09.010");
    EXPECT_EQ(tray.regimeName, "R.QRF");
    EXPECT_THAT(tray.regimeProcedures, testing::ElementsAre("A.000", "B.000"));
    ASSERT_EQ(tray.cells.size(), 3);
    EXPECT_EQ(tray.cells[0].cell, 1);
    EXPECT_EQ(tray.cells[0].barcode, "CELL1");
    EXPECT_EQ(tray.cells[1].cell, -1);
    EXPECT_EQ(tray.cells[1].barcode, "CELL2");
    EXPECT_EQ(tray.cells[2].row, -1);

    test::putFile("C:\\Bar\\Trays\\T17.1.TRAY_BC",
                  encodeTrayStartFile({"A.Tray.007.XML", "F1", tray.loadDateTime}));
    EXPECT_EQ(
        test::contentOf("C:\\Bar\\Trays\\T17.1.TRAY_BC"),
        "FileName:\tA.Tray.007.XML\r\nSystemID:\tF1\r\nTray load DateTime:\t2024-05-06 07:08:09.010\r\n");
    EXPECT_EQ(test::must(readTrayStartFile("C:\\Bar\\Trays\\T17.1.TRAY_BC")).loadDateTime, tray.loadDateTime);
}

} // namespace
} // namespace formats
