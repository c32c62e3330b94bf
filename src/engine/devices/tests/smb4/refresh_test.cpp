#include "engine/base/state/arrays.h"
#include "engine/devices/refresh/linkedbattery.h"
#include "engine/devices/refresh/refresh.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/watchdogs/powerfail/powerfail.h"
#include "engine/watchdogs/powerfail/suspension.h"
#include "platform/bytes.h"
#include "records/channel.h"
#include "records/dataheader.h"
#include "records/position.h"
#include "testing/bench/smb4tester.h"
#include "testing/windows/windows.h"

using namespace engine::devices::refresh;
using namespace test;
using enum records::ChannelState;
using simulator::Smb4Server;

namespace {

struct ScriptedBattery : Battery {
    bool SMBWrite(const TSMBDetail &detail) override
    {
        if (hasRoom && detail.RegAddr == 2)
            periodicWrites.push_back(second);
        return hasRoom;
    }
    bool SMBReadRequest(const TSMBDetail &) override { return true; }
    WriteStatus SMBWriteStatus() override { return writeStatus; }
    std::optional<QByteArray> SMBReadReply() override { return reply; }
    void log(const QString &, bool) override {}

    // The status after a minute.
    QString run(const char *value, const char *validate)
    {
        RefreshSequence sequence;
        sequence.Settings = settingsOf({.InitAddr = "0x1601",
                                        .InitValue = value,
                                        .ValidateStr = validate,
                                        .PeriodicAddr = "$1602",
                                        .PeriodicValue = "1",
                                        .Period = 10,
                                        .FirstSend = 4});
        sequence.start(*this, 0);
        for (second = 1; second <= 60; ++second)
            stops += sequence.step(*this, second * 1000);
        return sequence.statusText();
    }

    bool hasRoom = true;
    WriteStatus writeStatus = WriteStatus::Confirmed;
    std::optional<QByteArray> reply;
    int second = 0, stops = 0;
    std::vector<int> periodicWrites;
};

TEST(RefreshSequence, ComparesWhatItReadsBack)
{
    struct Case {
        const char *value, *validate, *reply, *status;
    };
    for (const Case &c : {Case{"0x12 0x34", "TRUE/FALSE", "1234", "Write periodic"},
                          Case{"234", "TRUE/FALSE", "0234", "Write periodic"},
                          Case{"12-34", "TRUE/FALSE", "021234", "Write periodic"},
                          Case{"1234", "TRUE/TRUE", "12FF", "Write periodic"},
                          Case{"1234", "TRUE/FALSE", "1235", "Init verify fail. Bad data"},
                          Case{"1234", "TRUE/FALSE", "021235", "Init verify fail. Bad data."},
                          Case{"1234", "TRUE/FALSE", "12", "Init verify fail. Byte count"},
                          Case{"1234", "TRUE/FALSE", nullptr, "Init read reply fail"},
                          Case{"12G4", "FALSE/FALSE", nullptr, "Invalid init value"}}) {
        ScriptedBattery battery;
        if (c.reply)
            battery.reply = QByteArray::fromHex(c.reply);
        EXPECT_EQ(battery.run(c.value, c.validate), c.status) << c.value;
        EXPECT_EQ(battery.stops, c.status[0] == 'I');
    }
}

TEST(RefreshSequence, WritesOnTimeAndGivesUpOnWritesThatFail)
{
    ScriptedBattery sound, full, silent, refusing;
    sound.run("", "");
    EXPECT_THAT(sound.periodicWrites, testing::ElementsAre(5, 19, 29, 39, 49, 59));
    full.hasRoom = false;
    EXPECT_EQ(full.run("01", ""), "Write buffer full");
    silent.writeStatus = Battery::WriteStatus::Pending;
    EXPECT_EQ(silent.run("01", "TRUE/FALSE"), "Init write fail");
    EXPECT_EQ(silent.run("", ""), "Periodic write fail");
    refusing.writeStatus = Battery::WriteStatus::Failed;
    EXPECT_EQ(refusing.run("", ""), "Periodic write fail");
    EXPECT_THAT(refusing.periodicWrites, testing::ElementsAre(5, 19, 21, 23, 25));
}

struct Refresh : testing::Test, Smb4Tester {
    static std::vector<Step> resting() { return {rest().end("StepTime", " = ", "01:00:00"), endStep()}; }

    // `steps` begin with the second.
    void startRefreshing(const char *validate, std::vector<Step> steps = resting())
    {
        Step step("SMB Refr", "Activ", "0");
        step.end("StepTime", " = ", "00:00:01").report("StepTime", "00:00:01");
        for (const auto &[name, value] : {std::pair("InitAddr", "0x1601"),
                                          {"InitVal", "1234"},
                                          {"InitChk", validate},
                                          {"InitI2CO", "False"},
                                          {"PerAddr", "0x1602"},
                                          {"PerVal", "5678"},
                                          {"PerI2COp", "False"},
                                          {"PerPer", "1"},
                                          {"PerFirst", "0"}})
            step.end(name, " = ", value);
        switchOn();
        scan(0);
        steps.insert(steps.begin(), step);
        start(steps, {0});
        ASSERT_TRUE(reaches(0, Active));
    }

    // Its call waits for the battery.
    void startCallingSubroutine()
    {
        putProcedure(procedureFile("Inner.000"), "", resting());
        startRefreshing("True/False",
                        {Step("SubRout ", "", "Inner").end("StepTime", " = ", "0:0:1", "003"), endStep()});
        ASSERT_TRUE(reaches(0, SMBRefresh));
    }

    // As the start dialog does, before the operator has chosen them.
    static void takeSettings(qint16 channel, const QString &file)
    {
        const QByteArray path = file.toLatin1();
        const char *name = path.constData();
        ASSERT_EQ(LoadSettingsFromVB(channel, &name), -1);
    }

    void restartInWindow()
    {
        QWidget &window = *openWindow("SMBRefreshForm");
        child<QTableView>(window, "Grid").selectRow(0);
        click(window, "RestartSMBRefresh");
        EXPECT_EQ(positions[0].Stat, SMBRefresh);
    }

    bool holds(int reg, const QByteArray &value)
    {
        return eventually(
            [&] { return withBattery(0, [&](auto &pack) { return pack.registers[reg] == value; }); });
    }
};

TEST_F(Refresh, HoldsAResumeUntilTheBatteryIsAwakeAlsoWithSettingsFromTheFile)
{
    startRefreshing("False/False");
    ASSERT_TRUE(holds(1, "\x12\x34") && holds(2, "\x56\x78"));
    lookAt(*openWindow("SMBRefreshForm"));
    ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(reaches(0, Suspended));

    const QByteArray file = contentOf(dataFile(0));
    const auto section = platform::valueAt<records::RefreshSettingsPlace>(file, 205);
    EXPECT_EQ(file.mid(section.offset, section.length), CreateInDataFileHeader(0));
    const auto header = platform::valueAt<records::HeaderType>(file);
    EXPECT_EQ(+section.offset, header.SMBHeaderSettingsPtr - 1 + 4189);

    Initialize();
    withBattery(0, [](Smb4Server::Position &pack) { pack.setWord(1, 0); });
    ResumePosDLL(0, 0);
    EXPECT_EQ(positions[0].Stat, SMBRefresh);
    ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(reaches(0, Suspended));
    ResumePosDLL(0, 0);
    EXPECT_TRUE(reaches(0, Active));
    EXPECT_TRUE(holds(1, "\x12\x34"));

    takeSettings(1, dataFile(0));
    scan(1);
    advancedStart = {
        .AdvStart = -1, .AdvChannel = 1, .UseSMBRefresh = -1, .Step = 1, .Range = 4, .StepTypeIndex = 3};
    start(resting(), {1});
    EXPECT_EQ(positions[1].Stat, SMBRefresh);
    ChStopDLL(1, records::wordTrue, 0);
    ASSERT_TRUE(reaches(1, Suspended));
    ResumePosDLL(1, 0);
    EXPECT_TRUE(reaches(1, Active));
    EXPECT_THAT(refreshedChannels(), testing::ElementsAre(0, 1));
}

TEST_F(Refresh, ThatWasNotChosenForANewTestWritesNothing)
{
    startRefreshing("False/False");
    for (const bool isAdvanced : {false, true}) {
        const int channel = isAdvanced ? 2 : 1;
        takeSettings(qint16(channel), dataFile(0));
        scan(channel);
        if (isAdvanced)
            advancedStart = {
                .AdvStart = -1, .AdvChannel = qint16(channel), .Step = 1, .Range = 4, .StepTypeIndex = 3};
        start(resting(), {channel});
        ASSERT_TRUE(reaches(channel, Active));
        EXPECT_NE(withBattery(channel, [](auto &pack) { return pack.registers[1]; }), "\x12\x34");
    }
}

TEST_F(Refresh, GoesOnInTheNextRunOfTheProgram)
{
    startRefreshing("True/False");
    ASSERT_TRUE(holds(1, "\x12\x34") && holds(2, "\x56\x78"));
    Initialize();
    withBattery(0, [](Smb4Server::Position &pack) {
        pack.setWord(1, 0);
        pack.setWord(2, 0);
    });
    EXPECT_TRUE(holds(1, "\x12\x34") && holds(2, "\x56\x78"));
    EXPECT_EQ(positions[0].Stat, Active);
}

TEST_F(Refresh, ThatFailsStopsItsChannel)
{
    withBattery(0, [](Smb4Server::Position &pack) { pack.keepsWrites = false; });
    startRefreshing("True/False");
    ASSERT_TRUE(reaches(0, Problem));
    EXPECT_EQ(engine::base::arrays().safety[0].ProblemBM, 0x800000u);
    EXPECT_EQ(countEvents(1, 544), 1);

    restartInWindow();
}

TEST_F(Refresh, ThatFailsWhileItHoldsAResumeIsReported)
{
    startRefreshing("True/False");
    ASSERT_TRUE(holds(1, "\x12\x34"));
    ChStopDLL(0, records::wordTrue, 0);
    ASSERT_TRUE(reaches(0, Suspended));
    withBattery(0, [](Smb4Server::Position &pack) {
        pack.setWord(1, 0);
        pack.keepsWrites = false;
    });
    ResumePosDLL(0, 0);
    ASSERT_EQ(positions[0].Stat, SMBRefresh);
    ASSERT_TRUE(reaches(0, Problem));
    EXPECT_EQ(countEvents(1, 544), 1);

    withBattery(0, [](Smb4Server::Position &pack) { pack.keepsWrites = true; });
    restartInWindow();
    EXPECT_TRUE(reaches(0, Active));
}

TEST_F(Refresh, ThatFailsWhileItHoldsASubroutineIsReported)
{
    withBattery(0, [](Smb4Server::Position &pack) { pack.keepsWrites = false; });
    startCallingSubroutine();
    ASSERT_TRUE(reaches(0, Problem));
    EXPECT_EQ(countEvents(1, 544), 1);
    engine::base::arrays().safety[0] = {}; // as in the program's next run
    EXPECT_TRUE(reaches(0, Suspended));

    withBattery(0, [](Smb4Server::Position &pack) { pack.keepsWrites = true; });
    ResumePosDLL(0, 0);
    ASSERT_TRUE(reaches(0, SMBRefresh) && reaches(0, Active));
    EXPECT_EQ(positions[0].SubLvl, 1);
}

// Power is back, and the battery may have fallen asleep.
TEST_F(Refresh, HoldsItsChannelAlsoBehindAnOutage)
{
    settings.Power_Fail_Restart_Time = 600;
    startRefreshing("True/False");
    ASSERT_TRUE(holds(1, "\x12\x34"));
    boards[0].PowerFailFlag |= engine::link::SensesPowerFailure;
    simulatedBoards[0]->with([](simulator::Board &each) { each.supplyFails = true; });
    ASSERT_TRUE(reaches(0, PowerFail));
    withBattery(0, [](Smb4Server::Position &pack) { pack.setWord(1, 0); });
    simulatedBoards[0]->with([](simulator::Board &each) { each.supplyFails = false; });
    ASSERT_TRUE(eventually([] { return !engine::watchdogs::hasPowerFailed(); }));
    while (engine::watchdogs::PFState() != engine::watchdogs::PowerState::Idle)
        engine::watchdogs::powerFailTick();
    EXPECT_TRUE(reaches(0, SMBRefresh) && reaches(0, Active));
    EXPECT_TRUE(holds(1, "\x12\x34"));
}

TEST_F(Refresh, HoldsItsChannelAlsoBehindAResetOfAllBoards)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000, {}, 20'000));
    startRefreshing("True/False");
    ASSERT_TRUE(holds(1, "\x12\x34"));
    servers[0]->setFaults({.silent = true});
    simulatedBoards[0]->with([](simulator::Board &each) { each.reset(); });
    ASSERT_TRUE(reaches(0, Problem));
    withBattery(0, [](Smb4Server::Position &pack) { pack.setWord(1, 0); });
    servers[0]->setFaults({});
    EXPECT_TRUE(reaches(0, SMBRefresh) && reaches(0, Active));
    EXPECT_TRUE(holds(1, "\x12\x34"));
}

TEST_F(Refresh, HoldsItsChannelUntilTheBoardAnswers)
{
    startCallingSubroutine();
    simulatedBoards[0]->setFaults({.silent = true});
    ASSERT_TRUE(eventually([] { return engine::link::BoardLinkState(0) == 0; }));
    processEventsFor(std::chrono::seconds(5)); // its battery is awake long since
    EXPECT_EQ(positions[0].Stat, SMBRefresh);
    simulatedBoards[0]->setFaults({});
    EXPECT_TRUE(reaches(0, Active));
    EXPECT_EQ(positions[0].SubLvl, 1);
}

TEST_F(Refresh, ThatFailsWhileTheBoardIsOutOfReachStopsItsChannelAfterwards)
{
    withBattery(0, [](Smb4Server::Position &pack) { pack.keepsWrites = false; });
    startRefreshing("True/False");
    simulatedBoards[0]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(0, NoController));
    ASSERT_TRUE(eventually([] { return refreshOf(0).sequence.State >= RefreshSequence::Failed; }));
    processEventsFor(std::chrono::milliseconds(2500)); // two more passes
    ASSERT_EQ(positions[0].Stat, NoController);
    simulatedBoards[0]->setFaults({});
    EXPECT_TRUE(reaches(0, Problem));
}

TEST_F(Refresh, AWriteThatWasNeverSentIsNotConfirmed)
{
    switchOn();
    servers[0]->setFaults({.silent = true});
    processEventsFor(std::chrono::milliseconds(700));
    LinkedBattery pack(0, false);
    EXPECT_TRUE(pack.SMBWrite({.DevAddr = battery, .ValueSize = 1}));
    EXPECT_EQ(pack.SMBWriteStatus(), Battery::WriteStatus::Pending);
}

} // namespace
