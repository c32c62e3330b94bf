#include "frontend/startup/remote/maintenanceoutput.h"
#include "frontend/startup/remote/requestfolder.h"
#include "frontend/startup/remote/shelllink.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/programs.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"
#include "testing/frontend/laboratory.h"

#include <QDir>
#include <QProcess>

namespace {

using namespace frontend;
using namespace memshare;
using test::Laboratory;
using test::must;
using testing::ElementsAre;
using testing::IsEmpty;

// The partner's own view of the block.
struct Partner : TMemShareData {
    Partner() : TMemShareData{} { InitMemShare(this, channelCount()); }
    ~Partner() { CloseMemShare(this); }

    void raise(quint32 flag)
    {
        quint32 flags = 0;
        GetFlagsInfo(this, &flags);
        SetFlagsInfo(this, &(flags |= flag));
    }

    void ask(int number, RemoteRequest request, RemoteCommand command = {}, const QByteArray &text1 = {},
             const QByteArray &text2 = {})
    {
        ShellRemoteRequest record{.Channel = number, .Request = request, .Command = command};
        std::ranges::copy(text1, record.Text1);
        std::ranges::copy(text2, record.Text2);
        SetRemoteInfo(this, number, &record);
        raise(RemoteRequests);
    }

    ShellRemoteRequest recordOf(int number) const
    {
        ShellRemoteRequest record{};
        GetRemoteInfo(this, number, &record);
        return record;
    }
};

// The one-second branch, as far as it serves outside programs.
struct ServingWindow : test::BareWindow {
    void CommTimer() override
    {
        BareWindow::CommTimer();
        PublishAllChannels();
        serveShellFlags({});
        ProcessRemoteCtrlFiles();
    }
};

// What would go to the boards.
struct Wire {
    QByteArrayList sent;
    quint16 outcome = 0;
    test::StandIn<decltype(dll::CheckMsg)::Function> messages{
        dll::CheckMsg, [this](const records::MsgType *message, const quint16 *, qint32) {
            sent << QByteArray(reinterpret_cast<const char *>(message) + 2, 64);
            return outcome;
        }};
    bool hasLimits = true;
    test::StandIn<qint16(qint32)> limits{dll::SendSafetyValues,
                                         [this](qint32) { return records::wordBool(hasLimits); }};
};

QString folder(const QString &name)
{
    return sample::rootPath + "\\RemoteCtrl\\" + name;
}

void putLongProcedure()
{
    Laboratory::putProcedure("Long", {test::rest().end("StepTime", " = ", "01:00:00"), test::endStep()},
                             "Rests");
}

TEST(ShellLink, APartnerStartsStopsAndResetsTheLastChannelAndIsKilledInBetween)
{
    Laboratory lab;
    putLongProcedure();
    lab.switchOn();
    ServingWindow window;
    setMainWindow(&window);
    const auto partner = [](const QStringList &arguments) {
        QProcess process;
        process.start(platform::programPath("shell_partner"), arguments);
        const bool seen = Laboratory::runUntil([&] { return process.bytesAvailable() > 0; });
        process.kill();
        process.waitForFinished();
        return seen;
    };
    // Channel, request, command, the state that it then waits for, and the texts.
    ASSERT_TRUE(partner({"8", "0", "3", "2", "Long", "FromShell"}))
        << lab.user->seen().join("|").toStdString();
    EXPECT_EQ(platform::trimmedText(state().positions[7].DataFileName), "FromShell.008");
    EXPECT_EQ(platform::trimmedText(state().RemoteStartNames[7].RegimeEntryName), "");
    ASSERT_TRUE(partner({"8", "1", "0", "3"}));
    EXPECT_EQ(lab.countEvents(7, 2), 1);
    ASSERT_TRUE(partner({"8", "2", "0", "2"}));
    ASSERT_TRUE(partner({"8", "3", "0", "0"}));
    setMainWindow(nullptr);
}

TEST(ShellLink, RefusedAndMalformedRequestsDontKeepLaterChannelsWaiting)
{
    Laboratory lab;
    lab.bind();
    Wire wire;
    Partner shell;
    const QByteArray marker = "Maintenance\tMaintenance\tMaintenance\tMaintenance";
    state().positions[0].Stat = state().positions[1].Stat = ChannelState::Completed;
    shell.ask(1, RemoteRequest::Reset, {}, marker, marker);
    shell.ask(2, RemoteRequest::Clear);
    shell.ask(3, {}, RemoteCommand::Start, "..\\Long", "Cell");
    shell.ask(4, {}, RemoteCommand::Start, QByteArray(256, 'x'), "Cell");
    shell.ask(5, {}, RemoteCommand::Maintenance, {}, "x\t1\t1\tC\t");
    shell.ask(6, {}, RemoteCommand::Maintenance, {}, "4\t1\t0\tC\t"); // 0 ohms
    shell.ask(7, {}, RemoteCommand::Select);
    shell.ask(8, {}, RemoteCommand::Maintenance, {}, "2\t1\t00004.2000000000\tD\t");
    serveShellFlags({});

    QStringList outcome; // request, command, refused, state
    for (int number = 1; number <= 8; ++number) {
        const ShellRemoteRequest record = shell.recordOf(number);
        outcome << QString::asprintf("%d %d %d %d", int(record.Request), int(record.Command), record.Refused,
                                     int(stateOf(number - 1)));
    }
    EXPECT_THAT(outcome, ElementsAre("0 0 1 4", "4 0 1 4", "0 0 1 0", "0 0 1 0", "0 0 1 0", "0 0 1 0",
                                     "0 2 0 1", "0 0 0 16"));
    ASSERT_EQ(wire.sent.size(), 1);
    EXPECT_EQ(wire.sent[0].sliced(14, 4).toHex(' '), "2f 13 09 d7"); // 4.2 of 5 V
}

TEST(ShellLink, AStopWaitsForNoOtherChannelsReset)
{
    Laboratory lab;
    lab.bind();
    Partner shell;
    QString done;
    const test::StandIn stop(dll::ChStopDLL,
                             [&](int channel, int, int) { done += QString("stop %1 ").arg(channel + 1); });
    const test::StandIn reset(dll::ResetChan, [&](int channel) {
        done += QString("reset %1 ").arg(channel + 1);
        if (channel + 1 == 5)
            shell.ask(2, RemoteRequest::Stop); // which the pass is behind
    });
    for (const int number : {5, 6, 7})
        shell.ask(number, RemoteRequest::Reset);
    shell.ask(8, RemoteRequest::Stop);
    serveShellFlags({});
    serveShellFlags({});
    EXPECT_EQ(done, "stop 8 reset 5 stop 2 reset 6 reset 7 ");
}

TEST(ShellLink, MaintenanceOutputsAreScaledByRangeAndDirection)
{
    Laboratory lab;
    lab.bind();
    Wire wire;
    state().boards[0].brdType = 1;
    records::TVBChParm &limits = state().chParms[5];
    limits.chg.Imax = 10, limits.dis.Imax = 20, limits.chg.Ratio2 = 10, limits.chg.Ratio1 = 0;
    state().extParams[5].ECCmaxV = 10;

    struct Case {
        const char16_t *text;
        const char *fromCommandOn, *range;
    };
    for (const Case &c : {Case{u"0\t2\t-0.5\tC\t", "2d 01 00 80 00 00", "22"},
                          Case{u"0\t2\t0.5\tD\t", "2d 11 00 40 00 00", "22"},
                          Case{u"1\t1\t5\tC\t", "2d 02 00 80 00 00", "33"}, // a ratio of 0 is 1
                          Case{u"0\t7\t2.5\tC\t", "2d 01 00 40 00 00", "00"},
                          Case{u"2\t4\t99\tC\t", "2d 03 ff ff 00 00", "00"},
                          Case{u"3\t4\t99\tC\t", "2d 04 ff ff ff ff", "00"},
                          Case{u"4\t4\t0.1\tD\t", "2d 15 ff 7f 02 00", "00"},
                          Case{u"5\t1\t2.5\tD\t", "2d 06 00 40 00 00", "00"},
                          Case{u"6\t1\t1\tD\t", "2d 07 00 00 00 00", "00"}}) {
        ApplyRemoteMaintenance(5, parseMaintenance(c.text).value());
        const QByteArray frame = wire.sent.takeLast();
        EXPECT_EQ(frame.sliced(14, 6).toHex(' '), c.fromCommandOn)
            << QString(QStringView(c.text).toString()).toStdString();
        EXPECT_EQ(frame.sliced(46, 1).toHex(), c.range);
    }
    ApplyRemoteMaintenance(5, {.mode = 9});
    EXPECT_THAT(wire.sent, IsEmpty());

    settings().SystemType = 3;
    ApplyRemoteMaintenance(5, {.charge = true});
    EXPECT_EQ(wire.sent[0].sliced(14, 2).toHex(' '), "28 01");
    EXPECT_EQ(wire.sent[0][30], 5);
}

TEST(ShellLink, MaintenanceOnAHyperSwitchingBoardTellsTheDirectionByTheRange)
{
    Laboratory lab;
    lab.bind();
    Wire wire;
    state().boards[0].brdType = 1;
    state().boards[0].SpecialRange = 4;
    for (records::CdParm *side : {&state().chParms[5].chg, &state().chParms[5].dis})
        side->Imax = 10, side->Ratio1 = side->Ratio4 = 1;
    for (const auto &[text, range] : {std::pair(u"0\t4\t5\tC\t", "33"), std::pair(u"0\t4\t5\tD\t", "00")}) {
        ApplyRemoteMaintenance(5, parseMaintenance(text).value());
        const QByteArray frame = wire.sent.takeLast();
        EXPECT_EQ(frame.sliced(14, 4).toHex(' '), "2d 01 00 80");
        EXPECT_EQ(frame.sliced(46, 1).toHex(), range);
    }
    ApplyRemoteMaintenance(5, {.mode = MaintenanceOutput::Voltage, .value = 3});
    EXPECT_THAT(wire.sent, IsEmpty()) << "It can't keep a lowest voltage.";
}

TEST(ShellLink, AnOutputThatItsBoardHasMissedIsRefusedAndStopped)
{
    Laboratory lab;
    lab.bind();
    Wire wire;
    Partner shell;
    int stops = 0;
    const test::StandIn stop(dll::ChStopDLL, [&](int, int, int) { ++stops; });
    shell.ask(1, {}, RemoteCommand::Maintenance, {}, "0\t4\t1\tC\t");
    shell.ask(2, {}, RemoteCommand::SendCalibration);
    for (const auto &[hasLimits, outcome, isDone] :
         {std::tuple(false, 0, false), {true, 2, false}, {true, 0, true}}) {
        wire.hasLimits = hasLimits;
        wire.outcome = quint16(outcome);
        shell.raise(RemoteRequests);
        serveShellFlags({});
        EXPECT_EQ(shell.recordOf(1).Command, isDone ? RemoteCommand::None : RemoteCommand::Maintenance);
        EXPECT_EQ(shell.recordOf(2).Command,
                  hasLimits ? RemoteCommand::None : RemoteCommand::SendCalibration);
        EXPECT_EQ(shell.recordOf(1).Refused, 1); // which its partner takes away
        EXPECT_EQ(stateOf(0), isDone ? ChannelState::RemoteMaintenance : ChannelState::Available);
    }
    EXPECT_EQ(std::pair(wire.sent.size(), stops), std::pair(qsizetype(2), 2));
}

TEST(ShellLink, FlagsOutputsAlarmsAndTheWatchdog)
{
    Laboratory lab;
    lab.bind();
    Wire wire;
    Partner shell;
    settings().SystemType = 1;
    settings().Formation_WD_Timeout = 2;

    const quint8 board = 1, pending = 1, output = 0xA5, blink = 0x0F;
    SetOutByte(&shell, &board, &pending, &output, &blink);
    QString done;
    const ShellActions actions{
        [&] { done += "combined "; }, [&] { done += "hide "; }, {}, [&] { done += "end"; }};
    shell.raise(ShutDownTester | HideTester | DigitalOutputs | CombinedChannels);
    serveShellFlags(actions);
    shell.raise(DigitalOutputs);
    serveShellFlags(actions);
    EXPECT_EQ(done, "combined hide end");
    ASSERT_EQ(wire.sent.size(), 1);
    EXPECT_EQ(wire.sent[0].sliced(22, 2).toHex(), "a50f");

    SetOutByte(&shell, &board, &pending, &blink, &blink);
    shell.raise(DigitalOutputs);
    for (const quint16 outcome : {2, 6, 6}) { // its board misses them once, and acknowledges them
        wire.outcome = outcome;
        serveShellFlags(actions);
        quint8 isNew = 0, out = 0, mask = 0;
        GetOutByte(&shell, &board, &isNew, &out, &mask);
        EXPECT_EQ(isNew, outcome == 2); // the shell relies on it
    }
    ASSERT_EQ(wire.sent.size(), 3);
    EXPECT_EQ(wire.sent[1], wire.sent[2]);

    SetOutByte(&shell, &board, &pending, &output, &blink);
    shell.raise(DigitalOutputs);
    for (const bool isDown : {true, false}) { // waiting for it would hold up the others
        const test::StandIn failed(dll::BoardStatusFailed, [&](int) { return quint8(isDown); });
        serveShellFlags(actions);
        EXPECT_EQ(wire.sent.size(), isDown ? 3 : 4);
    }

    QString stalls;
    for (int second = 0; second < 9; ++second) {
        if (second == 5)
            ResetWDShell(&shell);
        stalls += shellHasStalled() ? "X" : ".";
    }
    EXPECT_EQ(stalls, "..X....X.");

    qint64 alarm = 0;
    const auto listener =
        must(platform::BroadcastListener::listen(alarmMessage, [&](qint64, qint64 code) { alarm = code; }));
    RaiseShellAlarm(ShellAlarm::DiskFull);
    EXPECT_TRUE(test::eventually([&] { return alarm == 20; }));
}

// The boards take their time for each, and meanwhile the notifier would report a tester that doesn't respond.
TEST(ShellLink, TheCellsOfATrayAreResumedTogether)
{
    Laboratory lab;
    lab.bind();
    Partner shell;
    QString resumed;
    const test::StandIn resume(dll::ResumePosDLL, [&](int channel, qint16 waits) {
        resumed += QString(waits ? "%1 " : "%1 alone ").arg(channel + 1);
    });
    for (const int number : {2, 5}) {
        state().positions[number - 1].Stat = ChannelState::Suspended;
        shell.ask(number, RemoteRequest::Resume);
    }
    serveShellFlags({});
    EXPECT_EQ(resumed, "2 5 ");

    // Until they start, the shell must keep their contacts closed, also where the others have ended.
    const test::StandIn waiting(dll::IsBeingResumed, [](int channel) { return quint8(channel == 1); });
    PublishAllChannels();
    for (const auto &[number, shown] : {std::pair(2, ChannelState::Start), {5, ChannelState::Suspended}}) {
        quint8 state = 0;
        GetStateInfo(&shell, number, &state);
        EXPECT_EQ(ChannelState(state), shown);
    }
}

TEST(RequestFolder, ATestIsStartedFollowedAndCleared)
{
    Laboratory lab;
    Laboratory::putProcedure("Short", {test::rest().end("StepTime", " = ", "00:00:03"), test::endStep()},
                             "Rests");
    putLongProcedure();
    lab.switchOn();
    ServingWindow window;
    setMainWindow(&window);
    const auto appears = [](const QString &name) {
        return Laboratory::runUntil([&] { return platform::fileExists(folder(name)); });
    };

    state().positions[0].Stat = ChannelState::Selected; // by the operator: must not start along
    test::putFile(folder("RemStart.0008"), "Short.000\r\nMa\xDF\xB2\r\nM\xC3\xBCller\r\n");
    test::putFile(folder("remstart.0003"), "[StartData]\r\nProcedureName=Long.000\r\nTestName=RANDOM\r\n"
                                           "C-rate=-0.5\r\nComment=\r\n");
    ASSERT_TRUE(appears("RemRunning.0003")) << lab.user->seen().join("|").toStdString();
    EXPECT_EQ(stateOf(0), ChannelState::Available);
    EXPECT_EQ(state().positions[2].CrateVal, 0.5);
    EXPECT_EQ(platform::trimmedText(state().positions[2].TestComment), "");

    ASSERT_TRUE(appears("RemComplete.0008"));
    EXPECT_EQ(test::contentOf(folder("RemComplete.0008")),
              "[StartData]\r\nTestChannel=8\r\nTestName=Ma\xDF\xB2.008\r\nComment=M\xFCller\r\n"
              "ProcedureName=Short.000\r\nProcedureComment="
                  + QByteArray("Rests").leftJustified(80, '\0') + "\r\n");

    for (const char *name :
         {"RemClear.0008", "RemClear.0003", "RemSuspend.0003", "RemReset.0999", "RemReset.0003.tmp"})
        test::putFile(folder(name), "");
    ASSERT_TRUE(lab.reaches(2, ChannelState::Suspended));
    ASSERT_TRUE(lab.runUntil([] { return !platform::fileExists(folder("RemComplete.0008")); }));
    EXPECT_THAT(platform::findFiles(folder({}), "*"), ElementsAre("RemReset.0003.tmp", "RemRunning.0003"));
    test::putFile(folder("RemResume.0003"), "");
    EXPECT_TRUE(lab.reaches(2, ChannelState::Active));
    setMainWindow(nullptr);
}

// With the first pass a client might still be writing them.
void serveStartRequests()
{
    ProcessRemoteCtrlFiles();
    ProcessRemoteCtrlFiles();
}

TEST(RequestFolder, AStartWaitsUntilItsClientHasWrittenAllOfIt)
{
    Laboratory lab;
    putLongProcedure();
    lab.bind();
    const Partner shell;
    std::vector<float> masses;
    const test::StandIn engine(dll::StartTestDLL, [&](const records::TStartTestParams *start) {
        masses.push_back(start->Mass);
        state().positions[2].Stat = ChannelState::Start;
    });
    for (const char *written :
         {"Long.000\n", "Long.000\nCell\n", "Long.000\nCell\n\n[StartData]\nMass=45\n"}) {
        test::putFile(folder("RemStart.0003"), written);
        ProcessRemoteCtrlFiles();
        EXPECT_THAT(masses, IsEmpty());
    }
    ProcessRemoteCtrlFiles();
    EXPECT_THAT(masses, ElementsAre(45));
    EXPECT_THAT(platform::findFiles(folder({}), "*"), IsEmpty());
    quint8 seen = 0;
    GetStateInfo(&shell, 3, &seen);
    EXPECT_EQ(ChannelState(seen), ChannelState::Start) << "the shell would say that it was not started";
}

// Other cells may lie there by now.
TEST(RequestFolder, AnOldStartFromBeforeTheTestersOwnIsRefused)
{
    Laboratory lab;
    putLongProcedure();
    const auto putOld = [](const QString &name) {
        test::putFile(folder(name), "Long.000\nCell" + name.last(1).toLatin1());
        QFile file(platform::nativePath(folder(name)));
        ASSERT_TRUE(
            file.open(QFile::ReadWrite)
            && file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
    };
    putOld("RemStart.0003");
    lab.bind();
    std::vector<int> started;
    const test::StandIn start(dll::StartTestDLL, [&](const records::TStartTestParams *params) {
        started.push_back(params->subChNr + 1);
    });
    serveStartRequests();
    putOld("RemStart.0004"); // a copy keeps its time
    serveStartRequests();
    EXPECT_THAT(started, ElementsAre(4));
    EXPECT_TRUE(platform::fileExists(folder("RemError.0003")));
}

TEST(RequestFolder, AStopRightBehindAStartHoldsForIt)
{
    Laboratory lab;
    putLongProcedure();
    lab.bind();
    std::vector<std::string> calls;
    const test::StandIn start(dll::StartTestDLL,
                              [&](const records::TStartTestParams *) { calls.push_back("start"); });
    const test::StandIn stop(dll::ChStopDLL, [&](qint32, qint16, qint16) {
        calls.push_back("stop");
        return quint8();
    });
    const auto leaveRequests = [&](ChannelState found) {
        calls.clear();
        state().positions[2].Stat = found;
        test::putFile(folder("RemStart.0003"), "Long.000\nCell");
        test::putFile(folder("RemSuspend.0003"), "");
        ProcessRemoteCtrlFiles();
    };
    for (const auto free : {ChannelState::Available, ChannelState::Selected}) {
        leaveRequests(free);
        EXPECT_THAT(calls, IsEmpty());
        ProcessRemoteCtrlFiles();
        EXPECT_THAT(calls, ElementsAre("start", "stop"));
    }
    leaveRequests(ChannelState::Active);
    EXPECT_THAT(calls, ElementsAre("stop")) << "what runs is stopped at once";
}

TEST(RequestFolder, AStopFromTheShellWaitsForNoOtherChannelsStart)
{
    Laboratory lab;
    putLongProcedure();
    lab.bind();
    Partner shell;
    QString done;
    const test::StandIn stop(dll::ChStopDLL,
                             [&](int channel, int, int) { done += QString("stop %1 ").arg(channel + 1); });
    const test::StandIn start(dll::StartTestDLL, [&](const records::TStartTestParams *params) {
        done += QString("start %1 ").arg(params->subChNr + 1);
        if (params->subChNr + 1 == 3) {
            for (const int number : {2, 5, 7, 8})
                shell.ask(number, RemoteRequest::Stop);
        }
    });
    state().positions[7].Stat = ChannelState::Active;  // its start is refused
    state().positions[4].Stat = ChannelState::Blocked; // works with channel 4
    for (const char *number : {"3", "4", "7", "8"})
        test::putFile(folder(QString("RemStart.000") + number), "Long.000\nTray");
    serveStartRequests();
    serveShellFlags({});
    EXPECT_EQ(done, "start 3 stop 2 stop 8 start 4 stop 4 start 7 stop 7 ");
}

TEST(RequestFolder, ARefusedStartIsAnsweredAndStartsNothingLater)
{
    Laboratory lab;
    putLongProcedure();
    lab.bind();
    test::putFile(sample::sysPath + "\\archive\\old.001", "");
    state().positions[3].Stat = ChannelState::Active;
    const std::pair<const char *, const char *> cases[] = {
        {"None.000\nCell", "The test procedure 'None.000' does not exist"},
        {"..\\Procedur\\Long.000\nCell", "The test procedure '..\\Procedur\\Long.000' does not exist"},
        {"Long.000\nOLD", "The filename 'OLD' is not unique"},
        {"Long.000\nCell", "Channel 4 is not available"},
        {"Long.000\n..\\Cell", "The filename '..\\Cell' is not valid"},
        {"Long.000\nCell\n[StartData]\nMass=heavy", "The Mass 'heavy' is not a number"}};
    for (int number = 1; const auto &[request, answer] : cases) {
        test::putFile(folder(QString("RemStart.000%1").arg(number)), request);
        serveStartRequests();
        EXPECT_EQ(test::contentOf(folder(QString("RemError.000%1").arg(number++))),
                  answer + QByteArray("\r\n"));
    }

    int starts = 0;
    const test::StandIn refusingEngine(dll::StartTestDLL, [&](const records::TStartTestParams *) {
        ++starts;
        EXPECT_EQ(CountSelected(), 1);
    });
    for (const char *name : {"RemStart.0001", "RemStart.0007", "RemStart.0008", "RemStart.0009"})
        test::putFile(folder(name), "Long.000\nCell");
    serveStartRequests();
    EXPECT_EQ(starts, 2);
    EXPECT_THAT(platform::findFiles(folder({}), "RemStart*"), IsEmpty());
}

TEST(RequestFolder, ARequestThatCannotBeDeletedIsServedOnceAndDeletedLater)
{
    Laboratory lab;
    lab.bind();
    const QString request = folder("RemReset.0003"), aside = folder("aside");
    int resets = 0;
    const test::StandIn engine(dll::ResetChan, [&](int) {
        ++resets;
        must(platform::moveFile(request, aside));
        must(platform::makeFolders(request)); // which can't be deleted as a file
    });
    test::putFile(request, "");
    ProcessRemoteCtrlFiles();
    ProcessRemoteCtrlFiles();
    EXPECT_EQ(lab.user->seen().size(), 1);

    ASSERT_TRUE(QDir().rmdir(platform::nativePath(request)));
    must(platform::moveFile(aside, request)); // as it was, with its time
    state().undeletedRequests.clear();        // as in the program's next run
    must(LoadServedRequests());
    ProcessRemoteCtrlFiles();
    EXPECT_EQ(resets, 1);
    EXPECT_TRUE(platform::isMissing(request));

    test::putFile(request, "");
    ProcessRemoteCtrlFiles();
    EXPECT_EQ(resets, 2);
}

} // namespace
