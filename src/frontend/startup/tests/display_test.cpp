#include "frontend/startup/engine/callbacks.h"
#include "frontend/startup/operator/prompt.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/values/conversions.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"
#include "records/positionext.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

namespace {

using namespace frontend;

TEST(Formats, FollowTheSizeOfTheValue)
{
    state() = {};
    for (const auto &[value, current, voltage] : {std::tuple{-2.0f, "-2.00E+00", "-2.00000"},
                                                  {0.0001f, "1.00E-04", "0.00010"},
                                                  {0.1f, "0.100000", "0.10000"},
                                                  {3.25f, "3.2500", "3.250"},
                                                  {12345.6f, "12346", "12346"}}) {
        EXPECT_EQ(FormatAdaptiveDigits(value), current);
        EXPECT_EQ(FormatVoltageDigits(value), voltage);
    }
    settings().ScientificAnnotation = 1;
    EXPECT_EQ(FormatEnergyDigits(3.25), "3.25E+00");
}

TEST(ChannelCells, ShowNumberStateAndTheAnalyzersProgress)
{
    test::Laboratory lab;
    lab.setKey(u"System_Settings", u"ChannelNumberOffset", "100");
    lab.bind();
    int fra = 0;
    const test::StandIn analyzer(dll::FRATestChanStat, [&](int) { return qint16(fra); });
    const auto cellIn = [](int code) {
        state().positions[2].Stat = ChannelState(code);
        UpdateMsGrd(2);
        return state().cells[2];
    };
    EXPECT_EQ(cellIn(5), (ChannelCell{"103 Problem  ", 0xFFFFFF, 0x0000FF}));
    EXPECT_EQ(cellIn(21).text, "103 Problem  ");
    for (const auto &[status, cell] : {std::pair{3, ChannelCell{"103 FRA Susp", 0xEE82EE, 0xFFFFFF}},
                                       {-1, {"103 FRA Prbl", 0x00FF00, 0x0000FF}},
                                       {9, {"103 FRA 9", 0x00FF00, 0xFFFFFF}}}) {
        fra = status;
        EXPECT_EQ(cellIn(15), cell) << status;
    }
}

TEST(QuickTrace, TakesOneSampleAnIntervalAndLatchesItsBand)
{
    test::Laboratory lab;
    lab.setKey(u"QuickView", u"LockCB", "1");
    lab.load();
    QuickViewTrace &trace = state().QuickTraces[0];
    const auto sampleAfter = [&](double seconds, quint16 voltage) {
        trace.LastSampleTime -= seconds / 86400;
        state().status[0].voltage = voltage;
        InsertQuickViewData(0);
    };
    sampleAfter(0, 60000);
    sampleAfter(1, 1);
    sampleAfter(6, 100);
    EXPECT_EQ(trace.Samples, (std::array<qint32, 10>{60000, 100}));
    EXPECT_EQ(trace.LockState, QuickViewTrace::AboveBand);
}

TEST(Prompt, RefusesAFractionAndReadsChannelsAsTheyAreShown)
{
    test::Laboratory lab;
    lab.setKey(u"System_Settings", u"ChannelNumberOffset", "100");
    lab.load();
    const auto enter = [](QWidget &form, const QString &text) {
        test::type(form, "Text", text);
        test::press(form, Qt::Key_Return);
    };
    const auto rangeOf = [&](const QString &first, const QString &last) {
        test::onceOpen("InputForm", [&](QWidget &form) {
            enter(form, "1E2");
            EXPECT_EQ(test::child<QLineEdit>(form, "Text").selectedText(), "1E2 is not a valid number.");
            EXPECT_EQ(PromptOperator("A second one", InputKind::Anything, "proposed"), "");
            test::lookAt(form);
            enter(form, first);
            test::onceOpen("InputForm", [&](QWidget &next) { enter(next, last); });
        });
        return AskChannelRange();
    };
    EXPECT_EQ(rangeOf(" 103 ", "108"), (ChannelRange{2, 7}));
    EXPECT_EQ(rangeOf("3", "8"), std::nullopt);
    EXPECT_EQ(rangeOf("105", "103"), std::nullopt);
    EXPECT_EQ(lab.user->seen(), QStringList(2, "Selection is not in the range of system channels."));
}

} // namespace
