#include "datamgmt/reports/tests/live/livereports.h"

using namespace test;

namespace {

TEST_F(LiveReports, CountEachMinuteUnderLoadOnceDownToTheTestEndVoltage)
{
    records::VBInitial2Data &entered = tester.initial2Data;
    entered.InitDataType = 2;
    entered.TestEndV = 3.4f;
    platform::setField(entered.LOTno, u"Lot 7");
    discharge(2);
    const Pdf pdf = printed("KVEL Report 001", [](QWidget &dialog) {
        child<QComboBox>(dialog, "cbReportType").setCurrentText("Minutes"); // a "Cell" is counted in cycles
    });
    keepPicture(pdf.picture(1, 110), "LiveEndOfTest");

    const auto points = Tester::pointsOf(0);
    const auto end = std::ranges::find(points, ByVoltage, &formats::TTimeData::EndCode);
    ASSERT_NE(end, points.end());
    const QString minutes = QString::number(end->StepTime / 60, 'f', 1);
    EXPECT_THAT(pdf.text(1).toStdString(), testing::HasSubstr("LOT No. : Lot 7"));
    EXPECT_THAT(pdf.text(1).toStdString(),
                testing::HasSubstr(("DURATION " + minutes + " MEAN").toStdString()));
}

} // namespace
