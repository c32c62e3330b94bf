#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/usersfile.h"
#include "frontend/start/suspend/commands.h"
#include "frontend/start/tests/desk.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/remote/shellrequests.h"
#include "platform/question.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/vocabulary.h"
#include "testing/stillfile.h"
#include "widgets/windows/messageboxes.h"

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

    void suspend(const QString &option, int channel = 0)
    {
        openSuspendDialog(mainWindow, aimAt(channel));
        answer("selSuspend", option, "suspend");
    }
    void resume(const QString &option, int channel = 0)
    {
        openResumeDialog(mainWindow, aimAt(channel));
        answer("selResume", option, "Command1");
    }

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
    static void answer(const QString &name, const QString &option, const QString &button)
    {
        QWidget &form = *openWindow(name);
        lookAt(form);
        test::click(form, option);
        test::click(form, button);
    }
};

TEST_F(Selection, TheLetterOfSuspendSuspends)
{
    openSuspendDialog(mainWindow, aimAt(0));
    lookAt(*openWindow("selSuspend"));
    press(*openWindow("selSuspend"), Qt::Key_S, Qt::AltModifier);
    EXPECT_TRUE(eventually([] { return !openWindow("selSuspend"); }));
}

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
    openResumeDialog(mainWindow, aimAt(0));
    EXPECT_FALSE(child(*openWindow("selResume"), "opRes1").isEnabled());
    EXPECT_EQ(openWindow("selResume")->windowTitle(), "Channel:  101");

    suspend("AllAct");
    ASSERT_TRUE(lab.runUntil([] { return channelsIn(Suspended).size() == 4; }));
    resume("opRes2");
    EXPECT_TRUE(lab.runUntil([] { return channelsIn(Active).size() == 4; }));
}

// The first stop that is stored waits for it.
TEST_F(Selection, AllCellsAreStoppedWhileTheDiskStandsStill)
{
    lab.switchOn();
    lab.startTest({0, 1, 9}, "Capacity");
    const auto driven = [this] {
        return (lab.boards[0]->status(0).current != 0) + (lab.boards[0]->status(1).current != 0)
               + (lab.boards[1]->status(1).current != 0);
    };
    const auto stopTray = [] { // as the formation shell does
        const memshare::ShellRemoteRequest stop{.Request = memshare::RemoteRequest::Stop};
        for (const int number : {1, 2, 10})
            memshare::SetRemoteInfo(&shellMemHandle(), number, &stop);
        HandleRemoteCommands();
    };
    for (const std::function<void()> &command :
         {std::function(start::suspendAll), std::function(+stopTray)}) {
        ASSERT_TRUE(lab.runUntil([&] { return channelsIn(Active).size() == 3 && driven() == 3; }));
        const int stopsBefore = lab.countEvents(7, 2);
        const StillFile file(sample::sysPath + "\\Position.dat", [&] { return driven() == 0; });
        command();
        EXPECT_TRUE(file.hasHeld());
        EXPECT_TRUE(lab.runUntil([] { return channelsIn(Suspended).size() == 3; }));
        EXPECT_EQ(lab.countEvents(7, 2) - stopsBefore, 3);
        std::ranges::for_each(channelsIn(Suspended), ResumeChannel);
    }
}

// Without auxiliary boards the dialog can stay open while another range is suspended.
TEST_F(Selection, TheRangeThatTheDialogNamesIsResumed)
{
    lab.bind();
    std::vector<int> resumed;
    const StandIn stopping(dll::ChStopDLL,
                           [](int channel, int, int) { state().positions[channel].Stat = Suspended; });
    const StandIn resuming(dll::ResumePosDLL, [&](int channel, int) { resumed.push_back(channel); });
    for (records::VBPositionData &position : state().positions)
        position.Stat = Active;
    willType({"1", "2"});
    suspend("range");
    openResumeDialog(mainWindow, aimAt(0));
    willType({"5", "6"});
    suspend("range");

    test::click(*openWindow("selResume"), "opRes1");
    test::click(*openWindow("selResume"), "Command1");
    EXPECT_THAT(std::exchange(resumed, {}), ElementsAre(0, 1));
    resume("opRes1");
    EXPECT_THAT(resumed, ElementsAre(4, 5)) << "the other range is still offered";
}

// Commands reach no engine, and a stop takes effect at once.
class SelectionWithoutEngine : public Selection
{
protected:
    SelectionWithoutEngine() { lab.bind(); }

    void suspendAlone(int channel) { suspend("selected", channel); }

    std::vector<int> resumedBy(const QString &option, int channel = 0)
    {
        resume(option, channel);
        return std::exchange(m_resumed, {});
    }

    std::vector<int> stopped;

private:
    std::vector<int> m_resumed;
    const StandIn<void(qint32, qint32, qint32)> m_stop{dll::ChStopDLL, [this](int channel, int, int) {
                                                           stopped.push_back(channel);
                                                           state().positions[channel].Stat = Suspended;
                                                       }};
    const StandIn<void(qint32, qint16)> m_resume{dll::ResumePosDLL,
                                                 [this](int channel, int) { m_resumed.push_back(channel); }};
};

// The board of the third was silent at the first answer, so the range is offered again.
TEST_F(SelectionWithoutEngine, ACellThatWasStoppedSinceItsRangeWasResumedIsAskedAbout)
{
    for (const int channel : {1, 2})
        state().positions[channel].Stat = Active;
    suspendAlone(0);
    willType({"1", "3"});
    suspend("range");
    QStringList texts;
    const auto before = platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        texts << message.text;
        state().positions[2].Stat = NoController;
        answered({Button::Yes, {}});
    });
    EXPECT_THAT(resumedBy("opRes1"), ElementsAre(0, 1));
    state().positions[2].Stat = Suspended;
    texts.clear();
    resumedBy("opRes1");
    platform::setMessageHook(before);
    EXPECT_TRUE(texts.value(0).contains(": 1, 2.")) << texts.join(u' ').toStdString();
}

TEST_F(SelectionWithoutEngine, ACellThatWasStoppedSinceAClientResumedItIsAskedAbout)
{
    for (const int channel : {0, 1})
        state().positions[channel].Stat = Active;
    willType({"1", "2"});
    suspend("range");
    noteResumedByOthers();
    {
        const StandIn running(dll::GoesOnUnlessStopped, [](int channel) { return channel == 1; });
        noteResumedByOthers();
    }
    EXPECT_THAT(resumedBy("opRes1"), ElementsAre(0, 1));
    const QStringList asked = told();
    EXPECT_TRUE(asked.size() == 1 && asked[0].contains(": 2.")) << asked.join(u' ').toStdString();
}

TEST_F(SelectionWithoutEngine, CellsThatStandOnPurposeAreResumedWithOthersOnlyWhenConfirmed)
{
    suspendAlone(5);
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(5));
    EXPECT_THAT(told(), testing::IsEmpty()) << "who suspends one channel and resumes all means that one";

    const auto hasProblem = [](int channel, int reason) {
        state().positions[channel].Stat = Problem;
        state().status[channel].RF1 = records::u8(records::Mode::Problem);
        state().status[channel].RF2 = records::u8(reason);
    };
    hasProblem(1, 253);
    lab.user->willAnswer(Button::No);
    EXPECT_THAT(resumedBy("opRes2"), testing::IsEmpty()) << "whoever means one of them drives no other";

    state().positions[0].Stat = ShutDown; // as behind an alarm
    hasProblem(2, 247);
    hasProblem(3, 197);
    lab.user->willAnswer(Button::No);
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(0, 2));
    lab.user->willAnswer(Button::Yes);
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(0, 1, 2, 5));
    EXPECT_EQ(told().last(),
              "These channels were stopped for a reason of their own: 2, 6. Resume them as well?");
    settings().ProblemSuspendsAll = records::wordTrue;
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(1, 2, 0, 5)) << "the problem would suspend the others again";
    settings().ProblemSuspendsAll = 0;

    // Somebody stops another one behind the open question.
    const auto before = platform::setMessageHook([](const platform::Message &, const auto &answered) {
        state().positions[0].PendingFlags = state().positions[5].PendingFlags;
        answered({Button::Yes, {}});
    });
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(1, 2, 5));
    platform::setMessageHook([](const platform::Message &, const auto &answered) {
        state().positions[5].Stat = Active;
        processEventsFor(std::chrono::milliseconds(200));
        state().positions[5].Stat = Suspended;
        answered({Button::Yes, {}});
    });
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(0, 1, 2)) << "it was resumed and stopped again";
    platform::setMessageHook(before);
}

// A mistake that is seen at the question.
TEST_F(SelectionWithoutEngine, WhoEscapesTheQuestionAboutSomeResumesNone)
{
    for (const int channel : {0, 1})
        state().positions[channel].Stat = Active;
    willType({"1", "2"});
    suspend("range");
    suspendAlone(1);
    widgets::installMessageBoxes();
    const auto resumedBehind = [this](Qt::Key key, const QString &option) {
        onceOpen("messageBox", [key](QWidget &box) { press(box, key); });
        return resumedBy(option);
    };
    EXPECT_THAT(resumedBehind(Qt::Key_Escape, "opRes2"), testing::IsEmpty());
    EXPECT_THAT(resumedBehind(Qt::Key_Escape, "opRes1"), testing::IsEmpty());
    EXPECT_THAT(resumedBehind(Qt::Key_Return, "opRes1"), ElementsAre(0)) << "only the other one";
}

// Somebody is to weigh it before its procedure goes on.
TEST_F(SelectionWithoutEngine, APausedCellIsResumedBesideThoseThatWereStoppedTogetherOnlyWhenConfirmed)
{
    const auto pause = [](int channel) {
        state().positions[channel].Stat = Suspended;
        state().status[channel].RF1 = records::u8(records::Mode::Suspended);
        state().status[channel].RF2 = records::StopReason::Paused;
    };
    for (const int channel : {0, 1})
        state().positions[channel].Stat = Active;
    willType({"1", "2"});
    suspend("range");
    pause(1); // it had been resumed alone
    lab.user->willAnswer(Button::No);
    EXPECT_THAT(resumedBy("opRes1"), ElementsAre(0));
    lab.user->willAnswer(Button::No);
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(0));
    EXPECT_EQ(told().last(),
              "These channels were stopped for a reason of their own: 2. Resume them as well?");
    state().positions[1].Stat = ShutDown; // as behind a full disk
    lab.user->willAnswer(Button::No);
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(0));

    state().positions[0].Stat = EDA; // a measurement that runs
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(0, 1));
    state().positions[0].Stat = Active;
    suspendAlone(0);
    lab.user->willAnswer(Button::No);
    EXPECT_THAT(resumedBy("opRes2"), ElementsAre(1));
    EXPECT_EQ(told().last(),
              "These channels were stopped for a reason of their own: 1. Resume them as well?");
}

TEST_F(SelectionWithoutEngine, ARangeIsResumedWithoutTheCellsThatStoodBefore)
{
    for (const int channel : {1, 3, 4})
        state().positions[channel].Stat = Active;
    state().positions[2].Stat = Suspended;
    willType({"2", "5"});
    suspend("range");
    suspendAlone(4);
    lab.user->willAnswer(Button::No);
    EXPECT_THAT(resumedBy("opRes1"), ElementsAre(1, 3));
    EXPECT_EQ(told().last(),
              "These channels were stopped for a reason of their own: 3, 5. Resume them as well?");
}

TEST_F(SelectionWithoutEngine, WhoNamesAJoinedChannelStopsTheirCell)
{
    state().positions[1].Stat = state().positions[4].Stat = Active;
    state().positions[2].Stat = state().positions[3].Stat = Blocked;
    willType({"4", "5"});
    suspend("range");
    EXPECT_THAT(std::exchange(stopped, {}), ElementsAre(1, 4));
    EXPECT_THAT(resumedBy("opRes1"), ElementsAre(1, 4));
    suspendAlone(3);
    EXPECT_THAT(std::exchange(stopped, {}), ElementsAre(1));
    suspend("AllAct");
    EXPECT_THAT(std::vector(stopped.begin(), stopped.begin() + 3), ElementsAre(0, 1, 4));
}

TEST_F(SelectionWithoutEngine, WhoNamesAJoinedChannelResumesTheirCell)
{
    state().positions[1].Stat = Active;
    state().positions[2].Stat = Blocked;
    suspendAlone(2);
    EXPECT_THAT(resumedBy("opRes0", 2), ElementsAre(1));

    state().positions[1].Stat = Active;
    openResumeDialog(mainWindow, aimAt(2));
    state().positions[1].Stat = Suspended; // by somebody else
    test::click(*openWindow("selResume"), "Command1");
    EXPECT_THAT(told(), ElementsAre("Channel 3 has been suspended since. The command was not carried out."));
}

// Behind an outage a cell reads as running until its board has told of the stop.
TEST_F(SelectionWithoutEngine, WhoHasSuspendedACellResumesItAlsoWhenItsBoardTellsOfThatLate)
{
    records::VBPositionData &cell = state().positions[1];
    std::vector<int> resumed;
    const StandIn stopping(dll::ChStopDLL,
                           [&](int, int, int) { cell.PendingFlags |= records::mustStandFlag; });
    const StandIn resuming(dll::ResumePosDLL, [&](int channel, int) { resumed.push_back(channel); });
    cell.Stat = Active;
    suspendAlone(1);
    openResumeDialog(mainWindow, aimAt(1));
    cell.Stat = Suspended;
    cell.PendingFlags ^= records::mustStandFlag;
    test::click(*openWindow("selResume"), "Command1");
    EXPECT_THAT(told(), ElementsAre());
    EXPECT_THAT(resumed, ElementsAre(1));
}

TEST_F(SelectionWithoutEngine, CellsWhoseBoardsHaveYetToTellOfTheirStopAreNamedAndTheirRangeOfferedAgain)
{
    const StandIn stopping(dll::ChStopDLL, [](int channel, int, int) {
        state().positions[channel].PendingFlags |= records::mustStandFlag;
    });
    for (const int channel : {1, 2})
        state().positions[channel].Stat = Active;
    state().positions[3].Stat = NoController; // it was free
    state().positions[3].PendingFlags |= records::mustStandFlag;
    willType({"2", "4"});
    suspend("range");
    state().positions[1].Stat = Suspended;
    EXPECT_THAT(resumedBy("opRes1"), ElementsAre(1));
    EXPECT_THAT(told(), ElementsAre("Not resumed, since the board has yet to tell of the stop: channel 3. "
                                    "Resume again as soon as it does."));
    state().positions[2].Stat = Suspended;
    EXPECT_THAT(resumedBy("opRes1"), testing::Contains(2));
}

TEST_F(SelectionWithoutEngine, ACellThatWasNotResumedIsNamedUntilItsTestHasEnded)
{
    bool isNamed = false;
    platform::setQuestionHook(
        [&](const platform::Message &, const auto &, platform::Focus) -> std::function<void()> {
            isNamed = true;
            return [&] { isNamed = false; };
        });
    records::VBPositionData &cell = state().positions[1];
    cell.Stat = Active;
    cell.PendingFlags |= records::mustStandFlag;
    resume("opRes2");
    EXPECT_TRUE(isNamed);
    cell.Stat = Completed; // as its board tells behind an outage
    EXPECT_TRUE(eventually([&] { return !isNamed; }));
    platform::setQuestionHook({});
}

struct CellsThatStandOnPurpose : testing::TestWithParam<int> {
};

// The boards clear their wish to stand as soon as they do, and only a resume forgets who was meant.
TEST_P(CellsThatStandOnPurpose, StandOnWhileOthersAreResumed)
{
    Laboratory lab({.channels = 8, .systemType = GetParam(), .fourRanges = false, .temperatures = false});
    lab.putProcedure("Charge", {rest().end("StepTime", " = ", "0:1:0", "002"),
                                charge("1").end("StepTime", " = ", "9:0:0", "003"), endStep()});
    lab.putProcedure("Weigh", {rest().end("StepTime", " = ", "0:1:0", "002"), Step(" Pause  "),
                               charge("1").end("StepTime", " = ", "9:0:0", "004"), endStep()});
    lab.switchOn(60);
    const auto drivesAre = [&](const std::vector<int> &wanted) {
        return lab.runUntil([&] {
            std::vector<int> driven;
            for (int channel = 0; channel < 4; ++channel) {
                if (lab.boards[0]->status(channel).current != 0)
                    driven.push_back(channel);
            }
            return driven == wanted;
        });
    };
    for (int channel = 0; channel < 3; ++channel) {
        lab.startTest({channel}, "Charge", "Cell" + QString::number(channel));
        ASSERT_TRUE(lab.reaches(channel, Active)) << lab.user->seen().join(u'|').toStdString();
    }
    lab.startTest({3}, "Weigh", "Cell3");
    ASSERT_TRUE(lab.reaches(3, Active));
    ASSERT_TRUE(lab.reaches(3, Suspended));
    ASSERT_TRUE(drivesAre({0, 1, 2}));
    suspendChannel(0);
    ASSERT_TRUE(lab.reaches(0, Suspended));
    const float limit = std::exchange(state().chParms[1].chg.Ilim, 0.1F);
    ASSERT_TRUE(lab.reaches(1, Problem));
    state().chParms[1].chg.Ilim = limit;
    start::suspendAll();
    ASSERT_TRUE(lab.reaches(2, Suspended));
    ASSERT_TRUE(drivesAre({}));

    lab.user->willAnswer(Button::No);
    start::resumeAll();
    EXPECT_EQ(lab.user->seen().last(),
              "These channels were stopped for a reason of their own: 1, 2, 4. Resume them as well?");
    ASSERT_TRUE(lab.reaches(2, Active));
    EXPECT_TRUE(drivesAre({2}));
    for (const int channel : {0, 1, 3}) {
        start::resumeSelected(aimAt(channel));
        ASSERT_TRUE(lab.reaches(channel, Active));
    }
    EXPECT_TRUE(drivesAre({0, 1, 2, 3}));

    start::suspendAll();
    ASSERT_TRUE(drivesAre({}));
    const qsizetype told = lab.user->seen().size();
    start::resumeAll();
    EXPECT_TRUE(lab.runUntil([] { return stateOf(0) == Active; }));
    EXPECT_THAT(lab.user->seen().mid(told).filter("reason of their own"), testing::IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(, CellsThatStandOnPurpose, testing::Values(0, 1, 3, 4, 5, 6, 7));

TEST_F(Selection, ACellWhoseBoardWasLostBehindTheQuestionIsResumedAsWell)
{
    lab.switchOn();
    lab.startTest({0, 1}, "Capacity");
    ASSERT_TRUE(lab.reaches(0, Active) && lab.reaches(1, Active));
    suspend("selected");
    ASSERT_TRUE(lab.reaches(0, Suspended));
    suspend("AllAct");
    ASSERT_TRUE(lab.reaches(1, Suspended));
    const auto before = platform::setMessageHook([this](const platform::Message &, const auto &answered) {
        lab.boards[0]->setFaults({.silent = true});
        EXPECT_TRUE(lab.reaches(0, NoController));
        lab.boards[0]->setFaults({});
        EXPECT_TRUE(lab.reaches(0, Suspended) && lab.reaches(1, Suspended));
        answered({Button::Yes, {}});
    });
    resume("opRes2");
    platform::setMessageHook(before);
    EXPECT_TRUE(lab.reaches(0, Active) && lab.reaches(1, Active));
}

TEST_F(Selection, ACellWhoseBoardIsStillSilentBehindTheQuestionIsNamedAndItsRangeOfferedAgain)
{
    lab.switchOn();
    lab.startTest({0, 1}, "Capacity");
    ASSERT_TRUE(lab.reaches(0, Active) && lab.reaches(1, Active));
    suspend("selected");
    willType({"1", "2"});
    suspend("range");
    ASSERT_TRUE(lab.reaches(0, Suspended) && lab.reaches(1, Suspended));
    QStringList texts;
    const auto before = platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        texts << message.text;
        if (texts.size() == 1) {
            lab.boards[0]->setFaults({.silent = true});
            EXPECT_TRUE(lab.reaches(0, NoController) && lab.reaches(1, NoController));
        }
        answered({Button::Yes, {}});
    });
    resume("opRes1");
    EXPECT_EQ(texts.last(), "Not resumed, since the board does not answer: channels 1 and 2. Resume again as "
                            "soon as it does.");
    lab.boards[0]->setFaults({});
    ASSERT_TRUE(lab.reaches(0, Suspended) && lab.reaches(1, Suspended));
    resume("opRes1");
    platform::setMessageHook(before);
    EXPECT_TRUE(lab.reaches(0, Active) && lab.reaches(1, Active));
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
    EXPECT_THAT(std::exchange(commands, {}), ElementsAre("stop 0"));
    suspend("AllAct");
    EXPECT_THAT(commands.mid(0, 3), ElementsAre("stop 0", "FRA 1", "stop 2"));
    EXPECT_EQ(lab.countEvents(7, 2), 3) << "the engine logs none for an idle channel";

    // Out of reach, with a charging cell and without a test
    state().positions[2].Stat = state().positions[3].Stat = NoController;
    state().status[2].RF1 = records::u8(records::Mode::Charge);
    state().positions[4].Stat = Completed;
    commands.clear();
    willType({"1", "8"});
    suspend("range");
    EXPECT_THAT(commands, ElementsAre("stop 0", "FRA 1", "stop 2"));
}

TEST_F(Selection, ManyChannelsAreLeftToTheEngineToResumeTogether)
{
    lab.bind();
    QString calls;
    const StandIn load(dll::ResumePosDLL, [&](int channel, qint16 waits) {
        calls += waits && stateOf(channel) == Suspended ? u'L' : u'?';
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
    EXPECT_EQ(std::exchange(calls, {}), QString(48, u'L'));
    EXPECT_THAT(channelsIn(Suspended), ElementsAre(50, 51));
    EXPECT_TRUE(
        eventually([this] { return told().last().startsWith("Channels that are still suspended: 2."); }));
    resume("opRes4");
    EXPECT_EQ(calls, "LL");
    EXPECT_EQ(told().last(), "These Channels have been SHUTDOWN due to POWER FAIL! Continue?");
    EXPECT_FALSE(state().BatchResume);
}

TEST_F(Selection, AChannelThatLostItsPowerGoesOnOnlyWhenConfirmed)
{
    lab.switchOn();
    lab.startTest({0}, "Capacity");
    ASSERT_TRUE(lab.reaches(0, Active));
    suspend("selected");
    ASSERT_TRUE(lab.reaches(0, Suspended));
    resume("opRes3");
    EXPECT_EQ(stateOf(0), Suspended);
    EXPECT_THAT(told().join(u'|').toStdString(), testing::HasSubstr("choose \"Selected Channel\""));

    state().positions[0].Stat = PowerFail;
    lab.user->willAnswer(Button::Cancel);
    resume("opRes3");
    EXPECT_EQ(stateOf(0), PowerFail);
    resume("opRes3");
    EXPECT_TRUE(lab.reaches(0, Active));
    EXPECT_EQ(told(), QStringList(2, "This Channel has been SHUTDOWN due to POWER FAIL! Continue?"));
}

TEST_F(Selection, ChannelsWhoseBoardsHadNoPowerAreNamedAsOthers)
{
    lab.bind();
    state().positions[0].Stat = Problem;
    resume("opRes4");
    EXPECT_THAT(told().join(u'|').toStdString(), testing::HasSubstr("All Suspended or Shutdown"));
}

// Anna may work on the channels 1 to 4, and every command asks her to log in.
class SelectionByAnna : public Selection
{
protected:
    SelectionByAnna()
    {
        settings().Enable_Password = true;
        lab.bind();
        giveAnna(records::flagOf(Right::SuspendResumeReset));
    }
    ~SelectionByAnna() override { SessionLogOut(); }

    static void giveAnna(records::RightFlags rights)
    {
        UserData data = userData();
        data.Users = {{"admin", "Secret", "all", records::allRights}, {"anna", "1234", "1-4", rights}};
        data.PasswordProtection = true;
        must(StoreUserData(data));
    }

    static void willLogIn(const QString &button = "OKBtn", const QString &name = "anna",
                          const QString &password = "1234")
    {
        onceOpen("LoginForm", [=](QWidget &form) {
            type(form, "UserNameEdit", name);
            type(form, "PasswordEdit", password);
            test::click(form, button);
        });
    }

    // With the channels 3 to 6 in that state; returns those that the engine was told to act on.
    std::vector<int> actedOnBy(const QString &option, ChannelState before, int selected)
    {
        for (const int channel : {2, 3, 4, 5})
            state().positions[channel].Stat = before;
        if (option == u"range")
            willType({"3", "6"});
        if (option == u"opRes1" || option == u"opRes2") // channel 4 was suspended alone
            lab.user->willAnswer(Button::Yes);
        willLogIn();
        before == Active ? suspend(option, selected) : resume(option, selected);
        EXPECT_EQ(stateOf(4), before);
        return std::exchange(m_actedOn, {});
    }

private:
    std::vector<int> m_actedOn;
    const StandIn<void(qint32)> m_noBoards{dll::MainPollTester, [](qint32) {}};
    const StandIn<void(qint32, qint32, qint32)> m_stop{
        dll::ChStopDLL, [this](int channel, int, int) { m_actedOn.push_back(channel); }};
    const StandIn<void(qint32, qint16)> m_resume{dll::ResumePosDLL,
                                                 [this](int channel, int) { m_actedOn.push_back(channel); }};
};

TEST_F(SelectionByAnna, EveryOptionKeepsToHerRightAndHerChannels)
{
    struct Case {
        const char *option;
        ChannelState before;
        int selected;
        std::vector<int> actedOn;
    };
    const Case cases[] = {{"selected", Active, 3, {3}},        {"selected", Active, 4, {}},
                          {"range", Active, 4, {2, 3}},        {"opRes1", Suspended, 4, {2, 3}},
                          {"AllAct", Active, 4, {0, 1, 2, 3}}, {"opRes2", ShutDown, 4, {2, 3}},
                          {"opRes0", Suspended, 3, {3}},       {"opRes0", Suspended, 4, {}},
                          {"opRes3", PowerFail, 3, {3}},       {"opRes3", PowerFail, 4, {}},
                          {"opRes4", PowerFail, 4, {2, 3}}};
    for (const Case &c : cases)
        EXPECT_EQ(actedOnBy(c.option, c.before, c.selected), c.actedOn) << c.option;
    giveAnna(~records::flagOf(Right::SuspendResumeReset));
    for (const Case &c : cases)
        EXPECT_THAT(actedOnBy(c.option, c.before, c.selected), testing::IsEmpty()) << c.option;
}

TEST_F(SelectionByAnna, SheLearnsWhichCellsSheHasNotSuspended)
{
    for (const QString option : {"AllAct", "range"}) {
        actedOnBy(option, Active, 2);
        EXPECT_THAT(told(), ElementsAre("Not suspended, since you lack the right: channels 5 and 6."));
    }
    SessionLogOut();
    willLogIn("CancelBtn");
    suspend("AllAct");
    EXPECT_THAT(told(), testing::IsEmpty());
    willLogIn("OKBtn", "anna", "4321");
    suspend("AllAct");
    EXPECT_THAT(told(), ElementsAre("Invalid login or permission denied to one or more channels. Not "
                                    "suspended: channels 3 to 6."));
}

// However long it takes until somebody answers.
TEST_F(SelectionByAnna, HerCellsStandBeforeSheIsAskedToLogInForOthers)
{
    UserData data = userData();
    data.AutoLogoffSeconds = 300;
    data.find("anna")->Channels = "3-6";
    must(StoreUserData(data));
    willLogIn();
    SessionLogIn();
    std::vector<int> stopped, stoppedBefore;
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped.push_back(channel); });
    onceOpen("LoginForm", [&](QWidget &form) {
        stoppedBefore = stopped;
        test::click(form, "CancelBtn");
    });
    state().positions[0].Stat = Active;
    suspend("AllAct");
    EXPECT_THAT(stoppedBefore, ElementsAre(2, 3, 4, 5));
    EXPECT_THAT(told(), ElementsAre("Not suspended, since you lack the right: channel 1."));

    stopped.clear();
    willLogIn("OKBtn", "admin", "Secret");
    suspend("AllAct");
    EXPECT_EQ(stopped.size(), channelCount()) << "each once";
}

// A colleague may stop the other cells, but her login is still open.
TEST_F(SelectionByAnna, WhoeverFindsHerLoggedInLearnsWhyCellsGoOn)
{
    UserData data = userData();
    data.AutoLogoffSeconds = 300;
    must(StoreUserData(data));
    willLogIn();
    SessionLogIn();
    for (const int channel : {0, 4, 5})
        state().positions[channel].Stat = Active;
    suspend("AllAct");
    EXPECT_THAT(told(), ElementsAre("Not suspended, since anna is logged in and lacks the right: channels 5 "
                                    "and 6. To suspend them, choose \"Log in\" under \"Actions\" and suspend "
                                    "again."));
}

TEST_F(SelectionByAnna, NoChannelSlipsIntoAStartThatWaitsForTheFiringControl)
{
    giveAnna(records::allRights);
    settings().Special_GUI = records::TwoFiringSupplies;
    catchRequests();
    const StandIn show(dll::ShowFiringControlForm, [](int) { state().positions[4].Stat = Selected; });
    const StandIn fire(dll::FiringStartTest, [] { return records::wordTrue; });
    open(3);
    choose("QuickCheck.000");
    willLogIn();
    click("StartBtn");
    EXPECT_EQ(told().last(), "Another channel has been selected meanwhile. Nothing was started.");
    EXPECT_TRUE(requests.empty());
}

} // namespace
