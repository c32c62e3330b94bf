#include "frontend/status/chart/chartview.h"

#include "frontend/status/tests/livechannels.h"
#include "platform/texts/text.h"

#include <QListWidget>

namespace frontend {
namespace {

using records::Mode;
using testing::ElementsAre;
using testing::IsEmpty;

const QString left = "LeftDataList", right = "RightDataList";

MATCHER_P2(IsPoint, x, y, "")
{
    return std::abs(arg.x() - x) < 1e-3 && std::abs(arg.y() - y) < 1e-3;
}

class ChartTab : public LiveChannels
{
protected:
    void open(const QString &xAxis = "Voltage (V)")
    {
        view = std::make_unique<ChartView>();
        view->resize(1200, 560);
        view->show();
        test::child<QComboBox>(*view, "XaxisCombo").setCurrentText(xAxis);
    }

    void tick(int number, const QString &list, const QString &item, Qt::CheckState state = Qt::Checked)
    {
        test::type(*view, "ChannelSpinEdit", QString::number(number));
        test::child<QListWidget>(*view, list).findItems(item, Qt::MatchExactly).at(0)->setCheckState(state);
    }

    QStringList ticked(const QString &list) const
    {
        QStringList texts;
        for (const QListWidgetItem *item :
             test::child<QListWidget>(*view, list).findItems({}, Qt::MatchContains)) {
            if (item->checkState() == Qt::Checked)
                texts << item->text();
        }
        return texts;
    }

    QList<QPointF> points(int handle) const
    {
        return test::child<controls::AdvancedStripChartX>(*view, "StripChart").points(handle);
    }

    test::Operator person;
    std::unique_ptr<ChartView> view;
};

TEST_F(ChartTab, SignsWhatIsNotChargedAndSkipsWhatIsNotMeasured)
{
    run(0, Mode::Charge, 4, 0.5);
    run(1, Mode::Discharge, 3, 0.5);
    open();
    tick(1, left, "Current");
    tick(2, left, "Current");
    tick(2, right, "Resistance");
    test::click(*view, "SignedCheck");
    view->UpdateStripChart();
    run(1, Mode::PulseDischarge, 3, 0.5);
    view->UpdateStripChart();
    EXPECT_THAT(points(1), ElementsAre(IsPoint(4, 1), IsPoint(4, 1)));
    EXPECT_THAT(points(2), ElementsAre(IsPoint(3, -2)));
    EXPECT_THAT(points(3), ElementsAre(IsPoint(3, 1.5)));

    state().status[0].test_time = 12'000;
    test::child<QComboBox>(*view, "XaxisCombo").setCurrentText("Test time (m)");
    view->UpdateStripChart();
    EXPECT_THAT(points(1), ElementsAre(IsPoint(2, 1)));
    test::click(*view, "StripClearBtn");
    EXPECT_THAT(points(1), IsEmpty());
}

TEST_F(ChartTab, KeepsOneKindOnAnAxisAndACurveOnItsFirstAxis)
{
    run(0, Mode::Charge, 4, 0.5);
    open();
    tick(1, left, "Voltage");
    tick(1, right, "Voltage");
    view->UpdateStripChart();
    EXPECT_THAT(ticked(left), ElementsAre("Voltage"));
    EXPECT_THAT(ticked(right), IsEmpty());
    EXPECT_THAT(points(1), ElementsAre(IsPoint(4, 4)));

    tick(1, left, "Current");
    view->UpdateStripChart();
    EXPECT_THAT(ticked(left), ElementsAre("Current"));
    EXPECT_THAT(points(1), ElementsAre(IsPoint(4, 1)));
    tick(1, left, "Current", Qt::Unchecked);
    EXPECT_THAT(points(1), IsEmpty());
}

TEST_F(ChartTab, RefusesAnIdleChannelAnEmptyBoxAndAnEleventhCurve)
{
    settings().ChannelNumberOffset = 100;
    open();
    tick(101, left, "Voltage");
    EXPECT_THAT(ticked(left), IsEmpty());
    for (int channel = 0; channel < 11; ++channel) {
        run(channel, Mode::Rest, 3);
        tick(101 + channel, left, "Voltage");
    }
    EXPECT_THAT(person.seen(), ElementsAre("Maximum number of curves exeeded."));
    EXPECT_THAT(ticked(left), IsEmpty());
    EXPECT_EQ(view->channel(), 10);

    test::click(*view, "StripRemAllBtn");
    tick(111, left, "Voltage");
    EXPECT_THAT(ticked(left), ElementsAre("Voltage"));
    test::child<QLineEdit>(*view, "ChannelSpinEdit").clear();
    EXPECT_FALSE(view->channel());
}

TEST_F(ChartTab, LeavesTheTurnOutOfTheDifferentialCapacity)
{
    const auto reach = [&](Mode mode, double volts, double share) {
        run(0, mode, volts);
        state().status[0].amp_ticks = qint64(share * hourAtFullScale);
        view->UpdateStripChart();
    };
    run(0, Mode::Charge, 3);
    open();
    tick(1, left, "Diff. Cap.");
    reach(Mode::Charge, 3, 0.25);
    reach(Mode::Charge, 4, 1);
    reach(Mode::Charge, 4, 1.1);
    reach(Mode::Discharge, 3, 0.1);
    EXPECT_THAT(points(1), ElementsAre(IsPoint(4, 1.5), IsPoint(4, 1.5)));
}

TEST_F(ChartTab, ChartsTheAuxiliaryInputsOfTheLastChannel)
{
    makeChannels(512);
    state().auxBoards.resize(2);
    platform::setField(state().auxBoards[1].Panel[1].Input[0].RGE.engUnit, u"C");
    platform::setField(state().auxBoards[1].Panel[1].Input[1].RGE.engUnit, u"mV");
    const test::StandIn counts(dll::AuxAssignmentNrInput, [](int, int kind) { return int(kind < 2); });
    const test::StandIn numbers(dll::AuxAssignmentAbsAuxPos, [](int, int index) { return 145 + index; });
    const test::StandIn readings(dll::GetAuxValueRel, [](int, int index) { return index + 0.5f; });
    run(510, Mode::Charge, 3);
    run(511, Mode::Charge, 3);
    open("Test time (m)");
    tick(511, left, "Voltage");
    tick(512, left, "Voltage");
    tick(512, left, "Aux [mV ] 2/ 146");
    tick(512, right, "Aux [C  ] 1/ 145");
    for (int second = 0; second < 1200; ++second) {
        for (const int channel : {510, 511}) {
            run(channel, Mode::Charge, 4.2 - (channel - 509) * std::exp(-second / 300.0));
            state().status[channel].test_time = second * 100;
        }
        view->UpdateStripChart();
    }
    EXPECT_EQ(points(1).size(), 1000);
    EXPECT_EQ(points(3).value(0).y(), 1.5);
    EXPECT_EQ(points(4).value(0).y(), 0.5);

    const test::StandIn failed(dll::BoardStatusFailed, [](int board) {
        return quint8(board == settings().Channel_Controller_Boards + 1);
    });
    state().status[511].test_time = 1200 * 100;
    view->UpdateStripChart();
    EXPECT_GT(points(2).last().x(), points(3).last().x()) << "a lost board has no reading";
    test::lookAt(*view);
}

} // namespace
} // namespace frontend
