#include "datamgmt/reports/tests/reportsclient.h"

using namespace test;
using testing::HasSubstr;

namespace {

// By the format's offsets.
QByteArray demands(float MinCap, float MinPlateauV)
{
    QByteArray data(609, ' ');
    legacy::put(data, 0, std::array<quint16, 2>{6, 0});
    data.replace(260, 5, "2 Ohm");
    data.replace(280, 8, "A. Smith");
    legacy::put(data, 300, std::array{MinCap, MinPlateauV});
    return data;
}

// Falls by 0.01 V a minute from 12.95 V.
struct BatteryReports : ReportsClient {
    static QString putBattery(const QString &name, int minutes,
                              const QByteArray &initialData = demands(0.5f, 12.8f))
    {
        const QString path =
            putDischarge(name, {.initialData = initialData, .voltsPerMinute = 0.01, .minutes = minutes});
        const QByteArray rangeOfCell = legacy::packed(1.0f, 6.0f),
                         rangeOfBattery = legacy::packed(12.0f, 17.0f);
        return putFile(path, contentOf(path).replace(rangeOfCell, rangeOfBattery));
    }
};

TEST_F(BatteryReports, PrintALabelForEach)
{
    struct Case {
        QString name;
        QByteArray initialData;
        const char *text;
    };
    const QString wide = "Wide TEXT of the full length of a name, ABCDEFGHIJKLMNOPQRST";
    for (const Case &c : {Case{"Cycling-0042.003", demands(0.5f, 12.8f),
                               "Cycling-0042 15 Mar 2023 003 2 Ohm 0.40 Ah; 80 % OK A. Smith"},
                          Case{"7.004", demands(0, 13), "7 15 Mar 2023 004 2 Ohm 0.40 Ah Fail A. Smith"},
                          Case{wide + ".005", dischargeData(), "15 Mar 2023 005 0.40 Ah"}}) // with no demands
        EXPECT_THAT(printedText("KVEL Report 004", {putBattery(c.name, 40, c.initialData)}),
                    HasSubstr(c.text));
    EXPECT_EQ(user.seen(), QStringList());
}

TEST_F(BatteryReports, AskOnceForThePrinterOfAllLabels)
{
    hasPreview = false;
    int questions = 0, labels = 1; // whose file is chosen
    widgets::FileChooser before;
    const Pdf last =
        printed("KVEL Report 004", {putBattery("A.001", 9), putBattery("B.002", 9), putBattery("C.003", 9)},
                [&](QWidget &dialog) {
                    click(dialog, "PreviewCheckBox");
                    before = widgets::setFileChooser([&](const widgets::FileRequest &) {
                        ++labels;
                        return QStringList(outputPath);
                    });
                    onceOpen("PrintDialog", [&](QWidget &options) {
                        ++questions;
                        static_cast<QDialog &>(options).accept();
                    });
                });
    widgets::setFileChooser(before);
    EXPECT_EQ(labels, 3);
    EXPECT_EQ(questions, 1);
    EXPECT_TRUE(last.text(1).startsWith("C")) << last.text(1).toStdString();
}

TEST_F(BatteryReports, PrintTwoChartsOnAPage)
{
    const QStringList files = {putBattery("ABC_123.001", 85), putBattery("ABC_124.001", 45),
                               active + "None.001", putBattery("Cycling-5.001", 60)};
    const std::string text = printedText("KVEL Report 006", files);
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_THAT(user.seen().first().toStdString(), HasSubstr("None.001"));
    EXPECT_EQ(Pdf(outputPath).pageCount(), 2);
    for (const char *part :
         {"ABC, serial # 123, 15 Mar 2023", "12.6V at midpoint, 0.850 AH, 1.275 WH, 1hr25min",
          "0.450 AH, 0.675 WH, 45min", "Cycling-5, serial # , 15", "1hr0min"})
        EXPECT_THAT(text, HasSubstr(part));
}

} // namespace
