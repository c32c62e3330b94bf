#include "formation/core/files/trayfiles.h"
#include "formation/core/results/trayresults.h"
#include "formation/core/results/unprocessed.h"
#include "formation/core/tests/laboratory.h"
#include "formats/formation/gradeprofile.h"
#include "formats/formation/trayxml.h"
#include "formats/tests/legacy/legacyfile.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

namespace formation {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using namespace test::legacy;

// Charge, rest, discharge, rest and charge, then "End".
FileBuilder formedCell(double firstCharge = 2)
{
    FileBuilder file(
        {.steps = {{" Charge "}, {"  Rest  "}, {"Dischrge"}, {"  Rest  "}, {" Charge "}, {"  End   "}},
         .comment = "SN-17"});
    for (const Point &point :
         {Point{.number = 1, .mode = 1, .step = 1, .volts = 3, .amps = 1},
          Point{.number = 2,
          .mode = 1,
          .step = 1,
          .endCode = 129,
          .volts = 4,
          .amps = 1,
          .ampHours = firstCharge},
          Point{.number = 3, .mode = 4, .step = 2, .endCode = 129, .volts = 3.9},
          Point{.number = 4, .mode = 2, .step = 3, .endCode = 129, .volts = 3, .amps = 2, .ampHours = 1.5},
          Point{.number = 5, .mode = 4, .step = 4, .endCode = 129, .volts = 3.4},
          Point{.number = 6, .mode = 1, .step = 5, .endCode = 129, .volts = 4.2, .amps = 1, .ampHours = 1.6},
          Point{.number = 7, .mode = 31, .step = 6, .endCode = 193, .volts = 4.1}})
        file.add(point);
    return file;
}

TEST(CellResults, ComeInPairsOfTheFirstCycleAndTheLast)
{
    const formats::FormCellData cell = readCell(formedCell().save(), 3);
    constexpr double near = 1e-3;
    EXPECT_EQ(+cell.L1.Grade, 0);
    EXPECT_NEAR(cell.L2.GradeCapacity, 1.5, near);
    EXPECT_NEAR(cell.L2.GradeImp, 0.8, near); // from 3.4 V to 4.2 V at 1 A
    EXPECT_EQ(+cell.L2.GradeCycle, 1);
    EXPECT_NEAR(cell.L2.CoulEff, 1.5 / 2, near) << "its last charge is for storage";
    EXPECT_EQ(+cell.L2.FadeRate, 0);
    EXPECT_NEAR(cell.L3.StartVoltage, 3, near);
    EXPECT_NEAR(cell.L3.StartChgCap, 2, near);
    EXPECT_NEAR(cell.L3.StartChgImp, 0.1, near);
    EXPECT_NEAR(cell.L3.StartDisChgCap, 1.5, near);
    EXPECT_NEAR(cell.L3.StartDisChgImp, 0.2, near);
    EXPECT_NEAR(cell.L3.LastChgCap, 1.6, near);
    EXPECT_EQ(+cell.L3.LastCycle, 2);
    EXPECT_EQ(platform::trimmedText(cell.L5.Barcode), "SN-17");
    EXPECT_EQ(+cell.L6.EndStepNum, 6);
    EXPECT_EQ(+cell.L6.EndCount, 1);
}

TEST(CellResults, CountAllStepsOfACycleButOnlyOneOfTheGrade)
{
    FileBuilder file({.steps = {{" Charge "}, {" Charge "}, {"Dischrge"}, {"  End   "}}});
    file.add({.number = 1})
        .add({.number = 2, .endCode = 129, .ampHours = 2})
        .add({.number = 3, .step = 2})
        .add({.number = 4, .step = 2, .endCode = 129, .ampHours = 0.5})
        .add({.number = 5, .mode = 2, .step = 3})
        .add({.number = 6, .mode = 2, .step = 3, .endCode = 129, .ampHours = 2})
        .add({.number = 7, .mode = 31, .step = 4, .endCode = 193});
    const formats::FormCellData cell = readCell(file.save(), 2);
    constexpr double near = 1e-3;
    EXPECT_NEAR(cell.L3.LastChgCap, 2.5, near);
    EXPECT_NEAR(cell.L2.CoulEff, 0.8, near);
    EXPECT_NEAR(cell.L2.GradeCapacity, 0.5, near);
}

TEST(CellResults, TellHowATestHasEnded)
{
    const auto gradeAfter = [](int endCode, quint8 gotoByte) {
        return readCell(FileBuilder()
                            .add({.endCode = endCode,
                                  .edit = [&](QByteArray &record) { put(record, 244, gotoByte); }})
                            .save(),
                        1)
            .L1.Grade;
    };
    EXPECT_EQ(gradeAfter(196, 0), -5);
    EXPECT_EQ(gradeAfter(254, 0), -11);
    EXPECT_EQ(gradeAfter(196, 200), -200);
    EXPECT_EQ(+readCell(test::putFile("C:\\Data\\Torn.0001", FileBuilder().bytes.left(450)), 1).L1.Grade, -2);
    const FileBuilder resumed = formedCell().section().patchHeader(1, 38, 1 << 30);
    EXPECT_EQ(+readCell(resumed.save(), 1).L1.Grade, -2);
    EXPECT_EQ(+readCell(test::putFile("C:\\Data\\No data.0001", QByteArray(2000, 'x')), 1).L1.Grade, -2);
}

TEST(Grades, FollowTheLimits)
{
    for (const auto &[capacity, grade] :
         {std::pair(2.0, 1), std::pair(1.7, 2), std::pair(1.5, 2), std::pair(1.2, 3), std::pair(0.9, 4)})
        EXPECT_EQ(gradeOf(std::array{2.0, 1.5, 1.0}, capacity), grade) << capacity;
    EXPECT_EQ(gradeOf(std::array{1.5, 1.5}, 1.4), 3);
    EXPECT_EQ(gradeOf(std::array{1.3}, float(1.3)), 1);
}

TEST(Places, AreThoseOfTheChannelsAndNotOfThePrintedNumbers)
{
    formats::FormationFile tray{.trayLayout = "1,2,3,0,4,0,SCRAMBLE4,3,2,0,1,0,"};
    tray.cellStatus.resize(4);
    tray.header.TrayColumns = 2;
    tray.header.TrayRows = 3;
    std::vector<std::array<int, 3>> places;
    for (const CellPlace &place : test::must(cellPlacesOf(tray)))
        places.push_back({place.column, place.row, place.CellNo});
    EXPECT_THAT(places, ElementsAre(std::array{1, 1, 4}, std::array{2, 1, 3}, std::array{1, 2, 2},
                                    std::array{1, 3, 1}));
}

class EndedTrays : public testing::Test
{
protected:
    // A tray that has ended half a minute ago, its channels 1 and 2 with data.
    EndedTrays()
    {
        test::putFile(lab.settings.gradeProfileFolder() + "\\CELLS.QGF",
                      formats::encodeGradeProfile({.limits = {1.9, 1}}));
        const TrayStart start{
            .run = {.ProcName = "Form.000", .TrayBarcode = "T1", .RegimeName = "R", .RegimeStep = 0},
            .trayLoadFile = "REGIMEPROC\tForm.000\r\nREGIMEPROC\tNext.000\r\n"};
        tray = test::must(composeTray(lab.settings, lab.layout.at(1, 1), start)).file;
        tray.cellStatus.resize(8);
        end("CELLS1.Tray.001");
        for (const auto &[name, capacity] :
             {std::pair("CELLS1.0001", 2), std::pair("CELLS1.0002", 1), std::pair("CELLS1.2.0001", 2)})
            test::putFile(data + name, formedCell(capacity).bytes);
    }

    void end(const QString &name) const { test::putFile(waiting + name, formats::encodeFormationFile(tray)); }
    void process() { trays.process(platform::now() + 31.0 / 86400); }

    formats::FormationFile result() const
    {
        return test::must(formats::readFormationFile(archive + "CELLS1.Tray.001"));
    }

    FormationLaboratory lab;
    const QString archive = archivedFormationFolder(lab.settings.SystemPath) + u'\\';
    const QString waiting = unprocessedFormationFolder(lab.settings.SystemPath) + u'\\';
    const QString data = stoppedDataFolder(lab.settings.SystemPath) + u'\\';
    formats::FormationFile tray;
    QStringList logged;
    UnprocessedTrays trays{lab.settings, [this](const QString &problem) { logged << problem; }};
};

TEST_F(EndedTrays, AreGradedAndArchived)
{
    trays.process(platform::now()); // too fresh
    EXPECT_TRUE(platform::fileExists(waiting + "CELLS1.Tray.001"));
    process();
    const formats::FormationFile done = result();
    std::vector<int> grades;
    for (const formats::FormCellData &cell : done.cellData)
        grades.push_back(+cell.L1.Grade);
    EXPECT_THAT(grades, ElementsAre(1, 2, 0, 0, 0, 0, 0, 0));
    EXPECT_GT(+done.header.EndDateTime, 0);
    EXPECT_EQ(test::must(formats::ReadXMLRegimeInfo(archive + "CELLS1.Tray.001.XML")).nextProcedure,
              "NEXT.000");
    EXPECT_THAT(platform::findFiles(data, "*"), ElementsAre("CELLS1.2.0001"));
    EXPECT_THAT(platform::findFiles(waiting, "*"), IsEmpty());
    EXPECT_THAT(logged, IsEmpty());
}

TEST_F(EndedTrays, GradeNoCellThatWasStoppedBeforeItsCapacityWasKnown)
{
    constexpr int suspended = 192;
    const auto charge = [](int endCode) {
        return FileBuilder({.steps = {{" Charge "}, {"  Rest  "}, {"  End   "}}})
            .add({.number = 1, .volts = 3, .amps = 1})
            .add({.number = 2, .endCode = endCode, .volts = 3.5, .amps = 1, .ampHours = 1.95});
    };
    test::putFile(data + "CELLS1.0001", charge(suspended).bytes);
    test::putFile(data + "CELLS1.0002",
                  charge(129).add({.number = 3, .mode = 4, .step = 2, .endCode = suspended}).bytes);
    process();
    EXPECT_EQ(+result().cellData.at(0).L1.Grade, -1);
    EXPECT_EQ(+result().cellData.at(1).L1.Grade, 1);
}

TEST_F(EndedTrays, AreGradedAlsoAfterTheClockWasSetBack)
{
    trays.process(platform::now() - 1);
    EXPECT_TRUE(platform::fileExists(archive + "CELLS1.Tray.001"));
}

TEST_F(EndedTrays, CountTheirRegimeOnceHoweverOftenTheyAreTried)
{
    test::putFile(waiting + "BAD.Tray.002", "damaged");
    test::putFile(archive + "CELLS1.Tray.001.XML\\in the way", "a folder");
    process();
    process();
    EXPECT_THAT(logged, SizeIs(2));
    EXPECT_THAT(platform::findFiles(data, "*"), SizeIs(3));
    test::must(platform::moveFile(archive + "CELLS1.Tray.001.XML", archive + "aside"));
    process();
    EXPECT_EQ(+result().header.RegimeStep, 1);
    EXPECT_EQ(+result().cellData.at(0).L1.Grade, 1);
    EXPECT_THAT(platform::findFiles(waiting, "*"), ElementsAre("BAD.Tray.002"));
}

TEST_F(EndedTrays, RepeatTheStepOfTheirRegimeWhenNoCellWasFormed)
{
    const Point begun{.number = 1, .volts = 3, .amps = 1};
    const Point stopped{.number = 2, .endCode = 192, .volts = 3.1, .amps = 1, .ampHours = 0.01};
    const Point rests{.number = 3, .mode = 4, .step = 2, .volts = 3.9};
    const Point soaks{.number = 1, .mode = 4};
    const Point takenAway{.number = 2, .mode = 30, .endCode = 192, .seconds = 10};
    const Point stored{.number = 2, .mode = 30, .endCode = 192, .seconds = 80000};
    const Point measured{.number = 2, .mode = 30, .step = 2, .endCode = 192, .seconds = 20};
    const Point ended{.number = 2, .mode = 31, .step = 2, .endCode = 193, .seconds = 60};
    struct Case {
        const char *type;
        std::vector<Point> points;
        int step;
        const char *next = "Rest";
    };
    for (const Case &c :
         {Case{"Charge", {}, 0}, Case{"Charge", {begun, stopped}, 0}, Case{"Charge", {begun, rests}, 1},
          Case{"Rest", {}, 0}, Case{"Rest", {soaks, takenAway}, 0},
          Case{"Rest", {soaks}, 0}, // the record of its stop is missing
          Case{"Rest", {soaks, stored}, 1}, Case{"Rest", {soaks, ended}, 1},
          Case{"AC Imp", {soaks, takenAway}, 1}, Case{"Rest", {soaks, takenAway}, 0, "AC Imp"},
          Case{"Rest", {soaks, measured}, 1, "AC Imp"}, Case{"SubRout", {soaks}, 0}}) {
        platform::setField(tray.procedure[1].SType, QString(c.type));
        platform::setField(tray.procedure[2].SType, QString(c.next));
        end("CELLS1.Tray.001");
        for (const QString &old : platform::findFiles(data, "CELLS1.*"))
            test::must(platform::removeFile(data + old));
        FileBuilder file({.steps = {{" Charge "}, {"  Rest  "}, {"  End   "}}});
        for (const Point &point : c.points)
            file.add(point);
        test::putFile(data + "CELLS1.0001", file.bytes);
        process();
        EXPECT_EQ(+result().header.RegimeStep, c.step) << c.type << c.next << c.points.size();
    }
}

TEST_F(EndedTrays, WaitForThePushFolder)
{
    lab.settings.XMLPushPath = "C:\\Push";
    trays.setSettings(lab.settings);
    process();
    EXPECT_TRUE(platform::fileExists(archive + "CELLS1.Tray.001.XML"));
    EXPECT_TRUE(test::eventually([&] {
        process();
        return logged.size() == 1;
    }));
    test::must(platform::makeFolders("C:\\Push"));
    EXPECT_TRUE(test::eventually([&] {
        process();
        return platform::fileExists("C:\\Push\\CELLS1.Tray.001.XML")
               && platform::findFiles(waiting, "*").isEmpty();
    }));

    test::must(platform::moveFile("C:\\Push", "C:\\Unplugged"));
    end("CELLS2.Tray.001");
    EXPECT_TRUE(test::eventually([&] {
        process();
        return logged.size() == 2;
    })) << "the folder is gone again";
}

TEST_F(EndedTrays, LeaveTheResultsOfOtherTestersInThePushFolder)
{
    const QString result = "CELLS1.Tray.001.XML", pushed = "C:\\Push\\" + result;
    const QByteArray other =
        "<TrevikFormFile><TrayData><SystemID>F2</SystemID><StartDateTime>now</StartDateTime>"
        "</TrayData></TrevikFormFile>";
    test::putFile(pushed, other);
    lab.settings.XMLPushPath = "C:\\Push";
    trays.setSettings(lab.settings);
    ASSERT_TRUE(test::eventually([&] {
        process();
        return !logged.empty();
    }));
    EXPECT_EQ(test::contentOf(pushed), other);

    const auto isPushed = [&] {
        process();
        return platform::findFiles(waiting, "*").isEmpty();
    };
    test::must(platform::removeFile(pushed));
    EXPECT_TRUE(test::eventually(isPushed));
    test::putFile(waiting + result, test::contentOf(pushed)); // as a shell leaves it that ends in between
    EXPECT_TRUE(test::eventually(isPushed));
}

} // namespace
} // namespace formation
