#include "formation/core/files/startnotes.h"
#include "formation/core/files/trayfiles.h"
#include "formation/core/start/scannedtray.h"
#include "formation/core/start/startcheck.h"
#include "formation/core/tests/laboratory.h"
#include "formats/formation/trayload.h"
#include "platform/texts/text.h"

#include <fcntl.h>
#include <sys/stat.h>

// While it is away, whoever asks the server of the push folder waits.
static std::atomic<bool> isPushServerAway = false;
extern "C" int stat(const char *path, struct stat *status) noexcept
{
    if (std::strstr(path, "/Push"))
        isPushServerAway.wait(true);
    return fstatat(AT_FDCWD, path, status, 0);
}

namespace formation {
namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class Start : public testing::Test
{
protected:
    FormationLaboratory lab;
    TShellSettings &settings = lab.settings;
};

TEST_F(Start, ChecksWhatTheOperatorGave)
{
    const StartInfo line{.cellType = "AB", .operatorName = "00123", .manufacturingCode = "M1"};
    const auto refusal = [&](int type, const QString &name, const StartInfo &info) {
        settings.BarcodeType = type;
        const auto refused = checkStart(settings, {.procedure = "Form.000", .fileName = name, .info = info});
        return refused ? refused->text : QString();
    };
    const auto by = [&](const QString &operatorName) {
        StartInfo info = line;
        info.operatorName = operatorName;
        return info;
    };
    const QString badName = "Incorrect data file name format.";
    EXPECT_EQ(refusal(1, QString(25, u'x'), {}), "");
    for (const QString &name : {QString(26, u'x'), QString(), QString("..\\x"), QString("x*")})
        EXPECT_EQ(refusal(1, name, {}), badName);
    // The tester would store the data under another name.
    for (const QString &name : {QString("x "), QString("RANDOM")})
        EXPECT_NE(refusal(1, name, {}), "") << name.toStdString();
    EXPECT_EQ(refusal(2, "x", line), "");
    EXPECT_EQ(refusal(2, "x", {.cellType = "A"}), "You must enter a Cell Type.");
    EXPECT_EQ(refusal(2, "x", by(" ")), "You must enter an Operator Name.");
    EXPECT_EQ(refusal(2, "x", by("12a")), "The Operator Name must be a number.");
    for (const char *number : {"123456", "-1"})
        EXPECT_THAT(refusal(2, "x", by(number)).toStdString(), HasSubstr("1 to 5 digits"));
    EXPECT_THAT(refusal(3, "x", line).toStdString(), HasSubstr("valid barcode server folder"));
    EXPECT_EQ(checkStart(settings, {.procedure = "..\\Form.000", .fileName = "x"})->text,
              "Invalid test procedure.");
    test::putFile(settings.procedureFolder() + "\\ Form.000", "");
    EXPECT_THAT(checkStart(settings, {.procedure = " Form.000", .fileName = "x"})->text.toStdString(),
                HasSubstr("begins or ends with a blank"));

    settings.BarcodeType = 1;
    settings.XMLPushPath = "C:\\Push";
    test::putFile("C:\\Push\\x.Tray.001.XML", "of another tester");
    StartRequest request{.procedure = "Form.000", .fileName = "x", .TrayPosNo = 1};
    EXPECT_THAT(checkStart(settings, request)->text.toStdString(), HasSubstr("Choose another name"));
    request.TrayPosNo = 2;
    EXPECT_FALSE(checkStart(settings, request));
}

TEST_F(Start, WaitsForNoServerThatHangs)
{
    settings.XMLPushPath = "C:\\Push";
    test::must(platform::makeFolders("C:\\Push"));
    isPushServerAway = true;
    EXPECT_FALSE(checkStart(settings, {.procedure = "Form.000", .fileName = "x"}));
    EXPECT_TRUE(askTrayServers(settings)); // without regimes nobody reads the last result
    settings.BarcodeType = 4;
    EXPECT_THAT(askTrayServers(settings).error().toStdString(), HasSubstr("C:\\Push doesn't answer"));
    isPushServerAway = false;
    isPushServerAway.notify_all();
}

TEST_F(Start, CompletesTheSizesOfACell)
{
    StartInfo info{.weight = "12", .length = "60", .thickness = "5", .width = "10"};
    completeVolume(info);
    completeDensity(info);
    EXPECT_EQ(info.volume, "3");
    EXPECT_EQ(info.density, "4");
    info.volume = "0";
    completeDensity(info);
    EXPECT_EQ(info.density, "");
    EXPECT_EQ(automaticName(45612.34567), "4561-23-4567");
}

TEST_F(Start, AnArchiveThatIsFullAllowsNoOther)
{
    EXPECT_EQ(checkArchive(15000).warning, "");
    EXPECT_TRUE(checkArchive(18000).mayStart);
    EXPECT_NE(checkArchive(18000).warning, "");
    EXPECT_FALSE(checkArchive(18001).mayStart);
}

// A tray with two procedures to run, as the barcode program and the results leave it.
class Regime : public Start
{
protected:
    Regime()
    {
        settings.BarcodeType = 4;
        settings.BarcodePath = "C:\\Codes";
        settings.XMLPushPath = "C:\\Push";
        test::putFile(settings.procedureFolder() + "\\Second.000", "");
        load("Monday");
        state.trays = {{.place = lab.layout.at(1, 1)}};
        notes.setSettings(settings);
    }

    void load(const char *time, const char *regime = "Two.QRF") const
    {
        test::putFile("C:\\Codes\\Trays\\T17.TRAY",
                      QByteArray("Tray load DateTime\t") + time + "\r\nRegime file name\t" + regime
                          + "\r\nRegimeProc\tForm.000\r\nRegimeProc\tSecond.000\r\n"
                            "Cell\tColumn\tRow\tBarcode\r\n2\t1\t0\tB-"
                            "2\r\n0\t0\t0\tno\r\n9\t0\t0\tno\r\nx\t\t\tno\r\n");
    }

    void putResult(const char *testName, int step, const char *barcode = "t17.tray") const
    {
        test::putFile(QString("C:\\Push\\%1.Tray.001.XML").arg(testName),
                      "<TrevikFormFile><TrayData><RegimeName>Two.QRF</RegimeName><RegimeProcedures>FORM.000\t"
                      "SECOND.000\t</RegimeProcedures><RegimeStep>"
                          + QByteArray::number(step) + "</RegimeStep><TrayBarCode>" + barcode
                          + "</TrayBarCode></TrayData></TrevikFormFile>");
    }

    Result<ScannedTray> scan() const
    {
        return loadScannedTray(settings, state, lab.layout.at(1, 1), "T17.TRAY");
    }

    void start(const char *testName)
    {
        const ScannedTray tray = test::must(scan());
        formats::FormationFile file{.TrayBarcode = "T17.TRAY", .trayLoadFile = tray.loadFile};
        file.header.TrayNo = 1;
        file.header.RegimeStep = tray.RegimeStep;
        ASSERT_EQ(storeNewTray(settings, file, testName, {}).result, StartResult::Started);
    }
    void run(const char *testName)
    {
        start(testName);
        EXPECT_TRUE(areNotesSent());
    }
    bool areNotesSent()
    {
        return test::eventually([&] {
            notes.send();
            return platform::findFiles(waitingNotesFolder(settings.SystemPath), "*").isEmpty();
        });
    }

    QStringList logged;
    StartNotes notes{settings, [this](const QString &text) { logged << text; }};
    SystemState state;
};

TEST_F(Regime, GoesOnBehindTheLastResult)
{
    const ScannedTray first = test::must(scan());
    EXPECT_EQ(first.procedure, "Form.000");
    EXPECT_EQ(first.RegimeStep, 0);
    EXPECT_THAT(first.cellBarcodes, ElementsAre("", "B-2", "", "", "", "", "", ""));

    run("A");
    EXPECT_THAT(scan().error().toStdString(), HasSubstr("A.Tray.001.XML, is not in C:\\Push yet"));
    putResult("A", 1, "T18.TRAY");
    EXPECT_THAT(scan().error().toStdString(), HasSubstr("result of another TRAY"));
    putResult("A", 1);
    EXPECT_EQ(test::must(scan()).procedure, "SECOND.000");
    EXPECT_EQ(test::must(scan()).RegimeStep, 1);
    run("B");
    putResult("B", 2);
    EXPECT_EQ(scan().error(), "No more procedures to run for this TRAY");

    load("Tuesday");
    EXPECT_EQ(test::must(scan()).procedure, "Form.000");
    run("C");
    EXPECT_EQ(platform::findFiles("C:\\Codes\\Trays", "*.TRAY_BC"), QStringList("T17.0.TRAY_BC"));

    putResult("C", 1);
    load("Wednesday", "Other.QRF");
    EXPECT_EQ(test::must(scan()).procedure, "Form.000");
}

TEST_F(Regime, RefusesATrayWhoseLastStartIsNotNotedYet)
{
    const QString blocked = "C:\\Codes\\Trays\\T17.0.TRAY_BC";
    test::putFile(blocked + "\\x", "");
    start("A");
    {
        StartNotes ofThisRun{settings, [this](const QString &text) { logged << text; }};
        EXPECT_TRUE(test::eventually([&] {
            ofThisRun.send();
            return !logged.isEmpty();
        }));
    }
    EXPECT_THAT(logged.join("").toStdString(), HasSubstr("T17.0.TRAY_BC waits to be written"));
    EXPECT_THAT(scan().error().toStdString(), HasSubstr("not noted on the barcode server yet"));

    test::must(platform::moveFile(blocked, "C:\\Codes\\away"));
    ASSERT_TRUE(areNotesSent()); // by the next shell
    EXPECT_EQ(test::contentOf(blocked),
              "FileName:\tA.Tray.001.XML\r\nSystemID:\tF1\r\nTray load DateTime:\tMonday\r\n");

    // The power has failed before its formation file was there.
    test::must(storeStartNote(settings, {.TrayBarcode = "T18.TRAY"}, "B.Tray.001"));
    EXPECT_TRUE(areNotesSent());
    EXPECT_FALSE(platform::fileExists("C:\\Codes\\Trays\\T18.0.TRAY_BC"));
}

TEST_F(Regime, RefusesATrayWhoseFirstProcedureIsMissing)
{
    test::must(platform::removeFile(settings.procedureFolder() + "\\Form.000"));
    const QString procedure = test::must(scan()).procedure;
    EXPECT_THAT(checkStart(settings, {.procedure = procedure, .fileName = "x"})->text.toStdString(),
                HasSubstr("Form.000 is not on this tester"));
}

// As when it was copied in part. It would start with the last tray's procedure, or without names.
TEST_F(Regime, RefusesATrayWhoseDataEndEarly)
{
    const QString file = "C:\\Codes\\Trays\\T17.TRAY";
    const QByteArray whole = test::contentOf(file);
    for (const char *last : {"Two.QRF", "Second", "2\t1"}) {
        test::putFile(file, whole.left(whole.indexOf(last) + 2));
        EXPECT_FALSE(scan()) << last;
    }
    // Other programs may leave out the last line end, or the cells.
    for (const char *last : {"B-2", "Second.000\r\n"}) {
        test::putFile(file, whole.left(whole.indexOf(last) + qsizetype(std::strlen(last))));
        EXPECT_TRUE(scan()) << last;
    }
}

TEST_F(Regime, RefusesATrayWhoseCellsAreCountedFromZero)
{
    const QString file = "C:\\Codes\\Trays\\T17.TRAY";
    test::putFile(
        file, "Tray load DateTime\tMonday\r\nCell\tCol\tRow\tBarcode\r\n0\t0\t0\tB-1\r\n1\t1\t0\tB-2\r\n");
    EXPECT_FALSE(scan());
    const QByteArray both = test::contentOf(file);
    for (const char *other : {"0\t0\t0\tB-1\r\n", "1\t1\t0\tB-2\r\n"}) { // one alone may sit anywhere
        test::putFile(file, QByteArray(both).replace(other, ""));
        EXPECT_TRUE(scan()) << other;
    }
}

// Its cells would get each other's grades. The tray layout's file tells, with which the tray starts.
TEST_F(Regime, RefusesANewTrayWhoseCombinedChannelsHaveABarcodeEach)
{
    lab.layout.at(1, 1).Combined = 1; // as the file said when the layout was set
    run("A");
    const QString layout = formats::trayLayoutPath(settings.SystemPath, "Eight");
    test::putFile(layout, test::contentOf(layout).replace("Combined\t1", "Combined\t2"));
    putResult("A", 1);
    // Cleared data would give its cells the first procedure again.
    EXPECT_EQ(test::must(scan()).procedure, "SECOND.000");
    test::must(platform::removeFile("C:\\Codes\\Trays\\T17.0.TRAY_BC"));
    EXPECT_THAT(scan().error().toStdString(), HasSubstr("import Eight.QTD"));
}

TEST_F(Regime, GoesOnOnlyWhereEachOfItsCellsHasAChannel)
{
    run("A");
    putResult("A", 1);
    const QString result = "C:\\Push\\A.Tray.001.XML";
    test::putFile(result,
                  test::contentOf(result).replace("<TrayData>", "<TrayData><TrayCombined>1</TrayCombined>"));
    EXPECT_EQ(test::must(scan()).procedure, "SECOND.000");
    const QString layout = formats::trayLayoutPath(settings.SystemPath, "Eight");
    test::putFile(layout, test::contentOf(layout).replace("Combined\t1", "Combined\t2"));
    ASSERT_FALSE(scan());
    EXPECT_THAT(scan().error().toStdString(), HasSubstr("2 channels"));
}

// The loader gives it a new load time, as for new cells.
TEST_F(Regime, DoesNotBeginAnewWhenABarcodeWasCorrected)
{
    run("A");
    load("Tuesday");
    EXPECT_THAT(scan().error().toStdString(), HasSubstr("A.Tray.001.XML, is not in C:\\Push yet"));
    const QString name = "A.Tray.001", unprocessed = unprocessedFormationFolder(settings.SystemPath);
    test::must(finishFormationFile(settings.SystemPath, name, {}));
    EXPECT_FALSE(scan());
    const QString waiting = unprocessed + u'\\' + name;
    test::must(platform::moveFile(waiting, waiting + ".XML"));
    EXPECT_FALSE(scan());
    test::must(platform::removeFile(waiting + ".XML"));
    EXPECT_EQ(test::must(scan()).procedure, "Form.000"); // a result that never comes
    putResult("A", 1);
    EXPECT_EQ(test::must(scan()).procedure, "SECOND.000");
}

TEST_F(Regime, RepeatsAStepThatWasStoppedAtOnce)
{
    run("A");
    putResult("A", 0);
    EXPECT_EQ(test::must(scan()).procedure, "FORM.000");
    EXPECT_EQ(test::must(scan()).RegimeStep, 0);
}

TEST_F(Regime, AsksAboutNoCellThatAStoppedStartHasNotReached)
{
    const auto putCells = [&](const char *testName, int step, const QByteArray &cells) {
        putResult(testName, step);
        const QString result = QString("C:\\Push\\%1.Tray.001.XML").arg(testName);
        test::putFile(result,
                      test::contentOf(result).replace("</TrevikFormFile>", cells + "</TrevikFormFile>"));
    };
    const auto formed = [](const char *cell) {
        return QByteArray("<Cell><Barcode>") + cell + "</Barcode></Cell>";
    };
    state.cells.resize(size_t(settings.MaxChannels) + 1);
    run("A");
    putCells("A", 1, formed("B-1") + formed("B-2"));
    run("B");
    putCells("B", 1, formed("B-1")); // the second procedure begins anew
    EXPECT_THAT(newCells(test::must(scan()), state, lab.layout.at(1, 1)), IsEmpty());
    putCells("A", 1, formed("B-1"));
    EXPECT_THAT(newCells(test::must(scan()), state, lab.layout.at(1, 1)), ElementsAre("B-2"));
    test::must(platform::removeFile("C:\\Push\\A.Tray.001.XML")); // the stopped start has asked by it
    EXPECT_THAT(newCells(test::must(scan()), state, lab.layout.at(1, 1)), IsEmpty());
}

TEST_F(Regime, KeepsTheNamesOfItsProcedures)
{
    const QByteArray names =
        platform::toAnsi(u"REGIMEPROC\tGroßzelle 5µm.000\r\nREGIMEPROC\tЦикл ısıl.000\r\n");
    const auto tray = test::must(composeTray(
        settings, lab.layout.at(1, 1),
        {.run = {.ProcName = "Form.000", .RegimeName = "R", .RegimeStep = 0}, .trayLoadFile = names}));
    EXPECT_EQ(tray.file.regimeProcedures, "GROßZELLE 5µM.000\tЦИКЛ ıSıL.000\t");
}

TEST_F(Regime, AsksAboutNoCellWhoseChannelIsOutOfUse)
{
    state.cells.resize(size_t(settings.MaxChannels) + 1);
    run("A");
    putResult("A", 1);
    const QString result = "C:\\Push\\A.Tray.001.XML";
    test::putFile(result, test::contentOf(result).replace("</TrevikFormFile>",
                                                          "<Barcode>B-1</Barcode></TrevikFormFile>"));
    EXPECT_THAT(newCells(test::must(scan()), state, lab.layout.at(1, 1)), ElementsAre("B-2"));
    state.cells[2].state = ChannelState::NotUsed;
    EXPECT_THAT(newCells(test::must(scan()), state, lab.layout.at(1, 1)), ElementsAre());
}

// The results are XML, which can't hold them.
TEST_F(Regime, KnowsItsCellsByCodesWithControlCharacters)
{
    state.cells.resize(size_t(settings.MaxChannels) + 1);
    const QString file = "C:\\Codes\\Trays\\T17.TRAY";
    test::putFile(file, test::contentOf(file).replace("B-2", "B\x1D-2"));
    run("A");
    putResult("A", 1);
    const QString result = "C:\\Push\\A.Tray.001.XML";
    test::putFile(result, test::contentOf(result).replace("</TrevikFormFile>",
                                                          "<Barcode>B-2</Barcode></TrevikFormFile>"));
    EXPECT_THAT(newCells(test::must(scan()), state, lab.layout.at(1, 1)), IsEmpty());
}

TEST_F(Regime, RefusesATrayThatRuns)
{
    state.trays[0].run = {.TestName = "A", .TrayBarcode = "T17.TRAY"};
    EXPECT_EQ(scan().error(), "This TRAY is actively running and cannot be started.");
}

} // namespace
} // namespace formation
