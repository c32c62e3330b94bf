#include "engine/base/events/guard.h"
#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "records/position.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

#include <QComboBox>
#include <QTableView>

namespace {

using namespace test;
using enum records::ChannelState;
using platform::trimmedText;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr int nameColumn = 3;

class Initialization : public testing::Test
{
protected:
    Initialization()
    {
        tester.settings.Initialization_Screen = 1;
        tester.settings.RANDOM_As_Default_Name = 2;
        tester.settings.UseVGain = tester.settings.UseParallelR = records::wordTrue;
        tester.addBoard();
        tester.switchOn();
        putProcedure(Tester::procedureFile("Road.000"), "",
                     {charge("1").end("StepTime", " = ", "1:0:0", "002"), endStep()});
    }

    QWidget &prepare(const std::vector<int> &channels)
    {
        for (const int channel : channels) {
            EXPECT_TRUE(tester.reaches(channel, Available));
            tester.positions[channel].Stat = Selected;
        }
        records::TStartTestParams params = Tester::dialog();
        params.Crate = 0.1f;
        params.ParallelR = 47;
        params.StartCycle = 2;
        params.TotCycles = 5;
        tester.submit(params);
        window = openWindow("TInitialize1Form");
        return engine::base::required(window);
    }

    QAbstractItemModel &grid() const { return *child<QTableView>(*window, "Grid").model(); }
    static QStringList copies() { return platform::findFiles(Tester::sysPath + "\\Active\\TestPro", "*"); }

    Tester tester{engine::linkedApi()};
    QWidget *window = nullptr;
};

TEST_F(Initialization, StartsWithTheEditedValuesAndNames)
{
    prepare({0, 1, 4});
    QStringList shown;
    for (int column = 0; column < grid().columnCount(); ++column)
        shown << grid().index(2, column).data().toString();
    EXPECT_EQ(shown.join(u'|'), "5|2|5|Cell.005|0.1|Gain x1||47.000");

    type(*window, "CRateEdit", "2,5");
    type(*window, "CommentEdit", "Lot 12");
    click(*window, "SetAllBtn");
    type(*window, "FirstEdit", "7");
    type(*window, "DigitsEdit", "2");
    child<QComboBox>(*window, "LeadCombo").setCurrentText("4-Lead");
    child<QComboBox>(*window, "ConditCombo").setCurrentText("Day 2");
    click(*window, "EnterNamesBtn");
    grid().setData(grid().index(1, 2), "0");
    grid().setData(grid().index(1, 5), "Gain /8");
    lookAt(*window);
    click(*window, "OKBtn");

    EXPECT_THAT(copies(), ElementsAre("Cell07A2.501", "Cell07B2.502", "Cell08A2.505"));
    EXPECT_EQ(tester.positions[1].EndCycle, 0);
    EXPECT_EQ(tester.positions[1].VGain, 7);
    ASSERT_TRUE(tester.reaches(4, Active));
    const records::VBPositionData &position = tester.positions[4];
    EXPECT_EQ(trimmedText(position.DataFileName) + trimmedText(position.TestComment), "Cell08A2.005Lot 12");
    EXPECT_EQ(position.EndCycle, 8);
    EXPECT_EQ(float(position.CrateVal), 2.5);
    EXPECT_TRUE(contentOf(Tester::sysPath + "\\System.ini").contains("Init_Screen_01_Digits=2"));
}

TEST_F(Initialization, ARefusedNameHoldsEveryStartBack)
{
    putFile(Tester::sysPath + "\\Archive\\Old.005", "data");
    prepare({0, 4});
    for (const auto &[name, refusal] :
         std::vector<std::pair<QString, const char *>>{{"OLD.005", " already exists."},
                                                       {QString(257, u'x') + ".005", "Filename too long"},
                                                       {"Cell", "It must match the channel number"},
                                                       {"Cell.004", "It must match the channel number"},
                                                       {"Cell.05", "Invalid file extension."},
                                                       {"..\\Cell.005", "none of the characters"}}) {
        const qsizetype told = tester.user.seen().size();
        grid().setData(grid().index(1, nameColumn), name);
        click(*window, "OKBtn");
        ASSERT_TRUE(eventually([&] { return tester.user.seen().size() > told; })) << refusal;
        EXPECT_THAT(tester.user.seen().last().toStdString(), HasSubstr(refusal));
    }
    tester.settings.Initialization_Screen = 0; // as during a remote start
    tester.engine->NewSentStartMsg();
    EXPECT_EQ(tester.positions[0].Stat, Start);
    EXPECT_THAT(copies(), ElementsAre("Cell.501", "Cell.505"));
}

TEST_F(Initialization, ANumberThatCannotBeReadIsNoMissingLimit)
{
    constexpr int cyclesColumn = 2, rateColumn = 4, resistanceColumn = 7;
    prepare({4});
    const auto enter = [&](int column, const char *text) {
        return grid().setData(grid().index(0, column), text);
    };
    for (const auto &[column, text, title] : {std::tuple(cyclesColumn, "1,000", "Num Cycles"),
                                              {rateColumn, "45 mA", "Amps C"},
                                              {resistanceColumn, "1k", "Parallel R"}}) {
        const QVariant before = grid().index(0, column).data();
        const qsizetype told = tester.user.seen().size();
        enter(column, text);
        click(*window, "OKBtn");
        ASSERT_TRUE(eventually([&] { return tester.user.seen().size() > told; })) << title;
        EXPECT_EQ(tester.user.seen().last(),
                  QString("\"%1\" under \"%2\" of channel 5 is not a valid number.").arg(text, title));
        grid().setData(grid().index(0, column), before);
    }
    enter(resistanceColumn, "1,000");
    click(*window, "OKBtn");
    ASSERT_TRUE(eventually([&] { return tester.user.seen().last().contains("may be 1 or 1000 ohms"); }));
    enter(cyclesColumn, "");
    enter(rateColumn, "0,5");
    enter(resistanceColumn, "0");
    click(*window, "OKBtn");
    ASSERT_TRUE(tester.reaches(4, Active));
    EXPECT_EQ(std::tuple(+tester.positions[4].EndCycle, +tester.positions[4].CrateVal), std::tuple(0, 0.5F));
}

TEST_F(Initialization, WhatIsTypedMustBeSetAndOutlastsAnotherStart)
{
    prepare({0});
    type(*window, "CRateEdit", "0,5");
    click(*window, "OKBtn");
    ASSERT_TRUE(eventually([&] { return !tester.user.seen().isEmpty(); }));
    EXPECT_THAT(tester.user.seen().last().toStdString(), HasSubstr("Set all"));
    click(*window, "SetAllBtn");
    prepare({1});
    EXPECT_EQ(grid().index(0, 4).data(), "0,5");
    EXPECT_EQ(grid().index(1, 4).data(), "0.1");
    click(*window, "OKBtn");
    ASSERT_TRUE(tester.reaches(0, Active) && tester.reaches(1, Active));
    EXPECT_EQ(std::pair(+tester.positions[0].CrateVal, +tester.positions[1].CrateVal), std::pair(0.5F, 0.1F));
}

TEST_F(Initialization, ClosingCancelsOnlyTheListedStarts)
{
    prepare({0});
    tester.positions[0].EVchamber = 1;
    tester.settings.Initialization_Screen = 0; // as during a remote start
    tester.positions[2].Stat = Selected;
    const records::TStartTestParams other = Tester::dialog();
    tester.engine->MainTimerEnabled(0); // it waits for its load
    tester.engine->StartTestDLL(&other);
    tester.settings.Initialization_Screen = 1;
    prepare({1});
    EXPECT_EQ(grid().rowCount(), 2);
    window->close();
    tester.engine->MainTimerEnabled(records::wordTrue);

    EXPECT_EQ(tester.positions[0].Stat, Available);
    EXPECT_EQ(tester.positions[0].EVchamber, 0);
    EXPECT_THAT(copies(), ElementsAre("Cell.503"));
    EXPECT_TRUE(tester.reaches(2, Active));
}

TEST_F(Initialization, StartsOfAnEarlierRunAreStillLeftToTheOperator)
{
    tester.settings.Initialization_Screen = 0; // as during a remote start
    tester.positions[0].Stat = Selected;
    const records::TStartTestParams early = Tester::dialog();
    tester.engine->MainTimerEnabled(0); // it waits for its load
    tester.engine->StartTestDLL(&early);
    tester.settings.Initialization_Screen = 1;
    tester.restart();
    prepare({1});
    ASSERT_EQ(grid().rowCount(), 2);
    click(*window, "OKBtn");
    EXPECT_TRUE(tester.reaches(0, Active) && tester.reaches(1, Active));
}

} // namespace
