#include "datamgmt/reports/tests/reportsclient.h"

#include <QComboBox>

using namespace test;
using testing::_;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// By the format's offsets.
QByteArray endVoltageData(float EndV1, float EndV2, quint16 ChartType, const QByteArray &CellType = "LR6")
{
    QByteArray data(374, ' ');
    legacy::put(data, 0, std::array<quint16, 2>{11, 1});
    const std::pair<int, QByteArray> texts[] = {
        {4, CellType}, {54, "Zinc"}, {104, "Maker"}, {162, "S-17"}, {222, "May 2030"}};
    for (const auto &[offset, text] : texts)
        data.replace(offset, text.size(), text);
    legacy::put(data, 212, std::array{EndV1, EndV2});
    legacy::put(data, 220, ChartType);
    return data;
}

class EndVoltagesReport : public ReportsClient
{
protected:
    EndVoltagesReport() { hasPreview = false; }

    std::string textOf(const QStringList &files)
    {
        const Pdf pdf = printed("KVEL Report 011", files);
        EXPECT_EQ(pdf.pageCount(), 1);
        keepPicture(pdf.picture(1, 110), QString("EndVoltages%1").arg(++pictures));
        return pdf.text(1).toStdString();
    }
    static std::vector<std::string> textFile(const QString &name)
    {
        std::vector<std::string> lines;
        for (const QString &line : must(platform::readLines("C:\\End Of Test Report\\Lab1\\" + name)))
            lines.push_back(line.toStdString());
        return lines;
    }
    // Discharges in its second cycle, and is charged afterwards.
    static QString putCharged(const QString &name)
    {
        legacy::FileBuilder file({.steps = {{"Dischrge"}, {" Charge "}, {"  End   "}}});
        for (int i = 0; i < 20; ++i) {
            const int minute = i % 10;
            file.add({.number = i + 1,
                      .mode = i < 10 ? 2 : 1,
                      .step = 1 + i / 10,
                      .cycle = 2,
                      .endCode = minute == 9 ? 130 : minute > 0,
                      .seconds = 60.0 * i,
                      .stepSeconds = 60.0 * minute,
                      .volts = i < 10 ? 1.98 - 0.1 * minute : 1.5,
                      .amps = 0.6,
                      .ampHours = 0.01 * minute});
        }
        return putFile(active + name, file.bytes);
    }
    int pictures = 0;
};

TEST_F(EndVoltagesReport, ShowsWhatEachCellDelivered)
{
    const QByteArray initialData = endVoltageData(1.72f, 1.22f, 1);
    const std::string text = textOf({putDischarge("Lot7.001", {.initialData = initialData, .minutes = 9}),
                                     putDischarge("Lot7.002", {.voltsPerMinute = 0.05, .minutes = 18})});
    EXPECT_EQ(user.seen(), QStringList());
    EXPECT_THAT(text,
                HasSubstr("Average Minimum Maximum 1.72 V t[m] Capacity [mAh] 2.0 4.0 3.0 2.0 4.0 20.0 40.0 "
                          "30.0 20.0 40.0 1.22 V t[m] Capacity [mAh] 7.0 14.0 10.5 7.0 14.0 70.0 140.0"));
    EXPECT_THAT(textFile("Lot7.txt"),
                ElementsAre(_, "", "CELL TYPE:\tLR6", "CHEMISTRY:\tZinc", "MANUFACTURER:\tMaker",
                            "EXPIRY DATE ON CELL:\tMay 2030", "SAMPLE ID:\tS-17", "TEST UNIT:\tLab1",
                            StartsWith("DISCHARGE BEGIN:\t"), StartsWith("DISCHARGE END:\t"),
                            "TEST PROCEDURE:\tLot7", "FILE NAME:\tLot7",
                            "TEST DESCRIPTION:\tBinary description", "COMMENT:\tFirst try", "", "", "",
                            "Cell No.\t1\t2", "", "", "O.C. (V)\t1.980\t1.980", "C.V. (V)\t1.850\t1.900", "",
                            "DURATION", "\t1.72V\t  2.0\t  4.0", "MEAN (M)\t\t  3.0", "\t1.22V\t  7.0\t 14.0",
                            "MEAN (M)\t\t 10.5", "", ""));
}

TEST_F(EndVoltagesReport, CountsCyclesAndLeavesOutWhatWasNotMeasured)
{
    QLocale::setDefault(QLocale::German);
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::system()); });
    const Discharge cell{.initialData = endVoltageData(1.72f, 1.52f, 0), .minutes = 9};
    const QStringList files = {putFile(active + "Lot7.001", "no data"), putDischarge("Lot7.002", cell),
                               putCharged("Lot7.003"), putDischarge("Lot7.004", {.minutes = 3})};
    const std::string text = textOf(files);
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_THAT(user.seen().first().toStdString(), HasSubstr("Lot7.001"));
    // The last cell never comes down to 1.52 V; what it delivered by then counts.
    EXPECT_THAT(text, HasSubstr("1,52 V cyc Capacity [mAh] 0 1 1 0 1 40,0 40,0 30,0 36,7 30,0 40,0 OCV[V]"));
    const std::vector<std::string> lines = textFile("Lot7.txt");
    EXPECT_THAT(lines, Contains("O.C. (V)\t0,000\t1,980\t1,980\t1,980"));
    EXPECT_THAT(lines, Contains("\t1,52V\t-1\t0\t1\t-1"));
    EXPECT_THAT(lines, Contains("MEAN (C)\t\t\t\t  0,5"));
}

TEST_F(EndVoltagesReport, TellsWhyItHasNoEndVoltages)
{
    textOf({putDischarge("Lot7.001")});
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_THAT(user.seen().first().toStdString(), HasSubstr("end voltages"));
}

TEST_F(EndVoltagesReport, FitsOnThePaperWithEightCellsAndLongTexts)
{
    const QByteArray initialData =
        endVoltageData(1.72f, 1.22f, 2, "Wide TEXT of the full length; ABCDEFGHIJKLMNOPQRST");
    QStringList files;
    for (int cell = 1; cell <= 8; ++cell)
        files << putDischarge(QString("A long name of a lot %1 of cells.%1").arg(cell, 3, 10, QChar(u'0')),
                              {.initialData = initialData, .voltsPerMinute = 0.001, .minutes = 900});
    EXPECT_THAT(textOf(files), HasSubstr("…"));
}

} // namespace
