#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/exec/expressions/smbwritequeue.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/exec/tests/steps/fixture.h"
#include "engine/exec/userlibs/hooks.h"
#include "engine/exec/userlibs/librarycall.h"
#include "engine/exec/userlibs/scanlibraries.h"
#include "engine/link/supervision/userfunctions.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/positionext.h"

#include <dlfcn.h>
#include <thread>

using namespace test;
using namespace engine;
using testing::ElementsAre;

namespace {

struct Libraries : Steps {
    QString install(const QString &name, const QString &as)
    {
        const QString path = sysPath + "\\TvkUserFunctions\\" + as;
        putFile(path, must(platform::readFile(platform::programFolder() + "/libuserlib_" + name + ".so")));
        return path;
    }

    void startWith(const QStringList &names)
    {
        for (int channel = 0; channel < names.size(); ++channel) {
            platform::setField(positions[channel].ProcComment, "[DLL=" + names[channel] + "]");
            EXPECT_EQ(exec::TestStartEvent(channel, 0, 0, 1), 0);
        }
        run({Step("Chg Func", "Current ", "0|EXTERNAL"), rest()}, int(names.size()));
    }

    void evaluate(int channel = 0)
    {
        advance(50, channel);
        advance(1, channel);
    }
};

TEST_F(Libraries, OneCrashesAndTheOtherChannelGoesOn)
{
    install("steady", "Steady.dll");
    install("faulty", "Faulty.dll");
    startWith({"steady.txt", "Faulty"});
    EXPECT_EQ(countEvents(1, 1101), 1);
    EXPECT_EQ(countEvents(1, 461), 1);
    EXPECT_EQ(exec::procData(1).SetPoints.DLLversion, 7u);
    evaluate(1);
    EXPECT_EQ(exec::procData(1).SetPoints.I, 0.5f);

    setVolts(4.5, 1);
    evaluate(1);
    EXPECT_GE(countEvents(1, 468), 1);
    EXPECT_NE(problems(1), 0u);
    evaluate(0);
    EXPECT_EQ(exec::procData(0).SetPoints.I, 1.5f);
    EXPECT_EQ(problems(0), 0u);
}

TEST_F(Libraries, OneThatAbortsStopsItsChannelAlone)
{
    install("faulty", "Faulty.dll");
    startWith({"Faulty"});
    setVolts(4.8);
    evaluate();
    EXPECT_GE(countEvents(1, 468), 1);
    EXPECT_NE(problems(), 0u);
}

TEST_F(Libraries, OneWhoseLoadWasLeftDrivesNothingUntilItIsLoadedAgain)
{
    install("faulty", "Faulty.dll");
    platform::setField(positions[0].ProcComment, u"[DLL=Faulty]");
    setVolts(4.8);
    EXPECT_GT(exec::TestStartEvent(0, 0, 0, 1), 0);
    run({Step("Chg Func", "Current ", "0|EXTERNAL"), rest()});
    setVolts(3.8);
    evaluate();
    EXPECT_EQ(exec::procData(0).SetPoints.I, -1);
    EXPECT_NE(problems(), 0u);

    exec::TestResumeEvent(0, 0, 0, 1);
    evaluate();
    EXPECT_EQ(exec::procData(0).SetPoints.I, 0.5f);
}

TEST_F(Libraries, OneThatHasFailedGoesOnBehindAResumeUnlessItWasReplaced)
{
    install("faulty", "Mine.dll");
    startWith({"Mine"});
    setVolts(4.8);
    evaluate();
    exec::procData(0).SetPoints.DLLversion = 0;
    exec::TestResumeEvent(0, 0, 0, 1);
    EXPECT_EQ(exec::procData(0).SetPoints.DLLversion, 0u) << "it was loaded anew";

    install("steady", "Mine.dll");
    exec::TestResumeEvent(0, 0, 0, 1);
    EXPECT_EQ(positionExts[0].VarF[0], 1) << "the new one counts its load";
}

// Sweeps look for the functions of their analyzer's library on threads of their own.
TEST_F(Libraries, OneThatCrashesWhileItIsLoadedLeavesTheLoaderToOtherThreads)
{
    install("unloadable", "Broken.dll");
    platform::setField(positions[0].ProcComment, u"[DLL=Broken]");
    EXPECT_EQ(exec::TestStartEvent(0, 0, 0, 1), exec::libraryNotLoaded);
    static std::atomic<bool> isFound = false;
    std::thread([] { isFound = ::dlsym(RTLD_DEFAULT, "malloc") != nullptr; }).detach();
    EXPECT_TRUE(eventually([] { return isFound.load(); }));
}

// Or it would shut the tester down.
TEST_F(Libraries, AMessageCountsAsNoFailureOfTheTester)
{
    install("steady", "Steady.dll");
    base::SysEventCounter() = 0;
    startWith({"Steady"});
    EXPECT_EQ(countEvents(1, 1101), 1);
    EXPECT_EQ(base::SysEventCounter(), 0);
}

// The operator could not stop its channel between two boxes.
TEST_F(Libraries, AWarningAtEachCallIsShownOnceAMinute)
{
    install("steady", "Steady.dll");
    startWith({"Steady"});
    for (const float celsius : {40.5f, 41.0f, 70.0f}) {
        positionExts[0].VarF[4] = celsius;
        evaluate();
    }
    EXPECT_GE(countEvents(1, 1102), 3);
    EXPECT_TRUE(eventually([&] { return !user.seen().filter("Gas!").isEmpty(); }));
    EXPECT_EQ(user.seen().size(), 2);
}

TEST_F(Libraries, AMistypedNameIsToldAlsoWhereTheAssignedOneStepsIn)
{
    install("steady", "Cells.dll");
    install("faulty", "Cells.v2.dll");
    link::userFunctionNames()[0] = "Cells.dll";
    startWith({"Cels"});
    EXPECT_EQ(countEvents(1, 466), 1);
    evaluate();
    EXPECT_EQ(exec::procData(0).SetPoints.I, 1.5f);
    startWith({"Cells.v2"});
    EXPECT_EQ(countEvents(1, 466), 1);
    EXPECT_EQ(exec::procData(0).SetPoints.DLLversion, 7u);
}

TEST_F(Libraries, EveryLoadHasItsOwnDataAndThePresentCode)
{
    install("steady", "Mine.dll");
    startWith({"Mine", "Mine"});
    EXPECT_EQ(positionExts[1].VarF[0], 1);
    status[1].RF1 = 0;
    exec::TestEndEvent(1);
    EXPECT_EQ(countEvents(1, 1106), 1);
    EXPECT_TRUE(contentOf(sysPath + "\\SysEvent.log").contains("电池电压过高  "));
    EXPECT_FALSE(exec::hasUserLibrary(1));

    install("faulty", "Mine.dll");
    startWith({"Mine"});
    EXPECT_EQ(exec::procData(0).SetPoints.DLLversion, 7u);
}

TEST_F(Libraries, AVerdictEndsTheStepOnceOrSuspends)
{
    install("steady", "Steady.dll");
    platform::setField(positions[0].TestComment, u"[DumpData=1]");
    platform::setField(positions[0].DataFileName, u"Cell.001");
    startWith({"Steady"});
    evaluate();
    commands();
    positionExts[0].VarF[1] = 2;
    evaluate();
    advance(20);
    EXPECT_THAT(commands(), ElementsAre("next step"));
    EXPECT_GE(must(platform::readLines(sysPath + "\\DLLdump\\Cell.001")).size(), 3);

    positionExts[0].VarF[1] = 4;
    advance(200);
    evaluate();
    EXPECT_GE(countEvents(7, 2), 1);
    EXPECT_EQ(problems(), 0u);
}

TEST_F(Libraries, AreAskedOnceTheAuxiliaryInputsHaveArrived)
{
    install("steady", "Steady.dll");
    setAuxInputs({});
    base::arrays().auxBuffers[0].BufSize = 0;
    startWith({"Steady"});
    evaluate();
    EXPECT_EQ(exec::procData(0).SetPoints.I, -1);
    base::arrays().auxBuffers[0].BufSize = 1;
    evaluate();
    EXPECT_EQ(exec::procData(0).SetPoints.I, 1.5f);
}

TEST_F(Libraries, ACurrentBelowZeroIsNone)
{
    install("steady", "Steady.dll");
    startWith({"Steady"});
    evaluate();
    positionExts[0].VarF[2] = -0.5f;
    evaluate();
    EXPECT_EQ(exec::procData(0).SetPoints.I, 0);
}

TEST_F(Libraries, OneThatGivesNoNumbersStopsItsChannelAfterAWhile)
{
    install("steady", "Steady.dll");
    startWith({"Steady"});
    evaluate();
    positionExts[0].VarF[2] = 1;
    evaluate();
    EXPECT_EQ(problems(), 0u);
    exec::procData(0).valueGap->lengthMs += 15'000;
    evaluate();
    EXPECT_EQ(problems(), 0x400u);
}

TEST_F(Libraries, AStepWithoutItsLibraryIsStopped)
{
    install("steady", "..\\Outside.dll");
    startWith({"..\\Outside"});
    EXPECT_EQ(countEvents(1, 466), 1);
    evaluate();
    EXPECT_THAT(commands(), testing::Contains("safety stop"));
}

TEST_F(Libraries, AScanLibraryConvertsOnAnotherThreadWithoutAChannel)
{
    neighbours::batteries().SmbLinkVersion = [] { return 4; };
    const QString path = install("scanner", "Scan.dll");
    exec::QSCIFolderAllocation(1, path);
    ASSERT_EQ(exec::QSCICheckFile(1, path), 0);
    EXPECT_EQ(exec::QSCIOnLoad(1, QString(60, u'x'), path), 0);
    records::TSMB4Setup list{};
    EXPECT_EQ(exec::QSCIGetBatteryScanlist(1, 0, 3, list), 0);
    EXPECT_EQ(list.Settings.num_fields, 64);
    EXPECT_EQ(int(list.Settings.ScanList[1].data_offset), 5);

    exec::TSMB4ScanDataRaw processed{}, late{};
    std::jthread([&] {
        EXPECT_EQ(exec::QSCIProcessScannedData(0, 3, {4}, processed), 0);
        EXPECT_EQ(exec::QSCIProcessScannedData(0, 3, {0}, processed), 3);
        // The scans of all other batteries wait for it.
        EXPECT_EQ(exec::QSCIProcessScannedData(0, 3, {99}, late), 3) << "it hangs";
    }).join();
    EXPECT_EQ(processed, (exec::TSMB4ScanDataRaw{25, 1}));
    EXPECT_TRUE(eventually([&] { return countEvents(1, 1464) == 2; }));
    EXPECT_EQ(exec::QSCIOnUnLoad(1), 0);
    EXPECT_FALSE(platform::fileExists(sysPath + "\\QSCI\\0002\\Scan.dll"));
}

TEST_F(Libraries, BatteryWritesWaitForTheirDelayAndEndWithTheTest)
{
    EXPECT_EQ(exec::QueueSmbWrite(0, {}), exec::SmbWriteAnswer::NoRoom);
    settings.SMB3_Boards = 1;
    exec::InitDLL();
    positions[0].SMBbrd = 1;
    positions[0].Stat = records::ChannelState::Active;
    for (int i = 0; i < 24; ++i)
        EXPECT_EQ(exec::QueueSmbWrite(0, {.Delay = 255}), exec::SmbWriteAnswer::Accepted);
    EXPECT_EQ(exec::QueueSmbWrite(0, {}), exec::SmbWriteAnswer::NoRoom);
    exec::SMBWriteTimerTimer();
    EXPECT_EQ(exec::SMBWriteBufferLoad(0).BufferLoad, 24);
    positions[0].Stat = records::ChannelState::Suspended;
    exec::SMBWriteTimerTimer();
    EXPECT_EQ(exec::SMBWriteBufferLoad(0).BufferLoad, 0);
}

using ProcedureAccess = Steps;

TEST_F(ProcedureAccess, AJumpFileHasTheEditsAndWholeTextsOtherwise)
{
    const QByteArray path = (rootPath + "\\Procedur\\Own.000").toLatin1();
    const QString jumpPath = sysPath + "\\Active\\TestPro\\JumpStart.9999";
    putProcedure(path, "Own",
                 {charge("1").limit("Voltage ", "4.2|VAR1*2"), {"SubRout ", "", "循环测试"}, endStep()});
    putFile(jumpPath, "older");
    const char *name = path.constData();
    const qint32 handle = OpenProcFileVB(&name);
    records::StepParam step{};
    int rows = 0;
    while (ReadNext000VB(handle, &step))
        ++rows;
    EXPECT_EQ(rows, 4);
    EXPECT_EQ(Read000VB(handle, 4, &step), 0);
    ASSERT_EQ(Read000VB(handle, 2, &step), -1);
    SetStepValue000VB(handle, 2, &step);
    ASSERT_EQ(Read000VB(handle, 1, &step), -1);
    platform::setField(step.Value, u"2.5");
    SetStepValue000VB(handle, 1, &step);
    MakeJumpFile000VB(handle);
    const auto jump = must(formats::TReadProcFile::fromFile(jumpPath));
    EXPECT_EQ(jump.ProcArrayStr[1].Value, "2.5");
    EXPECT_EQ(jump.ProcArrayStr[1].Limit[0].Value, "4.2|VAR1*2");
    EXPECT_EQ(jump.ProcArrayStr[2].Value, "循环测试");

    CloseProcFileVB(handle);
    MakeJumpFile000VB(handle);
    EXPECT_EQ(countEvents(0, 102), 1);
    EXPECT_FALSE(platform::fileExists(jumpPath));
}

} // namespace
