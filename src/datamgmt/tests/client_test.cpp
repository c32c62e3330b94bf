#include "datamgmt/tests/clientfixture.h"

using namespace test;
using testing::ElementsAre;

namespace {

TEST_F(Client, ShowsTheFileThatTheTesterNames)
{
    putCell("Cell7.012");
    start({"Cell7.012", "Default.QCT"});
    ASSERT_EQ(children().size(), 1);
    EXPECT_THAT(children().first()->fileNames(), ElementsAre(active + "Cell7.012"));
    EXPECT_THAT(user.seen(), ElementsAre());
    lookAt(*window, "TimeChart");
}

TEST_F(Client, SavesAllWindowsInOneFileAndOpensThemAgain)
{
    const QString first = putCell("Cell7.012"), second = putCell("Cell8.013", 200, 3.2);
    start();
    FileAnswers answers({first, second, charts + "Two.QCF", charts + "Two.QCF"});
    for (int times = 0; times < 2; ++times) {
        onceOpen("ChartTypeDlg", [](QWidget &dialog) {
            click(dialog, "ChartTypeRG0");
            click(dialog, "OKBtn");
        });
        choose("New1");
    }
    choose("Saveallcharts1");
    EXPECT_FALSE(window->UnSavedData);
    window.reset();

    start();
    choose("OpenChart1");
    ASSERT_EQ(children().size(), 2);
    EXPECT_EQ(activeChild()->windowTitle(), "Time Chart:    Two.QCF");
    lookAt(*window, "TwoCharts");
}

} // namespace
