#include "datamgmt/reports/core/cellstatistics.h"
#include "datamgmt/reports/tests/reportsclient.h"

using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Texts {
    int offset;
    QByteArray text;
};
// By the format's offsets.
QByteArray initialData(int kind, const std::vector<Texts> &texts)
{
    QByteArray data(609, ' ');
    legacy::put(data, 0, std::array<quint16, 2>{quint16(kind), 0});
    for (const auto &[offset, text] : texts)
        data.replace(offset, text.size(), text);
    return data;
}

QByteArray threeVoltages(const QByteArray &Storage = "Fresh")
{
    QByteArray data = initialData(
        3, {{260, "LR6"}, {280, "IEC 7"}, {300, "North"}, {328, Storage}, {348, "21 C"}, {368, "55 %"}});
    legacy::put(data, 320, 45000.0);
    legacy::put(data, 388, std::array{1.75f, 1.45f, 1.25f, 0.0f, 2.0f, 1.0f, 2.0f});
    return data;
}

QByteArray cutOff(float TestEndV)
{
    QByteArray data = initialData(5, {{4, "Slow"},
                                      {260, "LR6"},
                                      {280, "Lot 7"},
                                      {300, "North"},
                                      {328, "Fresh"},
                                      {348, "3.9 Ohm"},
                                      {368, "21 C"},
                                      {388, "T1"}});
    legacy::put(data, 320, 0.0);
    legacy::put(data, 408, TestEndV);
    return data;
}

const QString wide = "Wide TEXT of the full length of a name, ABCDEFGHIJKLMNOPQRST";

using DischargeReports = ReportsClient;

TEST(CellStatistics, KeepSmallDeviationsOfLargeValues)
{
    const auto all = datamgmt::statisticsOf({2500.24, {}, 2499.76, 2500.24, 2499.76});
    ASSERT_TRUE(all);
    EXPECT_NEAR(all->deviation, 0.24, 1e-9);
    EXPECT_NEAR(all->median, 2500, 1e-9);
    EXPECT_FALSE(datamgmt::statisticsOf({std::nullopt}));
}

// 0.01 Ah and 0.015 Wh a minute, after ten minutes of rest.
TEST_F(DischargeReports, TellWhenEachCellCameDownToThreeVoltages)
{
    const Discharge slow{.initialData = threeVoltages(), .voltsPerMinute = 0.01, .minutes = 60};
    const Discharge slower{.initialData = threeVoltages("Old"), .voltsPerMinute = 0.005, .minutes = 110};
    const QStringList files = {putDischarge("Lab1_Lot7.001", slow), active + "Lot7.002",
                               putDischarge("Lot7.003", slower)};
    const std::string text = printedText("KVEL Report 002", files);
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_THAT(user.seen().first().toStdString(), HasSubstr("Lot7.002"));
    for (const char *part :
         {"LR6", "IEC 7", "North", "Not identical", "15.03.23", "1.75 V", "1.45 V", "1.25 V",
          "Lot7 1 0.5 200.0 300.0 1.0 500.0 750.0", "Lot7 2", "Lot7 3 0.8 400.0 599.9 1.8 1000.0 1500.0",
          "Mean 0.7 300.0 450.0 1.4 750.0 1125.0", "Std. dev. 0.2 100.0 150.0 0.4 250.0 375.0"})
        EXPECT_THAT(text, HasSubstr(part));
}

TEST_F(DischargeReports, TakeTheAxesFromTheScaleFileOfTheProcedure)
{
    const QString path = putDischarge("Lot7.001", {.initialData = threeVoltages(), .minutes = 9});
    const auto describe = [&](const QByteArray &text) {
        const QByteArray old = "Binary description";
        putFile(path, contentOf(path).replace(old, text.leftJustified(old.size())));
        printedText("KVEL Report 002", {path});
        putFile(path, contentOf(path).replace(text.leftJustified(old.size()), old));
    };
    putFile("C:\\Trevik\\Procedur\\Scale\\Fast.Scale",
            "[Scale]\r\nX-axis maximum=5\r\nY-axis minimum=-3.5\r\n"
            "Y-axis maximum=x\r\n");
    describe("[SCALE=Fast]");
    EXPECT_EQ(user.seen(), QStringList());
    EXPECT_THAT(Pdf(outputPath).text(1).toStdString(), HasSubstr("5.0 Time/h -3.4"));
    describe("[SCALE=..\\Fast]");
    describe("[SCALE=Slow]");
    EXPECT_THAT(user.seen(), ElementsAre("\"..\\Fast\" can't be the name of a scale file.",
                                         "Cannot find scale file named Slow.Scale in Procedur folder"));
    EXPECT_THAT(Pdf(outputPath).text(1).toStdString(), HasSubstr("Time/h 1.0 1.1"));
}

TEST_F(DischargeReports, ChooseEndVoltagesByTheCellAndFitOnThePaper)
{
    QStringList files;
    for (int cell = 1; cell <= 10; ++cell)
        files << putDischarge(QString("%1.%2").arg(wide).arg(cell, 3, 10, QChar(u'0')),
                              {.initialData = initialData(6, {}), .minutes = 9});
    const std::string text = printedText("KVEL Report 002", files);
    EXPECT_EQ(user.seen(), QStringList());
    EXPECT_THAT(text, HasSubstr("1.40 V"));
    EXPECT_THAT(text, HasSubstr("Mean 0.3 55.0 82.5 0.3 75.0 112.5"));
}

TEST_F(DischargeReports, TellWhatEachCellDeliveredDownToTheCutOff)
{
    const Discharge cell{.initialData = cutOff(1.5f), .voltsPerMinute = 0.01, .minutes = 60};
    const QStringList files = {putDischarge("Lot7.012", cell), putDischarge("Lot7.003", {.minutes = 3}),
                               putDischarge("Lot7.004", {.fromVolts = 1.4, .minutes = 3})};
    QLocale::setDefault(QLocale::German);
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::system()); });
    const std::string text =
        printedText("KVEL Report 003", files, [](QWidget &dialog) { click(dialog, "cbCreateTextOutput"); });
    EXPECT_EQ(user.seen(), QStringList());
    // The second never came down to 1.5 V, and the third began below it.
    for (const char *part : {"End Voltage (1,5 V)", "Lot7 3 1980,0 Lot7 4 1430,0 0,0 0,0 0,0",
                             "Lot7 12 1980,0 1900,0 0,8 450,0 675,0", "Median 1980,0 1900,0 0,4 225,0 337,5",
                             "Max 1980,0 1900,0 0,8 450,0 675,0"})
        EXPECT_THAT(text, HasSubstr(part));
    const QStringList lines = must(platform::readLines(window->GeneralSettings.ChartsPath + "Lot7.txt"));
    ASSERT_EQ(lines.size(), 18);
    EXPECT_EQ(lines[0], "LR6\tLot 7\tNorth\t\tFresh");
    EXPECT_EQ(lines[9], "File name\tCh\t[mV]\t[mV]\tt[h]\tQ[mAh]\tW[mWh]");
    EXPECT_EQ(lines[10], "Lot7\t3\t1980,0\t0,0\t0,0\t0,0\t0,0");
    EXPECT_EQ(lines[12], "Lot7\t12\t1980,0\t1900,0\t0,8\t450,0\t675,0");
    EXPECT_EQ(lines[17], "\tMax\t1980,0\t1900,0\t0,8\t450,0\t675,0");
}

// The start dialog asks for the X axis in hours.
TEST_F(DischargeReports, DrawTheWholeCapacityWhateverTheTimeAxisIs)
{
    const QString path = putDischarge("Lot7.001", {.initialData = threeVoltages(), .minutes = 60});
    EXPECT_THAT(printedText("KVEL Report 003", {path}), HasSubstr("500 600 700 Capacity/mAh"));
}

// Its counters begin anew with each piece.
TEST_F(DischargeReports, CountAllPiecesOfADischarge)
{
    legacy::FileBuilder file(
        {.steps = {{"  Rest  "}, {"Dischrge"}, {"  End   "}}, .initialData = cutOff(1.5f)});
    int number = 0;
    for (int day = 0; day < 3; ++day) {
        for (const int step : {1, 2}) {
            for (const bool isEnd : {false, true})
                file.add({.number = ++number,
                          .mode = step == 1 ? 4 : 2,
                          .step = step,
                          .endCode = isEnd ? 130 : 0,
                          .seconds = 7200.0 * day + (step == 2) * 3600 + isEnd * 3600,
                          .stepSeconds = isEnd ? 3600.0 : 0,
                          .volts = 1.7 - 0.1 * day - (step == 2) * 0.05,
                          .amps = step == 2 ? 0.25 : 0,
                          .ampHours = step == 2 && isEnd ? 0.25 : 0,
                          .wattHours = step == 2 && isEnd ? 0.4 : 0});
        }
    }
    const QString path = putFile(active + "Lot7.001", file.bytes);
    EXPECT_THAT(printedText("KVEL Report 003", {path}), HasSubstr("Lot7 1 1700.0 1650.0 2.0 500.0 800.0"));
}

// It has ended all the same, and its voltage lies below every end voltage.
TEST_F(DischargeReports, LeaveOutACellThatWasNeverUnderLoad)
{
    legacy::FileBuilder file({.steps = {{"  Rest  "}, {"  End   "}}});
    for (const int endCode : {0, 193})
        file.add({.number = endCode ? 2 : 1, .mode = 4, .endCode = endCode, .volts = 1.01});
    const QStringList files = {putDischarge("Lot7.001"), putFile(active + "Lot7.002", file.bytes)};
    EXPECT_THAT(printedText("KVEL Report 001", files),
                HasSubstr("DURATION 4.5 MEAN (M) 4.5 1.60V (M) 3.5 1.55"));
    EXPECT_THAT(printedText("KVEL Report 002", files), HasSubstr("Mean 0.3 55.0 82.5 0.3 75.0 112.5"));
    EXPECT_THAT(printedText("KVEL Report 003", files), HasSubstr("Mean 1495.0 1450.0 0.1 45.0 67.5"));
}

TEST_F(DischargeReports, FitWithFifteenCellsAlsoWithoutTheirTextFile)
{
    must(platform::makeFolders(charts + wide + ".txt"));
    QStringList files;
    for (int cell = 1; cell <= 15; ++cell)
        files << putDischarge(QString("%1.%2").arg(wide).arg(cell, 3, 10, QChar(u'0')), {.minutes = 9});
    const std::string text =
        printedText("KVEL Report 003", files, [](QWidget &dialog) { click(dialog, "cbCreateTextOutput"); });
    EXPECT_EQ(user.seen().size(), 1);
    EXPECT_THAT(text, HasSubstr("Std. dev. 0.0"));
}

TEST_F(DischargeReports, ShowTheFirstChargeAndDischarge)
{
    QByteArray data = initialData(7, {{260, "S-17"}, {280, "100 mAh"}});
    legacy::put(data, 300, std::array{0.0f, 0.5f, 1.0f, 3.0f, -1.0f, 1.0f});
    legacy::FileBuilder file(
        {.steps = {{" Charge "}, {"Dischrge"}, {" Charge "}, {"  End   "}}, .initialData = data});
    for (int i = 0; i < 30; ++i) {
        const int minute = i % 10;
        file.add({.number = i + 1,
                  .mode = i / 10 == 1 ? 2 : 1,
                  .step = 1 + i / 10,
                  .endCode = minute == 9 ? 130 : minute > 0,
                  .seconds = 60.0 * (i - i / 10),
                  .stepSeconds = 60.0 * minute,
                  .volts = i / 10 == 1 ? 2 - 0.1 * minute : 1.1 + 0.1 * minute,
                  .amps = i / 10 == 1 ? 0.6 : 0.5,
                  .ampHours = 0.01 * minute});
    }
    const std::string text = printedText("KVEL Report 005", {putFile(active + "Lot7.001", file.bytes),
                                                             putDischarge("Lot7.002", {.minutes = 9})});
    EXPECT_EQ(user.seen(), QStringList());
    for (const char *part : {"S-17", "100 mAh", "Lot7 1 0.50 0.15 0.60 0.15 0.09"})
        EXPECT_THAT(text, HasSubstr(part));
}

// Formed with 0.1 A, and then cycled with 1 A.
TEST_F(DischargeReports, OfTheFirstCycleHaveItsCurrents)
{
    legacy::FileBuilder cell;
    int number = 0;
    double hours = 0;
    for (const double amps : {0.1, 1.0}) {
        for (const int mode : {1, 2}) {
            for (const double part : {0.0, 1.0})
                cell.add({.number = ++number,
                          .mode = mode,
                          .step = mode == 1 ? 1 : 3,
                          .endCode = part == 0 ? 0 : 132,
                          .seconds = (hours + part / amps) * 3600,
                          .stepSeconds = part / amps * 3600,
                          .amps = amps,
                          .ampHours = part});
            hours += 1 / amps;
        }
    }
    EXPECT_THAT(printedText("KVEL Report 005", {putFile(active + "Cell.001", cell.bytes)}),
                HasSubstr("Cell 1 0.10 10.00 0.10 10.00 1.00"));
}

} // namespace
