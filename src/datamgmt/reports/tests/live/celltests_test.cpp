#include "datamgmt/reports/tests/cellentry.h"
#include "datamgmt/reports/tests/live/livereports.h"
#include "platform/files/paths.h"

using namespace test;

namespace {

class LiveCellTests : public LiveReports
{
protected:
    LiveCellTests()
    {
        QImage logo(160, 60, QImage::Format_RGB32);
        logo.fill(Qt::darkCyan);
        logo.save(platform::nativePath("C:\\Trevik\\Logo.bmp"));
        for (const char *report : {"009", "010"})
            putFile(QString("C:\\Trevik\\KVELReport%1.info").arg(report),
                    "[Company Logo]\r\nC:\\Trevik\\Logo.bmp\r\n");
    }

    // Down to 3.4 V, which the board has ended the discharge at.
    Pdf printedFrom(const QString &form, const QString &report)
    {
        return printed(report, [=](QWidget &) {
            onceOpen(form, [](QWidget &window) {
                enter(window, "VCOGrid", 0, 1, "3.41");
                click(window, "PrnBtn");
                click(window, "CancelBtn");
            });
        });
    }

    // The last record of the discharge that isn't below.
    static formats::TTimeData recordBefore(double volts)
    {
        const auto points = Tester::pointsOf(0);
        const auto reached = std::ranges::find_if(points, [=](const formats::TTimeData &point) {
            return point.StepNum == 2 && point.Voltage < volts;
        });
        EXPECT_TRUE(reached != points.begin() && reached != points.end());
        return *(reached - 1);
    }
    // The one that follows the words.
    static double numberBehind(const QString &words, const Pdf &pdf, int page = 1)
    {
        return pdf.text(page).section(words, 1).trimmed().section(' ', 0, 0).toDouble();
    }
};

TEST_F(LiveCellTests, OfAGroupAndOfACellShowWhatWasDeliveredDownToTheCutOff)
{
    discharge(0);
    const formats::TTimeData last = recordBefore(3.41);
    const double hours = last.StepTime / 3600;
    const Pdf group = printedFrom("KVELReport009", "KVEL Report 009");
    keepPicture(group.picture(4, 110), "LiveGroup");
    EXPECT_NEAR(numberBehind("* 00000", group, 4), hours, 0.001);
    EXPECT_NEAR(numberBehind("Med", group, 3), last.Capacity, 0.001);
    const Pdf cell = printedFrom("KVELReport010", "KVEL Report 010");
    keepPicture(cell.picture(1, 110), "LiveCell");
    EXPECT_NEAR(numberBehind("Tco (h)", cell), hours, 0.001);
    EXPECT_NEAR(numberBehind("Vc (V)", cell), 3.5, 0.001);
}

TEST_F(LiveCellTests, ShowWhatACellDeliveredDownToItsEndVoltages)
{
    records::VBInitial11Data &entered = tester.initial11Data;
    entered.InitDataType = 11;
    entered.EndV1 = 3.6f;
    entered.EndV2 = 3.41f;
    entered.ChartType = 1;
    platform::setField(entered.CellType, u"Li-ion");
    discharge(11);
    hasPreview = false;
    const Pdf pdf = printed("KVEL Report 011");
    keepPicture(pdf.picture(1, 110), "LiveEndVoltages");
    const formats::TTimeData last = recordBefore(3.41 + 5.0 / 65535); // by a count of the board
    EXPECT_TRUE(pdf.text(1).contains("Li-ion"));
    EXPECT_NEAR(numberBehind("3.41 V t[m] Capacity [mAh]", pdf), last.StepTime / 60, 0.1);
    const QString minutes = QString::number(numberBehind("3.41 V t[m] Capacity [mAh]", pdf), 'f', 1);
    EXPECT_NEAR(numberBehind(QString("%1 %1 %1 %1").arg(minutes), pdf), last.Capacity * 1000, 0.1);
}

} // namespace
