#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/core/exports/exports.h"
#include "datamgmt/tests/clientfixture.h"
#include "platform/files/paths.h"
#include "testing/fulldisk.h"
#include "testing/programs.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QScopeGuard>

#include <clocale>

using namespace datamgmt;
using namespace test;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

class Exports : public testing::Test
{
protected:
    QString save(const QString &ending)
    {
        const auto format = std::ranges::find(exportFormats(), ending, &ExportFormat::ending);
        const QString path = "C:\\Export" + ending;
        must(format->save(path, table, [](double) { return true; }));
        return platform::nativePath(path);
    }

    using Cell = sheets::Table::Cell;
    sheets::Table table{.columns = {{"Time/h", [](size_t row) { return Cell(0.5 * double(row)); }},
                                    {"Cell <7>, \"new\" \u03A9",
                                     [](size_t row) { return row == 1 ? Cell() : Cell(-1.25e-7); }},
                                    {"Color", [](size_t) { return Cell("it's"); }}},
                        .rowCount = 3};
};

TEST_F(Exports, AreReadByOtherPrograms)
{
    save(".csv");
    EXPECT_THAT(contentOf("C:\\Export.csv").toStdString(),
                testing::EndsWith("\r\n0,-1.25E-7,'it''s'\r\n0.5,,'it''s'\r\n1,-1.25E-7,'it''s'\r\n"));

    const QString names = "Cell <7>, \"new\" \u03A9";
    EXPECT_THAT(contentOf("C:\\Export.csv").toStdString(),
                StartsWith("\uFEFF'Time/h','Cell <7>. \"new\" \u03A9','Color'\r\n"));
    const std::string xls = outputOf("xls2csv", {"-d", "utf-8", save(".xls")}).toStdString();
    EXPECT_THAT(xls, HasSubstr("\"Time/h\",\"Cell <7>, \"\"new\"\" \u03A9\",\"Color\""));
    EXPECT_THAT(xls, HasSubstr("\"0.5\",,\"it's\""));
    const std::string xlsx = outputOf("xlsx2csv", {save(".xlsx")}).toStdString();
    EXPECT_THAT(xlsx, StartsWith("Time/h,\"Cell <7>, \"\"new\"\" \u03A9\",Color"));
    EXPECT_THAT(xlsx, HasSubstr("0.5,,it's"));

    EXPECT_EQ(outputOf("xmllint", {"--xpath", "string(/chart/row[1]/value[2])", save(".xml")}),
              names.toUtf8() + "\n");
    EXPECT_THAT(
        outputOf("xmllint", {"--html", "--xpath", "string(//tr[3]/td[3])", save(".html")}).toStdString(),
        HasSubstr("it's"));
    save(".json");
    const QJsonArray rows = QJsonDocument::fromJson(contentOf("C:\\Export.json")).array();
    EXPECT_EQ(rows, (QJsonArray{QJsonArray{"Time/h", names, "Color"}, QJsonArray{0, -1.25e-7, "it's"},
                                QJsonArray{0.5, QJsonValue(), "it's"}, QJsonArray{1, -1.25e-7, "it's"}}));
}

TEST_F(Exports, HaveNoSignInANameThatBeginsAColumn)
{
    table.columns[1].name = "V of Cell 12,5 Ah.001; Charge";
    save(".txt");
    save(".csv");
    const char name[] = "'V of Cell 12.5 Ah.001. Charge'";
    EXPECT_THAT(contentOf("C:\\Export.txt").toStdString(),
                StartsWith(std::string("'Time/h'\t") + name + "\t"));
    EXPECT_THAT(contentOf("C:\\Export.csv").toStdString(), StartsWith(std::string("'Time/h',") + name + ","));
}

TEST_F(Exports, AreInUtf8ThatOtherProgramsKnow)
{
    table.columns[1].name = "Müller 60 °C";
    for (const char *ending : {".txt", ".csv"}) {
        save(ending);
        EXPECT_THAT(contentOf(QString("C:\\Export") + ending).toStdString(),
                    testing::AllOf(StartsWith("\uFEFF'Time/h'"), HasSubstr("'Müller 60 °C'")));
    }
}

TEST_F(Exports, HaveNoFractionThatAnotherRegionTakesForThousands)
{
    table.columns[0].cell = [](size_t) { return Cell(21.685); };
    save(".csv");
    EXPECT_THAT(contentOf("C:\\Export.csv").toStdString(), HasSubstr("\r\n21.6850,"));
    save(".html");
    EXPECT_THAT(contentOf("C:\\Export.html").toStdString(),
                HasSubstr("<td sdval=\"21.6850\" sdnum=\"1033;\">21.6850</td>"));
}

TEST_F(Exports, OnlyTextFilesHaveTheDecimalSignOfTheirReaders)
{
    QLocale::setDefault(QLocale::German);
    const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    save(".txt");
    save(".csv");
    EXPECT_THAT(contentOf("C:\\Export.txt").toStdString(), HasSubstr("\r\n0,5\t\t'it''s'\r\n"));
    EXPECT_THAT(contentOf("C:\\Export.csv").toStdString(), HasSubstr("\r\n0.5,,'it''s'\r\n"));
}

TEST_F(Exports, AWorkbookIsSoundWhereTheDecimalSignIsAComma)
{
    const QString folder = platform::nativePath("C:\\");
    outputOf("localedef", {"-i", "de_DE", "-f", "UTF-8", folder + "/de_DE.UTF-8"});
    qputenv("LOCPATH", folder.toUtf8());
    const bool isSet = std::setlocale(LC_NUMERIC, "de_DE.UTF-8");
    qunsetenv("LOCPATH"); // with which the C library would leak at each new locale
    ASSERT_TRUE(isSet);
    const auto restore = qScopeGuard([] { std::setlocale(LC_NUMERIC, "C"); });
    EXPECT_THAT(outputOf("xlsx2csv", {save(".xlsx")}).toStdString(), HasSubstr("0.5,,it's"));
}

TEST_F(Exports, LeaveAFormerFileWholeWhenTheDiskIsFull)
{
    table.rowCount = 60000;
    for (const ExportFormat &format : exportFormats()) {
        const QString path = putFile("C:\\Former" + format.ending, "former");
        const FullDisk full(20000);
        EXPECT_FALSE(format.save(path, table, [](double) { return true; })) << format.ending.toStdString();
        EXPECT_EQ(contentOf(path), "former") << format.ending.toStdString();
    }
}

TEST_F(Client, ExportsAChosenCurveButNeverOverTestData)
{
    const QString cell = putCell("Cell1.001", 2);
    start({cell});
    const QByteArray recorded = contentOf(cell);
    onceOpen("ExportForm", [](QWidget &dialog) {
        lookAt(dialog);
        child<QComboBox>(dialog, "SeriesComboBox").setCurrentIndex(1);
        click(dialog, "FormatRadioGroup1");
        click(dialog, "PtColorsCheckBox");
        click(dialog, "SeriesFormatCheckBox");
        click(dialog, "ExportBtn");
    });
    {
        FileAnswers answers({cell, charts + "Volts.csv"});
        choose("ExportthischartasData1");
        EXPECT_EQ(answers.requests.front().start, charts + "V of Cell1.001.csv");
    }
    EXPECT_EQ(contentOf(cell), recorded);
    EXPECT_THAT(contentOf(charts + "Volts.csv").toStdString(),
                StartsWith("'Record','Time/h','V of Cell1.001','Color'\r\n1,0.0167,3.6000,'#0000ff'\r\n"));
    EXPECT_EQ(user.seen().last(), "Data has been exported.");

    onceOpen("ExportForm", [](QWidget &dialog) { click(dialog, "ExportBtn"); });
    FileAnswers answers({});
    choose("ExportthischartasData1");
    EXPECT_EQ(answers.requests.front().start, charts + "Cell1.001.txt");
}

TEST_F(Client, TellsThatTheExportOfALimitedChartMayBeAPart)
{
    start({putCell("Cell1.001", 60)});
    FileAnswers answers({charts + "All.txt", charts + "Part.txt"});
    const auto exported = [&] {
        onceOpen("ExportForm", [](QWidget &dialog) { click(dialog, "ExportBtn"); });
        choose("ExportthischartasData1");
        return user.seen().last();
    };
    EXPECT_EQ(exported(), "Data has been exported.");
    activeChild()->findChild<ChartView *>()->fixLimits(XAxis, {0, 0.5});
    choose("Refresh1");
    EXPECT_EQ(exported(), "Data has been exported. What lies beyond the chart's X axis may be missing.");
    EXPECT_LT(contentOf(charts + "Part.txt").size(), contentOf(charts + "All.txt").size());
}

TEST_F(Client, ExportsBothLevelsOfAPulseWithItsCurve)
{
    legacy::FileBuilder cell({.steps = {{"Pls Dis "}, {"  End   "}}});
    for (int i = 0; i < 4; ++i)
        cell.add({.number = i + 1,
                  .mode = 20,
                  .endCode = i % 2 ? 33 : 34,
                  .seconds = i + 1.0,
                  .volts = i % 2 ? 3.7 : 3.6,
                  .amps = 2});
    // Another tester has a cell of that name.
    start({putFile(active + "Cell1.001", cell.bytes),
           putFile("C:\\Lab2\\Active\\Cell1.001", contentOf(putCell("Cell2.002", 3, 3.2)))});
    onceOpen("ExportForm", [](QWidget &dialog) {
        auto &series = child<QComboBox>(dialog, "SeriesComboBox");
        QStringList offered;
        for (int i = 0; i < series.count(); ++i)
            offered << series.itemText(i);
        EXPECT_EQ(offered.count("V of Cell1.001"), 2) << offered.join(u'|').toStdString();
        EXPECT_FALSE(offered.contains(QString()));
        series.setCurrentIndex(int(offered.indexOf("V of Cell1.001")));
        click(dialog, "ExportBtn");
    });
    FileAnswers answers({charts + "Volts.txt"});
    choose("ExportthischartasData1");
    EXPECT_THAT(contentOf(charts + "Volts.txt").toStdString(),
                testing::AllOf(HasSubstr("\t3.59998"), HasSubstr("\t3.70000"), Not(HasSubstr("\t3.2"))));
}

TEST(ExportSizes, AreCheckedBeforeAnythingIsWritten)
{
    const sheets::Table large{.columns = {{"X", {}}}, .rowCount = 65536};
    for (const ExportFormat &format : exportFormats())
        EXPECT_EQ(checkSize(large, format).has_value(), format.ending != u".xls")
            << format.ending.toStdString();
    EXPECT_EQ(checkSize(large, exportFormats()[2]).error(),
              "A sheet of an .xls file has 65536 rows, and these are 65537. Please use the .xlsx format.");
}

} // namespace
