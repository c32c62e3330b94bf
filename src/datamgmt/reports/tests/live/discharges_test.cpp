#include "datamgmt/reports/tests/live/livereports.h"
#include "records/position.h"

using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class LiveDischarges : public LiveReports
{
protected:
    // The discharge's record that ended it, at 3.4 V.
    static formats::TTimeData endOfDischarge()
    {
        const auto points = Tester::pointsOf(0);
        const auto end = std::ranges::find(points, ByVoltage, &formats::TTimeData::EndCode);
        EXPECT_NE(end, points.end());
        return end == points.end() ? formats::TTimeData() : *end;
    }
    Pdf kept(const QString &report, const QString &picture)
    {
        const Pdf pdf = printed(report);
        keepPicture(pdf.picture(1, 110), picture);
        return pdf;
    }
    // As they stand on paper.
    static auto near(double value, int decimals)
    {
        return testing::DoubleNear(value, 0.51 * std::pow(10, -decimals));
    }
};

TEST_F(LiveDischarges, DownToThreeVoltages)
{
    records::VBInitial3Data &entered = tester.initial3Data;
    entered.InitDataType = 3;
    entered.EndV1 = 3.4f;
    entered.EndV2 = 2;
    platform::setField(entered.IECno, u"IEC 7");
    discharge(3);
    const Pdf pdf = kept("KVEL Report 002", "LiveThreeVoltages");
    const formats::TTimeData end = endOfDischarge();
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("IEC 7"));
    EXPECT_THAT(
        numbersBehind("Mean", pdf, 3),
        ElementsAre(near(end.TestTime / 3600, 1), near(end.Capacity * 1000, 1), near(end.Energy * 1000, 1)));
}

TEST_F(LiveDischarges, DownToTheCutOff)
{
    records::VBInitial5Data &entered = tester.initial5Data;
    entered.InitDataType = 5;
    entered.TestEndV = 3.4f;
    platform::setField(entered.LotNo, u"Lot 7");
    discharge(5);
    const Pdf pdf = kept("KVEL Report 003", "LiveCutOff");
    const auto points = Tester::pointsOf(0);
    const formats::TTimeData end = endOfDischarge();
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("Lot 7"));
    // It lasted less than five minutes.
    EXPECT_THAT(numbersBehind("Mean", pdf, 4),
                ElementsAre(near(points.front().Voltage * 1000, 1), near(end.StepTime / 3600, 1),
                            near(end.Capacity * 1000, 1), near(end.Energy * 1000, 1)));
}

TEST_F(LiveDischarges, OfTheFirstCycle)
{
    tester.initial7Data.InitDataType = 7;
    platform::setField(tester.initial7Data.SerialNo, u"S-17");
    discharge(7);
    const Pdf pdf = kept("KVEL Report 005", "LiveFirstCycle");
    const formats::TTimeData end = endOfDischarge();
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("S-17"));
    EXPECT_THAT(numbersBehind("Mean", pdf, 3), // without a charge
                ElementsAre(near(2, 2), testing::_, near(end.Capacity, 2)));
}

// The operator confirms the start in a window of its own.
struct LiveBatteries : LiveDischarges {
    void start(const std::vector<Step> &steps) override
    {
        LiveDischarges::start(steps);
        QWidget *confirmation = openWindow("TInitialize1Form");
        ASSERT_TRUE(confirmation);
        click(*confirmation, "OKBtn");
    }
};

TEST_F(LiveBatteries, ShowTheirCapacityAndTheVerdict)
{
    records::VBInitial6Data &entered = tester.initial6Data;
    entered.InitDataType = 6;
    entered.MinCap = 0.01f;
    entered.MinPlateauV = 3;
    platform::setField(entered.TestedBy, u"A. Smith");
    discharge(6);
    const formats::TTimeData end = endOfDischarge();
    const std::string capacity = QString::number(end.Capacity, 'f', 2).toStdString() + " Ah;";
    EXPECT_THAT(kept("KVEL Report 004", "LiveLabel").text(1).toStdString(),
                testing::AllOf(HasSubstr(capacity), HasSubstr("% OK A. Smith")));
    EXPECT_THAT(numbersBehind("V at midpoint,", kept("KVEL Report 006", "LiveChart"), 1),
                ElementsAre(near(end.Capacity, 3)));
}

// Started from a file, which brings its initial data along.
struct LiveAcceptance : LiveDischarges {
    void start(const std::vector<Step> &steps) override
    {
        const QString file = putFile("C:\\Trevik\\Start.ini",
                                     "[InitialData]\r\nInitDataType=8\r\nTestType=0\r\nManufacturer=North\r\n"
                                     "TemperatureType=1\r\nTemperature=21.5\r\nEndVolts=3.4\r\n");
        putProcedure(Tester::procedureFile("Road.000"), "From start to record", steps);
        tester.positions[0].AddInitInfo = records::u16(tester.engine->LoadInitialDataDLL(0, file.toLatin1()));
        tester.positions[0].Stat = records::ChannelState::Selected;
        platform::setField(tester.regimeSlots[0].RegimeEntryName, u"Road");
        platform::setField(tester.regimeSlots[0].RegimeDataName, u"Cell");
        tester.submit(
            {.subChNr = 0, .StartOption = records::StartKind::LeaveSubroutine, .Mass = 45, .CANpos = -1});
    }
};

TEST_F(LiveAcceptance, ShowsWhatTheCellsOfEachTemperatureDelivered)
{
    discharge(0);
    const Pdf pdf = kept("KVEL Report 007", "LiveAcceptance");
    const formats::TTimeData end = endOfDischarge();
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("North"));
    EXPECT_THAT(numbersBehind("Average Current", pdf, 1),
                ElementsAre(near(end.Capacity * 3600000 / end.StepTime, 1)));
    EXPECT_THAT(numbersBehind("Average Capacity", pdf, 1), ElementsAre(near(end.Capacity * 1000, 1)));
}

} // namespace
