#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/exec/expressions/evaluation.h"
#include "engine/exec/supervision/stepload.h"
#include "engine/exec/tests/steps/fixture.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/texts/text.h"
#include "records/positionext.h"
#include "records/positionflags.h"

using namespace test;
using namespace engine;
using enum records::ChannelState;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Reports = Steps;

TEST_F(Reports, VariablesFollowTheStepButNotItsResumption)
{
    run({charge("1")
             .report(" SetVar ", "atStart: VAR1=VAR1+1")
             .report(" SetVar ", "atMAX: VAR2=V")
             .report(" SetVar ", "atEnd: VAR3=VAR3+STEP*V")
             .report("SendMail", ""),
         rest()});
    for (const double volts : {3.0, 4.0, 2.0}) {
        setVolts(volts);
        advance();
    }
    // Behind an outage, which may have been too short for a look, the channel counts as free for a moment.
    for (const records::ChannelState state :
         {Suspended, Starting, Active, Problem, Active, ShutDown, Active, NoController, Available, Active,
          Available, Available, Active}) {
        positions[0].Stat = state;
        advance();
    }
    EXPECT_EQ(std::tuple(variable(1), variable(2), variable(3)), std::tuple(1, 4, 0));
    EXPECT_EQ(countEvents(5, 1), 5);

    setVolts(1);
    enter(2);
    EXPECT_EQ(variable(3), 2) << "from the last status of the step that was left";
    positionExts[0].VarF[2] = 0;
    LoadPosXX();
    EXPECT_EQ(variable(3), 2);
}

// The pass waits for the board before its next command, which polls that.
TEST_F(Reports, AStepIsLeftWithItsOwnReadingsAlsoWhereTheNextOneBeginsWithinThePass)
{
    run({charge("1").end("User Def", "", "V>4").report(" SetVar ", "atEnd: VAR1=V"), rest()});
    neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &request, bool, quint16) {
        if ((quint8(platform::bytesOf(request)[16]) & ~7) != 16) // not the goto
            return;
        records::VBchInfoType &status = base::shared().status[0];
        status.Step = 1;
        status.voltage = 13107;
        ++status.test_time;
        exec::ExecuteChan(0, false);
    };
    setVolts(4.1);
    advance();
    report(1);
    EXPECT_NEAR(variable(1), 4.1, 0.01);
}

TEST_F(Reports, AStepThatHasEndedWhileNoProgramRanIsLeftByTheNextOne)
{
    const Step counting =
        rest().report(" SetVar ", "atStart: VAR1=VAR1+1").report(" SetVar ", "atEnd: VAR2=VAR2+V");
    // The program may have ended in the middle of a resume.
    for (const records::ChannelState stored : {Active, Suspended}) {
        positionExts[0] = {};
        run({counting, counting});
        setVolts(3);
        advance();
        exec::InitProcDataArray();
        exec::noteTestTakenUp(0);
        setVolts(1);
        positions[0].Stat = stored;
        enter(2);
        advance();
        EXPECT_EQ(std::pair(variable(1), variable(2)), std::pair(2.0f, 3.0f)) << int(stored);
    }
}

// A loop around one step doesn't show within one run of the program either.
TEST_F(Reports, ALoopBeginsAStepAgainWithANewCycleOrBehindAnotherStep)
{
    const Step counting =
        rest().report(" SetVar ", "atStart: VAR1=VAR1+1").report(" SetVar ", "atEnd: VAR2=VAR2+1");
    const Step start("  Do 1  "), loop(" Loop 1 ");
    const std::vector<Step> alone{start, counting, loop}, withOther{start, counting, rest(), loop};
    struct Round {
        const std::vector<Step> &steps;
        int cycles;
        bool isInNextRun, beginsAgain;
    };
    for (const auto &[steps, cycles, isInNextRun, beginsAgain] :
         {Round{alone, 0, false, false}, Round{alone, 1, false, true}, Round{alone, 0, true, false},
          Round{alone, 1, true, true}, Round{withOther, 0, true, true}}) {
        positionExts[0] = {};
        run(steps);
        enter(2);
        if (isInNextRun) {
            exec::InitProcDataArray();
            exec::noteTestTakenUp(0);
        }
        status[0].cycle += cycles;
        status[0].step_time = 0;
        advance();
        EXPECT_EQ(std::pair(variable(1), variable(2)), std::pair(1.0f + beginsAgain, 0.0f + beginsAgain))
            << steps.size() << " rows, cycle " << cycles << (isInNextRun ? ", next run" : "");
    }
}

// Its status has the step's number from the PC.
TEST_F(Reports, ABoardOfSystemType1ThatHasLostItsTestBeginsNoStepAnew)
{
    status[0].cycle = 3;
    run({rest().report(" SetVar ", "atStart: VAR1=VAR1+1")});
    advance(1000); // longer than what follows, as the lost test's time is 0
    exec::InitProcDataArray();
    exec::noteTestTakenUp(0);
    positions[0].Stat = Suspended;
    const records::VBchInfoType stopped = status[0];
    for (int reports = 0; reports < 2; ++reports) {
        status[0] = {};
        advance();
        status[0] = stopped;
        advance();
    }
    EXPECT_EQ(variable(1), 1);
}

// The program ends between the writes of the files that tell of them, and again in its next run.
TEST_F(Reports, AssignmentsAreNeitherLostNorRepeatedWhereTheProgramEndsInTheirMidst)
{
    const Step counting =
        rest().report(" SetVar ", "atStart: VAR1=VAR1+1").report(" SetVar ", "atEnd: VAR2=VAR2+1");
    run({counting, counting});
    positions[0].Flags = 0; // they have been recorded
    StorePosXX(0);
    const QString position = sysPath + "\\Position.dat", extension = sysPath + "\\PositionEXT.dat";
    const QByteArray before = contentOf(position), extensionBefore = contentOf(extension);
    enter(2);
    for (int ends = 1; ends <= 2; ++ends) {
        putFile(position, before);
        putFile(extension, extensionBefore);
        LoadPosXX();
        EXPECT_TRUE(positions[0].Flags & records::variablesChangedFlag) << "no data point has them";
        exec::InitProcDataArray();
        exec::noteTestTakenUp(0);
        status[0].step_time += 50;
        advance(50);
        EXPECT_EQ(std::pair(variable(1), variable(2)), std::pair(2.0f, 1.0f)) << ends;
    }

    exec::setUserVariable(0, 1, 7);
    ManageDataFiles();
    LoadPosXX();
    EXPECT_EQ(variable(1), 7);
}

TEST_F(Reports, AnAssignmentWaitsForItsValue)
{
    setAuxInputs({7, 0, 0, 0});
    base::arrays().auxBuffers[0].BufSize = 0;
    run({rest().report(" SetVar ", "atStart: VAR1=AUXV1").report(" SetVar ", "atMIN: VAR2=AUXV1-9")});
    advance();
    EXPECT_EQ(std::pair(variable(1), variable(2)), std::pair(0.0f, 0.0f));
    base::arrays().auxBuffers[0].BufSize = 1;
    advance();
    setAuxInputs({8, 0, 0, 0});
    advance();
    EXPECT_EQ(std::pair(variable(1), variable(2)), std::pair(7.0f, -2.0f));
}

// In their order, and with the channel's readings of their time.
TEST_F(Reports, AssignmentsWaitForTheirValuesAlsoBeyondTheirStep)
{
    setAuxInputs({7, 0, 0, 0});
    base::arrays().auxBuffers[0].BufSize = 0;
    setVolts(3);
    run({rest()
             .report(" SetVar ", "atStart: VAR1=AUXV1")
             .report(" SetVar ", "atStart: VAR2=AUXV1")
             .report(" SetVar ", "atEnd: VAR3=AUXV1+V"),
         rest().report(" SetVar ", "atStart: VAR1=VAR1*2").report(" SetVar ", "atStart: VAR2=1")});
    advance();
    setVolts(4);
    enter(2);
    advance();
    EXPECT_EQ(std::tuple(variable(1), variable(2), variable(3)), std::tuple(0, 1, 0));
    base::arrays().auxBuffers[0].BufSize = 1;
    advance();
    EXPECT_EQ(std::tuple(variable(1), variable(2), variable(3)), std::tuple(14, 1, 10));
}

TEST_F(Reports, AStepThatIsLeftInTroubleRunsNoEndActionsUnlessItCalledAProcedure)
{
    const Step counting = rest().report(" SetVar ", "atEnd: VAR1=VAR1+1");
    run({counting, counting, counting});
    positions[0].Stat = Problem;
    enter(2);
    EXPECT_EQ(variable(1), 0);
    positions[0].StSubFlag = 0x81;
    enter(3);
    EXPECT_EQ(std::pair(variable(1), +positions[0].StSubFlag), std::pair(1.0f, 1));
}

// Above a certain number of events an hour the tester shuts down.
TEST_F(Reports, ADiskThatIsAwayFillsNoLogWithEachStep)
{
    putFile(sysPath + "\\Active\\Cell.001", QByteArray(5000, 0));
    platform::setField(positions[0].DataFileName, u"Cell.001");
    run({rest().report(" SetVar ", "atStart: FLAG1=1"), rest().report(" SetVar ", "atStart: FLAG1=0")});
    must(platform::moveFile(sysPath + "\\Active", sysPath + "\\Away"));
    std::ignore = platform::removeFile(sysPath + "\\GlobalFlags.dat");
    must(platform::makeFolders(sysPath + "\\GlobalFlags.dat")); // in place of the file
    for (const int step : {1, 2, 1, 2, 1}) {
        enter(step);
        advance();
    }
    EXPECT_EQ(countEvents(1, 472), 0);
    EXPECT_EQ(countEvents(0, 102), 1);
    must(platform::moveFile(sysPath + "\\GlobalFlags.dat", sysPath + "\\Flags"));
    ManageDataFiles();
    EXPECT_EQ(contentOf(sysPath + "\\GlobalFlags.dat"), platform::bytesOf(base::arrays().globalFlags));
}

TEST_F(Reports, AFormulaThatFailsStopsTheChannel)
{
    const std::tuple<const char *, const char *, int> cases[] = {{" SetVar ", "atStart: VAR1=1/0", 482},
                                                                 {" SetVar ", "atCONT: VAR1=1/(V-4)", 486},
                                                                 {" SetVar ", "atEnd: VAR1=X", 481},
                                                                 {"Set EVT ", "25", 488}};
    for (const auto &[type, text, code] : cases) {
        setVolts(3);
        run({rest().report(type, text), rest()});
        setVolts(4);
        advance();
        enter(2);
        EXPECT_EQ(problems(), 0x400u) << text;
        EXPECT_GE(countEvents(1, code), 1) << text;
    }
}

TEST_F(Reports, AnUnreadableTextStopsTheChannelAndIsForgottenWithItsStep)
{
    run({rest().end("User Def", "", "STEP=2", "007"),
         Step("Chg Func", "Current ", "1|AUXV").report(" SetVar ", "atStart: VAR1=AUXV"), rest()});
    enter(2);
    advance();
    EXPECT_EQ(countEvents(1, 472), 2);
    EXPECT_THAT(commands(), ElementsAre("safety stop"));
    enter(3);
    advance();
    EXPECT_THAT(commands(), IsEmpty());
}

TEST_F(Reports, TheChamberFollowsAnAuxiliaryInput)
{
    positions[0].EVchamber = 2;
    setAuxInputs({20, 0, 0, 0});
    run({rest().report("Set EVT ", "auxv1 + 5")});
    advance();
    EXPECT_EQ(+chambers[2].SetTemp, 25);
    EXPECT_EQ(problems(), 0u);
}

TEST_F(Reports, AnInputThatHasMovedAsksForADataPoint)
{
    setAuxInputs({});
    run({rest(), Step("Pls Chg ", "Current ", "1").report("Pressure", "2/5")});
    auto &rows = base::procRows(0).legacy[2].Report;
    std::swap(rows[0], rows[2]); // as in a binary procedure
    enter(2);
    const std::pair<quint16, bool> samples[] = {
        {100, false}, {104, false}, {95, true}, {80, false}, {85, true}};
    for (const auto &[value, asks] : samples) {
        setAuxInputs({0, 0, 0, value});
        advance();
        EXPECT_EQ(commands(), asks ? QStringList{"record 18"} : QStringList{}) << value;
    }
}

TEST_F(Reports, ActionsSendWhatTheirTextsSay)
{
    static QStringList sent;
    neighbours::devices().SendCANmessage = [](int position, const neighbours::CanMessage &m) {
        sent << QString::asprintf("CAN %d %d %u ", position, m.isExtended, m.identifier)
                    + platform::bytesOf(m.data).first(m.length).toByteArray().toHex();
        return m.identifier != 0;
    };
    neighbours::batteries().WriteGeneric = [](int, int, const neighbours::TSMB4ReadWriteParams &w) {
        sent << QString::asprintf("SMB %x %x-%x %d ", w.dev_addrs, w.start_reg_addrs, w.end_reg_addrs,
                                  w.Options)
                    + platform::bytesOf(w.Data).first(w.NumOfBytes).toByteArray().toHex();
        return true;
    };
    settings.SMB4_Boards = positions[0].SMBbrd = 1;
    positions[0].CANpos = 3;
    positionExts[0].VarF[0] = 0x1234;
    positionExts[0].VarF[1] = 1e6;
    positionExts[0].VarF[11] = -258;
    QString sixteen = "atEnd:b|20|SA|16";
    for (int i = 0; i < 16; ++i)
        sixteen += QString::asprintf("|0x%x|LOW", 0xA0 + i);

    const std::tuple<const char *, QString, const char *> cases[] = {
        {"Send CAN", "atEnd: NormM|291|2|1|2", "CAN 2 0 291 0102"},
        {"Send CAN", "atStart:ExtM|70000|99|255|x", "CAN 2 1 70000 ff00000000000000"},
        {"Set SMB ", "atStart:9|W|L|1", "SMB 16 9-9 1 3412"},
        {"Set SMB ", "atEnd:2819|W|B|1|I2CWR", "SMB b 3-3 1 1234"},
        {"Set SMB ", "atEnd:9|B|L|2", "SMB 16 9-9 1 ff"},
        {"Set SMB ", "atEnd:9|W|L|12", "SMB 16 9-9 1 0000"},
        {"SMB Ext ", "atEnd:16|1Fz|NA|3|VAR12|HIGH|var12|LOW|7|LOW|STDWR", "SMB 16 1f-21 0 010207"},
        {"SMB Ext ", sixteen + "|SMBWR", "SMB b 20-20 0 a0a1a2a3a4a5a6a7a8a9aaabacadaeaf"},
    };
    for (const auto &[type, text, expected] : cases) {
        sent.clear();
        run({rest().report(type, qPrintable(text)), rest()});
        EXPECT_EQ(sent.size(), text.startsWith("atStart"));
        enter(2);
        EXPECT_THAT(sent, ElementsAre(expected));
    }

    sent.clear();
    run({rest().report("Set SMB ", "atStart:9|W|L|16")});
    EXPECT_THAT(sent, IsEmpty());
    EXPECT_EQ(countEvents(1, 472), 1);
    run({rest().report("Send CAN", "atStart:NormM|0|1|1")});
    EXPECT_EQ(countEvents(1, 472), 2) << "The gateway has not taken it.";
}

} // namespace
