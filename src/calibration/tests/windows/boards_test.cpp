#include "calibration/tests/core/bench.h"
#include "calibration/windows/boards/assignmentpanel.h"
#include "calibration/windows/boards/combinedlimitspanel.h"
#include "formats/config/combinedsupplies.h"
#include "records/channel.h"
#include "testing/windows/tables.h"

using namespace calibration;
using namespace test;
using platform::Button;

namespace {

TEST(TheAssignmentPanel, AsksBeforeItSavesWithASilentBoard)
{
    CalibrationBench bench;
    Operator user;
    AssignmentPanel panel(*bench.session);
    panel.setObjectName("AssignmentPanel");
    panel.show();
    EXPECT_TRUE(enterCell(panel, "ChAssignGrid", 0, 2, "1"));
    click(panel, "SaveAssignBtn");
    EXPECT_TRUE(eventually([&] { return user.seen().size() == 1; })); // two channels on one position
    EXPECT_TRUE(enterCell(panel, "ChAssignGrid", 1, 2, "0"));
    lookAt(panel);

    Tester &tester = bench.session->tester;
    must(tester.ChParms.change(1, [](records::ChParm &each) {
        each.chg.Imax = each.dis.Imax = 10;
        each.maxV = 20;
    }));
    for (const Button answer : {Button::No, Button::Yes}) {
        const qsizetype before = user.seen().size();
        user.willAnswer(Button::Yes);
        user.willAnswer(answer);
        click(panel, "SaveAssignBtn"); // the second board is not there
        ASSERT_TRUE(eventually([&] { return user.seen().size() >= before + 2; }));
        EXPECT_EQ(
            user.seen()[before + 1],
            "Channel 1 keeps its ratings of 5 A and 5 V, but its new place had 10 A and 20 V. If its board "
            "hasn't moved along, set its ratings and calibrate it. The same holds for channel 2. Save?");
        EXPECT_EQ(tester.channelAt(0, 1), answer == Button::Yes ? 0 : 1);
    }
    EXPECT_EQ(user.seen().last(), "Channel Assignments saved");
}

TEST(TheCombinedLimits, OpenWithTheMasterPassword)
{
    CalibrationBench bench;
    Operator user;
    CombinedLimitsPanel panel(*bench.session);
    panel.setObjectName("CombinedLimitsPanel");
    panel.show();
    EXPECT_FALSE(child(panel, "CombSplyGrid").isVisible());
    user.willAnswer(Button::Ok, "quorvin");
    click(panel, "EnterPassword");
    EXPECT_FALSE(child(panel, "CombSplyGrid").isVisible());
    user.willAnswer(Button::Ok, "quorvin58");
    click(panel, "EnterPassword");
    EXPECT_TRUE(enterCell(panel, "CombSplyGrid", 1, 1, "4"));
    lookAt(panel);
    click(panel, "CmbSaveButton");
    EXPECT_THAT(formats::LoadCombinedSupplies(sample::sysPath, 0, 2), testing::ElementsAre(8, 4));
    EXPECT_EQ(contentOf(sample::sysPath + "\\CombSply.cfg").size(), 17152);
}

} // namespace
