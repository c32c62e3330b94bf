#include "calibration/tests/core/bench.h"
#include "calibration/windows/boards/assignmentpanel.h"
#include "calibration/windows/boards/combinedlimitspanel.h"
#include "formats/config/combinedsupplies.h"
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

    user.willAnswer(Button::Yes);
    click(panel, "SaveAssignBtn"); // the second board is not there
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Channel Assignments saved"); }));
    EXPECT_EQ(user.seen().size(), 3);
    EXPECT_EQ(bench.session->tester.channelAt(0, 1), 0);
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
