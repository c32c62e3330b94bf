#include "calibration/windows/setup/setupsystform.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "testing/windows/windows.h"

#include <QComboBox>
#include <QSpinBox>

using namespace calibration;
using namespace test;

namespace {

TEST(ABarePC, GetsASystemFromAFewAnswers)
{
    Operator user;
    user.willAnswer(platform::Button::Ok, "Trevik");
    user.willAnswer(platform::Button::Ok); // it needs a drive
    user.willAnswer(platform::Button::Ok, "C:\\Trevik\\");
    user.willAnswer(platform::Button::Ok, "Lab7");
    const Paths paths = must(InitializeSystem());
    EXPECT_EQ(paths.SystemPath, "C:\\Trevik\\System\\Lab7");

    TSetupSystForm window(paths, must(readSetup(paths)));
    child<QComboBox>(window, "SystemTypeCombo").setCurrentText("3 - 50 ms SR/MR");
    type(window, "BoardsSE", "2");
    EXPECT_EQ(child<QSpinBox>(window, "ChannelsSE").value(), 64);
    type(window, "CustomerEdit", "Sample <Laboratory>");
    type(window, "SeriesEdit", "S4000");
    type(window, "JobEdit", "J-12345");
    type(window, "SerialEdit", "678");
    lookAt(window);
    click(window, "OKBtn");
    EXPECT_TRUE(platform::isMissing(formats::rootConfigPath));
    type(window, "CustomerEdit", "Sample Laboratory");
    click(window, "OKBtn");
    EXPECT_EQ(window.result(), QDialog::Accepted);
    EXPECT_EQ(must(formats::readRootConfig()).systemFolder(), paths.SystemPath);
    EXPECT_EQ(must(InitializeSystem()).SystemID, "Lab7");
    EXPECT_FALSE(needsSetup(paths));

    must(platform::removeFile(formats::rootConfigPath));
    user.willAnswer(platform::Button::Ok, "C:\\Trevik");
    user.willAnswer(platform::Button::Ok, "lab7");
    EXPECT_THAT(InitializeSystem().error().toStdString(), testing::EndsWith("\" already exists."));
}

} // namespace
