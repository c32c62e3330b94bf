#include "datamgmt/reports/endoftest/cellname.h"
#include "datamgmt/reports/tests/reportsclient.h"

#include <QComboBox>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST(CellName, OnlyTheLastPointBeginsTheExtension)
{
    struct Case {
        const char *file, *name;
        int rack, block, place, channel;
    };
    for (const Case &c :
         {Case{"C:\\a.b\\Lot7.012", "Lot7", 0, 0, 0, 12}, Case{"Lot7.3.8.12.dat", "Lot7", 3, 8, 12, 0},
          Case{"Cell 4.2V.007", "Cell 4.2V", 0, 0, 0, 7}, Case{"Cell 4.2.007", "Cell 4.2", 0, 0, 0, 7}}) {
        const CellName name(c.file);
        EXPECT_EQ(name.name, c.name);
        EXPECT_THAT((std::array{name.rack, name.block, name.place, name.channel}),
                    ElementsAre(c.rack, c.block, c.place, c.channel))
            << c.file;
    }
}

class EndOfTestReport : public ReportsClient
{
protected:
    std::string textOf(const QStringList &files, std::function<void(QWidget &)> edit = {})
    {
        const Pdf pdf = printed(name, files, std::move(edit));
        QString text;
        for (int page = 1; page <= pdf.pageCount(); ++page) {
            keepPicture(pdf.picture(page, 110), QString("EndOfTest%1").arg(++pictures));
            text += pdf.text(page);
        }
        return text.toStdString();
    }

    static inline const QString name = "KVEL Report 001";
    int pictures = 0;
};

TEST_F(EndOfTestReport, ShowsHowLongEachCellLasted)
{
    const QStringList cells = {putDischarge("Lot7.001"),
                               putDischarge("Lot7.002", {.voltsPerMinute = 0.05, .minutes = 20}),
                               putDischarge("Lot7.003", {.minutes = 3})}; // never comes down to 1.5 V
    const std::string text = textOf(cells, [](QWidget &dialog) { lookAt(dialog); });
    EXPECT_EQ(user.seen(), QStringList());
    EXPECT_THAT(text, HasSubstr("DURATION 4.5 9.0 MEAN (M) 6.8 1.60V (M) 3.5 7.0 1.55V"));
}

TEST_F(EndOfTestReport, MeasuresAllCellsOnOneLadderDownToTheirEndVoltage)
{
    const Discharge battery{.fromVolts = 5.9, .minutes = 30};
    const QByteArray initialData = dischargeData(4.8f); // the first file's holds for all
    const std::string text =
        textOf({putDischarge("Lot7.004", {.initialData = initialData}), putDischarge("Lot7.005", battery)});
    EXPECT_THAT(
        text,
        HasSubstr("DURATION 0.0 11.0 MEAN (M) 5.5 6.60V (M) 0.0 0.0 6.30V (M) 0.0 0.0 6.00V (M) 0.0 0.0 "
                  "5.70V (M) 0.0 2.0"));
    EXPECT_THAT(text, HasSubstr("4.80V (M) 0.0 11.0 4.50V (M) 0.0 14.0 BATTERY"));
}

TEST_F(EndOfTestReport, KeepsBothCellsThatClaimOnePlaceInTheRack)
{
    const std::string text = textOf({putDischarge("Lot7.3.8.12.dat"), putDischarge("Lot8.3.8.12.dat")});
    EXPECT_THAT(text, HasSubstr("Cell No. 12 13 O.C. (V) 1.980 1.980 C.V. (V) 1.850 1.850"))
        << "not the voltage at the moment when the load is switched on";
    EXPECT_THAT(text, HasSubstr("BATTERY DISCHARGE TEST Rack: 3, Block: 8"));
}

TEST_F(EndOfTestReport, TakesOverWhatTheUserTyped)
{
    const std::string text = textOf({putDischarge("Lot7.001")}, [&](QWidget &dialog) {
        type(dialog, "LOTno", "Another lot");
        child<QComboBox>(dialog, "cbReportType").setFocus();
        press(dialog, Qt::Key_H); // hours
        type(dialog, "TestTemp", "cold");
        click(dialog, "PrintBtn");
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(user.seen().size(), 1);
        type(dialog, "TestTemp", "-20,5");
        type(dialog, "TestEndV", "1.34");
    });
    EXPECT_THAT(text, HasSubstr("LOT No. : Another lot"));
    EXPECT_THAT(text, HasSubstr("TEST END VOLTAGE : 1.34 volt TEST TEMPERATURE : -20.50"));
    EXPECT_THAT(text, HasSubstr("DURATION 0.1 MEAN (H) 0.10 1.60V (H) 0.06")); // after 6.1 minutes
    EXPECT_THAT(text, HasSubstr("1.35V (H) 0.10 1.30V (H) 0.11 BATTERY"));
}

TEST_F(EndOfTestReport, LeavesOutWhatCannotBeRead)
{
    const QString damaged = putFile(active + "Lot7.002", contentOf(putDischarge("Lot7.009")).first(300));
    const QStringList files = {active + "Lot7.008", putFile(active + "Lot7.001", ""), damaged,
                               putDischarge("Lot7.003"), putDischarge("Lot7.004")};
    const std::string text = textOf(files);
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_THAT(user.seen().first().toStdString(), HasSubstr("Failed to open data file."));
    for (const char *name : {"Lot7.008", "Lot7.001", "Lot7.002"})
        EXPECT_THAT(user.seen().first().toStdString(), HasSubstr(name));
    EXPECT_THAT(text, HasSubstr("SAMPLE RATE : 2.00 Cell No. 4 5 Channel No. 3 4"));
    EXPECT_THAT(text, HasSubstr("DURATION 4.5 4.5 MEAN (M) 4.5"));

    print(name, {damaged}, [](QWidget &dialog) { EXPECT_FALSE(child(dialog, "PrintBtn").isEnabled()); });
    EXPECT_FALSE(platform::fileExists(outputPath));
}

TEST_F(EndOfTestReport, FitsOnThePaperWithTenCellsAndLongTexts)
{
    QByteArray longTexts = dischargeData(0);
    for (const auto &[offset, size] :
         {std::pair(4, 256), {264, 25}, {301, 50}, {351, 50}, {401, 50}, {451, 50}, {501, 50}, {551, 25}})
        longTexts.replace(offset, size, QByteArray("Wide TEXT of the full length; ").repeated(9).first(size));
    QStringList files;
    for (int cell = 1; cell <= 10; ++cell)
        files << putDischarge(QString("Lot7.%1").arg(cell, 3, 10, QChar(u'0')),
                              {.initialData = longTexts, .voltsPerMinute = 0.00018, .minutes = 10800});
    for (const printing::PaperSizes paper : {printing::PAPER_LETTER, printing::PAPER_A4}) {
        printing::PrinterSettings settings = must(printing::Printer().settings());
        settings.setPaper(paper);
        must(printing::Printer().setSettings(settings));
        const std::string text = textOf(files);
        EXPECT_THAT(text, HasSubstr("…"));
        EXPECT_THAT(text, HasSubstr("Page 1 of 2Cell No. 1 2 3 4 5 6 7 8 9 10 0."));
        EXPECT_THAT(text, HasSubstr("Page 2 of 2"));
    }
}

TEST_F(EndOfTestReport, TakesTenFilesAtMost)
{
    print(name, QStringList(11, putDischarge("Lot7.001")),
          [](QWidget &dialog) { EXPECT_FALSE(child(dialog, "PrintBtn").isEnabled()); });
    EXPECT_THAT(user.seen(), ElementsAre("Maximum file count of 10 exceeded.  Please select fewer files."));
}

} // namespace
