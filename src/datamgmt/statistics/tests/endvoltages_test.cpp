#include "datamgmt/statistics/endvoltages/endvoltagegrid.h"
#include "datamgmt/statistics/tests/statisticsclient.h"
#include "formats/datafile/indexed/indexedrecords.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/ng/ngfile.h"
#include "printing/tests/support/printing.h"

#include <QListWidget>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST(MinutesToDHMS, RoundsToWholeSecondsFirst)
{
    struct Case {
        double minutes;
        const char *text;
    };
    for (const Case &each : {Case{130, "02:10:00"}, Case{129.9999, "02:10:00"}, Case{90.5, "01:30:30"},
                             Case{1501.5, "1d 01:01:30"}, Case{1439.995, "1d 00:00:00"}, Case{0, "00:00:00"}})
        EXPECT_EQ(MinutesToDHMS(each.minutes), each.text);
}

// By the format's offsets.
QByteArray fraFile()
{
    Image file(128);
    file.put<qint16>(4, 4).put<qint32>(52, 2);
    const auto add = [&](int pointer, const QByteArray &section) {
        file.put<qint32>(pointer, qint32(file.add(section))).put<qint32>(pointer + 4, qint32(section.size()));
    };
    add(12, "Sweep");
    add(28, "Cold");
    add(36, QByteArray(8, 0) + QByteArray("From 1 kHz").leftJustified(255, 0) + QByteArray(260, 0));
    file.put<qint32>(8, qint32(file.add(QByteArray(8, 0) + QByteArray("Lab1").leftJustified(25, ' '))));
    return file.put<qint32>(44, qint32(file.size()));
}

class EndVoltages : public StatisticsClient
{
protected:
    // Rests at 1.98 V, and falls from 1.95 V by 0.1 V in so many minutes, 0.01 Ah each. After a rest it goes
    // on.
    static QString putPrimaryCell(const QString &name, int minutes = 1)
    {
        legacy::FileBuilder file({.steps = {{"  Rest  "}, {"Dischrge"}, {"  Rest  "}, {"Dischrge"}}});
        int number = 0;
        const auto rest = [&](int step) {
            for (const int endCode : {0, 130})
                file.add({.number = ++number, .mode = 4, .step = step, .endCode = endCode, .volts = 1.98});
        };
        const auto discharge = [&](int step, int first, int last) {
            for (int i = first; i <= last; ++i) {
                const int inStep = (i - first) * minutes;
                file.add({.number = ++number,
                          .mode = 2,
                          .step = step,
                          .endCode = i == first  ? 0
                                     : i == last ? 130
                                                 : 1,
                          .seconds = 600.0 + 60 * i * minutes,
                          .stepSeconds = 60.0 * inStep,
                          .volts = 1.95 - 0.1 * i,
                          .ampHours = 0.01 * inStep});
            }
        };
        rest(1);
        discharge(2, 0, 3);
        rest(3);
        discharge(4, 3, 5);
        return putFile(active + name, file.bytes);
    }

    void openPrimary(const QStringList &cells) { openNew("ChartTypeRG3", cells); }

    void changeOptions(const std::function<void(QWidget &)> &change)
    {
        onceOpen("StatsOptionsForm", [&](QWidget &dialog) {
            change(dialog);
            click(dialog, "OKBtn");
        });
        choose("Options2");
    }
    QByteArray saveAndOpenAgain(const char *section, const QString &caption)
    {
        const QStringList shown = rows();
        const auto save = [&](const QString &name) {
            FileAnswers answers({charts + name});
            choose("Savethischart1");
            const QByteArray file = contentOf(charts + name);
            return file.sliced(file.indexOf(section));
        };
        const QByteArray saved = save("One.QCF");
        FileAnswers answers({charts + "One.QCF"});
        choose("OpenChart1");
        EXPECT_EQ(rows(), shown);
        EXPECT_EQ(activeChild()->windowTitle(), caption + ":    One.QCF");
        EXPECT_EQ(save("Two.QCF"), saved);
        return saved;
    }
    std::vector<double> values(int row) const
    {
        std::vector<double> values;
        for (int column = 1; column < grid().columnCount(); ++column)
            values.push_back(std::isnan(grid().value(row, column)) ? -1 : grid().value(row, column));
        return values;
    }
    // The converter's count is worth a thousandth of a minute here.
    static auto near(auto... values) { return ElementsAre(testing::DoubleNear(values, 2e-3)...); }
};

TEST_F(EndVoltages, StandBelowEachOtherWithTheirSummary)
{
    openPrimary({putPrimaryCell("A.001"), putPrimaryCell("B.002", 3)});
    lookAt(*window, "PrimaryStatistics");
    EXPECT_EQ(rows().first(), "|OCV|CCV|1.800 V|1.700 V|1.600 V|1.500 V");
    EXPECT_THAT(values(1), near(1.98, 1.95, -1, -1, -1, -1));
    EXPECT_THAT(values(2), near(-1, -1, 1.5, 2.5, 3.5, 4.5));
    EXPECT_THAT(values(4), near(-1, -1, 0.015, 0.025, 0.005, 0.015));
    EXPECT_THAT(values(5), near(-1, -1, 0.015, 0.025, 0.035, 0.045));
    EXPECT_THAT(values(7), near(-1, -1, 4.5, 7.5, 10.5, 13.5));
    EXPECT_THAT(rows().mid(11, 3), ElementsAre("||||||", "SUMMARY||||||", testing::_));
    EXPECT_THAT(values(14), near(-1, -1, 3, 5, 7, 9));
}

TEST_F(EndVoltages, FollowTheirOptions)
{
    openPrimary({putPrimaryCell("A.001"), putPrimaryCell("B.002", 60)});
    changeOptions([](QWidget &dialog) {
        lookAt(dialog);
        click(dialog, "TimeBaseRadioGroup4");
        click(dialog, "MilliCheckBox");
        click(dialog, "OCV_CCVCheckBox");
        type(dialog, "HiVEEdit", "1.75");
        type(dialog, "VbEPEdit", "0.2");
        for (int column = 0; column < 9; ++column)
            child<QListWidget>(dialog, "CurvesCheckListBox").item(column)->setCheckState(Qt::Checked);
    });
    lookAt(*window, "PrimaryStatisticsOfAllKinds");
    EXPECT_THAT(rows().first(11),
                ElementsAre("|1.750 V|1.550 V", "A.001||", "   Load Time|00:02:00|00:04:00",
                            "   Test Time|00:12:00|00:14:00", "   Step Time|00:02:00|00:01:00",
                            "   Cycle|1.0000|1.0000", "   Capacity|19.9981|10.0000",
                            "   Tot. Capacity|19.9981|40.0000", "   Energy|0.0000|0.0000",
                            "   Tot. Energy|0.0000|0.0000", "   Pulses|1.0000|2.0000"));
}

TEST_F(EndVoltages, AreSavedAndOpenedAgain)
{
    openPrimary({putPrimaryCell("A.001"), putPrimaryCell("B.002", 60)});
    changeOptions([](QWidget &dialog) {
        click(dialog, "TimeBaseRadioGroup2");
        click(dialog, "MicroCheckBox");
    });
    const QByteArray saved = saveAndOpenAgain("Primary Statistics Chart", "Statistics Primary");
    EXPECT_THAT(saved.toStdString(),
                testing::AllOf(HasSubstr("\tTimeBase\t2\r\n\t\tHiEndV\t1.79999995231628\r\n"),
                               HasSubstr("\tYScale\t1\t0.0166666675359011\r\n"),
                               HasSubstr("\tDataType\t9\tPCnt\r\n")));
}

TEST_F(EndVoltages, OutliveRubbishInAChartFile)
{
    putFile(charts + "Rubbish.QCF",
            "**********Trevik Chart File**********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\n"
            "Primary Statistics Chart\t1\r\n\tChart settings\r\n\t\tTimeBase\t9\r\n\t\tHiEndV\thigh\r\n"
            "\t\tEndVStep\t0\r\n\tCurve\t1\r\n\t\tDataFileName\t"
                + putPrimaryCell("A.001").toLatin1()
                + "\r\n\t\tPlotted\t51\tTRUE\r\n\t\tDataType\t4\tNone\r\n\t\tYOffset\t5\r\n");
    start();
    FileAnswers answers({charts + "Rubbish.QCF"});
    choose("OpenChart1");
    EXPECT_THAT(user.seen(), ElementsAre("These values can't be read and were left at their defaults: "
                                         "line 8: HiEndV, line 12: Plotted, line 14: YOffset"));
    EXPECT_EQ(rows().first(), "|OCV|CCV|1.800 V|1.700 V|1.600 V|1.500 V");
    EXPECT_THAT(values(2), near(-1, -1, 1.5, 2.5, 3.5, 4.5));
    EXPECT_EQ(values(3), values(2)); // an unknown value is the load time
}

TEST_F(EndVoltages, OpenThoughDamaged)
{
    openPrimary({putPrimaryCell("A.001")});
    openDamaged("Primary Statistics Chart");
}

TEST_F(EndVoltages, OfAFileThatFailsKeepNoOtherFileOut)
{
    openPrimary({putPrimaryCell("A.001"), putPrimaryCell("B.002"), putPrimaryCell("C.003", 3)});
    const QStringList ofLast = rows().mid(11, 5);
    must(platform::removeFile(active + "A.001"));
    putFile(active + "B.002", "Rubbish");
    choose("Refresh1");
    EXPECT_EQ(rows().mid(1, 5), ofLast);
    EXPECT_EQ(rows().mid(9, 4), ofLast.mid(1)); // the average
    EXPECT_THAT(user.seen(), ElementsAre("A.001 no longer exists in Active or Archive folder.\nCannot open "
                                         + active + "B.002\nNot valid Trevik binary or indexed file."));
}

// Rests of 10 s and loads of 20 s in turn, or the reverse. The load draws the cell to 1.75, 1.65 and 1.55 V.
struct PulsedCell {
    QByteArray first, second; // A
    struct Moment {
        int endCode, seconds;
        double volts;
    };
    std::vector<Moment> moments() const
    {
        std::vector<Moment> moments = {{0, 0, 1.95}};
        for (int pulse = 0; pulse < 3; ++pulse) {
            const double loaded = 1.75 - 0.1 * pulse, rested = 1.9;
            moments.push_back({34, 30 * pulse + 10, first == "0" ? rested : loaded});
            moments.push_back({33, 30 * pulse + 30, second == "0" ? rested : loaded});
        }
        return moments;
    }

    QByteArray legacyFile() const
    {
        legacy::FileBuilder file({.steps = {{"PulseDis", "Current ", first, "NNN", second}, {"  End   "}}});
        for (int number = 0; const Moment &m : moments())
            file.add({.number = ++number,
                      .mode = 20,
                      .endCode = m.endCode,
                      .seconds = double(m.seconds),
                      .stepSeconds = double(m.seconds),
                      .volts = m.volts});
        return file.bytes;
    }
    QByteArray ngFile() const
    {
        const QByteArray ends = tag("Ends", xmlEnd("StepTime", " = ", second));
        NgFile file({.steps = xmlStep("PulseDis", "Current ", first, ends) + xmlStep("  End   ")});
        for (quint32 number = 0; const Moment &m : moments()) {
            const NgPoint point{
                .number = ++number, .mode = 20, .endCode = quint16(m.endCode), .volts = m.volts};
            file.raw(point.bytes().put<quint64>(90, quint64(m.seconds) * 1'000'000));
        }
        return file;
    }
    QByteArray indexedFile() const
    {
        const QByteArray pulse = binaryRow("PulseDis", "Current ", first).replace(107, second.size(), second);
        IndexedBytes file;
        file.section(54, binaryRow("") + pulse + binaryRow("  End   "), 2);
        for (int number = 0; const Moment &m : moments()) {
            const IndexedPoint point{
                .number = ++number, .mode = 20, .endCode = quint8(m.endCode), .volts = float(m.volts)};
            file.raw(point.bytes().put<double>(26, m.seconds / 60.));
        }
        return file;
    }
};

TEST_F(EndVoltages, AreThoseUnderLoadOfAPulseInEachFormat)
{
    const PulsedCell early{"2", "0"}, late{"0", "2"};
    openPrimary({putFile(active + "A.001", early.legacyFile()), putFile(active + "B.002", early.ngFile()),
                 putFile(active + "C.003", early.indexedFile()), putFile(active + "D.004", late.legacyFile()),
                 putFile(active + "E.005", late.ngFile()), putFile(active + "F.006", late.indexedFile())});
    changeOptions([](QWidget &dialog) { click(dialog, "TimeBaseRadioGroup0"); });
    EXPECT_EQ(rows().first(), "|OCV|CCV|1.800 V|1.700 V|1.600 V");
    constexpr int rowsOfFile = 5;
    for (int file = 0; file < 6; ++file) {
        SCOPED_TRACE(rows()[1 + rowsOfFile * file].toStdString());
        EXPECT_THAT(values(1 + rowsOfFile * file),
                    ElementsAre(-1, testing::DoubleNear(1.75, 1e-3), -1, -1, -1));
        const std::vector<double> loadTimes = values(2 + rowsOfFile * file);
        EXPECT_THAT(std::span(loadTimes).last(2),
                    file < 3 ? ElementsAre(testing::DoubleNear(15, 0.1), testing::DoubleNear(25, 0.1))
                             : ElementsAre(testing::DoubleNear(30, 0.1), testing::DoubleNear(50, 0.1)));
    }
}

// Rests at 4.1 V, and falls from 4 V by 0.5 V in 30 minutes.
QString putIndexedCell(const QString &name)
{
    IndexedBytes file;
    using formats::indexed::TIndexHdr;
    file.field<qint16>(offsetof(TIndexHdr, TestCh), 17)
        .field<double>(offsetof(TIndexHdr, StartDateTime), 45000)
        .words(offsetof(TIndexHdr, TestNamePtr), "Storage")
        .words(offsetof(TIndexHdr, TestDescPtr), "At 45 degrees");
    for (int i = 0; i < 6; ++i) {
        Image point = IndexedPoint{.number = i + 1,
                                   .cycle = 1,
                                   .mode = quint8(i == 0 ? 4 : 2),
                                   .endCode = quint8(i > 1),
                                   .volts = i == 0 ? 4.1F : 4.5F - 0.5F * i}
                          .bytes();
        const double minutes = std::max(0, i - 1) * 30;
        file.raw(point.put<double>(18, minutes + 1).put<double>(26, minutes).put<float>(34, 0.5F * i));
    }
    file.restart().words(offsetof(TIndexHdr, TestNamePtr), "Repeated");
    return putFile(name, file);
}

TEST_F(EndVoltages, OfTheDatabaseComeFromIndexedAndFraFiles)
{
    const QString cell = putIndexedCell(active + "A.017");
    openNew("ChartTypeRG5", {cell, putFile(active + "Z.FRA01_003", fraFile())});
    changeOptions([](QWidget &dialog) {
        EXPECT_FALSE(dialog.findChild<QWidget *>("ShowCycleSpinEdit"));
        type(dialog, "HiVEEdit", "3.75");
        type(dialog, "VbEPEdit", "1");
    });
    lookAt(*window, "DatabaseStatistics");
    EXPECT_THAT(rows().first(8),
                ElementsAre("|OCV|CCV|3.750 V|2.750 V", "A.017|4.1000|4.0000||",
                            "   Load Time|||15.0000|75.0000", "   Cycle|||1.0000|1.0000",
                            "   Capacity|||0.7500|1.7500", "   Tot. Capacity|||0.7500|1.7500",
                            "Z.FRA01_003||||", "   Load Time||||"));
    EXPECT_FALSE(saveAndOpenAgain("Database Type 1 Chart", "KVEL Database").contains("ShowCycle"));

    must(platform::makeFolders(system + "\\Archive"));
    must(platform::moveFile(active + "Z.FRA01_003", system + "\\Archive\\Z.FRA01_003"));
    choose("Refresh1");
    const StatisticsHeader &header = dynamic_cast<StatisticsWindow &>(*activeChild()).statistics().header;
    EXPECT_EQ(header.name, "A; Z; ");
    EXPECT_EQ(header.channel, "17; 3; ");
    EXPECT_EQ(header.procedure, "Storage; Sweep; ");
    EXPECT_EQ(header.description, "At 45 degrees; From 1 kHz; ");

    onceOpen("DataFilePickerDlg", [](QWidget &files) {
        onceOpen("DataFilePickerDlg", [](QWidget &procedures) {
            const auto &lines = child<QListWidget>(procedures, "DataFileListBox");
            EXPECT_EQ(lines.item(0)->text(), "Storage.000:  At 45 degrees");
            onceOpen("ProcForm", [](QWidget &form) { click(form, "CloseBtn"); });
            click(procedures, "OKBtn");
        });
        click(files, "OKBtn");
    });
    choose("ShowTestProcedure1");
    EXPECT_EQ(user.seen(), QStringList());

    EXPECT_EQ(activeChild()->AddFile(putPrimaryCell("L.001")).error(),
              active + "L.001 could not be opened\nIt is neither an indexed data file nor an FRA data file.");
}

TEST_F(EndVoltages, OfTheDatabaseArePrintedWithTheTextsOfAllFiles)
{
    openNew("ChartTypeRG5", {putIndexedCell(active + "A.017"), putIndexedCell(active + "B.018")});
    changeOptions([](QWidget &dialog) { type(dialog, "HiVEEdit", "3.75"); });
    const auto acceptPrinter = [] {
        onceOpen("PrintDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).accept(); });
    };
    printToFile();
    onceOpen("PreviewForm", [&](QWidget &preview) {
        acceptPrinter();
        click(preview, "btnPrint");
        press(preview, Qt::Key_Escape);
    });
    choose("Print2");
    const Pdf alone(outputPath);
    keepPicture(alone.picture(1, 110), "DatabaseOnPaper");
    for (const char *text : {"KVEL Primary Statistics", "A; B;", "17; 18;", "Test end date:", "3.750 V"})
        EXPECT_TRUE(alone.text(1).contains(text)) << text;
    EXPECT_FALSE(alone.text(1).contains("Cycle:"));

    must(platform::removeFile(outputPath));
    acceptPrinter();
    printToFile();
    choose("Print1");
    const Pdf all(outputPath);
    keepPicture(all.picture(1, 110), "DatabaseAmongAll");
    EXPECT_TRUE(all.text(1).contains("3.750 V"));
}

} // namespace
