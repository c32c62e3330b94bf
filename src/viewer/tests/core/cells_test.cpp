#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"
#include "platform/time/datetime.h"
#include "testing/mutation.h"
#include "viewer/core/columns/catalogue.h"
#include "viewer/tests/gridtexts.h"

#include <numeric>

using namespace viewer;
using namespace viewer::entry;
using namespace test;
using legacy::FileBuilder;
using testing::ElementsAre;

namespace {

QString headingsOf(const GridPtr &grid)
{
    QStringList headings;
    for (const GridColumn &column : grid->columns)
        headings << column.heading;
    return headings.join(u'|');
}

QByteArray auxInputs(int count, const char *unit = " mv")
{
    QByteArray input(77, 0);
    legacy::putText(input, 14, unit);
    legacy::put(input, 29, 2.0f);
    return input.repeated(count);
}

TEST(Cells, TheUsualColumns)
{
    const QString path = FileBuilder()
                             .add({.number = 1234,
                                   .mode = 2,
                                   .step = 3,
                                   .cycle = 0,
                                   .endCode = 133,
                                   .seconds = 90061.5,
                                   .stepSeconds = 59.99,
                                   .volts = 3.5,
                                   .amps = 2,
                                   .ampHours = 1.25})
                             .add({.number = 1235, .mode = 21, .seconds = 90062, .kind = 7})
                             .save();
    const GridPtr grid = freshGrid(showing(path));
    EXPECT_EQ(rowsOf(grid)[0], "1,234|0|1|3|  1d 01:01:1.50|  0d 00:00:59.99|1.25|0|2|3.5|D|133|"
                                   + platform::dateTimeText(legacy::startDate + 90061.5 / 86400));
    EXPECT_EQ(CellTexts(grid).at(1, Mode), "SBr");
    EXPECT_EQ(grid->statusLine(), "1235 records; 2 data; 1 cycles; 13 columns; ");
    EXPECT_EQ(grid->hintAt(0, ESCode), "ES=133: Step terminated by Voltage");
}

TEST(Cells, TimesKeepTheirSecondsInEachUnit)
{
    const QString path = FileBuilder().add({.number = 1, .seconds = 10}).save();
    const char *expected[] = {"  0d 00:00:10.00", "0.00278", "0.1667", "10", "10,000"};
    for (int unit = 0; unit < std::ssize(expected); ++unit) {
        LoadRequest request = showing(path, {TestTime});
        TOptionalDataSettings &column = request.columns.catalogue[TestTime];
        column.Units = qint8(unit);
        column.Format = withUnit({column.Heading, column.Format}, TestTime, unit).format;
        EXPECT_EQ(rowsOf(freshGrid(request))[0], expected[unit]);
    }
}

TEST(Cells, UnitsAndFormats)
{
    const QString path = FileBuilder()
                             .add({.number = 1,
                                   .mode = 2,
                                   .seconds = 5400,
                                   .stepSeconds = 59.99,
                                   .volts = 4,
                                   .amps = 2,
                                   .ampHours = 0.5})
                             .save();
    const struct {
        int entry, unit;
        const char *format, *text;
    } cases[] = {
        {TestTime, 1, "0.00", "1.50"},   {TestTime, 4, "#,##0", "5,400,000"},
        {TestTime, 7, "0", ""},          {StepTime, -1, "D:#0.0", "  0d 00:01:0.0"},
        {Capacity, 3, "0", "1800"},      {Current, 1, "0.0E+0", "2.0E+3"},
        {Voltage, -1, "0", ""},          {SpecCapacity, 1, "0", "125"},
        {SpecCapacity, 4, "0.0", "0.5"}, {Resistance, 1, "0", "2000"},
        {Conductivity, 0, "0.0", "0.5"}, {DPT, 1, "", "15/3/2023 1:30:00.000 PM"},
        {EVTemp, 1, "0", "32"},          {DigitalIO, -1, "", "N/A"},
        {FirstVar + 20, -1, "0", "N/A"},
    };
    for (const auto &c : cases) {
        LoadRequest request = showing(path, {c.entry});
        request.columns.size = {4, 0, 0};
        request.columns.catalogue[c.entry].Units = qint8(c.unit);
        request.columns.catalogue[c.entry].Format = c.format;
        EXPECT_THAT(rowsOf(freshGrid(request)), ElementsAre(c.text)) << c.entry << " in " << c.unit;
    }
}

TEST(Cells, TheSignReachesTheColumnsBehindCurrentAndEsrSeesEveryRecord)
{
    FileBuilder file({.steps = {{" Charge "}, {" Charge "}, {"Dischrge"}}});
    file.add({.number = 1, .volts = 4, .amps = 2}).add({.number = 2, .step = 2, .volts = 3.9, .amps = 2});
    file.add({.number = 3, .mode = 2, .step = 3, .volts = 3, .amps = 4})
        .add({.number = 4, .mode = 2, .step = 3, .volts = 2, .amps = 4});
    LoadRequest request = showing(file.save(), {Power, Current, Resistance, ESR});
    request.columns.CurrSigned = true;
    request.Filters = {.FilterOn = true, .FilterSettings = {{{field::RecordNumber, op::EveryNth, "2"}}}};
    EXPECT_THAT(rowsOf(freshGrid(request)), ElementsAre("7.8|2|1.95|0", "8|-4|-0.5|0.15"));
    request.columns.CurrSigned = false;
    EXPECT_THAT(rowsOf(freshGrid(request)), ElementsAre("7.8|2|1.95|0", "8|4|0.5|0.15"));
}

TEST(Cells, EntriesOfSeveralColumns)
{
    const QByteArray profile = "[Common]\r\nDataReqs=1\r\n[Data00]\r\nID=5\r\nName=SOC\r\nBits=8";
    const QByteArray extension = legacy::entry(1, legacy::packed(5, quint64(80)))
                                 + legacy::entry(3, legacy::packed(0.f, 2.5f))
                                 + legacy::entry(5, legacy::packed(quint64(2)));
    FileBuilder file({.auxInputs = auxInputs(2), .canProfile = profile});
    file.add({.number = 1, .aux = {10, 20}, .extension = extension});
    file.section({.steps = {{"ZodeZaro"}}, .auxInputs = auxInputs(1)}).add({.number = 2, .aux = {30}});
    LoadRequest request =
        showing(file.save(), {AUX, SMB, FirstVar + 20, CAN, FirstVar + 1, FirstFlag + 1, WF});
    HideColumnsForFileType(request.columns.catalogue, formats::LegacyFile);
    const GridPtr grid = freshGrid(request);
    EXPECT_EQ(
        headingsOf(grid),
        "AUX1 [MV]|AUX2 [MV]|SOC|VAR2|GlobFlag2|WF Chg Cap(AHr)|WF Dis Cap(AHr)|WF Chg E(WHr)|WF Dis E(WHr)");
    EXPECT_THAT(rowsOf(grid), ElementsAre("20|40|80|2.5|1|N/A|N/A|N/A|N/A", "60|N/A|80|2.5|1|0|0|0|0"));
}

TEST(Cells, ARestartMayGiveInputsOtherUnitsOrSignalsAndAddSome)
{
    const auto profile = [](const char *signal) {
        return QByteArray("[Common]\r\nDataReqs=1\r\n[Data00]\r\nID=5\r\nBits=8\r\nName=") + signal;
    };
    const QByteArray extension = legacy::entry(1, legacy::packed(5, quint64(80)));
    FileBuilder file({.auxInputs = auxInputs(1), .canProfile = profile("SOC")});
    file.add({.number = 1, .aux = {10}, .extension = extension});
    file.section({.auxInputs = auxInputs(2, "  C"), .canProfile = profile("Fan")})
        .add({.number = 2, .aux = {11, 12}, .extension = extension});
    file.section({.auxInputs = auxInputs(1, " MV"), .canProfile = profile("SOC")})
        .add({.number = 3, .aux = {12}, .extension = extension});
    const GridPtr grid = freshGrid(showing(file.save(), {AUX, CAN}));
    EXPECT_EQ(headingsOf(grid), "AUX1 [MV]|AUX2 [C]|SOC");
    EXPECT_THAT(rowsOf(grid), ElementsAre("20|N/A|80", "22 [C]|24|80 [Fan]", "24|N/A|80"));
}

TEST(Cells, SmartBatteryFieldsAndScopeTracesOfAnNGFile)
{
    const QByteArray volts = item(2, test::packed<quint16>({4200}));
    NgFile file({.steps = xmlStep("Charge") + xmlStep("AMLP"),
                 .smbScan = olderSmbSettings({{"Volts", 9, 2, 0, 11}})});
    file.point({.number = 10, .mode = 1, .items = volts})
        .point({.number = 11, .mode = 1, .step = 2})
        .point({12});
    LoadRequest request =
        showing(putFile("C:\\T.001", file), {RecordNum, TestTime, Voltage, Resistance, SMB});
    request.columns.catalogue[TestTime].Format = "0.00000";
    request.columns.catalogue[TestTime].Units = 3;
    request.scopeTraces = RecordRange("10-11");
    const GridPtr grid = freshGrid(request);
    const QStringList rows = rowsOf(grid);
    ASSERT_EQ(rows.size(), 23);
    EXPECT_THAT(rows[0].toStdString(), testing::MatchesRegex(R"(10\|99\.99905\|-1\.00000000\|.*\|4\.200)"));
    EXPECT_THAT(rows[19].toStdString(), testing::StartsWith("10|100.00000|-1.00000000|"));
    EXPECT_EQ(rows[20], "10|100.00000|3|0|4.200");
    EXPECT_TRUE(grid->traceRefusals.noSamples);

    MarkDisplayedColumns(request.columns.catalogue, {RecordNum, TestTime});
    EXPECT_TRUE(freshGrid(request)->traceRefusals.noColumns);
}

TEST(Cells, NoDamagedFileBreaksAnyColumnOrCheck)
{
    Entries all(Count);
    std::iota(all.begin(), all.end(), 0);
    LoadRequest request = showing("C:\\T.001", all);
    request.ShowLostRec = true;
    request.scopeTraces = RecordRange();
    request.tolerances = {Review::Mode, Review::Limit, true};
    for (const QByteArray &whole :
         {FileBuilder({.auxInputs = auxInputs(2)}).records(1, 3).section().records(4, 5).bytes,
          QByteArray(NgFile().points(1, 3)), QByteArray(IndexedBytes().points(1, 4))}) {
        forEachMutation(whole, [&](const QByteArray &damaged) {
            putFile(request.FileName, damaged);
            const Result<GridPtr> grid = GridLoader().LoadRecordsIntoGrid(request);
            if (grid)
                EXPECT_EQ(rowsOf(*grid).size(), (*grid)->rows.size());
            else
                EXPECT_NE(grid.error(), "");
        });
    }
}

} // namespace
