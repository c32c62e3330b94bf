#include "frontend/start/tests/desk.h"

namespace {

using namespace frontend;
using namespace test;
using enum ChannelState;
using platform::Button;
using testing::ElementsAre;

class Selection : public Desk
{
protected:
    Selection() : Desk(64) {}

    void suspend(const QString &option) { run(openSuspendDialog, "selSuspend", option, "suspend"); }
    void resume(const QString &option) { run(openResumeDialog, "selResume", option, "Command1"); }

    static void willType(QStringList answers)
    {
        onceOpen("InputForm", [answers](QWidget &form) {
            type(form, "Text", answers.first());
            test::click(form, "OKBtn");
            if (answers.size() > 1)
                willType(answers.mid(1));
        });
    }

    static std::vector<int> channelsIn(ChannelState wanted)
    {
        std::vector<int> channels;
        for (int channel = 0; channel < channelCount(); ++channel) {
            if (stateOf(channel) == wanted)
                channels.push_back(channel);
        }
        return channels;
    }

private:
    void run(void (*open)(QWidget &), const QString &name, const QString &option, const QString &button)
    {
        open(mainWindow);
        QWidget &form = *openWindow(name);
        lookAt(form);
        test::click(form, option);
        test::click(form, button);
    }
};

TEST_F(Selection, ARangeIsSuspendedAndResumedByTheNumbersOnTheScreen)
{
    settings().ChannelNumberOffset = 100;
    lab.switchOn();
    lab.startTest({1, 2, 4, 5}, "Capacity");
    ASSERT_TRUE(lab.runUntil([] { return channelsIn(Active).size() == 4; }));

    willType({"3", "5"});
    suspend("range");
    EXPECT_THAT(told(), ElementsAre("Selection is not in the range of system channels.",
                                    "The range must be a valid channel number.Channel  0 was entered"));
    willType({"103", "105"});
    suspend("range");
    ASSERT_TRUE(lab.runUntil([] { return channelsIn(Suspended).size() == 2; }));
    EXPECT_THAT(channelsIn(Suspended), ElementsAre(2, 4));
    EXPECT_EQ(lab.countEvents(7, 2), 2);

    resume("opRes1");
    EXPECT_TRUE(lab.runUntil([] { return channelsIn(Active).size() == 4; }));
    openResumeDialog(mainWindow);
    EXPECT_FALSE(child(*openWindow("selResume"), "opRes1").isEnabled());
    EXPECT_EQ(openWindow("selResume")->windowTitle(), "Channel:  101");

    suspend("AllAct");
    ASSERT_TRUE(lab.runUntil([] { return channelsIn(Suspended).size() == 4; }));
    resume("opRes2");
    EXPECT_TRUE(lab.runUntil([] { return channelsIn(Active).size() == 4; }));
}

TEST_F(Selection, EachStateGetsItsOwnCommand)
{
    lab.bind();
    QStringList commands;
    const StandIn stop(dll::ChStopDLL,
                       [&](int channel, int, int) { commands << QString("stop %1").arg(channel); });
    const StandIn fra(dll::SuspendFRAStep, [&](int channel) { commands << QString("FRA %1").arg(channel); });
    state().positions[0].Stat = SMBRefresh;
    state().positions[1].Stat = EDA;
    suspend("selected");
    EXPECT_EQ(commands.size() + lab.countEvents(7, 2), 0);
    suspend("AllAct");
    EXPECT_THAT(commands.mid(0, 2), ElementsAre("FRA 1", "stop 2"));
    EXPECT_EQ(lab.countEvents(7, 2), 2) << "the engine logs none for an idle channel";
}

TEST_F(Selection, ManyChannelsAreLoadedFirstAndStartedTogether)
{
    lab.bind();
    QString calls;
    const StandIn load(dll::ResumePosDLL, [&](int channel, qint16 waits) {
        calls += waits && stateOf(channel) == Suspended ? u'L' : u'?';
        state().positions[channel].Stat = Starting;
    });
    const StandIn start(dll::ChStartDLL, [&](int channel) {
        calls += u'S';
        state().positions[channel].Stat = Active;
    });
    for (int channel = 0; channel < 52; ++channel) {
        state().positions[channel].Stat = channel < 2 ? PowerFail : Suspended;
        state().status[channel].RF2 = 17;
    }
    lab.user->willAnswer(Button::Cancel);
    resume("opRes2");
    EXPECT_EQ(calls, "");
    resume("opRes2");
    EXPECT_EQ(std::exchange(calls, {}), QString(48, u'L') + QString(48, u'S'));
    EXPECT_THAT(channelsIn(Suspended), ElementsAre(50, 51));
    resume("opRes4");
    EXPECT_EQ(calls, "LLSS");
    EXPECT_EQ(told().last(), "These Channels have been SHUTDOWN due to POWER FAIL! Continue?");
    EXPECT_FALSE(state().BatchResume);
}

} // namespace
